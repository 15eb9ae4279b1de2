// Writing a graph as transmit data.
#pragma once

#include <cstddef>
#include <vector>

#include "xt/graph/XMT_Lowlevel_Accessors.h"

// What is written, and how.
struct XMT_SaveForm {
  enum Extent {
    kNodesOnly,
    kWhole,
    kOpenEnd,  // as kWhole, without the terminator
  };
  Extent extent = kWhole;
  bool hasHeaderSection = false;  // the lines of text before the data
  bool isText = false;            // else binary, with big-endian values
  // Each node type tells its layout, by its differences to schema 13006. Only with a head.
  bool hasSchemaMarks = false;
};

// Deleted nodes are left out, the others keep their indices. Saving changes nothing in the graph.
class XMT_Resaver : public XMT_Lowlevel_Accessors {
 public:
  using XMT_Lowlevel_Accessors::XMT_Lowlevel_Accessors;

  std::vector<std::byte> Save(const XMT_SaveForm& form = {}) const;
  // 0; or dtkErrorFileNotExist when the file can't be begun or completed, and the old one stands.
  int SaveToFile(const Dtk_string& path, const XMT_SaveForm& form = {}) const;

  // Append to data that were saved without their end, and without schema marks.
  void WriteNode(int node, std::vector<std::byte>& data, bool isText = false) const;
  void WriteTerminator(std::vector<std::byte>& data, bool isText = false) const {
    WriteNode(0, data, isText);
  }

  void SetKindMesh() { m_kind = "MESH"; }  // the data call themselves a mesh file

 private:
  std::string m_kind = "TRANSMIT";
};

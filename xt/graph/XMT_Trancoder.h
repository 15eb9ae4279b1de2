// Turning transmit data into those of another Parasolid release.
#pragma once

#include <string_view>

#include "xt/graph/XMT_Resaver.h"

class XMT_Trancoder : public XMT_Resaver {
 public:
  using XMT_Resaver::XMT_Resaver;

  // Lays out all nodes as the schema of this number does, and the data then name it as theirs.
  // Nodes keep their indices, and fields their values as far as the schema has them; what it has
  // besides is 0.
  //
  // Answers 0; or what was wrong with the data when they were read; or kXmtUnknownSchema, with
  // nothing changed, when there is no such schema or it lacks one of the node types.
  int Transcode(std::string_view schemaNumber);

  // Our writer names the meshes and polylines of a body where its construction geometry belongs:
  // the layout that it writes has no other field for them. Moves them to those that have come
  // since.
  void MoveBodyBoundaries();

  void AppendRawBytes(std::span<const std::byte> bytes);  // behind the records; no node names them
};

// Meshes that are made beside the nodes of an output, and join its data when those are finished.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "xt/graph/XMT_Lowlevel_Accessors.h"
#include "xt/model/DtkXtNode.h"

class XMT_MeshBuilder {
 public:
  XMT_MeshBuilder();

  // A mesh for a FACE node; points in the units of the data, three indices from 0 on for each
  // triangle. Answers its number. Until the meshes join, the face is to lie on a sphere whose
  // centre has that number as its x.
  int CreateMesh(const DtkXtNode& face, std::span<const Dtk_pnt> points,
                 std::span<const int32_t> triangleIndices);

  // The data are those of the faces' nodes, in a version that has meshes.
  void MergeInto(XMT_Lowlevel_Accessors& data) const;

 private:
  XMT_Lowlevel_Accessors m_meshes;
  std::vector<const DtkXtNode*> m_faces;
};

// Facet meshes in transmit data. A mesh names pools of points, normals and indices, whose numbers
// lie in blocks of one size; a face has a mesh by way of a mesh surface.
//
// Each call that makes a node answers its index.
#pragma once

#include <cstdint>
#include <span>

#include "xt/graph/XMT_Lowlevel_Accessors.h"

// Blocks hold 2^shift elements. The last one is filled up with zeros.
int CreateIntegerPool(XMT_Lowlevel_Accessors& graph, std::span<const int32_t> integers, int shift);

struct XMT_VectorForm {
  int encoding = 1;
  int dimension = 3;  // how many coordinates are stored, from the first on
};
int CreateVectorPool(XMT_Lowlevel_Accessors& graph, std::span<const Dtk_pnt> vectors, int shift,
                     const XMT_VectorForm& form = {});

struct XMT_MeshPools {
  int positions = 0, normals = 0;  // of vectors
  int positionIndices = 0, normalIndices = 0;
};
int CreateMesh(XMT_Lowlevel_Accessors& graph, const XMT_MeshPools& pools, int normalType);

// Gives a face a mesh surface in place of its own surface, whose centre has the number of the mesh,
// from 1 on, as its x. The body then has no edges, vertices and boundary geometry but its meshes.
// Answers the mesh surface; or 0, with nothing changed, when there is no such centre or the schema
// has no meshes.
int ReplaceFaceSurfaceByMesh(XMT_Lowlevel_Accessors& graph, int face);

// Appends the nodes of a graph of meshes, without its lists of them, and gives each mesh surface
// the mesh of its number. One whose number no mesh has gets none.
void AppendGraph(XMT_Lowlevel_Accessors& graph, const XMT_Lowlevel_Accessors& meshes);

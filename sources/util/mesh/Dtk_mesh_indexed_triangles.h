// All triangles of a mesh in flat tables, for writers that number points and vertex attributes
// apart.
#pragma once

#include <cstdint>

#include "sources/util/mesh/Dtk_mesh.h"

// Three indices into the points, three into the attributes and one face number for each triangle.
// Equal means exactly equal.
struct Dtk_mesh_indexed_triangles {
  Dtk_tab<Dtk_pnt> points;
  Dtk_IndexTab pointIndices;
  Dtk_tab<Dtk_MeshVertex> attributes;  // vertices at the origin, with all but their position
  Dtk_IndexTab attributeIndices;
  Dtk_IndexTab faceNumbers;

  static Dtk_mesh_indexed_triangles Build(const Dtk_mesh& mesh);

  size_t GetNumTriangles() const { return faceNumbers.Count(); }

  // A triangle against the normals of all its corners is turned round; one with normals on both
  // sides goes. Without normals there is nothing to compare.
  void RemoveInconsistentTriangles();
  void RemoveDegenerateTriangles(double tolerance);  // below it: the square of twice the area
  void RemoveShortEdgeTriangles(double tolerance);   // below it: the length of an edge

 private:
  template <class Test>
  void RemoveTriangles(const Test& isToGo);
};

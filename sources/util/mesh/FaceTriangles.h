// What turns the polygons of mesh faces into triangles.
#pragma once

#include "sources/util/mesh/Dtk_mesh_face.h"

// Appends three vertices for each triangle of a polygon with holes, counter-clockwise about its
// normal. The mesh gets a vertex where edges of the loops cross.
void Dtk_TriangulatePolygon(const Dtk_mesh_face::Loops& loops, Dtk_mesh& mesh,
                            Dtk_IndexTab& triangles);

// False when the corners lie on one line or two of them are one.
bool Pdtk_IsNonDegenerateTriangle(const std::array<uint32_t, 3>& vertices, const Dtk_mesh& mesh);

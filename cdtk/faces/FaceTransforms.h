// Moving a face, its pcurves or its marks, and telling whether two faces are the same.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// Surface and box. The edges and vertices are the solid's business.
void Scale(CDtkTopo_Face& face, const Dtk_pnt& centre, double factor);
void Translate(CDtkTopo_Face& face, const Dtk_dir& vector);

// All pcurves, also of the separate wire.
void TransformPCurves(CDtkTopo_Face& face, const CDtk2d_Matrix& matrix, const Dtk_2ddir& vector);
void TranslatePCurves(CDtkTopo_Face& face, const Dtk_2ddir& vector);
// As scaling the surface by the factor changed its parameters. Not those of the separate wire.
void ScalePCurves(CDtkTopo_Face& face, double factor);
// A copy. Conics that can't be scaled by the factors become NURBS curves.
std::unique_ptr<CDtk2d_Curve> ScaledPCurve(const CDtk2d_Curve& pcurve, const Dtk_2ddir& factors);

void ClearCoEdgeFlags(CDtkTopo_Face& face, uint32_t mask);
enum class FlagsOf { kFace, kFaceAndCoEdges };
void ClearFlags(CDtkTopo_Face& face, uint32_t mask, FlagsOf which);  // not without wires
int MarkEdges(CDtkTopo_Face& face, uint32_t mask);                   // see CDtkTopo_Wire::MarkEdges

// Linked as one face, or on the same plane.
bool IsSameFace(const CDtkTopo_Face& face, const CDtkTopo_Face& other, double tolerance);
// On surfaces of one kind that lie on each other.
bool IsOffsetFaceOf(const CDtkTopo_Face& face, const CDtkTopo_Face& other, double tolerance);

// Knots of a NURBS shape that follow its control polygon, and spans that have no length.
#pragma once

#include <optional>

#include "cdtk/nurbs/NurbsShape.h"

// For a clamped chain of two or more Bezier pieces of order 3 or more: the same curve over
// [0, pole count], of which each piece has the share that it has of the control polygon. Pieces
// that are a single point go. Nothing for other shapes, and for a polygon without length.
template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> WithPiecesSpacedByPolygon(const CDtk_NurbsShape<Pnt>& shape);

// For a clamped shape: each knot at the length that the control polygon has up to the pole before
// it. This changes the curve. Nothing for a polygon without length.
std::optional<CDtk3d_NurbsShape> WithKnotsAlongPolygon(const CDtk3d_NurbsShape& shape);

// For a clamped shape: without the poles that lie on the one before them and whose knots are all
// but equal. Nothing when there is no such pole.
struct DegenerateSpan {
  double knotTolerance = 0, pointTolerance = 0;
};
std::optional<CDtk3d_NurbsShape> WithoutDegenerateSpans(const CDtk3d_NurbsShape& shape,
                                                        DegenerateSpan limits);

// NURBS shapes that reach beyond their knot range. Each comes back clamped, and the old points keep
// their parameters.
#pragma once

#include <algorithm>
#include <optional>

#include "cdtk/nurbs/NurbsKnots.h"
#include "cdtk/nurbs/NurbsShape.h"

// Prolonged to a later end. Straight, it gains order - 1 poles along its end derivative. As a
// polynomial it keeps their number; nothing when a weight would change its sign on the way.
template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> ProlongedTo(const CDtk_NurbsShape<Pnt>& shape, double end,
                                                Beyond beyond);

// With exactly this knot range: cut where it lies inside the present one, and prolonged where it
// doesn't. A range that is wholly outside gives the straight way between its two points there.
template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> OverRange(const CDtk_NurbsShape<Pnt>& shape, KnotRange range,
                                              Beyond beyond);

// The same for a closed shape, which goes on with its next turn. The range lies anywhere, and is no
// longer than one turn.
template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> OverRangeOfRing(const CDtk_NurbsShape<Pnt>& ring,
                                                    KnotRange range);

// The point and its derivatives, where beyond the knot range the shape follows its end derivative.
template <class Pnt>
CDtk_CurvePoint<Pnt> EvaluateGoingStraight(const CDtk_NurbsShape<Pnt>& shape, double t, int order) {
  const double end = std::clamp(t, shape.KnotStart(), shape.KnotEnd());
  if (end == t) return shape.Evaluate(t, order);
  auto at = shape.Evaluate(end, 1);
  at.t = t;
  at.P += at.D1 * (t - end);
  return at;
}

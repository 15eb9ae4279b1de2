// Parts of a NURBS shape. Each comes back clamped, and its points keep their parameters.
#pragma once

#include <optional>
#include <vector>

#include "cdtk/nurbs/NurbsKnots.h"
#include "cdtk/nurbs/NurbsShape.h"

// The part over a range that lies in the knot range; nothing for another one. A knot within
// `snapping` of a cut is first moved onto it, so that no sliver of a span is left.
template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> CutShape(const CDtk_NurbsShape<Pnt>& shape, KnotRange range,
                                             double snapping);

// How far a cut may move a knot: `limit`, but half of any span that is hardly longer, so that two
// knots stay apart; and no farther than 1e-5 along the curve, since it bends with its knots.
template <class Pnt>
double SnappingOfCuts(const CDtk_NurbsShape<Pnt>& shape, double limit);

// The poles `first` to `last` of a clamped shape, which passes through these two at the ends of the
// range. Poles that only repeat an end, on knots that are as good as at it, are left out.
struct PoleRange {
  int first = 0, last = 0;
  KnotRange range;
};
template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> PieceOfShape(const CDtk_NurbsShape<Pnt>& shape,
                                                 PoleRange piece);

// Puts the last of four or more poles on the first when it is within 1e-4, and within a twentieth
// of the polygon's length. True when it did.
template <class Pnt>
bool CloseNearEnds(CDtk_NurbsShape<Pnt>& shape);

// Finer knots in which both ends of a range occur order - 1 times, and the poles that lie between
// them on these knots.
struct SegmentKnots {
  std::vector<double> knots;
  int poleCount = 0;
  int firstPole = 0, lastPole = 0;
};
SegmentKnots KnotsForSegment(std::span<const double> knots, int order, KnotRange range);

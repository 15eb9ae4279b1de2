// Parameters moved onto knots and ends, and ordered along a curve.
#pragma once

#include "include/tslib/iwcurve.h"

// The last knot within the tolerance, or else t.
double IwSnapToBreakParameter(const IwCurve& curve, double t, double tolerance);

struct IwEndSnap {
  double parameter = 0;
  bool agrees = true;  // false when the point lies on an end that the direction leads away from
};
// Moves t onto an end that has its point, when the direction leads from there into the interval.
// Where both ends have it, the later one tells whether it agrees.
IwResult<IwEndSnap> IwSnapParameterToEnd(const IwCurve& curve, IwExtent1d interval,
                                         const std::optional<IwVector3d>& direction, double t,
                                         double tolerance);

// Where the curve comes nearest to the other; none when the search finds nothing.
IwResult<std::optional<double>> IwParameterNearestTo(const IwCurve& curve, const IwCurve& other,
                                                     double tolerance);
// A tolerance for that: a millionth of the curve's length.
double IwCrossingTolerance(const IwCurve& curve);
// A crossing nearer than this share of the interval to a knot or an end lies on it.
inline constexpr double kIwCrossingSnap = 1e-4;

// The rising parameters at which the others come nearest. They are put into that order, and so are
// their companions: none, or one for each.
IwResult<std::vector<double>> IwSortCrossingParameters(const IwCurve& curve,
                                                       std::span<const IwCurve*> others,
                                                       std::span<void*> companions = {});

/*
 * Clones curves and surfaces through their handles, brings a NURBS curve to clamped ends and
 * checks that its points lie within bounds.
 */
#include "sources/util/GeometryCopy.h"

#include <algorithm>
#include <cmath>

#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/surfaces/Dtk_Surface.h"

Dtk_CurvePtr Dtk_CloneCurve(const Dtk_CurvePtr& curve) {
  Dtk_CurvePtr copy;
  curve.CloneInto(copy);
  return copy;
}

Dtk_SurfacePtr Dtk_CloneSurface(const Dtk_SurfacePtr& surface) {
  Dtk_SurfacePtr copy;
  surface.CloneInto(copy);
  return copy;
}

bool Dtk_TrimNurbsCurveToDomain(Dtk_NurbsCurve& curve) {
  const bool isClosed = curve.IsClosed();
  const uint32_t order = curve.GetDegree() + 1;
  // Clamped means degree + 1 copies of each end knot, 4 for degree 3. A closed curve is cut even
  // so.
  const bool isClamped = curve.GetKnotMultiplicity(0) == order &&
                         curve.GetKnotMultiplicity(curve.GetNumKnots() - 1) == order;
  if (isClamped && !isClosed) return false;

  constexpr double kWidestTolerance = 1e-8;  // knots that lie closer lower it
  // Ends as the smallest gap between neighbouring knots if that is narrower: a gap of 3e-9 gives
  // 3e-9.
  double tolerance = kWidestTolerance;
  for (size_t i = 1; i < curve.GetNumKnots(); ++i)
    tolerance = std::min(tolerance, curve.GetKnotValue(i) - curve.GetKnotValue(i - 1));
  Dtk_Range domain{DomainStart(curve.Spline()), DomainEnd(curve.Spline())};
  curve.TrimToRange(domain, tolerance);
  // Asked for before the cut, as the flag has to be set anew after it.
  if (isClosed) curve.SetClosedFlag(true);
  return true;
}

bool dtk_IsNurbsCurveValid(const Dtk_NurbsCurve& curve) {
  // A comparison with NaN is false, so NaN fails too.
  const auto isWithinBounds = [](double coordinate) { return std::abs(coordinate) <= kUnbounded; };
  for (size_t i = 0; i < curve.GetNumPoints(); ++i) {
    const Dtk_pnt& point = curve.GetPoint(i);
    if (!isWithinBounds(point.x) || !isWithinBounds(point.y) || !isWithinBounds(point.z))
      return false;
  }
  return true;
}

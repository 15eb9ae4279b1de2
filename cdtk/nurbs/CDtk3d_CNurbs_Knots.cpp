// The NURBS curve in space: other parameters, other knots, another order.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/nurbs/NurbsSpacing.h"

// Parameters

void CDtk3d_CNurbs::ScaleParameters(double factor) {
  StretchParameters({factor * m_shape.KnotStart(), factor * m_shape.KnotEnd()});
}

void CDtk3d_CNurbs::Reparametrize(double length) {
  StretchParameters(
      {0, length < cdtk::kTolerance ? std::max(m_shape.PolygonLength(), 1.0) : length});
}

bool CDtk3d_CNurbs::ReparametrizeByPolygon() {
  constexpr int kFewestPoles = 50;
  if (Order() > 2 && !m_shape.Form().periodic &&
      PoleCount() >= std::max(kFewestPoles, 2 * Order() - 1)) {
    const auto whole = ShapeOverRange();
    if (whole && SetShapeIfAny(WithKnotsAlongPolygon(*whole))) return true;
  }
  Reparametrize(0);
  return false;
}

void CDtk3d_CNurbs::MoveKnot(double newValue, double oldValue) {
  NurbsData data = m_shape.Tables();
  ShiftKnot(data.knots, oldValue, newValue);
  if (auto moved = NurbsShape::Make(std::move(data))) SetShapeUnderRange(std::move(*moved));
}

// Knot vectors

std::vector<double> CDtk3d_CNurbs::GetElevatedKnots(int more) const {
  return ElevateKnots(GetKnots(), more, SmallestKnotGap(GetKnots(), Order()) / 2);
}

std::vector<double> CDtk3d_CNurbs::MergeKnots(const CDtk3d_CNurbs& other) const {
  std::vector<double> theirs(other.GetKnots().begin(), other.GetKnots().end());
  for (double& knot : theirs) {
    knot = Stretched(knot, {other.GetStartParameter(), other.GetEndParameter()},
                     {GetStartParameter(), GetEndParameter()});
  }
  const double gap =
      std::min(SmallestKnotGap(GetKnots(), Order()), SmallestKnotGap(theirs, other.Order()));
  return UniteKnots(GetKnots(), theirs, gap / 2);
}

std::vector<double> CDtk3d_CNurbs::BuildKnotsForParameters(
    std::span<const double> parameters) const {
  return KnotsForParameters(GetKnots(), Order(), m_shape.Form().periodic, parameters);
}

SegmentKnots CDtk3d_CNurbs::GetKnotsForSegment(double t1, double t2) const {
  return KnotsForSegment(GetKnots(), Order(), {t1, t2});
}

// The curve on them

std::optional<CDtk3d_NurbsShape> CDtk3d_CNurbs::RefinePoles(std::vector<double> knots,
                                                            bool periodic) const {
  return m_shape.Refined(std::move(knots), periodic);
}

std::optional<CDtk3d_NurbsShape> CDtk3d_CNurbs::InterpolatePoles(int order,
                                                                 std::vector<double> knots,
                                                                 bool periodic) const {
  return m_shape.Interpolated(order, std::move(knots), periodic);
}

CDtk3d_CNurbs::Ptr CDtk3d_CNurbs::RaiseOrder(int order) const {
  return order > Order() ? WithEquivalentShape(m_shape.Raised(order)) : Copy();
}

CDtk3d_CNurbs::Ptr CDtk3d_CNurbs::Refined(std::vector<double> knots) const {
  const bool periodic =
      m_shape.Form().periodic && AreSoundKnots(knots, Order(), true) && !AreClamped(knots, Order());
  return WithEquivalentShape(RefinePoles(std::move(knots), periodic));
}

CDtk3d_CNurbs::Ptr CDtk3d_CNurbs::ToKnotVector(std::vector<double> knots) const {
  return WithShape(InterpolatePoles(Order(), std::move(knots), m_shape.Form().periodic));
}

CDtk3d_CNurbs::Ptr CDtk3d_CNurbs::RefineEndSpans() const {
  BSpline spline = m_shape.Spline();
  const double start = m_shape.KnotStart();
  const double end = m_shape.KnotEnd();
  const double afterStart = spline.knots[static_cast<size_t>(Order())];
  const double beforeEnd = spline.knots[PointCount(spline) - 1];
  const double share = afterStart == end ? 1.0 / 3 : 0.5;
  InsertKnot(spline, std::lerp(start, afterStart, share), 1);
  InsertKnot(spline, std::lerp(beforeEnd, end, 1 - share), 1);
  return WithEquivalentShape(NurbsShape::FromSpline(spline));
}

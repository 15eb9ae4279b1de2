// The nearest point of a NURBS curve, for the searches that may have missed it.
#include <algorithm>
#include <array>
#include <cmath>

#include "cdtk/nurbs/CDtk_NurbsCurve.h"
#include "numeric/NearestPoint.h"

namespace {

// The two overloads hide that only the search in space takes a tolerance, so NearerFoot can call
// either one in the same way.
CDtk3d_Foot SearchFrom(double start, const CDtk3d_Curve& curve, const Dtk_pnt& point) {
  return curve.ProjectPoint(point, start, cdtk::kTolerance);
}
CDtk2d_Foot SearchFrom(double start, const CDtk2d_Curve& curve, const Dtk_2dpnt& point) {
  return curve.ProjectPoint(point, start);
}

}  // namespace

// Keeps a foot that was found within tolerance, and otherwise looks over the curve with the finder
// in m_nearest, which is built on first need and reused by later calls.
template <class Curve>
auto CDtk_NurbsCurve<Curve>::NearerFoot(const Point& point, CDtk_Foot<Point> foot,
                                        double distance) const -> CDtk_Foot<Point> {
  constexpr double kClearlyNearer = 1 - 1e-10;  // rounding doesn't move a foot over the seam
  const bool isConvincing = foot.found && distance <= cdtk::kTolerance;
  if (isConvincing || !std::isfinite(distance)) return foot;
  if (!m_nearest) {
    const auto changesSign = [](double a, double b) { return a * b < 0; };
    // Where neighbouring weights differ in sign the denominator may pass through zero, so no
    // finder is built and the given foot is returned as it is.
    if (std::ranges::adjacent_find(m_shape.Weights(), changesSign) != m_shape.Weights().end())
      return foot;
    m_nearest = std::make_shared<NearestPointOnCurve>(m_shape.Spline(), Rational{IsRational()});
  }

  std::array<double, cdtk::kDimension<Point>> target;
  for (size_t i = 0; i < target.size(); ++i)
    target[i] = cdtk::Coordinate(point, static_cast<int>(i));
  // The finder knows only the carrier, whose distances aren't those of the offset curve. So it
  // gets no bound here, and its parameter just starts a second search on the curve itself.
  if (this->HasOffset()) {
    const auto onCarrier = m_nearest->Find(target);
    const auto second = onCarrier ? SearchFrom(onCarrier->parameter, *this, point) : foot;
    return cdtk::Distance(second.P, point) < kClearlyNearer * distance ? second : foot;
  }
  // The bound lets only a clearly nearer point replace the foot: at distance 2 it has to gain more
  // than 2e-10. Otherwise the old foot stands, and counts as found.
  if (const auto nearest = m_nearest->Find(target, kClearlyNearer * distance))
    foot = {nearest->parameter, this->PointAt(nearest->parameter)};
  foot.found = true;
  return foot;
}

template CDtk3d_Foot CDtk_NurbsCurve<CDtk3d_Curve>::NearerFoot(const Dtk_pnt&, CDtk3d_Foot,
                                                               double) const;
template CDtk2d_Foot CDtk_NurbsCurve<CDtk2d_Curve>::NearerFoot(const Dtk_2dpnt&, CDtk2d_Foot,
                                                               double) const;

// The simplest curve through a list of points, and a NURBS curve through samples of another.
#include <algorithm>
#include <cmath>
#include <utility>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves/CurveSampling.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/curves2d/CDtk2d_Polygon.h"
#include "cdtk/nurbs/fit/ApproximatePoints.h"
#include "cdtk/nurbs/fit/ThroughPoints.h"
#include "cdtk/tools/CDtkTools_Constructions.h"

namespace {

using namespace cdtk;
using CurvePtr = std::unique_ptr<CDtk3d_Curve>;
using Points = std::vector<Dtk_pnt>;

constexpr size_t kFewestOnCircle = 8;
constexpr size_t kTooManyToFit = 500;  // so many points become the poles, without tangents
constexpr int kCubicOrder = 4;
constexpr double kMissingTangent = 0.01;

template <class Pnt>
bool IsLoop(std::span<const Pnt> points, double tolerance = kTolerance) {
  return Distance(points.front(), points.back()) < tolerance;
}

// What the first, the middle and the last point of three or more tell.
enum class Layout {
  kLine,
  kBent,
  kUnclear,  // two of them are one, or they are in line while the list is no line
};

template <class Pnt>
Layout LayoutOf(std::span<const Pnt> points, bool allowLine) {
  // In a loop the closing point falls on the first, so the point before it is taken instead: nine
  // points with the ninth on the first give last = 7 and the middle 3.
  const size_t last = points.size() - (IsLoop(points) ? 2 : 1);
  auto first = points[last / 2] - points[0], second = points[last] - points[last / 2];
  // Normalize gives the former length, so steps that are too short end here, and the negated form
  // catches a NaN as well. A three-point loop also ends here, since its last is 1 and its middle
  // is point 0 itself.
  if (!(first.Normalize() >= kTolerance && second.Normalize() >= kTolerance))
    return Layout::kUnclear;
  if (!allowLine || CrossNorm(first, second) >= kTolerance) return Layout::kBent;
  // Points that run back beyond an end are on the line, but not on the piece between the ends.
  const double length = first.DotProduct(points[last] - points[0]);
  const auto isOnLine = [&](const Pnt& p) {
    // Places 0, 10 and 5 on one line give a length of 5, but the middle one lies 10 along, so the
    // list is unclear and no line is made that would miss it.
    const double along = first.DotProduct(p - points[0]);
    return CrossNorm(first, p - points[0]) <= kTolerance && -kTolerance <= along &&
           along <= length + kTolerance;
  };
  return !IsLoop(points) && std::ranges::all_of(points, isOnLine) ? Layout::kLine
                                                                  : Layout::kUnclear;
}

// Each tangent takes the place of a point.
CDtk3d_CNurbs::Ptr InterpolateAlong(Points points, int order, const Dtk_dir& start,
                                    const Dtk_dir& end) {
  // The list grows by two, so five points give seven entries and none of the given points is lost
  // to a tangent.
  points.insert(points.begin(), Dtk_pnt(points.front()));
  points.push_back(Dtk_pnt(points.back()));
  return CDtk_Interpolate(std::move(points), order, {start, end});
}

CurvePtr InterpolateWithoutTangents(std::span<const Dtk_pnt> points) {
  if (!IsLoop(points)) return CDtk_Interpolate({points.begin(), points.end()}, kCubicOrder);
  CurvePtr ring = CDtk_Interpolate({points.begin(), points.end() - 1}, kCubicOrder, {}, true);
  if (ring) ring->SetLimits(points[0], points[0]);
  return ring;
}

std::vector<Dtk_dir> UnitTangents(std::span<const Dtk_dir> tangents) {
  std::vector<Dtk_dir> units(tangents.begin(), tangents.end());
  // Afterwards a tangent has length 1 or exactly 0, which is what FreeCurve tests for. A length of
  // 0.005 becomes zero, and so does a NaN, since it fails the comparison.
  for (Dtk_dir& tangent : units) {
    if (tangent.Norm() >= kMissingTangent)
      tangent.Normalize();
    else
      tangent = {};
  }
  return units;
}

void SmoothSeam(std::vector<Dtk_dir>& tangents) {
  constexpr double kNearlyParallel = 0.1;  // a sine
  Dtk_dir &first = tangents.front(), &last = tangents.back();
  // A sine below 0.1 is a turn of less than about 5.7 degrees, and the dot product keeps out
  // tangents that point against each other. A sharper turn stays a corner.
  if (CrossNorm(first, last) < kNearlyParallel && first.DotProduct(last) > 0)
    first = last = (first + last).GetNormalized();
}

// The tangents have length 1, or 0 where they are missing.
CurvePtr FreeCurve(std::span<const Dtk_pnt> points, std::vector<Dtk_dir> tangents,
                   bool approximate) {
  constexpr size_t kMostPassedExactly = 15;
  const auto isMissing = [](const Dtk_dir& tangent) { return tangent.Norm() == 0; };
  if (isMissing(tangents.front()) || isMissing(tangents.back()))
    return InterpolateWithoutTangents(points);
  if (points.size() > kMostPassedExactly) {
    // The flag only goes into the goal: the call is made either way, and a result whose error
    // reaches the coarse tolerance is dropped in favour of the ways below.
    CDtk_ApproximationGoal goal{.enabled = approximate};
    if (IsLoop(points)) {
      SmoothSeam(tangents);
      goal.tangents = {tangents.front(), tangents.back()};
    }
    CDtk_Approximation near = CDtk_ApproximatePoints(points, goal);
    if (near.maxError < kCoarseTolerance) return std::move(near.curve);
  }
  // Here each point has its tangent. If an inner one is missing, the way below uses only the two
  // at the ends, and three points lower the order to 3.
  if (std::ranges::none_of(tangents, isMissing)) return CDtk_PiecewiseCubic(points, tangents);
  const int order = std::min(static_cast<int>(points.size()), kCubicOrder);
  return InterpolateAlong({points.begin(), points.end()}, order, tangents.front(), tangents.back());
}

// The points next to the ends go onto the tangents, so that these have a say in the layout.
void PutOnTangents(Points& points, const CDtk_EndTangents<Dtk_dir>& tangents) {
  const size_t last = points.size() - 1;
  // The guess for an end's neighbour lies this part of the way to the second point from the end.
  // If that point is 10 away, the guess is 5 out; of three points it is the opposite end, and the
  // guess is only 3 out.
  const double part = points.size() == 3 ? 0.3 : 0.5;
  const auto put = [&](size_t end, size_t place, size_t inner, const Dtk_dir& tangent) {
    points[place] = CDtk_OntoTangent(points[inner].ScaleAbout(points[end], part), points[end],
                                     tangent.GetNormalized());
  };
  if (tangents.start) put(0, 1, 2, *tangents.start);
  if (tangents.end) put(last, last - 1, last - 2, *tangents.end);
}

}  // namespace

// Goes from the plainest shape to the freest: a line, an arc, then FreeCurve. An unclear layout
// skips the last two and gives a piecewise cubic, or nothing if that is degenerate. There must be
// a tangent for each point, though it may be zero; surplus ones are ignored.
CurvePtr CDtk3d_Curve::MakeThroughPoints(std::span<const Dtk_pnt> points,
                                         std::span<const Dtk_dir> tangents, bool allowLine,
                                         bool approximate) {
  const size_t count = points.size();
  if (count < 2 || tangents.size() < count || (count == 2 && IsLoop(points))) return nullptr;
  const Layout layout = count > 2   ? LayoutOf(points, allowLine)
                        : allowLine ? Layout::kLine
                                    : Layout::kUnclear;
  if (layout == Layout::kLine) return CDtk3d_Line::Through(points.front(), points.back());
  std::vector<Dtk_dir> units = UnitTangents(tangents.first(count));
  if (layout == Layout::kUnclear) {
    CurvePtr cubic = CDtk_PiecewiseCubic(points, units);
    return cubic && !cubic->IsDegenerate() ? std::move(cubic) : nullptr;
  }
  if (count >= kFewestOnCircle) {
    if (CurvePtr arc = MakeCircleThroughPoints(points, kTolerance)) return arc;
  }
  return FreeCurve(points, std::move(units), approximate);
}

// From three points on, a copy with the neighbours of the ends moved onto the tangents decides the
// layout and is interpolated, not the given list. Unlike in MakeThroughPoints, an unclear layout
// only skips the arc.
CurvePtr CDtk3d_Curve::MakeThroughPointsWithEndTangents(std::span<const Dtk_pnt> points,
                                                        int maxOrder, bool allowLine,
                                                        const std::optional<Dtk_dir>& startTangent,
                                                        const std::optional<Dtk_dir>& endTangent) {
  const size_t count = points.size();
  if (count < 2 || (count == 2 && IsLoop(points))) return nullptr;
  if (count == 2 && allowLine) return CDtk3d_Line::Through(points[0], points[1]);
  Points places(points.begin(), points.end());
  if (count == 2) return CDtk_Interpolate(std::move(places), 2);
  if (count == 3 && IsLoop(points)) return CDtk_Interpolate(std::move(places), maxOrder);

  PutOnTangents(places, {startTangent, endTangent});
  const Layout layout = LayoutOf<Dtk_pnt>(places, allowLine);
  if (layout == Layout::kLine) return CDtk3d_Line::Through(points.front(), points.back());
  if (layout == Layout::kBent && count >= kFewestOnCircle) {
    if (CurvePtr arc = MakeCircleThroughPoints(places, kTolerance)) return arc;
  }
  if (count >= kTooManyToFit) return CDtk3d_CNurbs::FromPoles(maxOrder, std::move(places));
  return CDtk_Interpolate(std::move(places), maxOrder, {startTangent, endTangent});
}

std::unique_ptr<CDtk3d_Circle> CDtk3d_Curve::MakeCircleThroughPoints(
    std::span<const Dtk_pnt> points, double tolerance) {
  constexpr size_t kFewestInLoop = 5, kFewestWithPlaces = 6;
  const size_t count = points.size();
  if (count < 3 || (count < kFewestInLoop && IsLoop(points, tolerance))) return nullptr;
  // A loop steps back two places from its closing point, past the one that PutOnTangents may have
  // moved: nine points take 0, 3 and 6.
  const size_t last = count - (IsLoop(points, tolerance) ? 3 : 1);
  const Dtk_pnt &start = points[0], &middle = points[last / 2];
  if (std::min(Distance(start, middle), Distance(middle, points[last])) < tolerance) return nullptr;
  const std::optional<Dtk_Plane> plane =
      CDtkTools_CircleThrough3Points(start, middle, points[last]);
  if (!plane) return nullptr;

  const double radius = Distance(plane->point, start);
  // The radial limit grows with the radius, the one off the plane does not: radius 50 and
  // tolerance 0.001 allow 0.05 across the circle but 0.001 out of its plane.
  const auto isOnCircle = [&](const Dtk_pnt& point) {
    const Dtk_dir fromCentre = point - plane->point;
    return std::abs(fromCentre.Norm() - radius) <= tolerance * radius &&
           std::abs(fromCentre.DotProduct(plane->normal)) <= tolerance;
  };
  // From six points on, the second and the last but one are not checked, since they may have been
  // put onto tangents and then lie off the circle.
  if (!std::ranges::all_of(count < kFewestWithPlaces ? points : points.subspan(2, count - 4),
                           isOnCircle))
    return nullptr;
  auto arc = std::make_unique<CDtk3d_Circle>(
      CDtk3d_Circle::Arc{plane->point, start, points.back(), plane->normal});
  // More than a turn, or a way back, is no arc.
  const auto inner =
      count < kFewestWithPlaces ? points.subspan(1, count - 2) : points.subspan(2, count - 4);
  const auto paramOf = [&](const Dtk_pnt& point) { return arc->ParamOfPoint(point); };
  // The ends are left out of this test because the closing point of a loop could get the parameter
  // of the start. Equal parameters pass, but one that falls back drops the arc.
  return std::ranges::is_sorted(inner, {}, paramOf) ? std::move(arc) : nullptr;
}

std::unique_ptr<CDtk3d_CNurbs> CDtk3d_Curve::ApproximateNurbs(double tolerance) const {
  constexpr int kFallbackOrder = 3;
  if (auto cubic = CDtk_CubicAlong(*this, tolerance)) return cubic;
  const Points points = Discretize(m_start, m_end, tolerance).points;
  if (points.size() < 2) return nullptr;
  if (points.size() >= kTooManyToFit) return CDtk3d_CNurbs::FromPoles(kFallbackOrder, points);
  return InterpolateAlong(points, kFallbackOrder, DerivativeAt(m_start), DerivativeAt(m_end));
}

std::unique_ptr<CDtk2d_Curve> CDtk2d_Curve::MakeThroughPoints(std::span<const Dtk_2dpnt> points,
                                                              bool allowLine) {
  if (points.size() < 2) return nullptr;
  // Two points are asked for first because LayoutOf would call them unclear: its middle would be
  // point 0 again.
  if (allowLine && (points.size() == 2 || LayoutOf(points, true) == Layout::kLine))
    return CDtk2d_Line::Through(points.front(), points.back());
  return CDtk2d_Polygon::Make(points);
}

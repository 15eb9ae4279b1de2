// Points of the main surface on the plane z = 0.
#include <algorithm>

#include "cdtk/intersect/search/Poles.h"

namespace cdtk::search {
namespace {

constexpr int kMostSteps = 20;
// A point that is nearer to the plane lies on it.
constexpr double kOnPlane = 1e-5;
// A surface that rises less steeply is searched for a contact.
constexpr double kFlatSlope = 0.01;
// The same by the z of the product of its unit tangents: at a solution, and on the way to one.
constexpr double kLevel = 0.99, kVeryLevel = 0.999;

Dtk_pnt OnPlane(const Dtk_pnt& point) { return {point.x, point.y, 0}; }

}  // namespace

// The places nearest to the plane that were seen above and below it.
class SearchPair::Brackets {
 public:
  void Offer(const CDtk3d_SurfPoint& at) {
    Place& side = at.P.z > 0 ? m_above : m_below;
    if (std::abs(at.P.z) < side.distance) side = {at.uv, std::abs(at.P.z)};
  }
  std::optional<Dtk_2dpnt> Best() const {
    constexpr double kNear = 1e-4;
    const bool above = m_above.distance < kNear, below = m_below.distance < kNear;
    if (above && below) return Between(m_above.uv, m_below.uv);
    if (above || below) return above ? m_above.uv : m_below.uv;
    return std::nullopt;
  }

 private:
  struct Place {
    Dtk_2dpnt uv;
    double distance = kUnbounded;
  } m_above, m_below;
};

std::optional<Point> SearchPair::RefinePlanePoint(const Point& start) const {
  constexpr int kMostNewtonSteps = 10;
  const CDtk3d_Surf& surface = Surface(m_main);
  auto at = surface.EvaluateD1(start.uv[m_main]);
  if (!at) return std::nullopt;
  if (std::abs(at->P.z) < PointTolerance()) {
    const auto contact = TangencyIfLevel(*at, kLevel);
    return StorePlanePoint(start, contact.value_or(*at), contact.has_value());
  }
  Dtk_dir along = at->Du.CrossProduct(at->Dv).CrossProduct({0, 0, 1});
  if (along.Normalize() < kFlatSlope) {
    if (const auto contact = SolveContactPoint(start)) return contact;
  }

  const Dtk_pnt first = at->P;
  for (int i = 0; i < kMostNewtonSteps; ++i) {
    const double height = at->P.z;
    const auto step = Dtk_2ddir::SolveLinear({at->Du.z, at->Du.DotProduct(along)},
                                             {at->Dv.z, at->Dv.DotProduct(along)},
                                             {height, along.DotProduct(at->P - first)});
    at = step ? surface.EvaluateD1(at->uv + Dtk_2ddir(step->x, step->y)) : std::nullopt;
    if (!at) return std::nullopt;
    if (std::min(std::abs(at->P.z - height), std::abs(at->P.z)) <= PointTolerance()) break;
    if (const auto contact = TangencyIfLevel(*at, kVeryLevel))
      return StorePlanePoint(start, *contact, /*tangential=*/true);
  }
  if (!(std::abs(at->P.z) < kTolerance)) return std::nullopt;
  return StorePlanePoint(start, *at, /*tangential=*/false);
}

// Newton's method for a place where the height has no slope.
std::optional<CDtk3d_SurfPoint> SearchPair::SolvePlaneTangency(Dtk_2dpnt uv) const {
  std::optional<Record> best;
  double leastSlope = kUnbounded;
  for (int i = 0; i < kMostSteps; ++i) {
    const auto at = Surface(m_main).EvaluateD2(uv);
    if (!at) return std::nullopt;
    const double slope = InPlane(at->UnitNormal()).Norm(), height = std::abs(at->P.z);
    if (slope < leastSlope && height < kOnPlane) {
      best = at;
      leastSlope = slope;
    }
    if (slope < kTolerance && height < PointTolerance()) break;
    const auto step = Dtk_2ddir::SolveLinear({at->Duu.z, at->Duv.z}, {at->Duv.z, at->Dvv.z},
                                             {at->Du.z, at->Dv.z});
    if (!step) break;
    uv = at->uv + Dtk_2ddir(step->x, step->y);
  }
  return leastSlope < kFlatSlope ? best : std::nullopt;
}

std::optional<CDtk3d_SurfPoint> SearchPair::TangencyIfLevel(const Record& at, double limit) const {
  const bool isLevel =
      std::abs(at.Du.GetNormalized().CrossProduct(at.Dv.GetNormalized()).z) > limit;
  return isLevel ? SolvePlaneTangency(at.uv) : std::nullopt;
}

// Newton's method for the height along one parameter line.
SearchPair::PlaneWalk SearchPair::WalkToPlane(Record& at, Along free, Brackets& brackets) const {
  const CDtk3d_Surf& surface = Surface(m_main);
  double lastHeight = 0;
  for (int i = 0; i < kMostSteps; ++i) {
    SnapToRangeEnds(at, m_main);
    if (!surface.Evaluate(at, at.uv, 2)) return PlaneWalk::kFailed;
    const double height = at.P.z, slope = at.D1(free).z;
    const bool hasArrived = std::abs(height) < PointTolerance();
    if (hasArrived || std::abs(slope) < kTolerance) {
      if (const auto contact = TangencyIfLevel(at, kLevel)) {
        at = *contact;
        return PlaneWalk::kTouches;
      }
    }
    brackets.Offer(at);
    if (hasArrived || std::abs(height - std::exchange(lastHeight, height)) <= PointTolerance())
      break;
    if (std::abs(slope) < kTolerance) {
      Coordinate(at.uv, free) = Coordinate(surface.ParamOfPointNear(OnPlane(at.P), at.uv), free);
      continue;
    }
    const double denominator = slope * slope + at.D2(free, free).z * height;
    if (std::abs(denominator) < kSingular) return PlaneWalk::kStuck;
    Coordinate(at.uv, free) -= slope * height / denominator;
  }
  return std::abs(at.P.z) < kOnPlane ? PlaneWalk::kArrives : PlaneWalk::kMisses;
}

std::optional<Point> SearchPair::SolvePlaneBoundaryPoint(const Point& start, Along fixed,
                                                         int tries) const {
  Brackets brackets;
  Record at;
  for (PlaneWalk walk = PlaneWalk::kMisses; tries > 0 && walk == PlaneWalk::kMisses; --tries) {
    at.uv = start.uv[m_main];
    walk = WalkToPlane(at, Across(fixed), brackets);
    fixed = Across(fixed);
    if (walk == PlaneWalk::kFailed) return std::nullopt;
    if (walk == PlaneWalk::kTouches) return StorePlanePoint(start, at, /*tangential=*/true);
    if (walk == PlaneWalk::kArrives) return StorePlaneBoundaryPoint(start, at);
  }
  const auto uv = brackets.Best();
  if (!uv || !Surface(m_main).Evaluate(at, *uv, 1)) return std::nullopt;
  return StorePlaneBoundaryPoint(start, at);
}

std::optional<Point> SearchPair::StorePlanePoint(const Point& point, Record at,
                                                 bool tangential) const {
  SnapToRangeEnds(at, m_main);
  if (std::abs(at.P.z) > kOnPlane || HasJumped(point.uv[m_main], at.uv, m_main))
    return std::nullopt;
  auto stored = StoreOnPlane(point, at, tangential);
  if (stored && stored->IsCrossing()) stored->flags = Point::kCrossing;
  if (stored && stored->sine > 0) stored->flags = Point::kTransversal;
  return stored;
}

std::optional<Point> SearchPair::StorePlaneBoundaryPoint(Point point, Record at) const {
  SnapToRangeEnds(at, m_main);
  point.flags = Point::kOnBoundary;
  return StoreOnPlane(point, at, /*tangential=*/false);
}

// Nothing for a contact that no branch leaves.
std::optional<Point> SearchPair::StoreOnPlane(Point point, Record at, bool tangential) const {
  ReturnOverPole(Surface(m_main), at);
  point.uv[m_main] = at.uv;
  point.point = OnPlane(at.P);
  point.tangent[0] = at.UnitNormal().CrossProduct({0, 0, m_main == 0 ? 1.0 : -1.0});
  point.sine = point.tangent[0].Normalize();
  if (!tangential && point.sine >= kTouchingSine) return point;

  const CDtk3d_Surf& plane = Surface(1 - m_main);
  const auto [kind, directions] =
      Surface(m_main).TangentContactDirections(plane, {at.uv, plane.ParamOfPoint(point.point)});
  const double sine = std::exchange(point.sine, 0);
  if (directions.size() < 3) {
    if (kind != ContactKind::kOneBranch) return std::nullopt;
    point.tangent.fill(directions[0].GetNormalized());
    point.flags |= Point::kContact;
    return point;
  }
  point.tangent = {directions[0].GetNormalized(), directions[2].GetNormalized()};
  point.flags |= Point::kCrossing;
  if (const auto contact = sine > kTolerance ? SolvePlaneTangency(at.uv) : std::nullopt) {
    point.uv[m_main] = contact->uv;
    point.point = OnPlane(contact->P);
  }
  return point;
}

}  // namespace cdtk::search

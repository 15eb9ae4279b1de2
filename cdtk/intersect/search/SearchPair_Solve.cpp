// Common points of two surfaces in general position.
#include "cdtk/intersect/search/Poles.h"
#include "cdtk/tools/CDtkTools_Solve.h"

namespace cdtk::search {
namespace {

// Points that a surface's border has parted further are no common point.
constexpr double kWidestGap = 0.005;
// Below this sine of the angle between the normals, a point is examined as a contact.
constexpr double kFlatSine = 0.01;

double SineAt(const CDtk3d_PointPair& at) {
  return CrossNorm(at[0].UnitNormal(), at[1].UnitNormal());
}

void StoreRecords(Point& point, const CDtk3d_PointPair& at) {
  point.uv = ParamsOf(at);
  point.tangent[0] = at[0].UnitNormal().CrossProduct(at[1].UnitNormal());
  point.sine = point.tangent[0].Normalize();
}

// Contacts

std::optional<CDtk3d_PointPair> Evaluated(const SearchPair& pair, const CDtk3d_ParamPair& uv) {
  const auto first = pair.Surface(0).EvaluateD2(uv[0]), second = pair.Surface(1).EvaluateD2(uv[1]);
  if (!first || !second) return std::nullopt;
  return CDtk3d_PointPair{*first, *second};
}

void MoveToFoot(const CDtk3d_Surf& surface, CDtk3d_SurfPoint& at, const Dtk_pnt& point) {
  surface.Evaluate(at, surface.ParamOfPointNear(point, at.uv), 2);
}

// False when neither surface is a plane.
bool FollowOnPlane(const SearchPair& pair, CDtk3d_PointPair& at) {
  const size_t side = pair.IsPlane(0) ? 0 : 1;
  if (pair.IsPlane(side)) MoveToFoot(pair.Surface(side), at[side], at[1 - side].P);
  return pair.IsPlane(side);
}

void FaceEachOther(const SearchPair& pair, CDtk3d_PointPair& at) {
  if (FollowOnPlane(pair, at)) return;
  if (CrossNorm((at[1].P - at[0].P).GetNormalized(), at[0].UnitNormal()) <= kTolerance) return;
  const Dtk_pnt middle = Between(at[0].P, at[1].P);
  for (const size_t side : {0u, 1u}) MoveToFoot(pair.Surface(side), at[side], middle);
}

// From the first point to the second. Points that all but coincide are pulled apart along the
// normal, so that the equations still ask for parallel normals.
Dtk_dir Separation(const CDtk3d_PointPair& at) {
  constexpr double kCoincident = 1e-5;
  const Dtk_dir way = at[1].P - at[0].P;
  if (way.Norm() >= kCoincident) return way;
  const Dtk_dir first = at[0].UnitNormal(), second = at[1].UnitNormal();
  const Dtk_dir mean =
      (first.DotProduct(second) < 0 ? first - second : first + second).GetNormalized();
  return way.DotProduct(mean) > 0 ? way + mean : way - mean;
}

// Along parameter lines that run together on both surfaces the contact isn't determined.
std::vector<Param> ContactUnknowns(const CDtk3d_PointPair& at) {
  for (const Along first : kBothDirections) {
    for (const Along second : kBothDirections) {
      if (CrossNorm(at[0].D1(first), at[1].D1(second)) < kTolerance)
        return {{0, Across(first)}, {1, Across(second)}};
    }
  }
  return {kPairParams.begin(), kPairParams.end()};
}

// Newton's step towards a separation that is square to both surfaces.
std::optional<CDtk3d_ParamPair> StepToContact(const CDtk3d_PointPair& at) {
  constexpr double kSquareOfSmallestPivot = 1e-10;
  const Dtk_dir way = Separation(at);
  const std::vector<Param> unknowns = ContactUnknowns(at);
  std::vector<double> matrix, values;
  for (const Param row : unknowns) {
    const CDtk3d_SurfPoint& own = at[row.surface];
    values.push_back(way.DotProduct(own.D1(row.along)));
    for (const Param column : unknowns) {
      const double slide = own.D1(row.along).DotProduct(at[column.surface].D1(column.along));
      const double bend =
          row.surface == column.surface ? way.DotProduct(own.D2(row.along, column.along)) : 0;
      matrix.push_back(column.surface == 0 ? bend - slide : bend + slide);
    }
  }
  const auto inverse = CDtkTools_GaussJordan(matrix, unknowns.size(), kSquareOfSmallestPivot);
  if (!inverse) return std::nullopt;
  const std::vector<double> step = CDtkTools_MatVecMul(inverse->matrix, values, unknowns.size());
  CDtk3d_ParamPair uv = ParamsOf(at);
  for (size_t i = 0; i < unknowns.size(); ++i) ValueOf(uv, unknowns[i]) -= step[i];
  return uv;
}

struct BestContact {
  CDtk3d_PointPair at;
  double sine = kUnbounded, distance = kUnbounded;

  void Offer(const CDtk3d_PointPair& other) {
    const BestContact offer{other, SineAt(other), Distance(other[0].P, other[1].P)};
    if (offer.sine + offer.distance < sine + distance) *this = offer;
  }
};

}  // namespace

std::optional<CDtk3d_PointPair> SearchPair::SolveTangentContact(
    const CDtk3d_ParamPair& start) const {
  constexpr int kMostSteps = 20;
  constexpr double kParallelSine = 1e-6, kWidestContact = 1e-4;
  BestContact best;
  std::optional<CDtk3d_ParamPair> uv = start;
  for (int i = 0; uv && i < kMostSteps; ++i) {
    auto at = Evaluated(*this, *uv);
    if (!at) return std::nullopt;
    if (SineAt(*at) < kParallelSine) FollowOnPlane(*this, *at);
    best.Offer(*at);
    if (best.sine < kTolerance && best.distance < PointTolerance()) break;
    uv = StepToContact(*at);
    if (uv) continue;
    FaceEachOther(*this, *at);
    best.Offer(*at);
  }
  if (best.sine < kFlatSine && best.distance < kWidestContact) return best.at;
  return std::nullopt;
}

std::optional<Point> SearchPair::RefinePointTwoSurfaces(const Point& start) const {
  const auto at = Surface(0).RefineSurfSurfPoint(Surface(1), start.uv, PointTolerance());
  return at ? StorePoint(start, *at, SineAt(*at) < kFlatSine) : std::nullopt;
}

std::optional<Point> SearchPair::SolveConstrainedPoint(const Point& start, Param fixed) const {
  const CDtk3d_Surf &first = Surface(0), &second = Surface(1);
  if (const auto held =
          first.SolveSurfSurfPointOnBoundary(second, start.uv, fixed, PointTolerance()))
    return StoreBoundaryPoint(start, held->points, held->fixed);
  if (const auto touching = first.SolveSurfSurfPoint(second, start.uv, PointTolerance()))
    return StoreBoundaryPoint(start, *touching, fixed);
  return std::nullopt;
}

std::optional<Point> SearchPair::StorePoint(Point point, Records at, bool tangential) const {
  const std::array snapped{SnapToRangeEnds(at[0], 0), SnapToRangeEnds(at[1], 1)};
  if (HasJumped(point.uv[0], at[0].uv, 0) || HasJumped(point.uv[1], at[1].uv, 1))
    return std::nullopt;
  if (!tangential && snapped[0] != snapped[1]) {
    const size_t side = snapped[0] ? 1 : 0;
    at[side] = Surface(side).InvertPoint(at[1 - side].P, at[side].uv, kTolerance, 1).at;
  }
  if (!tangential && Distance(at[0].P, at[1].P) > kWidestGap) return std::nullopt;

  ReturnOverPoles(m_setting.surfaces, at);
  StoreRecords(point, at);
  point.point = Between(at[0].P, at[1].P);
  if (!tangential && point.sine >= kTouchingSine) {
    point.flags = Point::kTransversal;
    return point;
  }
  const ContactKind kind = StoreContact(point);
  if (kind == ContactKind::kTwoBranches) point.flags = Point::kCrossing;
  if (kind == ContactKind::kOneBranch) point.flags |= Point::kContact;
  return point;
}

std::optional<Point> SearchPair::StoreBoundaryPoint(Point point, Records at, Param fixed) const {
  const std::array snapped{SnapToRangeEnds(at[0], 0), SnapToRangeEnds(at[1], 1)};
  if ((snapped[0] || snapped[1]) && Distance(at[0].P, at[1].P) > kWidestGap) return std::nullopt;
  ReturnOverPoles(m_setting.surfaces, at);
  StoreRecords(point, at);
  point.point = at[fixed.surface].P;
  point.flags = Point::kOnBoundary;
  if (point.sine >= kFlatSine) return point;
  const bool isCrossing = StoreContact(point) == ContactKind::kTwoBranches;
  point.flags |= isCrossing ? Point::kCrossing : Point::kContact;
  return point;
}

// Gives the point the directions in which branches leave it, and moves a crossing to its true
// place.
ContactKind SearchPair::StoreContact(Point& point) const {
  const auto [kind, directions] = Surface(0).TangentContactDirections(Surface(1), point.uv);
  const double sine = std::exchange(point.sine, 0);
  if (directions.size() < 3) {
    if (kind != ContactKind::kOneBranch) return ContactKind::kUnknown;
    point.tangent.fill(directions[0].GetNormalized());
    return kind;
  }
  const auto alignment = [&](size_t i) {
    return std::abs(directions[i].DotProduct(directions[0]));
  };
  point.tangent = {directions[0], directions[alignment(2) <= alignment(1) ? 2 : 1]};
  if (const auto at = sine > kTolerance ? SolveTangentContact(point.uv) : std::nullopt) {
    point.uv = ParamsOf(*at);
    point.point = Between((*at)[0].P, (*at)[1].P);
  }
  return ContactKind::kTwoBranches;
}

}  // namespace cdtk::search

#include "cdtk/intersect/search/SearchPair.h"

#include <algorithm>

#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"
#include "numeric/PeriodicValue.h"

namespace cdtk::search {
namespace {

constexpr std::array<size_t, 2> kBothSides{0, 1};

// The values of one parameter over which a surface passes through a box, and a tenth more.
Dtk_Range StretchCovering(const CDtk3d_Surf& surface, Along along, const CDtk3d_Box& box) {
  constexpr double kReachWithoutBox = 1e5, kGrowth = 0.1;
  if (!box.IsBounded()) return {-kReachWithoutBox, kReachWithoutBox};
  double low = kUnbounded, high = -kUnbounded;
  for (const Dtk_pnt& corner : box.GetCorners()) {
    // The corners' feet on a cone may all lie beyond the heights at which it passes the box.
    const double value = surface.Kind() == CDtk3d_Kind::kCone
                             ? surface.GetPosition()->ToLocal(corner).z
                             : Coordinate(surface.ParamOfPoint(corner), along);
    low = std::min(low, value);
    high = std::max(high, value);
  }
  const double margin = std::max(kGrowth * (high - low), kCoarseTolerance);
  return {low - margin, high + margin};
}

}  // namespace

SearchPair::SearchPair(const Setting& setting)
    : m_setting(setting), m_sameSurface(setting.surfaces[0] == setting.surfaces[1]) {
  const auto partner = std::ranges::find_if(kBothSides, [&](size_t side) {
    return IsPlane(side) && std::abs(Offset(side)) < kTolerance;
  });
  m_hasPlanePartner = partner != kBothSides.end();
  if (!m_hasPlanePartner || !setting.allowPlaneFrame) return;
  const auto& plane = static_cast<const CDtk3d_Plan&>(Surface(*partner));
  if (plane.HasBoundedRange() && !setting.fullSurfaces) return;

  const auto [origin, axes] = plane.GetPlacement();
  m_frame = {origin, axes};
  m_main = 1 - *partner;
  for (const size_t side : kBothSides) {
    Own(side).Translate(-Dtk_dir(origin));
    Own(side).Transform(axes.Transposed());
  }
}

CDtk3d_Surf& SearchPair::Own(size_t side) {
  if (!m_clones[side]) m_clones[side] = Surface(side).Clone();
  m_setting.surfaces[side] = m_clones[side].get();
  return *m_clones[side];
}

void SearchPair::BoundRanges() {
  for (const Param param : Params()) {
    const CDtk3d_ParamRange range = Range(param);
    if (range.IsFinite()) continue;
    const CDtk3d_Box box =
        InPlaneFrame() ? CDtk3d_Box() : Surface(1 - param.surface).GetBoundingBox();
    const Dtk_Range stretch = StretchCovering(Surface(param.surface), param.along, box);
    const double from = std::max(range.min, stretch.start), to = std::min(range.max, stretch.end);
    if (from < to) Own(param.surface).SetRange(param.along, from, to);
  }
}

bool SearchPair::HasOffset() const {
  return std::abs(Offset(0)) > kTolerance || std::abs(Offset(1)) > kTolerance;
}

// The frame

std::span<const size_t> SearchPair::Sides() const {
  return std::span(kBothSides).subspan(m_main, InPlaneFrame() ? 1 : 2);
}

std::span<const Param> SearchPair::Params() const {
  return std::span(kPairParams).subspan(2 * m_main, 2 * Sides().size());
}

Dtk_pnt SearchPair::ToFrame(const Dtk_pnt& point) const {
  if (!m_frame) return point;
  return (point - m_frame->origin).MultiplyByMatrix(m_frame->axes);
}

void SearchPair::MoveBack(CDtk3d_Curve& curve) const {
  if (!m_frame) return;
  curve.Transform(m_frame->axes);
  curve.Translate(Dtk_dir(m_frame->origin));
}

// Parameters

bool SearchPair::IsClosed(Param param) const {
  const CDtk3d_ParamRange& range = Range(param);
  return range.HasSeam() && std::abs(range.Length() - range.WrapLength()) < kTolerance;
}

bool SearchPair::IsOutside(const CDtk3d_ParamPair& uv, Param param) const {
  const double value = ValueOf(uv, param);
  return value < Range(param).min - kTolerance || value > Range(param).max + kTolerance;
}

std::optional<double> SearchPair::ReachedBound(const CDtk3d_ParamPair& uv, Param param) const {
  const CDtk3d_ParamRange& range = Range(param);
  if (ValueOf(uv, param) < range.min + kTolerance) return range.min;
  if (ValueOf(uv, param) > range.max - kTolerance) return range.max;
  return std::nullopt;
}

CDtk3d_ParamPair SearchPair::ParamsBetween(CDtk3d_ParamPair from, const CDtk3d_ParamPair& to,
                                           double share) const {
  for (const Param param : Params()) {
    const CDtk3d_ParamRange& range = Range(param);
    double& value = ValueOf(from, param);
    double way = ValueOf(to, param) - value;
    const bool isClosed = IsClosed(param);
    const double length = range.Length();
    if (isClosed && std::abs(way) >= length / 2 && std::abs(way) <= length - kTolerance)
      way -= std::copysign(length, way);
    value += share * way;
    value = isClosed ? PeriodicValue(value, range.min, range.max)
                     : std::min(std::max(value, range.min), range.max);
  }
  return from;
}

bool SearchPair::SnapToParamBoundary(Point& point) const {
  if (point.Has(Point::kOnBoundary)) return true;
  for (const size_t side : Sides()) {
    for (const auto end : {&CDtk3d_ParamRange::min, &CDtk3d_ParamRange::max}) {
      for (const Along along : kBothDirections) {
        const double bound = Surface(side).Range(along).*end;
        double& value = Coordinate(point.uv[side], along);
        if (std::abs(value - bound) >= kTolerance) continue;
        value = bound;
        point.flags |= Point::kOnBoundary;
        return true;
      }
    }
  }
  return false;
}

// Analytic surfaces go on beyond their ranges, and are left alone. A record that moves is
// evaluated anew.
bool SearchPair::SnapToRangeEnds(Record& at, size_t side) const {
  if (Surface(side).IsAnalytic()) return false;
  Dtk_2dpnt uv = at.uv;
  for (const Along along : kBothDirections) {
    if (const auto bound = ReachedBound({uv, uv}, {side, along})) Coordinate(uv, along) = *bound;
  }
  if (uv.x == at.uv.x && uv.y == at.uv.y) return false;
  Surface(side).Evaluate(at, uv, 1);
  at.uv = uv;
  return true;
}

// A solver that goes further than half a range has left the branch.
bool SearchPair::HasJumped(const Dtk_2dpnt& from, const Dtk_2dpnt& to, size_t side) const {
  return std::ranges::any_of(kBothDirections, [&](Along along) {
    return std::abs(Coordinate(to - from, along)) > Surface(side).Range(along).Length() / 2;
  });
}

Dtk_dir SearchPair::NormalProduct(const CDtk3d_ParamPair& uv) const {
  std::array<Dtk_dir, 2> normals{{{0, 0, 1}, {0, 0, 1}}};
  for (const size_t side : Sides()) normals[side] = Surface(side).Normal(uv[side]);
  return normals[0].CrossProduct(normals[1]);
}

// Solvers

std::optional<Point> SearchPair::RefinePoint(const Point& start) const {
  return InPlaneFrame() ? RefinePlanePoint(start) : RefinePointTwoSurfaces(start);
}

std::optional<Point> SearchPair::SolveBoundaryPoint(const Point& start, Param fixed,
                                                    int tries) const {
  return InPlaneFrame() ? SolvePlaneBoundaryPoint(start, fixed.along, tries)
                        : SolveConstrainedPoint(start, fixed);
}

std::optional<Point> SearchPair::SolveContactPoint(const Point& start) const {
  if (InPlaneFrame()) {
    const auto at = SolvePlaneTangency(start.uv[m_main]);
    return at ? StorePlanePoint(start, *at, /*tangential=*/true) : std::nullopt;
  }
  const auto at = SolveTangentContact(start.uv);
  return at ? StorePoint(start, *at, /*tangential=*/true) : std::nullopt;
}

}  // namespace cdtk::search

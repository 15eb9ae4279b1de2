#include "cdtk/surfaces/CDtk3d_Surf.h"

#include <algorithm>

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves/CDtk3d_Curve.h"

using cdtk::Coordinate;
using cdtk::kTolerance;

namespace {

bool AreAlike(const CDtk3d_ParamRange& a, const CDtk3d_ParamRange& b) {
  constexpr double kSameParameter = 1e-5;
  const auto same = [](double x, double y) { return std::abs(x - y) <= kSameParameter; };
  return a.closed == b.closed && a.IsPeriodic() == b.IsPeriodic() &&
         a.startIsPoint == b.startIsPoint && a.endIsPoint == b.endIsPoint && same(a.min, b.min) &&
         same(a.max, b.max) && same(a.period, b.period);
}

}  // namespace

std::unique_ptr<CDtk3d_Surf> CDtk3d_Surf::CloneOnRange(const CDtk2d_Box& box, bool) const {
  auto clone = Clone();
  for (const Along along : kBothDirections)
    clone->SetRange(along, Coordinate(box.min, along), Coordinate(box.max, along));
  return clone;
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Surf::CloneExtended(const CDtk3d_Margins& margins,
                                                        const Dtk_2dpnt&, bool) const {
  CDtk2d_Box box = GetExactParamBox();
  const Dtk_2dpnt from = box.min - margins.before, to = box.max + margins.after;
  for (const Along along : kBothDirections) {
    const double a = Coordinate(from, along), b = Coordinate(to, along);
    if (std::abs(b - a) < kTolerance) continue;
    Coordinate(box.min, along) = std::min(a, b);
    Coordinate(box.max, along) = std::max(a, b);
  }
  return CDtk3d_Surf::CloneOnRange(box);
}

void CDtk3d_Surf::CopySurfaceData(const CDtk3d_Surf& source) {
  m_ranges = source.m_ranges;
  m_offset = source.m_offset;
  m_grid = source.m_grid;
  m_box = source.m_box;
}

bool CDtk3d_Surf::IsEqual(const CDtk3d_Abs& other, double tolerance) const {
  if (!CDtk3d_Abs::IsEqual(other, tolerance)) return false;
  const auto& surface = static_cast<const CDtk3d_Surf&>(other);
  return std::ranges::equal(m_ranges, surface.m_ranges, AreAlike) &&
         std::abs(m_offset - surface.m_offset) < tolerance;
}

void CDtk3d_Surf::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk3d_Abs::Write(file, owners);
  const auto& [u, v] = m_ranges;
  file.WriteInt2(u.intervals, v.intervals);
  file.WriteBool2(u.closed, v.closed);
  file.WriteBool2(u.IsPeriodic(), v.IsPeriodic());
  file.WriteBool2(u.startIsPoint, u.endIsPoint);
  file.WriteBool2(v.startIsPoint, v.endIsPoint);
  file.WriteDouble2(u.period, v.period);
  file.WriteDouble2(u.step, v.step);
  file.WriteDouble2(u.min, u.max);
  file.WriteDouble2(v.min, v.max);
  file.WriteDouble(m_offset);
}

CDtk2d_Box CDtk3d_Surf::BoxOfRanges(double margin) const {
  CDtk2d_Box box;
  box.AddPoint({Range(kU).min, Range(kV).min});
  box.AddPoint({Range(kU).max, Range(kV).max});
  box.Enlarge(margin);
  return box;
}

CDtk3d_Surf::Curves CDtk3d_Surf::ProjectOnPlane(const Dtk_Plane& plane, bool keepRange,
                                                double tolerance) const {
  return Outline(plane, keepRange, tolerance);
}

CDtk3d_Surf::Curves CDtk3d_Surf::ProjectOnPlane(const Dtk_Plane& plane) const {
  return Outline(plane, false, kTolerance);
}

CDtk3d_Surf::Curves CDtk3d_Surf::Outline(const Dtk_Plane&, bool, double) const { return {}; }

void CDtk3d_Surf::SetOffset(double distance) {
  if (distance != m_offset) ClearSampleGrid();
  m_offset = distance;
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Surf::OffsetExact(double) const { return nullptr; }

std::unique_ptr<CDtk3d_Surf> CDtk3d_Surf::MakeDraftSurface(const CDtk3d_Axis1&, double) const {
  return nullptr;
}

CDtk3d_ParamMap CDtk3d_Surf::GetParamMapTo(const CDtk3d_Surf&) const { return {}; }

// A negative factor turns an analytic surface's frame over, and with it one parameter.
std::optional<Dtk_2ddir> CDtk3d_Surf::GetParamScaleFactors(double factor) const {
  switch (Kind()) {
    case CDtk3d_Kind::kPlan:
    case CDtk3d_Kind::kCylinder:
      return Dtk_2ddir(std::abs(factor), factor);
    case CDtk3d_Kind::kCone:
      return Dtk_2ddir(1, factor);
    case CDtk3d_Kind::kSphere:
    case CDtk3d_Kind::kTorus:
      if (factor > 0) return std::nullopt;
      return Dtk_2ddir(-1, 1);
    case CDtk3d_Kind::kSExtrud:
      return Dtk_2ddir(factor, 1);
    default:
      return std::nullopt;
  }
}

std::optional<CDtk3d_ParamMap> CDtk3d_Surf::GetReverseParamMap() const {
  const CDtk2d_Matrix backInU({-1, 0}, {0, 1}), backInV({1, 0}, {0, -1});
  switch (Kind()) {
    case CDtk3d_Kind::kPlan:
    case CDtk3d_Kind::kCylinder:
    case CDtk3d_Kind::kCone:
      return CDtk3d_ParamMap{backInV, {}};
    case CDtk3d_Kind::kSphere:
      return CDtk3d_ParamMap{backInU, {}};
    case CDtk3d_Kind::kTorus:
      return CDtk3d_ParamMap{backInU, {cdtk::kTwoPi, 0}};
    default:
      return std::nullopt;
  }
}

bool CDtk_IsCurveBounded(const CDtk3d_Curve& curve) {
  return curve.Kind() != CDtk3d_Kind::kLine || curve.HasFiniteRange();
}

int CDtkTools_CircleSegmentCount(double radius) {
  constexpr double kSagitta = 0.05, kSmallRadius = 0.4, kLargeRadius = 300;
  if (!(radius >= kSmallRadius)) return 6;
  if (radius > kLargeRadius) return 180;
  return static_cast<int>(cdtk::kPi / std::acos(1 - kSagitta / radius));
}

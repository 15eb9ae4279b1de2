#include "cdtk/intersect/pairs/Section.h"

#include <algorithm>

#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/curves2d/CDtk2d_Polygon.h"
#include "cdtk/nurbs/fit/ThroughPoints.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"

namespace cdtk::section {

// The surfaces

Section::Section(const IntersectionRequest& request)
    : m_setting{request.surfaces, request.offsets, request.tolerance},
      m_fullSurfaces(request.fullSurfaces) {
  if (Surface(kMinor).Kind() > Surface(kMajor).Kind()) ExchangeSides();
}

void Section::ExchangeSides() {
  std::ranges::reverse(m_setting.surfaces);
  std::ranges::reverse(m_setting.offsets);
  m_exchanged = !m_exchanged;
}

void Section::ExtendMajorSurface() {
  if (!m_fullSurfaces) return;
  m_extended = Surface(kMajor).Clone();
  m_extended->ResetParamRange();
  m_extended->ResetParamRangeFromExtendedBox();
  m_setting.surfaces[kMajor] = m_extended.get();
}

Dtk_Plane Section::Plane() const { return As<CDtk3d_Plan>(kMinor).AsPlane(); }

Dtk_Range Section::RangeOf(Side side, Along along) const {
  return {Surface(side).Range(along).min, Surface(side).Range(along).max};
}

Dtk_Range Section::RangeOr(const Dtk_Range& full, Side side, Along along) const {
  return m_fullSurfaces ? full : RangeOf(side, along);
}

double Section::Turn(Side side, Along along) const {
  switch (Surface(side).Kind()) {
    case CDtk3d_Kind::kCylinder:
      return along == kU ? kTwoPi * As<CDtk3d_Cylinder>(side).Radius() : 0;
    case CDtk3d_Kind::kCone:
      return along == kU ? kTwoPi : 0;
    case CDtk3d_Kind::kSphere:
      return along == kV ? kTwoPi : 0;
    case CDtk3d_Kind::kTorus:
      return kTwoPi;
    default:
      return 0;
  }
}

// Points and directions

Dtk_2dpnt Section::ParamOf(Side side, const Dtk_pnt& point) const {
  Dtk_2dpnt uv = Surface(side).ParamOfPoint(point);
  for (const Along along : kBothDirections) {
    const double period = Surface(side).Range(along).period;
    if (period > 0 && IsZero(std::remainder(Coordinate(uv, along), period)))
      Coordinate(uv, along) = 0;
  }
  return uv;
}

CDtk3d_ParamPair Section::ParamsOf(const Dtk_pnt& point) const {
  return {ParamOf(kMinor, point), ParamOf(kMajor, point)};
}

Dtk_2dpnt Section::Unwrapped(Side side, Dtk_2dpnt uv, const Dtk_2dpnt& near) const {
  for (const Along along : kBothDirections) {
    const double turn = Turn(side, along);
    if (turn > 0) Coordinate(uv, along) -= turn * std::round(Coordinate(uv - near, along) / turn);
  }
  return uv;
}

Dtk_dir Section::Sense(const CDtk3d_ParamPair& uv) const {
  const auto normal = [&](Side side) { return Surface(side).Normal(uv[side]); };
  return InCallersOrder(normal(kMinor).CrossProduct(normal(kMajor))).GetNormalized();
}

bool Section::RunsBackwards(const CDtk3d_Curve& curve) const {
  const double middle = ParamAtShare(curve, 0.5);
  return curve.DerivativeAt(middle).DotProduct(Sense(ParamsOf(curve.PointAt(middle)))) < 0;
}

// Lines and iso-curves

std::unique_ptr<CDtk2d_Curve> Section::PlaneParamLine(Side side, const Dtk_Axis& line) const {
  const CDtk3d_Axis3& frame = As<CDtk3d_Plan>(side).Position();
  const Dtk_2ddir direction(line.direction.DotProduct(frame.X), line.direction.DotProduct(frame.Y));
  const Dtk_2dpnt origin = InPlane(frame.ToLocal(line.point));
  return std::make_unique<CDtk2d_Line>(origin, direction);
}

Result Section::LineResult(const Dtk_Axis& line, uint32_t flags) const {
  Result result{std::make_unique<CDtk3d_Line>(line.point, line.direction), {}, flags};
  for (const Side side : kBothSides) {
    if (Surface(side).Kind() == CDtk3d_Kind::kPlan) {
      result.pcurves[side] = PlaneParamLine(side, line);
      continue;
    }
    const bool rises = line.direction.DotProduct(Surface(side).GetPosition()->Z) > 0;
    result.pcurves[side] =
        std::make_unique<CDtk2d_Line>(ParamOf(side, line.point), Dtk_2ddir(0, rises ? 1 : -1));
  }
  return result;
}

Result Section::IsoResult(IsoLine line, uint32_t flags) const {
  auto& [side, fixed, value, run] = line;
  Result result{Surface(side).IsoCurve(fixed, value, run.start, run.end), {}, flags};
  if (!result.curve) return result;
  if (result.curve->IsClosed()) result.flags |= Result::kClosed;
  if (!(flags & Result::kContact)) {
    const double middle = ParamAtShare(*result.curve, 0.5);
    CDtk3d_ParamPair uv;
    uv[side] = Uv(fixed, value, run.Middle());
    uv[Opposite(side)] = ParamOf(Opposite(side), result.curve->PointAt(middle));
    if (result.curve->DerivativeAt(middle).DotProduct(Sense(uv)) < 0) {
      result.curve->Reverse();
      std::swap(run.start, run.end);
    }
  }
  result.pcurves[side] =
      CDtk2d_Line::Through(Uv(fixed, value, run.start), Uv(fixed, value, run.end));
  return result;
}

Result Section::IsoResultInPlane(Along fixed, double value, const Dtk_Range& run,
                                 uint32_t flags) const {
  Result result = IsoResult({kMajor, fixed, value, run}, flags);
  if (result.curve)
    result.pcurves[kMinor] = Surface(kMinor).ProjectCurve(*result.curve, Tolerance(), kTolerance);
  return result;
}

std::unique_ptr<CDtk2d_Curve> Section::LineAlong(Side side, Along along, const CDtk3d_Curve& arc,
                                                 double length) const {
  const Dtk_2dpnt start = ParamOf(side, arc.StartPoint());
  const auto at = Surface(side).EvaluateD1(start);
  if (!at) return nullptr;
  const bool rises = at->D1(along).DotProduct(arc.DerivativeAt(arc.Start())) > 0;
  return CDtk2d_Line::Through(start, start + Dtk_2ddir(Uv(along, rises ? length : -length, 0)));
}

// Sampled branches

int StepCount(double radius, double angle, int least) {
  constexpr double kGap = 0.02;
  if (!(radius > kGap)) return least;
  const double step = std::acos(1 - kGap / radius);
  const int most = kMostIntervals * std::max(1, static_cast<int>(angle / (kPi / 2)));
  return step > 0 ? CountOf(angle / step + 0.5, least, most) : most;
}

Seeds Section::SeedsAt(std::span<const Dtk_pnt> points) const {
  Seeds seeds;
  seeds.reserve(points.size());
  for (size_t i = 0; i < points.size(); ++i) {
    CDtk3d_ParamPair uv = ParamsOf(points[i]);
    for (const Side side : kBothSides) {
      if (i > 0) uv[side] = Unwrapped(side, uv[side], seeds.back().uv[side]);
    }
    const size_t chordEnd = std::max<size_t>(i, 1);
    const Dtk_dir chord = points.size() > 1 ? points[chordEnd] - points[chordEnd - 1] : Dtk_dir();
    seeds.push_back({uv, points[i], TurnedAlong(Sense(uv), chord)});
  }
  return seeds;
}

void SetEndTangents(Seeds& seeds, const Dtk_dir& first, const Dtk_dir& last) {
  const size_t end = seeds.size() - 1;
  seeds[0].tangent = TurnedAlong(first.GetNormalized(), seeds[1].point - seeds[0].point);
  seeds[end].tangent = TurnedAlong(last.GetNormalized(), seeds[end].point - seeds[end - 1].point);
}

std::unique_ptr<CDtk3d_Curve> CubicThrough(std::span<const CDtkIntSf_Point> seeds) {
  std::vector<Dtk_pnt> points;
  std::vector<Dtk_dir> tangents;
  for (const CDtkIntSf_Point& seed : seeds) {
    points.push_back(seed.point);
    tangents.push_back(seed.tangent);
  }
  return CDtk_PiecewiseCubic(points, tangents);
}

std::unique_ptr<CDtk2d_Curve> PolygonThrough(const Seeds& seeds, Side side) {
  std::vector<Dtk_2dpnt> points;
  for (const CDtkIntSf_Point& seed : seeds) points.push_back(seed.uv[side]);
  return CDtk2d_Polygon::Make(points);
}

Result Section::Traced(const Seeds& seeds, uint32_t flags) const {
  Result result = CDtkIntSf_Tracer(m_setting, seeds).TakeResult();
  if (!result.IsComplete())
    result = {CubicThrough(seeds), {PolygonThrough(seeds, kMinor), PolygonThrough(seeds, kMajor)}};
  result.flags = flags;
  return result;
}

Result Section::Retraced(Result rough) const {
  if (!rough.IsComplete()) return rough;
  Result traced =
      CDtkIntSf_Tracer(m_setting, *rough.curve, {rough.pcurves[0].get(), rough.pcurves[1].get()})
          .TakeResult();
  traced.flags = rough.flags;
  return std::move(traced.IsComplete() ? traced : rough);
}

// Adding results

bool Section::AddResult(Result result) {
  if (!result.IsComplete()) return false;
  for (const Side side : kBothSides) result.pcurves[side]->SetPeriods(Surface(side).GetPeriods());
  m_results.push_back(std::move(result));
  return true;
}

bool Section::AddOriented(Result result) {
  if (result.IsComplete() && RunsBackwards(*result.curve)) result.Reverse();
  return AddResult(std::move(result));
}

bool Section::IsOnSeam(const Result& result, Side side, Along along) const {
  return result.IsComplete() && IsZero(Coordinate(result.pcurves[side]->PointAt(0), along));
}

Result Section::AcrossSeam(const Result& result, Side side, Along along) const {
  Result copy = result.Clone();
  copy.pcurves[side]->Translate(Dtk_2ddir(Uv(along, Turn(side, along), 0)));
  return copy;
}

bool Section::AddWithSeamCopy(Result result, Side side, Along along) {
  Result copy = IsOnSeam(result, side, along) ? AcrossSeam(result, side, along) : Result();
  const bool added = AddResult(std::move(result));
  AddResult(std::move(copy));
  return added;
}

std::vector<Result> Section::TakeResults() && {
  if (m_exchanged) {
    for (Result& result : m_results) std::ranges::reverse(result.pcurves);
  }
  return std::move(m_results);
}

}  // namespace cdtk::section

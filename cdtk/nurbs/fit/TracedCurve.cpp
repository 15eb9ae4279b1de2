// The curve of a point in a frame that slides along a path.
#include <algorithm>
#include <cmath>
#include <utility>

#include "cdtk/curves/CurveSampling.h"
#include "cdtk/nurbs/fit/PoleInterpolation.h"
#include "cdtk/nurbs/fit/SweptCurves.h"

namespace {

using namespace cdtk;

struct Frame {
  double t = 0;
  Dtk_pnt origin;
  Dtk_dir tangent, normal;

  // By the shortest turn.
  Frame TurnedTo(const Dtk_dir& newTangent) const {
    const Dtk_dir axis = tangent.CrossProduct(newTangent);
    const double angle = std::atan2(axis.Norm(), tangent.DotProduct(newTangent));
    const Dtk_dir turned = axis.Norm() > kTolerance ? normal.Rotate(axis, angle) : normal;
    return {t, origin, newTangent,
            newTangent.CrossProduct(turned).GetNormalized().CrossProduct(newTangent)};
  }

  Frame SlidTo(const CDtk3d_Curve& path, double param) const {
    Dtk_dir along = path.DerivativeAt(param);
    const Frame turned = along.Normalize() > 0 ? TurnedTo(along) : *this;
    return {param, path.PointAt(param), turned.tangent, turned.normal};
  }

  Dtk_pnt Place(const Dtk_pnt& local) const {
    return origin + local.x * normal + local.y * tangent.CrossProduct(normal) + local.z * tangent;
  }
};

std::vector<Frame> FramesAlong(const CDtk3d_Curve& path, const Dtk_dir& normal) {
  constexpr double kSampling = 0.0005;
  constexpr int kFewestSteps = 4;
  if (const auto* nurbs = path.As<CDtk3d_CNurbs>()) nurbs->ClearAuxiliaryPoints();
  std::vector<double> params = path.Discretize(path.Start(), path.End(), kSampling).params;
  if (params.size() <= kFewestSteps) params = EvenSamples(path, path.Range(), kFewestSteps).params;
  std::vector<Frame> frames{
      {params[0], path.PointAt(params[0]), path.DerivativeAt(params[0]).GetNormalized(), normal}};
  for (size_t i = 1; i < params.size(); ++i)
    frames.push_back(frames.back().SlidTo(path, params[i]));
  return frames;
}

// Two at least, the outer ones exactly at the ends of the range.
std::vector<Frame> FramesWithin(const std::vector<Frame>& all, const CDtk3d_Curve& path,
                                const Dtk_Range& range) {
  const auto lastUpTo = [&](double t) {
    return std::ranges::lower_bound(all.begin() + 1, all.end(), t + kTolerance, {}, &Frame::t) - 1;
  };
  auto first = lastUpTo(range.start), last = lastUpTo(range.end);
  if (first == last && last + 1 != all.end()) ++last;
  if (first == last) --first;
  std::vector<Frame> frames(first, last + 1);
  frames.front() = frames.front().SlidTo(path, range.start);
  frames.back() = frames.back().SlidTo(path, range.end);
  return frames;
}

// From the parameter 0 on.
std::optional<CDtk_NurbsData<Dtk_pnt>> ThroughPlaces(const std::vector<Frame>& frames,
                                                     const Dtk_pnt& local) {
  std::vector<Dtk_pnt> places;
  std::vector<double> params;
  for (const Frame& frame : frames) {
    places.push_back(frame.Place(local));
    params.push_back(frame.t - frames.front().t);
  }
  const CDtk_Collocation where = CDtk_AveragedKnots(params, frames.size() > 2 ? 3 : 2, false);
  auto poles = CDtk_InterpolatePoints3d({places}, where, {}, CDtk_Shortcut::kYes);
  if (!poles) return std::nullopt;
  return CDtk_NurbsData<Dtk_pnt>{
      where.order, std::move(poles->points), {}, where.knots, {.interpolated = true}};
}

// Where the curve shall end, when its last pole isn't there yet. `sense` is -1 at the start.
std::optional<Dtk_pnt> BentEnd(const Frame& frame, double sense, const Dtk_Plane& plane,
                               const Dtk_pnt& local, const Dtk_pnt& lastPole) {
  constexpr double kInPoint = 0.001, kParallel = 0.01;  // a distance; a sine
  Dtk_dir way = sense * (plane.point - frame.origin);
  if (way.Normalize() <= kInPoint) {
    way = frame.tangent;
    if (CrossNorm(way, plane.normal) <= kParallel) return std::nullopt;
  }
  const Dtk_pnt end = CrossNorm(way, frame.tangent) >= kParallel
                          ? frame.TurnedTo(way).Place(local).ProjectOnPlaneAlong(plane, way).point
                          : lastPole.ProjectOnPlaneAlong(plane, frame.tangent).point;
  return Distance(end, lastPole) < kTolerance ? std::nullopt : std::optional(end);
}

// One more span, which leaves along the last leg.
void AppendSpan(CDtk_NurbsData<Dtk_pnt>& curve, const Dtk_pnt& end, double paramLength) {
  const Dtk_pnt last = curve.poles.back();
  const Dtk_dir along = (last - curve.poles[curve.poles.size() - 2]).GetNormalized();
  if (curve.order == 3) curve.poles.push_back(Midpoint(last, end).ProjectOnLine({last, along}));
  curve.poles.push_back(end);
  const double lastKnot = curve.knots.back() + paramLength;
  curve.knots.pop_back();
  curve.knots.insert(curve.knots.end(), static_cast<size_t>(curve.order), lastKnot);
}

// The knots start at 0 before and after.
void TurnRound(CDtk_NurbsData<Dtk_pnt>& curve) {
  const double length = curve.knots.back();
  std::ranges::reverse(curve.poles);
  std::ranges::reverse(curve.knots);
  for (double& knot : curve.knots) knot = length - knot;
}

}  // namespace

CDtk3d_CNurbs::Ptr CDtk_TracedCurve(const CDtk3d_Curve& path, const CDtk_Trace& trace) {
  constexpr double kBendPart = 0.1;  // of the path's range
  if (!path.IsBounded() || !(trace.range.Length() > kTolerance)) return nullptr;
  const std::vector<Frame> frames =
      FramesWithin(FramesAlong(path, trace.normal), path, trace.range);
  std::optional<CDtk_NurbsData<Dtk_pnt>> curve = ThroughPlaces(frames, trace.local);
  if (!curve) return nullptr;

  const double bend = kBendPart * path.Range().Length();
  if (const auto start =
          BentEnd(frames.front(), -1, trace.startPlane, trace.local, curve->poles[0])) {
    TurnRound(*curve);
    AppendSpan(*curve, *start, bend);
    TurnRound(*curve);
  }
  if (const auto end = BentEnd(frames.back(), 1, trace.endPlane, trace.local, curve->poles.back()))
    AppendSpan(*curve, *end, bend);
  return CDtk3d_CNurbs::Make(std::move(*curve));
}

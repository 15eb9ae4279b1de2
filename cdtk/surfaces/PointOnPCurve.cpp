// From a point of an edge to its place on the edge's pcurve.
#include <algorithm>
#include <vector>

#include "cdtk/curves2d/CDtk2d_Curve.h"
#include "cdtk/intersect/CDtk2d_IsoLineInter.h"
#include "cdtk/intersect/CDtkIntCv_CurveCurve.h"
#include "cdtk/surfaces/CDtk3d_Surf.h"

using cdtk::Coordinate;
using cdtk::Distance;
using cdtk::kTolerance;

namespace {

// Half the squared distance from the point has these first and second derivatives.
CDtk_NewtonTerms DistanceTerms(const CDtk3d_CurvePoint& at, const Dtk_pnt& point) {
  const Dtk_dir away = at.P - point;
  return {away.DotProduct(at.D1), away.DotProduct(at.D2) + at.D1.SquareNorm()};
}

// Derivatives at a crease are those behind it. The foot may lie before it all the same.
std::optional<double> BeforeCrease(const CDtkIntCv_Operand& image, const CDtk2d_Curve& pcurve,
                                   double t, const Dtk_pnt& point) {
  constexpr double kStepPart = 1e-4;  // of the range
  if (!pcurve.IsBounded() || t <= pcurve.Start()) return std::nullopt;
  const double step = std::min(kStepPart * pcurve.Range().Length(), t - pcurve.Start());
  const auto at = image.EvaluatePoint(t), before = image.EvaluatePoint(t - step);
  const bool approaches =
      at && before && Distance(*before, point) < Distance(*at, point) - Distance(*before, *at) / 2;
  return approaches ? std::optional(t - step) : std::nullopt;
}

struct Candidate {
  Dtk_2dpnt uv;
  double distance = kUnbounded;
};

Candidate AtEnd(const CDtk3d_Surf& surface, const CDtk2d_Curve* pcurve, const Dtk_pnt& point,
                CurveEnd end) {
  if (!pcurve || !pcurve->HasFiniteRange() || end == CurveEnd::kNone) return {};
  const Dtk_2dpnt uv = end == CurveEnd::kStart ? pcurve->StartPoint() : pcurve->EndPoint();
  return {uv, Distance(surface.PointAt(uv), point)};
}

constexpr double kNear = 0.1;  // a pcurve whose image is farther away doesn't pass the point

int StepsAlong(const CDtk3d_Surf& surface, const CDtk2d_Curve& pcurve) {
  constexpr int kFewest = 10;
  return std::max(
      {surface.Range(kU).intervals, surface.Range(kV).intervals, pcurve.SampleCount(), kFewest});
}

// The sample that is nearest to a point of a thread can lie on another turn. So a second search
// takes more samples, and starts at each that is nearer than its neighbours.
std::optional<Dtk_2dpnt> OnSomeTurn(const CDtk3d_Surf& surface, const CDtk2d_Curve& pcurve,
                                    const Dtk_pnt& point) {
  if (!pcurve.IsBounded()) return std::nullopt;
  const int steps = 2 * StepsAlong(surface, pcurve);
  const auto paramAt = [&](int i) {
    return std::lerp(pcurve.Start(), pcurve.End(), static_cast<double>(i) / steps);
  };
  std::vector<double> distances;
  for (int i = 0; i <= steps; ++i)
    distances.push_back(Distance(surface.PointAt(pcurve.PointAt(paramAt(i))), point));
  for (int i = 0; i <= steps; ++i) {
    if (distances[i] > std::min(distances[std::max(i - 1, 0)], distances[std::min(i + 1, steps)]))
      continue;
    const auto place = surface.ProjectPointOnPCurve(pcurve, point, paramAt(i), kTolerance);
    if (place.found && Distance(surface.PointAt(place.uv), point) <= kNear) return place.uv;
  }
  return std::nullopt;
}

// On the pcurve where its image passes the point, else the point's own (u, v).
Candidate Inverted(const CDtk3d_Surf& surface, const CDtk2d_Curve* pcurve, const Dtk_pnt& point) {
  const auto measured = [&](const Dtk_2dpnt& uv) {
    return Candidate{uv, Distance(surface.PointAt(uv), point)};
  };
  const auto place =
      pcurve ? surface.ProjectPointOnPCurve(*pcurve, point, {}, kTolerance) : CDtk3d_PCurvePlace{};
  if (place.found) {
    if (const Candidate onPCurve = measured(place.uv); onPCurve.distance <= kNear) return onPCurve;
    if (const auto uv = OnSomeTurn(surface, *pcurve, point)) return measured(*uv);
    const auto [at, accepted] = surface.InvertPoint(point, place.uv, kTolerance, 0);
    if (accepted || Distance(at.P, point) <= kNear) return measured(at.uv);
  }
  return measured(surface.ParamOfPoint(point));
}

// In a direction with a seam.
Dtk_2dpnt OnSheetOf(const CDtk2d_Curve& pcurve, Along along, double period, Dtk_2dpnt uv) {
  constexpr double kClimbs = 0.01, kBeyondPeriod = 0.001;
  const CDtk2d_Box box = pcurve.ComputeBoundingBox();
  const double low = Coordinate(box.min, along), high = Coordinate(box.max, along);
  const bool winds = Coordinate(box.max - box.min, Across(along)) >= kClimbs &&
                     high - low >= period + kBeyondPeriod;
  if (winds) {
    const IsoAxis axis = along == kU ? IsoAxis::kConstantV : IsoAxis::kConstantU;
    const CDtk2d_IsoLineInter level(pcurve, axis, Coordinate(uv, Across(along)), kTolerance,
                                    period);
    // Of several crossings, the first that lies whole periods from the point is the point.
    const auto miss = [&](const CDtk2d_IsoLineCrossing& crossing) {
      const double apart = Coordinate(pcurve.PointAt(crossing.param) - uv, along);
      return std::max(std::abs(std::remainder(apart, period)), kBeyondPeriod);
    };
    if (level.Count() == 0) return uv;
    return pcurve.PointAt(std::ranges::min(level.Crossings(), {}, miss).param);
  }
  const double middle = Coordinate(pcurve.PointAt(pcurve.Range().Middle()), along);
  double& value = Coordinate(uv, along);
  if (std::abs(value - middle) > period / 2)
    value = middle + std::remainder(value - middle, period);
  if (value > high && value - period > low)
    value -= period;
  else if (value < low && value + period < high)
    value += period;
  return uv;
}

// Inside the natural bounds; on the seam, at the end unless the pcurve passes at the start.
double InBoundsBeside(const CDtk2d_Curve& pcurve, const CDtk3d_ParamRange& range, Along along,
                      const Dtk_2dpnt& uv) {
  constexpr double kOnSeam = 0.001, kNearSeam = 0.1;
  const double value = Coordinate(uv, along), period = range.WrapLength();
  if (std::abs(value - range.boundMin) < kOnSeam) {
    const CDtk2d_Foot foot = pcurve.ProjectPoint(uv, std::nullopt);
    const bool passes =
        foot.found && std::abs(Coordinate(foot.P, along) - range.boundMin) <= kNearSeam;
    return passes ? value : range.boundMin + period;
  }
  if (value > range.boundMin + period) return value - period;
  return value < range.boundMin ? value + period : value;
}

}  // namespace

std::optional<CDtk3d_Surf::PCurveSeed> CDtk3d_Surf::StartParamOnPCurve(const CDtk2d_Curve& pcurve,
                                                                       const Dtk_pnt& point,
                                                                       double tolerance) const {
  const auto seedAt = [&](double t) {
    return PCurveSeed{t, Distance(PointAt(pcurve.PointAt(t)), point)};
  };
  if (!pcurve.IsBounded()) {
    const auto seed = SeedFromSampleGrid(point, tolerance);
    return seed ? std::optional(seedAt(pcurve.ParamOfPoint(seed->uv))) : std::nullopt;
  }
  const int steps = StepsAlong(*this, pcurve);
  PCurveSeed best{pcurve.Start(), kUnbounded};
  for (int step = 0; step <= steps && best.distance >= tolerance; ++step) {
    const PCurveSeed seed = seedAt(std::lerp(pcurve.Start(), pcurve.End(), 1.0 * step / steps));
    if (seed.distance < best.distance) best = seed;
  }
  return best;
}

CDtk3d_PCurvePlace CDtk3d_Surf::ProjectPointOnPCurve(const CDtk2d_Curve& pcurve,
                                                     const Dtk_pnt& point,
                                                     std::optional<double> start,
                                                     double tolerance) const {
  constexpr int kMostSteps = 20, kUndampedSteps = 11;
  constexpr double kStalled = 1e-10, kNearlyThere = 10;
  const auto place = [&](double t, bool found) {
    return CDtk3d_PCurvePlace{t, pcurve.PointAt(t), found};
  };
  if (!start) {
    const auto seed = StartParamOnPCurve(pcurve, point, tolerance);
    if (!seed) return {};
    if (seed->distance < tolerance) return place(seed->t, true);
    start = seed->t;
  }
  const CDtkIntCv_Operand image(pcurve, *this);
  PCurveSeed best{*start, kUnbounded};
  double t = *start, lastStep = 0;
  Dtk_pnt before;
  for (int steps = 0; steps < kMostSteps; ++steps) {
    const auto at = image.EvaluateD2(t);
    if (!at) return place(t, false);
    const double distance = Distance(at->P, point);
    if (distance < tolerance) return place(t, true);
    if (distance < best.distance) best = {t, distance};
    if (steps > 0 && Distance(at->P, before) < kStalled)
      return place(best.t, best.distance < kNearlyThere * tolerance);

    const auto [slope, bend] = DistanceTerms(*at, point);
    if (std::abs(slope) < kTolerance) {
      const auto nearer = BeforeCrease(image, pcurve, t, point);
      if (!nearer) return place(t, true);
      t = *nearer;
      before = at->P;
      continue;
    }
    if (std::abs(bend) < cdtk::kSingular) break;
    const double step = slope / bend;
    const bool swings = step * lastStep < 0 && std::abs(step + lastStep) < kTolerance;
    lastStep = steps >= kUndampedSteps && swings ? step / 2 : step;
    t -= lastStep;
    before = at->P;
  }
  return place(best.t, false);
}

CDtk3d_PCurvePlace CDtk3d_Surf::ProjectPointOnPCurveD2(const CDtk2d_Curve& pcurve,
                                                       const Dtk_pnt& point, double start,
                                                       double tolerance) const {
  constexpr int kMostSteps = 15;
  const CDtkIntCv_Operand image(pcurve, *this);
  PCurveSeed best{start, kUnbounded};
  double t = start;
  Dtk_pnt before;
  for (int steps = 0; steps < kMostSteps; ++steps) {
    t = std::clamp(t, pcurve.Start(), pcurve.End());
    const auto at = image.EvaluateD2(t);
    if (!at) break;
    if (Distance(at->P, point) < best.distance) best = {t, Distance(at->P, point)};
    if (best.distance < kTolerance || (steps > 0 && Distance(at->P, before) < kTolerance)) break;
    const auto [slope, bend] = DistanceTerms(*at, point);
    if (std::abs(bend) < kTolerance) break;
    t -= slope / bend;
    before = at->P;
  }
  CDtk2d_CurvePoint nearest;
  const bool evaluated = pcurve.Evaluate(nearest, best.t, 0);
  if (best.distance < std::max(tolerance, kTolerance)) return {best.t, nearest.P, true};

  const auto [at, accepted] =
      InvertPoint(point, evaluated ? std::optional(nearest.P) : std::nullopt, kTolerance, 0);
  if (evaluated && !accepted) return {best.t, nearest.P, false};
  return {pcurve.ProjectPoint(at.uv, best.t).t, at.uv, false};
}

Dtk_2dpnt CDtk3d_Surf::ParamOfPointAlongPCurve(const CDtk2d_Curve* pcurve, const Dtk_pnt& point,
                                               CurveEnd end) const {
  constexpr double kAtEnd = 1e-5;
  const Candidate expected = AtEnd(*this, pcurve, point, end);
  if (expected.distance < kAtEnd) return expected.uv;
  const Candidate inverted = Inverted(*this, pcurve, point);
  Dtk_2dpnt uv = expected.distance <= inverted.distance ? expected.uv : inverted.uv;
  if (!pcurve) return uv;

  if (IsSingular(uv, kTolerance)) {
    const double atPole = Kind() == CDtk3d_Kind::kSNurbs ? 0.01 : 0.001;
    for (const CurveEnd either : {CurveEnd::kStart, CurveEnd::kEnd}) {
      const Candidate candidate = AtEnd(*this, pcurve, point, either);
      if (candidate.distance < atPole) return candidate.uv;
    }
  }
  for (const Along along : kBothDirections) {
    if (Range(along).HasSeam()) uv = OnSheetOf(*pcurve, along, Range(along).WrapLength(), uv);
  }
  return uv;
}

Dtk_2dpnt CDtk3d_Surf::ParamOfPointAlongPCurveWithStatus(const CDtk2d_Curve& pcurve,
                                                         const Dtk_pnt& point, CurveEnd end) const {
  const Candidate expected = AtEnd(*this, &pcurve, point, end);
  if (expected.distance < kTolerance) return expected.uv;

  const bool curved = Kind() != CDtk3d_Kind::kPlan;
  const bool freeForm = pcurve.Kind() == CDtk2d_Kind::kCNurbs ||
                        pcurve.Kind() == CDtk2d_Kind::kHermite ||
                        pcurve.Kind() == CDtk2d_Kind::kPolygon;
  if ((curved && !freeForm) || IsOffsetDegenerate(0)) {
    const CDtk3d_PCurvePlace place = ProjectPointOnPCurve(pcurve, point, {}, kTolerance);
    if (place.found) return place.uv;
  }
  const auto seed = curved ? StartParamOnPCurve(pcurve, point, kTolerance) : std::nullopt;
  Dtk_2dpnt uv = seed ? ParamOfPointNear(point, pcurve.PointAt(seed->t)) : ParamOfPoint(point);
  for (const Along along : kBothDirections) {
    if (Range(along).HasSeam())
      Coordinate(uv, along) = InBoundsBeside(pcurve, Range(along), along, uv);
  }
  return uv;
}

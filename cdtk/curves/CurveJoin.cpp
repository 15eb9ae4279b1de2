// One curve along two that follow each other, in space and in the plane: exactly, by their NURBS
// forms, or else through samples of both.
#include <algorithm>
#include <cmath>
#include <utility>

#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves/CurveComparison.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/nurbs/fit/ThroughPoints.h"

namespace {

using namespace cdtk;

constexpr int kOrder = 3;
constexpr size_t kTooManyToPass = 100;  // so many samples become the poles

template <class Nurbs, class Curve>
std::unique_ptr<Curve> JoinAsNurbs(const Curve& first, const Curve& next) {
  const auto a = Nurbs::FromCurve(first), b = Nurbs::FromCurve(next);
  return a && b ? a->Join(*b) : nullptr;
}

template <class Pnt>
struct JoinedSamples {
  std::vector<Pnt> points;
  CDtk_EndTangents<CDtk_Vector<Pnt>> tangents;  // both or none

  // Each tangent takes the place of a point.
  std::vector<Pnt> WithPlacesForTangents() const {
    std::vector<Pnt> places = points;
    if (!tangents.Any()) return places;
    places.insert(places.begin(), points.front());
    places.push_back(points.back());
    return places;
  }
};

// The second list goes on where the first one ends, moved by the shift. A curve shorter than
// `negligible` has no say in the end tangents; the first one then only gives its start.
template <class Pnt>
JoinedSamples<Pnt> Gather(std::vector<Pnt> first, const std::vector<Pnt>& next, double negligible,
                          bool closesGap, const CDtk_EndTangents<CDtk_Vector<Pnt>>& tangents) {
  constexpr size_t kFewestForTangents = 5;
  const auto isNegligible = [&](const std::vector<Pnt>& points) {
    return points.size() == 2 && Distance(points[0], points[1]) < negligible;
  };
  const size_t count = first.size() + next.size();
  const bool withTangents = kFewestForTangents <= count && count <= kTooManyToPass &&
                            !isNegligible(first) && !isNegligible(next) &&
                            std::min(tangents.start->Norm(), tangents.end->Norm()) >= kTolerance;
  if (isNegligible(first)) first.pop_back();

  const auto shift = closesGap ? first.back() - next.front() : CDtk_Vector<Pnt>();
  for (size_t i = 1; i < next.size(); ++i) {
    if (Distance(first.back(), next[i] + shift) > kTolerance) first.push_back(next[i] + shift);
  }
  if (!withTangents) return {std::move(first), {}};
  return {std::move(first), tangents};
}

template <class Curve, class Line, class Nurbs>
std::unique_ptr<Curve> CurveThrough(const JoinedSamples<typename Curve::Point>& samples,
                                    auto interpolate) {
  const auto places = samples.WithPlacesForTangents();
  if (places.size() == 2) return Line::Through(places[0], places[1]);
  if (places.size() >= kTooManyToPass) return Nurbs::FromPoles(kOrder, samples.points);
  return interpolate(places, kOrder, samples.tangents, false);
}

// No fewer than the points that define it.
std::vector<Dtk_2dpnt> SamplesOf(const CDtk2d_Curve& curve, double tolerance) {
  CDtk2d_Samples samples =
      curve.Discretize(curve.Start(), curve.End(), tolerance, kSmallestStepPart);
  if (curve.IsBounded() && std::ssize(samples.points) < curve.GetPointCount())
    samples = EvenSamples(curve, curve.Range(), curve.GetPointCount() - 1);
  return samples.points;
}

std::unique_ptr<CDtk2d_Curve> JoinBySamples(const CDtk2d_Curve& first, const CDtk2d_Curve& next,
                                            double tolerance) {
  constexpr double kNegligible = 1e-4;
  const auto through = [](const JoinedSamples<Dtk_2dpnt>& samples) {
    return CurveThrough<CDtk2d_Curve, CDtk2d_Line, CDtk2d_CNurbs>(samples,
                                                                  CDtk2d_CNurbs::Interpolate);
  };
  const JoinedSamples<Dtk_2dpnt> samples =
      Gather(SamplesOf(first, tolerance), SamplesOf(next, tolerance), kNegligible, true,
             {first.TangentAt(first.Start()), next.TangentAt(next.End())});
  std::unique_ptr<CDtk2d_Curve> joined = through(samples);
  return joined || !samples.tangents.Any() ? std::move(joined) : through({samples.points, {}});
}

// Without an offset; null when there is no such form.
CDtk3d_CNurbs::Ptr PlainForm(const CDtk3d_Curve& curve) {
  constexpr double kOffsetSampling = 1e-4;
  CDtk3d_CNurbs::Ptr form = CDtk3d_CNurbs::FromCurve(curve);
  return form && form->HasOffset() ? form->ApproximateOffset(kOffsetSampling) : std::move(form);
}

std::unique_ptr<CDtk2d_Curve> PlainForm(const CDtk2d_Curve& curve) {
  const auto inSpace = curve.Make3d();
  const auto form = inSpace ? PlainForm(*inSpace) : nullptr;
  return form ? form->Make2d() : nullptr;
}

// Whether a join passes points at even steps of a part, moved by the shift.
template <class Curve>
bool RunsAlong(const Curve& joined, const Curve& part, int steps,
               const typename Curve::Vector& shift = {}) {
  const Stretch<Curve> whole{joined, joined.Range()};
  return std::ranges::all_of(EvenSamples(part, part.Range(), steps).points, [&](const auto& point) {
    return whole.DistanceTo(point + shift, std::nullopt) <= kCoarseTolerance;
  });
}

// A curve through samples rounds a corner off, the more the fewer there are. Curves with an offset
// are then joined in forms that have none.
template <class Curve>
std::unique_ptr<Curve> WithItsCorner(std::unique_ptr<Curve> joined, const Curve& first,
                                     const Curve& next, const typename Curve::Vector& shift) {
  constexpr int kSteps = 50;
  if (!joined || !(first.HasOffset() || next.HasOffset()) ||
      (RunsAlong(*joined, first, kSteps) && RunsAlong(*joined, next, kSteps, shift)))
    return joined;
  const auto a = PlainForm(first), b = PlainForm(next);
  auto second = a && b ? a->Join(*b) : nullptr;
  return second ? std::move(second) : std::move(joined);
}

}  // namespace

std::unique_ptr<CDtk3d_Curve> CDtk3d_Curve::Join(const CDtk3d_Curve& next) const {
  if (Kind() != next.Kind()) return JoinGeneric(*this, next, false, kCoarseTolerance);
  const double agreement = m_offsetDirection.DotProduct(next.m_offsetDirection);
  if (std::abs(m_offset - next.m_offset) > kTolerance ||
      (HasOffset() && std::abs(agreement - 1) > kTolerance))
    return JoinGeneric(*this, next, true, kCoarseTolerance);
  if (!next.IsBounded()) return nullptr;

  std::unique_ptr<CDtk3d_Curve> longer = Clone();
  longer->m_end = kUnbounded;
  longer->m_end = longer->ParamOfPoint(next.EndPoint());
  longer->DropCaches();
  if (longer->m_end >= m_end && RunsAlong(*longer, next, 2)) return longer;
  return JoinGeneric(*this, next, false, kCoarseTolerance);
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_Curve::JoinGeneric(const CDtk3d_Curve& first,
                                                        const CDtk3d_Curve& next, bool samplingOnly,
                                                        double tolerance) {
  constexpr double kNegligible = 0.001;
  if (!first.IsBounded() || !next.IsBounded()) return nullptr;
  if (auto joined = samplingOnly ? nullptr : JoinAsNurbs<CDtk3d_CNurbs>(first, next)) return joined;
  const std::vector<Dtk_pnt> a = first.Discretize(first.m_start, first.m_end, tolerance).points;
  const std::vector<Dtk_pnt> b = next.Discretize(next.m_start, next.m_end, tolerance).points;
  if (a.empty() || b.empty()) return a.empty() ? next.Clone() : first.Clone();
  auto joined = CurveThrough<CDtk3d_Curve, CDtk3d_Line, CDtk3d_CNurbs>(
      Gather(a, b, kNegligible, false,
             {first.DerivativeAt(first.m_start), next.DerivativeAt(next.m_end)}),
      CDtk_Interpolate);
  return WithItsCorner(std::move(joined), first, next, {});
}

std::unique_ptr<CDtk2d_Curve> CDtk2d_Curve::JoinGeneric(const CDtk2d_Curve& first,
                                                        const CDtk2d_Curve& next, bool samplingOnly,
                                                        double tolerance) {
  if (!first.IsBounded() || !next.IsBounded()) return nullptr;
  auto joined = samplingOnly ? nullptr : JoinAsNurbs<CDtk2d_CNurbs>(first, next);
  if (!joined) {
    joined = WithItsCorner(JoinBySamples(first, next, tolerance), first, next,
                           first.EndPoint() - next.StartPoint());
  }
  if (joined) joined->SetPeriods(first.m_periods);
  return joined;
}

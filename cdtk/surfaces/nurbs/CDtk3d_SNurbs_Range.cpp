// Ranges of a NURBS surface, and how finely they are sampled.
#include <algorithm>

#include "cdtk/surfaces/RangeRules.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"

using namespace cdtk;

namespace {

// A rational surface gets ten samples per pole, up to 1500: 20 poles give 200, and 200 poles give
// 1500. From 1500 poles on it is one per leg. Otherwise the fewer the poles, the more samples each
// leg gets: 4 poles of order 4 give 8 * 3 = 24, and 12 poles give 2 * 11 = 22. With order 2 a leg
// needs only one.
int SampleCountFor(int poles, int order, bool rational) {
  constexpr int kMostForRational = 1500, kPerRationalPole = 10;
  if (rational)
    return poles < kMostForRational ? std::min(kPerRationalPole * poles, kMostForRational)
                                    : poles - 1;
  const int perLeg = order == 2 || poles > 25 ? 1 : poles > 10 ? 2 : poles > 6 ? 5 : 8;
  return perLeg * (poles - 1);
}

// What the surface can cover of the request.
Dtk_Range Covered(const CDtk3d_SNurbs& surface, Along along, const Dtk_Range& asked) {
  constexpr double kReach = 20;  // in lengths of the domain
  const CDtk3d_ParamRange& range = surface.Range(along);
  const Dtk_Range domain = surface.Net().Domain(along);
  // A closed v direction always covers its whole domain, whatever was asked. A closed u direction
  // may start elsewhere within the period.
  if (range.closed) return along == kV ? domain : WithinPeriod(asked, domain);
  const double margin = kReach * domain.Length();
  // An open end may go 20 domain lengths beyond the domain, so 0 to 1 allows -20 to 21. An end
  // that is a point stops at its bound instead.
  return Clipped(asked, {range.startIsPoint ? range.boundMin : domain.start - margin,
                         range.endIsPoint ? range.boundMax : domain.end + margin});
}

// One more interval for each end that leaves the domain, but never very many.
void CountIntervals(const CDtk3d_SNurbs& surface, Along along, CDtk3d_ParamRange& range) {
  constexpr int kMostForPolynomial = 100, kMostForRational = 500;
  const int usual = surface.DefaultSampleCount(along);
  const double inside = Clipped({range.min, range.max}, surface.Net().Domain(along)).Length();
  range.intervals = usual;
  if (surface.Order(along) > 2 && std::abs(inside / usual) > kTolerance)
    range.intervals = std::max(usual + 1, kFewestSweptIntervals);
  // The step divides only the part inside the domain, so it has to be computed before the
  // intervals for the outer ends are added.
  range.step = inside / range.intervals;
  range.intervals += EndsOutside({range.min, range.max}, surface.Net().Domain(along));

  if (range.intervals <= (surface.IsRational() ? kMostForRational + 1 : kMostForPolynomial)) return;
  // Beyond the limit the count is set anew, without intervals for the outer ends, and the step
  // with it. A rational direction of 200 poles starts from 1500 samples and ends with max(500,
  // 599) = 599.
  range.intervals = surface.IsRational()
                        ? std::max(kMostForRational, 3 * surface.PoleCount(along) - 1)
                        : std::max(kMostForPolynomial, usual);
  range.step = inside / range.intervals;
}

}  // namespace

Dtk_Range CDtk3d_SNurbs::Window(Along along) const {
  return Clipped({Range(along).min, Range(along).max}, m_net.Domain(along));
}

void CDtk3d_SNurbs::SetRange(Along along, double from, double to) {
  // The negated comparison also turns away limits that are not numbers. A refused request keeps
  // the old range.
  if (!(std::abs(to - from) >= kTolerance)) return;
  const Dtk_Range covered = Covered(*this, along, Dtk_Range{from, to}.Rising());
  if (covered.Length() < kTolerance) return;
  CDtk3d_ParamRange& range = m_ranges[along];
  // CountIntervals overwrites the count and step too, so the old state is copied first. The sample
  // grid is thrown away only if the samples or the ends differ from it.
  const CDtk3d_ParamRange old = range;
  range.min = covered.start;
  range.max = covered.end;
  CountIntervals(*this, along, range);
  const Dtk_Range across = m_net.Domain(Across(along));
  if (!HasSameSamples(range, old) || !HasSameEnds(*this, along, old, across.Middle()))
    ClearSampleGrid();
}

CDtk2d_Box CDtk3d_SNurbs::GetParamBox(bool extended) const {
  constexpr double kMargin = 0.1;  // of the domain
  const auto extent = [&](Along along) -> Dtk_Range {
    const CDtk3d_ParamRange& range = Range(along);
    if (!extended) return {range.min, range.max};
    const Dtk_Range domain = m_net.Domain(along);
    // Closed directions are not widened, nor are rational ones with more than two poles. An open
    // polynomial domain from 0 to 10 with a range of 2 to 5 gives -1 to 11.
    const bool grows = !range.closed && (!IsRational() || PoleCount(along) == 2);
    return Grown(Hull({range.min, range.max}, domain), grows ? kMargin * domain.Length() : 0);
  };
  return BoxOf(extent(kU), extent(kV));
}

CDtk2d_Box CDtk3d_SNurbs::GetExactParamBox() const { return BoxOf(Window(kU), Window(kV)); }

CDtk3d_Curve::Chords CDtk3d_SNurbs::MeasureSampleCount(Along along,
                                                       const CDtk3d_SampleRequest& request,
                                                       bool approximate) const {
  constexpr int kFewest = 3;
  double tolerance = std::max(request.tolerance, kFinestSampling);
  const Dtk_Range running = Window(along), across = Window(Across(along));
  CDtk3d_Curve::Chords most{0, kFewest};
  // Two curves that run along the direction, at 20% and 80% of the window across, stand for the
  // whole surface. The larger length and the larger count win, each on its own.
  for (const double share : {0.2, 0.8}) {
    const auto curve = IsoCurve(Across(along), across.start + share * across.Length(),
                                running.start, running.end, approximate);
    // A line that yields no curve is passed over. If both do, the result is length 0 and count 3.
    if (!curve) continue;
    // On a short curve the requested tolerance could exceed the curve itself, so a quarter of its
    // length is the limit. A tolerance lowered for the first curve also holds for the second.
    if (curve->Kind() == CDtk3d_Kind::kCNurbs)
      tolerance = std::min(tolerance, curve->GetLength(kCoarseTolerance) / 4);
    const CDtk3d_Curve::Chords chords = MeasureCurve(*curve, request, tolerance);
    most = {std::max(most.length, chords.length), std::max(most.count, chords.count)};
  }
  return most;
}

CDtk3d_SampleCounts CDtk3d_SNurbs::GetSampleCounts(const CDtk3d_SampleRequest& request) const {
  const auto u = MeasureSampleCount(kU, request), v = MeasureSampleCount(kV, request);
  return {{u.count, v.count}, {u.length, v.length}};
}

void CDtk3d_SNurbs::InitSampleCount(Along along) {
  const int count = SampleCountFor(PoleCount(along), Order(along), IsRational());
  m_defaultSampleCounts[along] = m_ranges[along].intervals = count;
  // The count is a divisor here, so the direction needs at least two poles.
  m_ranges[along].step = Window(along).Length() / count;
  ClearSampleGrid();
}

void CDtk3d_SNurbs::RefineSampleCount(Along along) {
  constexpr CDtk3d_SampleRequest kCoarse{3, 500, kCoarseTolerance};
  constexpr int kFarMore = 4;
  const int measured = MeasureSampleCount(along, kCoarse, false).count;
  int& count = m_defaultSampleCounts[along];
  // The default drops to the measured count, but not below the number of poles. It rises only when
  // far too low, and then to half the measured count. With 4 poles and a default of 24, a measured
  // 15 gives 15, 50 changes nothing, and 120 gives 60.
  if (measured < count && measured >= PoleCount(along)) {
    count = measured;
  } else if (measured > kFarMore * count) {
    count = measured / 2;
  }
}

void CDtk3d_SNurbs::ResampleDomain() {
  for (const Along along : kBothDirections) {
    // The default count has to be refined first, because SetRange derives the intervals from it.
    RefineSampleCount(along);
    SetRange(along, GetDomainStart(along), GetDomainEnd(along));
  }
}

// Choosing among the parameters of one point: across seams, and along lines that are one point.
#include <algorithm>

#include "cdtk/surfaces/CDtk3d_Surf.h"

using cdtk::Coordinate;
using cdtk::Distance;
using cdtk::kTolerance;

// Folding

namespace {

// By one length at most.
double TowardsRange(double value, double low, double high, double length, double tolerance) {
  // With a range of 0 to 10 and a length of 10, -3 becomes 7 and 12 becomes 2, but 25 only gets to
  // 15. Values within the tolerance of an end stay as they are.
  if (value < low - tolerance) return value + length;
  return value > high + tolerance ? value - length : value;
}

std::optional<double> EndNear(double value, double low, double high, double tolerance) {
  // The exact end is returned, not the value near it; if both ends are near, the lower one wins.
  if (std::abs(value - low) < tolerance) return low;
  if (std::abs(value - high) < tolerance) return high;
  return std::nullopt;
}

// Within half a period of the reference.
double NextTo(double value, double reference, double period) {
  // A value that is near enough already is returned untouched, free of rounding.
  if (std::abs(value - reference) <= period / 2) return value;
  // This leaves the value less than one period above the reference, and the next line takes off
  // one more if that is over half: with a period of 10 and a reference of 1, 27 becomes 7 and then
  // -3.
  value -= std::floor((value - reference) / period) * period;
  return value - reference > period / 2 ? value - period : value;
}

// Between the two multiples of the period that hold the range's start.
double InPeriodOfStart(const CDtk3d_ParamRange& range, double value, double tolerance) {
  const double period = range.period;
  // fmod keeps the sign, so -3 stays -3 with a period of 10 and becomes 7 two lines below.
  value = std::fmod(value, period);
  // A hair under a full period is the start again; without this, values on either side of the seam
  // would end up a period apart.
  if (std::abs(value) > period - tolerance) value = 0;
  if (value < -tolerance) value += period;
  const bool startsElsewhere = range.min < -tolerance || range.min > period + tolerance;
  // The multiple counts, not the start itself: with a period of 10 and a range from 25, a value of
  // 3 becomes 23, which is still below the range.
  if (startsElsewhere && range.IsFinite()) value += std::floor(range.min / period) * period;
  return value;
}

double NearerToBounds(const CDtk3d_ParamRange& range, double value, double tolerance) {
  const double moved =
      TowardsRange(value, range.boundMin, range.boundMax, range.WrapLength(), tolerance);
  const auto outside = [&](double x) { return std::max(range.boundMin - x, x - range.boundMax); };
  // A period can be longer than the bounds, and then a move may overshoot: with bounds 0 to 3 and
  // a period of 10, 4 would become -6, which is further out, so it stays. Without a period the
  // move is always taken.
  return !range.IsPeriodic() || outside(moved) < outside(value) ? moved : value;
}

double InBounds(const CDtk3d_ParamRange& range, double value) {
  // Should the bounds be crossed, this gives boundMax, where std::clamp would be undefined.
  return std::min(std::max(value, range.boundMin), range.boundMax);
}

bool IsBesidePointBoundary(const CDtk3d_ParamRange& range, double value) {
  // Beside means within a hundredth of the bounds, or anywhere beyond the boundary.
  const double reach = 0.01 * range.BoundLength();
  return (range.startIsPoint && value < range.boundMin + reach) ||
         (range.endIsPoint && value > range.boundMax - reach);
}

}  // namespace

CDtk3d_Surf::Folded CDtk3d_Surf::FoldUVIntoRange(const Dtk_2dpnt& uv) const {
  Folded folded{uv};
  for (const Along along : kBothDirections) {
    const CDtk3d_ParamRange& range = Range(along);
    double& value = Coordinate(folded.uv, along);
    if (range.HasSeam()) {
      // Across a seam the value moves by one length at most and never counts as outside, even if
      // it is still beyond the bounds afterwards.
      value = TowardsRange(value, range.boundMin, range.boundMax, range.WrapLength(), kTolerance);
    } else if (const auto end = EndNear(value, range.min, range.max, kTolerance)) {
      value = *end;
    } else if (value != InBounds(range, value)) {
      // Without a seam there is no equal parameter to move to, so the value is cut off at the
      // natural bound and the caller is told through the flag.
      value = InBounds(range, value);
      folded.inside = false;
    }
  }
  return folded;
}

double CDtk3d_Surf::FoldParamIntoRange(Along along, double value, std::optional<double> reference,
                                       double tolerance) const {
  const CDtk3d_ParamRange& range = Range(along);
  // Whole periods come off first, because the later steps move by one length at most.
  if (range.IsPeriodic()) value = InPeriodOfStart(range, value, tolerance);
  value = EndNear(value, range.min, range.max, tolerance).value_or(value);
  // Without a seam the value may stay outside the range; it is not cut off here.
  if (!range.HasSeam()) return value;

  value = NearerToBounds(range, value, tolerance);
  // The reference outranks the bounds: the result lies within half a length of it, possibly
  // outside them, so that a run of points stays connected across the seam.
  if (reference) return NextTo(value, *reference, range.WrapLength());
  // The fold needs no tolerance of its own, as EndNear has already caught the values just off a
  // bound.
  return EndNear(value, range.boundMin, range.boundMax, tolerance)
      .value_or(TowardsRange(value, range.boundMin, range.boundMax, range.WrapLength(), 0));
}

Dtk_2dpnt CDtk3d_Surf::FoldSurfPointIntoBounds(Dtk_2dpnt uv, double tolerance) const {
  for (const Along along : kBothDirections) {
    const CDtk3d_ParamRange &range = Range(along), &across = Range(Across(along));
    double &value = Coordinate(uv, along), &other = Coordinate(uv, Across(along));
    if (range.HasSeam()) {
      const double length = range.WrapLength();
      // The upper limit is one full length from the start, not boundMax, so a value between the
      // two isn't folded.
      value = TowardsRange(value, range.boundMin, range.boundMin + length, length, tolerance);
    } else if (IsBesidePointBoundary(across, other)) {
      // The other parameter is first brought back from beyond its point boundary. There this one
      // hardly moves the point, so it can be cut off at its bounds. Away from such a boundary, a
      // value without a seam is left as it is, even outside.
      if (across.startIsPoint) other = std::max(other, across.boundMin);
      if (across.endIsPoint) other = std::min(other, across.boundMax);
      value = InBounds(range, value);
    }
  }
  return uv;
}

bool CDtk3d_Surf::IsFarOutsideBounds(const Dtk_2dpnt& uv, double factor, bool perDirection) const {
  constexpr double kFactorWhereStraight = 1000;
  // Infinite ranges give no length to measure against.
  if (!Range(kU).IsFinite() || !Range(kV).IsFinite()) return false;
  const auto isFar = [&](Along along) {
    const CDtk3d_ParamRange& range = Range(along);
    // A direction of order 2 may run much further out. Unless directions are judged on their own,
    // the other one must have order 2 as well.
    const bool straight = Order(along) == 2 && (perDirection || Order(Across(along)) == 2);
    // With bounds 0 to 2 and a factor of 3 the reach is 6, so anything below -6 or above 8 is far.
    const double reach = (straight ? kFactorWhereStraight : factor) * range.BoundLength();
    const double value = Coordinate(uv, along);
    return !range.HasSeam() && (value < range.boundMin - reach || value > range.boundMax + reach);
  };
  // The comparison relies on the order of CDtk3d_Kind: for kCone and the kinds before it, v is not
  // tested.
  return isFar(kU) || (Kind() > CDtk3d_Kind::kCone && isFar(kV));
}

// Next to a reference

namespace {

// Of a period or of the natural bounds: a longer step between neighbours is a jump.
constexpr double kJump = 0.4;
// Parameters that are closer are the same.
constexpr double kSameParameter = 1e-5;

double BoundaryStrip(const CDtk3d_ParamRange& range) {
  constexpr double kWidest = 0.05;
  // Bounds of length 0.2 give a strip of 0.01, and bounds of length 1 or more give 0.05.
  return kWidest * std::min(1.0, range.BoundLength());
}

// On a boundary of this direction that is one point, the other parameter is free: it becomes the
// reference's, or the bound next to that.
void FollowAlongPointBoundary(const CDtk3d_Surf& surface, Along along, bool singular,
                              const Dtk_2dpnt& reference, const Dtk_2ddir& apart, Dtk_2dpnt& uv) {
  constexpr double kBesideReference = 1e-4;  // of the bounds
  const CDtk3d_ParamRange &range = surface.Range(along), &free = surface.Range(Across(along));
  const auto isOn = [&](double bound, bool isPoint) {
    return (isPoint || singular) && std::abs(Coordinate(uv, along) - bound) < BoundaryStrip(range);
  };
  // If the point and its reference are level in this direction, nothing is changed.
  if (std::abs(Coordinate(apart, along)) <= kBesideReference * range.BoundLength()) return;
  if (!isOn(range.boundMin, range.startIsPoint) && !isOn(range.boundMax, range.endIsPoint)) return;

  // Close to a bound the exact bound is taken, so that the point ends up in a corner. In between,
  // the reference's value is taken only if the two are more than a jump apart; smaller gaps are
  // left alone.
  const double wanted = Coordinate(reference, Across(along));
  double& value = Coordinate(uv, Across(along));
  if (wanted < free.boundMin + BoundaryStrip(free))
    value = free.boundMin;
  else if (wanted > free.boundMax - BoundaryStrip(free))
    value = free.boundMax;
  else if (std::abs(Coordinate(apart, Across(along))) > kJump * free.BoundLength())
    value = wanted;
  // The reference may itself lie outside the bounds.
  value = InBounds(free, value);
}

Dtk_2dpnt AdjustedWithoutSeam(const CDtk3d_Surf& surface, const Dtk_2dpnt& uv,
                              const Dtk_2dpnt& reference, double tolerance) {
  constexpr double kOnePoint = 0.001;
  const Singularity singularity = surface.IsSingularPoint(uv, kOnePoint);
  // Both calls below use these differences from before any move, so the first doesn't affect what
  // the second measures.
  const Dtk_2ddir apart = uv - reference;
  Dtk_2dpnt moved = uv;
  FollowAlongPointBoundary(surface, kU, singularity == Singularity::kAnyV, reference, apart, moved);
  FollowAlongPointBoundary(surface, kV, singularity == Singularity::kAnyU, reference, apart, moved);
  // A move counts only if the point in space stays put within the tolerance. Otherwise the
  // parameters go back unchanged, however near the reference the new ones were.
  const bool staysPut =
      moved == uv || Distance(surface.PointAt(moved), surface.PointAt(uv)) <= tolerance;
  return staysPut ? moved : uv;
}

}  // namespace

Dtk_2dpnt CDtk3d_Surf::AdjustParamNear(Dtk_2dpnt uv, const Dtk_2dpnt& reference,
                                       double tolerance) const {
  // Without a seam there is no period to unwrap by, and only point boundaries leave a choice.
  if (!HasSeam()) return AdjustedWithoutSeam(*this, uv, reference, tolerance);

  // This reads uv afresh on each call, so the tests after an unwrap see the new value.
  const auto apart = [&](Along along) { return std::abs(Coordinate(uv - reference, along)); };
  const auto jumps = [&](Along along) { return apart(along) > kJump * Range(along).WrapLength(); };
  const auto unwrap = [&](Along along) {
    double& value = Coordinate(uv, along);
    // With a length of 10 and a reference of 9.5, a value of 0.5 becomes 10.5: one step across the
    // seam instead of nine back.
    value = NextTo(value, Coordinate(reference, along), Range(along).WrapLength());
  };
  const auto followWhereFree = [&](Along along) {
    const Dtk_2dpnt moved =
        cdtk::Uv(along, Coordinate(reference, along), Coordinate(uv, Across(along)));
    // Where the surface is singular, this parameter may be free. It is set to the reference's,
    // provided that the point doesn't move.
    if (IsSingular(uv, tolerance) && Distance(PointAt(uv), PointAt(moved)) < tolerance) uv = moved;
  };

  constexpr double kSteep = 10, kMovesInV = 1e-4;
  const bool onlyU = !Range(kV).HasSeam();
  // If v has a seam too, u is unwrapped only when it jumps, hardly differs from the reference, or
  // changes far less than v.
  if (Range(kU).HasSeam() &&
      (onlyU || jumps(kU) || apart(kU) < kSameParameter || apart(kV) > kSteep * apart(kU))) {
    unwrap(kU);
    if (onlyU || apart(kU) < kSameParameter || apart(kV) > kMovesInV) followWhereFree(kU);
  }
  // u comes first, so its distance here is the one left after unwrapping.
  if (!onlyU && (jumps(kV) || apart(kU) > kSameParameter)) {
    unwrap(kV);
    if (apart(kV) > kSameParameter) followWhereFree(kV);
  }
  return uv;
}

// Onto the ends of the ranges

namespace {

struct Snapping {
  const CDtk3d_Surf& surface;
  // The point from before any snapping. Every move is measured against it, so several small moves
  // can't add up to more than one reach.
  Dtk_pnt point;
  double tolerance;
  Dtk_2dpnt uv;

  bool TryMove(const Dtk_2dpnt& to, double reach) {
    // uv changes only if the move is accepted; the result tells the caller whether to try
    // something else.
    const bool staysPut = Distance(surface.PointAt(to), point) < reach;
    if (staysPut) uv = to;
    return staysPut;
  }

  void OntoEnd(Along along, double end, bool endIsPoint) {
    // Beside a pole a parameter says little: there the point may move as far as this.
    constexpr double kNearlySingular = 0.01;
    const CDtk3d_ParamRange& across = surface.Range(Across(along));
    double other = Coordinate(uv, Across(along));
    // On an end that is one point the other parameter is free, so it can be brought into its range
    // without moving the point.
    if (endIsPoint) other = std::min(std::max(other, across.min), across.max);
    const Dtk_2dpnt onEnd = cdtk::Uv(along, end, other);
    // The strict tolerance comes first. An end that is one point gets no second, looser try.
    if (TryMove(onEnd, tolerance) || endIsPoint) return;
    if (surface.IsSingular(uv, kNearlySingular)) TryMove(onEnd, kNearlySingular);
  }

  // A point on the seam goes to its start, unless the range begins later.
  void OntoSeam(Along along, double reach) {
    const CDtk3d_ParamRange& range = surface.Range(along);
    const double start = range.boundMin, end = start + range.WrapLength();
    if (!EndNear(Coordinate(uv, along), start, end, kSameParameter)) return;
    // With a seam from 0 to 10 and a reach of 0.1, a range of 2 to 10 takes the end, 10, while a
    // range of 0 to 5 takes the start, 0.
    const double side = start + reach <= range.min ? end : start;
    TryMove(cdtk::Uv(along, side, Coordinate(uv, Across(along))), tolerance);
  }
};

}  // namespace

Dtk_2dpnt CDtk3d_Surf::SnapUVToRangeEnds(const Dtk_2dpnt& uv, double tolerance) const {
  constexpr double kReach = 0.01;  // with a seam, of the period
  Snapping snapping{*this, PointAt(uv), tolerance, uv};
  for (const Along along : kBothDirections) {
    const CDtk3d_ParamRange& range = Range(along);
    if (!range.IsFinite()) continue;
    const double reach = kReach * (range.HasSeam() ? range.WrapLength() : 1);
    // Read from the snapped uv, because snapping in u may already have changed v.
    const double value = Coordinate(snapping.uv, along);
    if (std::abs(value - range.min) < reach)
      snapping.OntoEnd(along, range.min, range.startIsPoint);
    else if (std::abs(value - range.max) < reach)
      snapping.OntoEnd(along, range.max, range.endIsPoint);
    // The seam comes after the range ends and starts from their result, so on a seam it has the
    // last word.
    if (range.HasSeam()) snapping.OntoSeam(along, reach);
  }
  return snapping.uv;
}

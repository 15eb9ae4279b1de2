/*
 * Turns lengths into parameters and compares profile curves for surfaces that are swept from them.
 * Growth is first spent on the curve that exists; what is left over tells the caller how far to
 * prolong it, and the range is then found again on the prolonged curve. Two profiles count as one
 * carrier only if their points also have the same parameters, and offsets are compared after each
 * curve's own offset has been split off. Other functions step away from places without a usable
 * normal and weigh the scale of u against that of v. Nothing is kept between calls.
 */
#include "cdtk/surfaces/swept/SweptRules.h"

#include "cdtk/nurbs/CDtk3d_CNurbs.h"

namespace cdtk {

namespace {

// Moves one end of a range by a length; `sense` is -1 at the start. Answers the end and the length
// for which the curve had no room.
std::pair<double, double> MoveEnd(const CDtk3d_Curve& curve, double t, double sense,
                                  double length) {
  // A negative length shortens the range: it is below any room, so the end moves back along the
  // curve.
  if (std::abs(length) <= kTolerance) return {t, 0};
  const double end = sense < 0 ? curve.Start() : curve.End();
  double room = 0;
  if (std::abs(end) >= kUnbounded) {
    room = kUnbounded;
  } else if (sense * (end - t) > kTolerance) {
    room = std::abs(curve.ArcLength(t, end, kCoarseTolerance));
  }
  if (length < room) return {curve.ParamAtLength(t, sense * length, kCoarseTolerance), 0};
  // With room for 3 and a length of 5, the answer is the curve's end and 2. Without room t stays,
  // as it may already lie past the end.
  return {room > 0 ? end : t, length - room};
}

// Where the curve has the point that the other one has at t: t itself, if that will do.
double ParamLike(const CDtk3d_Curve& curve, const CDtk3d_Curve& other, double t) {
  const Dtk_pnt point = other.PointAt(t);
  // Trying t first also keeps it on a closed curve, where the seam's point has two parameters.
  return Distance(curve.PointAt(t), point) <= kTolerance ? t : curve.ParamOfPoint(point);
}

// The curve's offset along side x C'. None for one in another direction.
std::optional<double> OffsetTowards(const CDtk3d_Curve& curve, const Dtk_dir& side,
                                    double tolerance) {
  if (!curve.HasOffset()) return 0;
  // The cross product vanishes for opposite directions too; the sign is settled below, so an
  // offset of 3 against the side counts as -3.
  if (CrossNorm(curve.OffsetDirection(), side) > tolerance) return std::nullopt;
  return curve.OffsetDistance() * std::copysign(1.0, curve.OffsetDirection().DotProduct(side));
}

std::unique_ptr<CDtk3d_Curve> CarrierOf(const CDtk3d_Curve& curve) {
  auto carrier = curve.Clone();
  carrier->SetOffset(0, curve.OffsetDirection());
  return carrier;
}

}  // namespace

double StepInside(const CDtk3d_Surf& surface, Along along) {
  constexpr double kShareOfRange = 0.001;
  // On a range from 0 to 50 the step is 0.05. Unbounded ranges count with their finite part.
  return kShareOfRange * FinitePart(surface.Range(along)).Length();
}

std::optional<Dtk_2dpnt> PlaceWithNormal(const CDtk3d_Surf& surface, const CDtk3d_SurfPoint& at) {
  const bool isFlat = CrossNorm(at.Du, at.Dv) <= kTolerance;
  std::optional<Dtk_2dpnt> place;
  for (const Along along : kBothDirections) {
    // If the two derivatives span no area, the place moves in both directions. Otherwise it moves
    // only along the one whose partner has vanished, as in u away from an apex where Dv is 0.
    // Without any move the answer is empty.
    if (!isFlat && at.D1(Across(along)).Norm() > kTolerance) continue;
    if (!place) place = at.uv;
    const double step = StepInside(surface, along);
    double& t = Coordinate(*place, along);
    // Steps up near the lower limit and down elsewhere, which keeps the place inside the range.
    t += t < surface.Range(along).min + step + kTolerance ? step : -step;
  }
  return place;
}

double AspectRatioFor(const CDtk3d_Surf& surface, const Dtk_2dpnt& uv, double uSpeed) {
  constexpr double kStep = 0.01;
  // Near the upper limit the step goes back, so that the sample stays in the range.
  const double v = uv.y + (surface.Range(kV).max - uv.y > kStep ? kStep : -kStep);
  const double inU = kStep * uSpeed,
               inV = Distance(surface.PointAt(uv), surface.PointAt({uv.x, v}));
  // Lengths of 0.2 in u and 0.05 in v for the same step give 4. A side without length gives 1.
  return inU <= kTolerance || inV <= kTolerance ? 1 : inU / inV;
}

Growth GrowOnCurve(const CDtk3d_Curve& curve, Growth growth) {
  const auto [start, before] = MoveEnd(curve, growth.range.start, -1, growth.before);
  const auto [end, after] = MoveEnd(curve, growth.range.end, 1, growth.after);
  return {{start, end}, before, after};
}

Dtk_Range RangeOnProlonged(const CDtk3d_Curve& curve, const CDtk3d_Curve& prolonged,
                           const Growth& growth) {
  const auto carried = [&](double t) { return ParamLike(prolonged, curve, t); };
  // An end that had to be prolonged is the new curve's end. The other is looked up by its point,
  // since prolonging may have changed the parameters.
  return {growth.before > kTolerance ? prolonged.Start() : carried(growth.range.start),
          growth.after > kTolerance ? prolonged.End() : carried(growth.range.end)};
}

bool AreOneCarrier(const CDtk3d_Curve& a, const CDtk3d_Curve& b) {
  const auto* nurbs = a.As<CDtk3d_CNurbs>();
  // The same shape on other knots would have its points at other parameters.
  return a.IsSameGeometry(b, kTolerance) &&
         (!nurbs || nurbs->Shape().HasSameBasis(b.As<CDtk3d_CNurbs>()->Shape()));
}

std::optional<double> OffsetBetween(
    const ProfileWithOffset& own, const ProfileWithOffset& other, const Dtk_dir& side,
    double tolerance, const std::function<void(CDtk3d_Curve&, const CDtk3d_Curve&)>& bringOver) {
  if (AreOneCarrier(own.profile, other.profile)) return other.offset - own.offset;
  const std::optional<double> ownShare = OffsetTowards(own.profile, side, tolerance);
  const std::optional<double> otherShare = OffsetTowards(other.profile, side, tolerance);
  if (!ownShare || !otherShare) return std::nullopt;
  const auto target = CarrierOf(other.profile);
  for (const double sense : {1.0, -1.0}) {
    // Each try starts from a fresh copy, because reversing and bringing over change the curve.
    const auto carrier = CarrierOf(own.profile);
    if (sense < 0) carrier->Reverse();
    bringOver(*carrier, *target);
    if (AreOneCarrier(*carrier, *target))
      return sense * (other.offset + *otherShare) - (own.offset + *ownShare);
  }
  return std::nullopt;
}

ParamChange ParamChangeBetween(const CDtk3d_Curve& curve, const CDtk3d_Curve& other) {
  const double from = ParamAtShare(other.Range(), 0.5);
  const double to = ParamLike(curve, other, from);
  const double sense = curve.DerivativeAt(to).DotProduct(other.DerivativeAt(from)) < 0 ? -1 : 1;
  // The other's t becomes sense * t + shift. If its 5 matches 2 here and the curves run in
  // opposite directions, the shift is 7, and 6 goes to 1.
  return {sense, to - sense * from};
}

}  // namespace cdtk

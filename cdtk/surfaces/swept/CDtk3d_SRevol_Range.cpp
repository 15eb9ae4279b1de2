// A surface of revolution's ranges, and copies on other ones.
#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/surfaces/swept/CDtk3d_SRevol.h"
#include "cdtk/surfaces/swept/SweptRules.h"

using namespace cdtk;

namespace {

constexpr Dtk_Range kWholeTurn{0, kTwoPi};
constexpr double kJustBeyond = 2 * kTolerance;  // an end of the profile

// An end at or below the start, or less than the tolerance above it, is lifted by whole turns to
// at most one turn past the start: 3 to 1 becomes 3 to 1 + 2 pi, and equal ends make a whole turn.
// A later end stays as it is, however far off, so callers still have to test for more than a turn.
Dtk_Range AsSweep(double from, double to) {
  return {from, to < from + kTolerance ? from + kTwoPi - std::fmod(std::max(from - to, 0.0), kTwoPi)
                                       : to};
}

bool IsMoreThanTurn(const Dtk_Range& range) { return range.Length() > kTwoPi + kTolerance; }

// Away from the axis, or towards it, in the plane in which the profile runs.
Dtk_dir RadialOf(const CDtk3d_Curve& profile, const Dtk_dir& d) {
  // Either end will do, as long as its tangent isn't parallel to d. The sign of the result follows
  // that tangent, so a caller mustn't read inwards or outwards from it.
  const Dtk_Range range = FinitePart(profile.Range());
  for (const double t : {range.start, range.end}) {
    Dtk_dir normal = profile.DerivativeAt(t).CrossProduct(d);
    if (normal.Normalize() >= kTolerance) return d.CrossProduct(normal);
  }
  // Both tangents run along d, so they set no plane.
  return d.CrossProduct(d.AnyPerpendicular());
}

}  // namespace

void CDtk3d_SRevol::SetRange(Along along, double from, double to) {
  // The difference is also NaN for two equal infinities, so such ranges are ignored along with NaN
  // ends, and the old range stays.
  if (!std::isnan(to - from)) along == kU ? SetURange(from, to) : SetVRange(from, to);
}

void CDtk3d_SRevol::SetURange(double from, double to) {
  const Dtk_Range sweep = AsSweep(from, to);
  const Dtk_Range turn = IsMoreThanTurn(sweep) ? kWholeTurn : sweep;
  // On the axis all u give one point, and the test for closure below would then hold for any
  // range. Where the middle of v is on the axis, the first quarter is used.
  const double v = ParamAtShare(Range(kV), IsOnAxis(ParamAtShare(Range(kV), 0.5)) ? 0.25 : 0.5);
  CDtk3d_ParamRange& u = m_ranges[kU];
  const CDtk3d_ParamRange old = u;
  DivideByOldStep(u, turn, turn);
  // This needs the new range in place, since it compares the points at its two ends.
  u.closed = Distance(PointAt({u.min, v}), PointAt({u.max, v})) < kTolerance;
  // The grid survives just when neither the samples nor the end points have changed.
  if (!HasSameSamples(u, old) || !HasSameEnds(*this, kU, old, v)) ClearSampleGrid();
}

void CDtk3d_SRevol::SetVRange(double from, double to) {
  if (std::abs(to - from) < kTolerance) return;
  const CDtk3d_ParamRange& v = Range(kV);
  // A boundary that is a point limits v by the stored bound. Otherwise a finite end of the profile
  // limits it when it lies on the axis, and any other end sets no limit.
  const auto limit = [&](bool isPoint, double bound, double end, double none) {
    return isPoint ? bound : std::abs(end) < kUnbounded && IsOnAxis(end) ? end : none;
  };
  const Dtk_Range range =
      Clipped({from, to}, {limit(v.startIsPoint, v.boundMin, Profile().Start(), -kUnbounded),
                           limit(v.endIsPoint, v.boundMax, Profile().End(), kUnbounded)});
  // A rising range that lies wholly beyond the limits is clipped to nothing, and the old one is
  // kept. A falling range passes, because on a circle it means an arc through the start of the
  // turn.
  if (from < to && range.Length() < kTolerance) return;
  if (Profile().Kind() == CDtk3d_Kind::kCircle) return SetArcRange(range.start, range.end);
  StoreVRange(HasClosedNurbsProfile() ? WithinPeriod(range.Rising(), *KnotDomain(kV)) : range);
}

void CDtk3d_SRevol::SetArcRange(double from, double to) {
  const CDtk3d_ParamRange& v = Range(kV);
  Dtk_Range arc = AsSweep(from, to);
  if (IsMoreThanTurn(arc)) {
    const bool boundsAreTurn = v.BoundLength() > kTwoPi - kTolerance;
    // The cut turn begins at the lower bound when the bounds already span a turn, so that v stays
    // within them, and else at 0.
    arc = boundsAreTurn ? Dtk_Range{v.boundMin, v.boundMin + kTwoPi} : kWholeTurn;
  }
  // With a point boundary the circle and the bounds stay as they are, and just the range in use
  // changes.
  if (!v.HasPointBoundary()) {
    ChangeProfile().SetRange(arc.start, arc.end);
    // The bounds are one turn centred on pi, which is 0 to 2 pi, unless the arc leaves that. An
    // arc from 5 to 7 ends above 6.283, so its middle, 6, gives bounds from 2.858 to 9.142.
    const double middle = EndsOutside(arc, kWholeTurn) > 0 ? arc.Middle() : kPi;
    SetParamBounds(kV, middle - kPi, middle + kPi);
  }
  StoreVRange(arc);
}

bool CDtk3d_SRevol::SetProfileRange(double from, double to) { return CutNurbsProfile({from, to}); }

Dtk_2dpnt CDtk3d_SRevol::ClampUParam(Dtk_2dpnt uv) const {
  const double distance = GetProfileRadialFrame(uv.y).distance;
  // Closeness to an end is measured as arc length on the parallel through this point. On the axis
  // that would be 0 for every angle, so there the angle itself counts.
  const double radius = distance < kTolerance ? 1 : distance;
  const CDtk3d_ParamRange& u = Range(kU);
  for (const double end : {u.min, u.max}) {
    // This comes before the shift by a turn: a u just below the start of a closed range would
    // otherwise jump to its end.
    if (std::abs(uv.x - end) * radius < kTolerance) return {end, uv.y};
  }
  // With a closed range from 0 to 2 pi, -0.5 becomes 5.783; with an open one from 1 to 2, 0.5
  // becomes 1.
  if (uv.x < u.min) return {u.closed ? uv.x + u.Length() : u.min, uv.y};
  if (uv.x > u.max) return {u.closed ? uv.x - u.Length() : u.max, uv.y};
  return uv;
}

// Boxes

// Most of the length after which the tangent just beyond t is level with the axis; kUnbounded when
// it never is.
double CDtk3d_SRevol::RoomBeyondEnd(double t, double sense) const {
  constexpr double kShortOfAxis = 0.8;
  const Dtk_dir radial = RadialOf(Profile(), m_axis.direction);
  const auto end = Profile().EvaluateD1(t + sense * kJustBeyond);
  const double slope = end ? radial.DotProduct(end->D1.GetNormalized()) : 0;
  // A failed evaluation has slope 0 too, so this return also guards the use of the result below.
  if (std::abs(slope) < kTolerance) return kUnbounded;
  // The distance from the axis over the slope is the length to the axis along the tangent. An end
  // 10 away with slope 0.5 gets 0.8 * 10 / 0.5 = 16. Signs are dropped, so a tangent that leads
  // away is limited alike.
  return std::abs(kShortOfAxis * radial.DotProduct(end->P - m_axis.origin) / slope);
}

CDtk2d_Box CDtk3d_SRevol::GetParamBox(bool extended) const {
  constexpr double kShareOfKnots = 0.1, kMostSpans = 5;
  if (!extended) return BoxOf(InUse(Range(kU)), InUse(Range(kV)));
  if (Profile().Kind() == CDtk3d_Kind::kCircle)
    return BoxOf(GetParamBounds(kU), GetParamBounds(kV));
  const std::optional<Dtk_Range> domain = KnotDomain(kV);
  // The steps start from the outermost of the profile's range and its knots, while the test for
  // the axis uses the profile's own ends.
  const Dtk_Range own = Profile().Range(), reach = Hull(own, domain.value_or(own));
  const double span = domain ? kShareOfKnots * domain->Length() : 1;
  const auto beyond = [&](double end, double t, double sense) {
    if (std::abs(end) >= kUnbounded || IsOnAxis(end)) return end;
    const double room = RoomBeyondEnd(t, sense);
    if (room == kUnbounded) return t + sense * span;
    const double speed = Profile().DerivativeAt(t + sense * kJustBeyond).Norm();
    // The speed turns the length into a parameter. With knots from 0 to 10 a span is 1; a room of
    // 16 at speed 2 would allow 8, and the cap of five spans leaves 5.
    return t + sense * std::min(room / speed, kMostSpans * span);
  };
  return BoxOf(GetParamBounds(kU),
               {beyond(own.start, reach.start, -1), beyond(own.end, reach.end, 1)});
}

CDtk2d_Box CDtk3d_SRevol::GetLimitedExtendedParamBox(double maxLength) const {
  if (Profile().Kind() == CDtk3d_Kind::kCircle) return GetParamBox(true);
  // Neither side grows by more than the profile's own length, whatever the caller allows.
  const double most = std::min(maxLength, Profile().GetLength(kCoarseTolerance));
  const auto beyond = [&](double t, double sense) {
    if (std::abs(t) >= kUnbounded || IsOnAxis(t)) return t;
    const double speed = Profile().DerivativeAt(t + sense * kJustBeyond).Norm();
    return speed > kTolerance ? t + sense * std::min(RoomBeyondEnd(t, sense), most) / speed : t;
  };
  return BoxOf(GetParamBounds(kU), {beyond(Profile().Start(), -1), beyond(Profile().End(), 1)});
}

CDtk3d_SampleCounts CDtk3d_SRevol::GetSampleCounts(const CDtk3d_SampleRequest& request) const {
  const auto* circle = Profile().As<CDtk3d_Circle>();
  if (!circle && (Profile().Kind() != CDtk3d_Kind::kLine || !Profile().HasFiniteRange()))
    return CDtk3d_Surf::GetSampleCounts(request);
  const CDtk_ArcDivision division{request.perQuarterTurn, request.maxCount,
                                  std::max(request.tolerance, kFinestSampling)};
  const auto arcOf = [&](Along along, double radius) {
    const double angle = Range(along).Length();
    return CDtk3d_Curve::Chords{angle * radius, CDtkTools_ArcSegmentCount(angle, radius, division)};
  };
  const Dtk_Range seen = circle ? InUse(Range(kV)) : Profile().Range();
  // For one angle, a chord strays further from its arc the larger the radius is, so the widest
  // parallel decides the count in u.
  double widest = 0;
  for (const Dtk_pnt& point : Profile().Discretize(seen.start, seen.end, division.tolerance).points)
    widest = std::max(widest, GetRadialFrame(point).distance);
  const auto u = arcOf(kU, widest);
  const auto v = circle ? arcOf(kV, std::abs(circle->GetEffectiveRadius()))
                        : MeasureCurve(Profile(), request, division.tolerance);
  return {{u.count, v.count}, {u.length, v.length}};
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_SRevol::CloneExtended(const CDtk3d_Margins& margins,
                                                          const Dtk_2dpnt& at,
                                                          bool rangesOnly) const {
  const CDtk2d_Box exact = GetExactParamBox();
  Dtk_Range u = SideOf(exact, kU);
  const double radius = GetSurfaceRadialFrame(at.y).distance;
  // The margins are lengths, and at this radius a margin of 2 on a parallel of radius 4 is 0.5
  // radians. On the axis no angle matches a length, so u stays as it is.
  if (radius > kTolerance) {
    u = RisingOr({u.start - margins.before.x / radius, u.end + margins.after.x / radius},
                 kWholeTurn);
    if (u.Length() > kTwoPi - kTolerance) u = kWholeTurn;
    // A range from 5 to 7 is moved back to -1.283 to 0.717, which covers the same points.
    const double shift = u.start < -kTwoPi ? kTwoPi : u.end > kTwoPi ? -kTwoPi : 0;
    u = {u.start + shift, u.end + shift};
  }
  auto clone = std::make_unique<CDtk3d_SRevol>(*this);
  // A new profile makes u a whole turn, so that comes first.
  clone->ExtendV(SideOf(exact, kV), margins.before.y, margins.after.y, rangesOnly);
  clone->SetRange(kU, u.start, u.end);
  return clone;
}

/*
 * Builds, measures and inverts a torus whose angle round the tube is u + m_phase, and holds u to
 * one side of the axis when the tube reaches it. The constructors set the radii before the ranges,
 * because the interval counts and the limits of u are worked out from them. Points depend on
 * TubeRadius(), which adds the offset to the carrier's m_minor, whereas IsRing looks at m_minor
 * alone. Sampled points go stale when the phase or the radius changes, so SetPhase and OffsetExact
 * clear the grid.
 */
#include "cdtk/surfaces/analytic/CDtk3d_Torus.h"

#include <algorithm>
#include <cmath>

#include "cdtk/surfaces/SampleGrid.h"
#include "cdtk/surfaces/analytic/TurnedCircle.h"

using namespace cdtk;

namespace {

// How far round the tube the axis lies from the place that is farthest from it.
double AngleToAxis(double tubeRadius, double majorRadius) {
  // The axis is where R + r cos t = 0. For r = 2 and R = 1 that is acos(0.5) = pi / 3, turned into
  // 2 pi / 3; for R = -1 it stays pi / 3. The minimum keeps acos defined on a ring, which with a
  // positive R gets pi, half the tube.
  const double angle = std::acos(std::min(1.0, std::abs(majorRadius / tubeRadius)));
  return majorRadius > 0 ? kPi - angle : angle;
}

bool IsWholeTurn(double span, double radius = 1) {
  // The radius turns the missing angle into a length, which is what kTolerance measures.
  return std::abs((span - kTwoPi) * radius) < kTolerance;
}

// So that the arc doesn't pass the tube's seam.
double PhaseFor(const CDtk3d_Circle& profile, const Dtk_Axis& axis) {
  constexpr double kNoAngle = 1e-8;
  const Dtk_dir outwards = profile.Centre() - profile.Centre().ProjectOnLine(axis);
  const Dtk_dir ahead = axis.direction.CrossProduct(outwards).GetNormalized();
  // Growing u leads from outwards to -Z, which is a positive turn about ahead. An arc whose own
  // axis points the other way runs against u, so its end point comes first.
  const bool runsWithU = ahead.DotProduct(profile.Position().Z) > 0;
  const Dtk_pnt first = runsWithU ? profile.StartPoint() : profile.EndPoint();
  const double start =
      AngleAroundAxis({outwards.GetNormalized(), first - profile.Centre(), ahead}, kNoAngle);
  // An arc from 5 with a length of 2 would reach 7 and pass the seam at 6.28. With the phase 5 it
  // covers u from 0 to 2 instead. An arc that fits in the turn keeps the phase 0.
  return start + profile.Range().Length() > kTwoPi + kTolerance ? start : 0;
}

}  // namespace

// Making

CDtk3d_Torus::CDtk3d_Torus(const CDtk3d_Axis3& position, double minorRadius, double majorRadius)
    : CDtk3d_PlacedSurf(position), m_minor(minorRadius), m_major(majorRadius) {
  // Only bounds and periods are set here. Each constructor that starts from this one still has to
  // give both parameters their ranges.
  for (const Along along : kBothDirections) {
    SetParamBounds(along, 0, kTwoPi);
    SetPeriodic(along, kTwoPi);
  }
}

CDtk3d_Torus CDtk3d_Torus::Periodic(double minorRadius, double majorRadius,
                                    const CDtk3d_Axis3& position) {
  CDtk3d_Torus torus(position, minorRadius, majorRadius);
  torus.InitRanges({kTwoPi, kTwoPi}, std::nullopt);
  return torus;
}

CDtk3d_Torus::CDtk3d_Torus(double minorRadius, double majorRadius, const CDtk3d_Axis3& position)
    : CDtk3d_Torus(Periodic(minorRadius, majorRadius, position)) {
  if (IsRing()) return;
  // The radius may exceed R by less than kTolerance, and InitRanges then stops u a little short of
  // the axis at both ends. This gives it the whole turn back, and the period stays.
  if (std::abs(minorRadius) < majorRadius + kTolerance) {  // the tube only touches the axis
    SetRange(kU, 0, kTwoPi);
    return;
  }
  // InitRanges has ended u on the axis. Those ends become the natural bounds, and the period goes,
  // since a step beyond them would lead to the other side of the axis.
  SetParamBounds(kU, Range(kU).min, Range(kU).max);
  SetPeriodic(kU, 0);
}

CDtk3d_Torus::CDtk3d_Torus(double minorRadius, double majorRadius, const CDtk3d_Axis3& position,
                           const Dtk_2ddir& spans)
    : CDtk3d_Torus(position, minorRadius, majorRadius) {
  constexpr int kFewestIntervals = 8;
  InitRanges({IsWholeTurn(spans.x, majorRadius) ? kTwoPi : spans.x,
              IsWholeTurn(spans.y, minorRadius) ? kTwoPi : spans.y},
             kFewestIntervals);
}

CDtk3d_Torus::CDtk3d_Torus(const CDtk3d_Circle& profile, const CDtk3d_Circle& path)
    : CDtk3d_Torus({}, profile.Radius(), 0) {
  // The major radius of 0 given above only holds the place. The real one has to be known before
  // FrameOfTurn and IntervalsOfTurn use it.
  const Dtk_Axis axis{path.Centre(), path.Position().Z};
  m_major = Distance(profile.Centre(), profile.Centre().ProjectOnLine(axis));
  m_position = FrameOfTurn(profile.Centre(), path, m_major);
  m_phase = PhaseFor(profile, axis);
  for (const Along along : kBothDirections) InitRange(along, 0, kTwoPi, IntervalsOfTurn(along));
}

// A negative R never passes, so the lemon is treated as a tube that reaches the axis. The offset
// is left out: a ring swollen by an offset still counts as one here.
bool CDtk3d_Torus::IsRing() const { return std::abs(m_minor) <= m_major - kTolerance; }

int CDtk3d_Torus::IntervalsOfTurn(Along along) const {
  // The count along v is taken for the widest parallel, whose radius is the sum of both.
  return CDtkTools_CircleSegmentCount(std::abs(m_minor) + (along == kV ? std::abs(m_major) : 0));
}

// With a least count, each range gets its share of a turn's intervals; without, all of them.
void CDtk3d_Torus::InitRanges(const Dtk_2ddir& spans, std::optional<int> fewestIntervals) {
  const auto intervals = [&](Along along, double span) {
    const int all = IntervalsOfTurn(along);
    return fewestIntervals ? CountOf(all * span / kTwoPi, *fewestIntervals) : all;
  };
  if (IsRing()) {
    InitRange(kU, 0, spans.x, intervals(kU, spans.x));
  } else {
    // This phase puts the outer equator at u = pi, so the range lies evenly about it and clear of
    // the seam. For r = 2 and R = 1, half is 2 pi / 3 and u runs from pi / 3 to 5 pi / 3, with the
    // parallel's radius 0 at both ends. A smaller span stops short of the axis.
    m_phase = -kPi;
    const double half = std::min(AngleToAxis(m_minor, m_major), spans.x / 2);
    InitParam(kU, true, true, kPi - half, kPi + half, intervals(kU, 2 * half));
  }
  InitRange(kV, 0, spans.y, intervals(kV, spans.y));
}

void CDtk3d_Torus::SetPhase(double phase) {
  m_phase = phase;
  // The same (u, v) now gives other points, so the samples no longer fit.
  ClearSampleGrid();
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Torus::Clone() const {
  return std::make_unique<CDtk3d_Torus>(*this);
}

std::optional<CDtk3d_Analytic> CDtk3d_Torus::AsAnalytic() const {
  return CDtk3d_Analytic{
      .frame = m_position, .radius = m_minor, .majorRadius = m_major, .offset = m_offset};
}

void CDtk3d_Torus::Write(CDtkTools_BrepFile& file, int owners) const {
  WriteRecord(file, owners, {m_minor, m_major, m_phase});
}

void CDtk3d_Torus::ScaleShape(double factor) {
  // The phase is an angle and keeps its value under scaling.
  m_minor *= factor;
  m_major *= factor;
}

void CDtk3d_Torus::RenewSampleCounts() {
  SampleAsCircle(kU, TubeRadius());
  SampleAsCircle(kV, std::abs(m_major) + std::abs(m_minor));
}

void CDtk3d_Torus::TurnOver() {
  // With Z reversed, a point stays in place if t changes its sign as well: the cosine is unchanged
  // and the two changes of sign along Z cancel. Negating the phase and reversing u together do
  // that, up to a whole turn.
  m_position.Z.Reverse();
  m_phase = -m_phase;
  ReverseRange(kU, kTwoPi);
}

// Points

double CDtk3d_Torus::ParallelRadius(double u) const {
  // The result is signed. For R = 1 and a tube of 2 it is -1 at t = pi, beyond the axis.
  return m_major + TubeRadius() * std::cos(u + m_phase);
}

bool CDtk3d_Torus::Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                            double extraOffset) const {
  constexpr double kLeastRadius = 1e-6;  // stands in for a vanishing one
  const auto nonZero = [](double r) { return std::abs(r) < kTolerance ? kLeastRadius : r; };
  const double tube = TubeRadius() + extraOffset;
  const double cosine = std::cos(uv.x + m_phase), sine = std::sin(uv.x + m_phase);
  const auto [outwards, ahead] = SpokesAt(uv.y);
  const Dtk_dir spoke = tube * (cosine * outwards - sine * m_position.Z);
  at.uv = uv;
  at.P = Centre() + (m_major * outwards + spoke);
  if (order < 1) return true;

  const double parallel = nonZero(m_major + tube * cosine);
  const Dtk_dir roundTube = -sine * outwards - cosine * m_position.Z;
  at.Du = nonZero(tube) * roundTube;
  at.Dv = parallel * ahead;
  if (order >= 2) {
    at.Duu = -spoke;
    at.Dvv = -parallel * outwards;
    at.Duv = -tube * sine * ahead;
  }
  if (order >= 3) {
    at.Duuu = -tube * roundTube;
    at.Dvvv = -at.Dv;
    at.Duuv = -tube * cosine * ahead;
    at.Duvv = tube * sine * outwards;
  }
  // The point and the derivatives are filled in even when this is false. With order 0 a tube
  // without width has already returned true.
  return std::abs(tube) >= kTolerance;
}

Dtk_dir CDtk3d_Torus::Normal(const Dtk_2dpnt& uv, bool) const {
  const double t = uv.x + m_phase;
  // This is the unit vector from the tube's centre and needs no radius, so it exists on the axis
  // and on a tube without width. When TubeRadius() is negative the point lies on the opposite
  // side, and the normal points towards the tube's centre.
  return std::cos(t) * SpokesAt(uv.y).outwards - std::sin(t) * m_position.Z;
}

double CDtk3d_Torus::GetParamAspectRatio(const Dtk_2dpnt& uv) const {
  const double tube = TubeRadius(), parallel = ParallelRadius(uv.x);
  return std::min(std::abs(tube), std::abs(parallel)) <= kTolerance ? 1 : tube / parallel;
}

CDtk3d_Inversion CDtk3d_Torus::InvertPoint(const Dtk_pnt& point, std::optional<Dtk_2dpnt> start,
                                           double tolerance, int order) const {
  const double tube = TubeRadius();
  if (std::abs(tube) < tolerance) return Refused(start);
  const Dtk_dir local = m_position.ToLocal(point);
  const bool isCentre = local.Norm() < tolerance;
  double radius = InPlane(local).Norm(), height = local.z;
  // A y within the tolerance is taken as 0, so noise about the seam can't turn v = 0 into an angle
  // just below zero.
  double v = std::abs(local.y) >= tolerance ? std::atan2(local.y, local.x) : local.x > 0 ? 0 : kPi;
  if (isCentre || radius * std::abs(tube) < tolerance) {
    v = start ? start->y : 0;
    // The tube crosses the axis at the heights +-sqrt(tube^2 - R^2), so a tube of 5 with R = 3
    // gives +-4. The point goes to the crossing on its own side, and the centre to the upper one.
    if (std::abs(tube) - std::abs(m_major) > tolerance) {
      radius = 0;
      height = std::copysign(std::sqrt(tube * tube - m_major * m_major), isCentre ? 1 : height);
    } else if (isCentre) {
      return Accepted({NearStart(kU, 0, 0, start), NearStart(kV, v, 0, start)}, order);
    }
  }
  // Seen from the tube's centre, the point is tube * (cos t, -sin t), hence the negated height. A
  // negative tube radius looks the other way, which the half turn makes up for.
  const double u = std::atan2(-height, radius - m_major) + (tube < 0 ? kPi : 0) - m_phase;
  const double inFirstTurn = u - kTwoPi * std::floor(u / kTwoPi);
  return Accepted({NearStart(kU, inFirstTurn, tube, start), NearStart(kV, v, radius, start)},
                  order);
}

// Ranges

// Where the tube crosses the axis, the part on the surface's own side of it. When the seam lies
// in that part, as on a ring that an offset has swollen, only the whole turn holds all of it.
Dtk_Range CDtk3d_Torus::AllowedTubeRange() const {
  if (std::abs(TubeRadius()) <= m_major + kTolerance) return {0, kTwoPi};
  const double half = AngleToAxis(TubeRadius(), m_major);
  // This is the u where t is 0 or a whole turn. The phase -pi gives pi, in the middle. The phase 0
  // gives 2 pi, on the seam, and so the whole turn below.
  const double equator = m_phase < -kTolerance ? -m_phase : kTwoPi - m_phase;
  const bool holdsSeam = equator - half <= kTolerance || equator + half >= kTwoPi - kTolerance;
  return holdsSeam ? Dtk_Range{0, kTwoPi} : Dtk_Range{equator - half, equator + half};
}

void CDtk3d_Torus::SetRange(Along along, double from, double to) {
  constexpr int kFewestIntervals = 5, kMostOnTorus = 360;
  AngleRule rule{.fewestIntervals = kFewestIntervals, .mostIntervals = kMostOnTorus};
  if (along == kU) {
    rule.allowed = AllowedTubeRange();
    rule.radius = TubeRadius();
    return SetAngleRange(kU, from, to, rule);
  }
  rule.radius = m_major + TubeRadius();
  rule.across = Range(kU).Middle();
  const Dtk_Range asked = IntoFirstTurn(from, to, kTwoPi);
  double start = std::max(asked.start, 0.0);
  // If at least half of the asked range lies in the first turn, the plain rule applies. With asked
  // at 5 to 9 only 1.28 of 4 does, so the allowed range is moved to 5 to 9 and passes the seam.
  if (asked.Length() < kTolerance || std::min(asked.end, kTwoPi) - start >= asked.Length() / 2)
    return SetAngleRange(kV, from, to, rule);
  if (asked.start < 0 && asked.Length() < kTwoPi) start = asked.start + kTwoPi;
  rule.allowed = {start, start + std::min(asked.Length(), kTwoPi)};
  SetAngleRange(kV, rule.allowed.start, rule.allowed.end, rule);
}

CDtk2d_Box CDtk3d_Torus::GetParamBox(bool extended) const {
  if (!extended) return BoxOfRanges();
  const CDtk3d_ParamRange& u = Range(kU);
  const Dtk_Range allowed = AllowedTubeRange(), v = TowardsWholeTurn(kV);
  const double margin = (allowed.Length() - u.Length()) / 2;
  return {{{std::max(allowed.start, u.min - margin), v.start},
           {std::max(allowed.end, u.max + margin), v.end},
           true}};
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Torus::CloneExtended(const CDtk3d_Margins& margins,
                                                         const Dtk_2dpnt& at, bool) const {
  auto clone = std::make_unique<CDtk3d_Torus>(*this);
  if (TubeRadius() > kTolerance) clone->ExtendAngle(kU, margins, TubeRadius());
  // The circle through the given point sets the radius for v. Near the axis that radius vanishes,
  // and v keeps its range.
  if (ParallelRadius(at.x) > kTolerance) clone->ExtendAngle(kV, margins, ParallelRadius(at.x));
  return clone;
}

CDtk3d_SampleCounts CDtk3d_Torus::GetSampleCounts(const CDtk3d_SampleRequest& request) const {
  return CountsOnCircles({m_minor, m_minor + std::abs(m_major)}, request);
}

CDtk3d_Box CDtk3d_Torus::ComputeBoundingBox() const {
  constexpr double kLooseness = 1.1;
  const auto& [u, v] = m_ranges;
  const double tube = std::abs(TubeRadius()), outer = tube + std::abs(m_major);
  CDtk3d_Box box;
  if (IsWholeTurn(u.Length()) && IsWholeTurn(v.Length())) {
    CDtk3d_Box inFrame;
    inFrame.Set({-outer, -outer, -tube}, {outer, outer, tube});
    // The box is exact only in the torus's own frame, so all its corners are carried over to
    // enclose it in space.
    for (const Dtk_pnt& corner : inFrame.GetCorners()) box.AddPoint(m_position.FromLocal(corner));
  } else if (const SampleGrid* grid = BuildSampleGrid()) {
    for (const CDtkTools_FloatPnt& point : grid->Points())
      box.AddPoint({point.x, point.y, point.z});
    box.ScaleAboutCenter(kLooseness);
    // An arc rises above its chord by about r * step^2 / 8: for a radius of 1 and a step of 0.2
    // that is 0.005.
    box.Enlarge((tube * u.step * u.step + outer * v.step * v.step) / 8);  // between the samples
  }
  return box;
}

// Other tori

bool CDtk3d_Torus::HasAxisOf(const CDtk3d_Torus& other, double tolerance) const {
  // The tilt between the axes is judged by how far it moves the outermost points. The cross
  // product also vanishes for opposite axes, so either sense is accepted.
  const double outer = std::abs(m_major) + std::abs(TubeRadius());
  return Distance(Centre(), other.Centre()) <= tolerance &&
         std::abs(m_major - other.m_major) <= tolerance &&
         CrossNorm(m_position.Z, other.m_position.Z) * outer < tolerance;
}

bool CDtk3d_Torus::IsEqual(const CDtk3d_Abs& other, double tolerance) const {
  const auto* torus = other.As<CDtk3d_Torus>();
  // Whole radii are compared: a carrier of 1 with an offset of 1 equals a carrier of 2 without
  // one. Ranges and phases play no part.
  return torus && HasAxisOf(*torus, tolerance) &&
         std::abs(torus->TubeRadius() - TubeRadius()) <= tolerance;
}

std::optional<double> CDtk3d_Torus::IsOffsetOf(const CDtk3d_Surf& other, double tolerance) const {
  const auto* torus = other.As<CDtk3d_Torus>();
  if (!torus || !HasAxisOf(*torus, tolerance)) return std::nullopt;
  return torus->TubeRadius() - TubeRadius();
}

CDtk3d_ParamMap CDtk3d_Torus::GetParamMapTo(const CDtk3d_Surf& other) const {
  const auto* torus = other.As<CDtk3d_Torus>();
  // Centres and radii aren't compared here, so a map alone doesn't tell that the two tori
  // coincide.
  if (!torus) return CDtk3d_ParamMap::None();
  const double sense = SenseOf(torus->m_position);
  return {CDtk2d_Matrix::Scalar(sense),
          {sense * torus->m_phase - m_phase, AngleTo(torus->m_position)}};
}

bool CDtk3d_Torus::CanOffset(double wholeOffset) const {
  // The offset counts from the carrier, so wholeOffset has to include any that m_offset already
  // holds.
  return m_minor + wholeOffset > kTolerance;
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Torus::OffsetExact(double distance) const {
  auto clone = std::make_unique<CDtk3d_Torus>(*this);
  clone->ClearSampleGrid();
  clone->m_minor = TubeRadius() + distance;
  clone->m_offset = 0;
  // A tube of 1 offset by -3 becomes -2. The radius 2 with the phase moved by pi gives the same
  // points, since -2 cos t = 2 cos(t + pi). The half turn is subtracted when the phase is already
  // above pi, so that repeated offsets don't make it grow.
  if (clone->m_minor < -kTolerance) {  // through the middle of the tube
    clone->m_minor = -clone->m_minor;
    clone->m_phase += m_phase > kPi ? -kPi : kPi;
  }
  return clone;
}

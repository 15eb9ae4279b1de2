// A ruled surface's making, points and moves.
#include "cdtk/surfaces/swept/CDtk3d_SRuled.h"

#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/OffsetDerivatives.h"
#include "cdtk/surfaces/OffsetUnderMoves.h"
#include "cdtk/surfaces/swept/SweptRules.h"
#include "numeric/PeriodicValue.h"

using namespace cdtk;

namespace {

constexpr double kBeyondRails = 0.1;  // where u starts and ends
constexpr int kFewestIntervals = 5;

// A NURBS rail reaches over all of its knots at least.
CDtk3d_CNurbs::Ptr WholeRail(const CDtk3d_Curve& curve) {
  auto rail = CDtk3d_CNurbs::FromCurve(curve);
  if (!rail) return nullptr;
  const auto [from, to] = Hull(rail->Range(), {rail->GetStartParameter(), rail->GetEndParameter()});
  rail->Segment(from, to);
  return rail;
}

// So that both sides of a seam have one direction.
Dtk_dir AlongSeamTangent(const CDtk3d_Curve& rail, const Dtk_Range& range, const Dtk_dir& tangent) {
  // The mean of the two unit tangents gives the common direction. Each side keeps as length the
  // part of its own tangent that lies along it, so speeds may still differ across the seam.
  const Dtk_dir mean = (rail.DerivativeAt(range.start).GetNormalized() +
                        rail.DerivativeAt(range.end).GetNormalized())
                           .GetNormalized();
  return mean.DotProduct(tangent) * mean;
}

void FollowSlowly(CDtk3d_CurvePoint& apex, const CDtk3d_CurvePoint& rail) {
  constexpr double kShareOfSpeed = 1e-5;
  // All poles of an apex coincide, so its own derivatives vanish and Dv would have no direction
  // there. It gets those of the opposite rail at a tiny speed: the first derivative shrinks by
  // that share and the second by its square, as under a slower parameter.
  apex = {apex.t, apex.P, kShareOfSpeed * rail.D1, kShareOfSpeed * kShareOfSpeed * rail.D2};
}

// Past a centre of curvature the offset's tangents turn round; they are turned back.
void KeepSenseOf(const CDtk3d_SurfPoint& carrier, CDtk3d_SurfPoint& at) {
  if (at.Dv.DotProduct(carrier.Dv) < 0) at.Dv.Reverse();
  // If the normal is still opposed, one tangent has to turn. It is the one that agrees less with
  // the carrier's.
  if (at.UnitNormal().DotProduct(carrier.UnitNormal()) >= 0) return;
  (at.Dv.DotProduct(carrier.Dv) > at.Du.DotProduct(carrier.Du) ? at.Du : at.Dv).Reverse();
}

}  // namespace

// Making

CDtk3d_SRuled::CDtk3d_SRuled(std::unique_ptr<CDtk3d_Curve> first,
                             std::unique_ptr<CDtk3d_Curve> second)
    : m_rails{OwnedCurve(std::move(first)), OwnedCurve(std::move(second))} {}

CDtk3d_SRuled::Ptr CDtk3d_SRuled::Make(const CDtk3d_Curve& first, const CDtk3d_Curve& second) {
  constexpr double kRailsMeet = 0.001;
  Ptr ruled(new CDtk3d_SRuled(first.Clone(), second.Clone()));
  // Two circles that span the same angle are kept as they are. Other pairs become NURBS curves, so
  // that one v can serve both rails.
  if (!ruled->HasCircles() ||
      std::abs(first.Range().Length() - second.Range().Length()) > kTolerance) {
    auto a = WholeRail(first), b = WholeRail(second);
    if (!a || !b) return nullptr;
    auto pair = a->MakeCompatiblePair(*b);
    // When no compatible pair can be made, it is enough to stretch the second rail onto the first
    // one's parameters; the rails then keep their own knots.
    if (!pair.first) {
      const auto stretched = b->Shape().Reparametrized(a->Start(), a->End());
      if (!stretched) return nullptr;
      b->SetShape(*stretched);
      pair = {std::move(a), std::move(b)};
    }
    ruled->m_rails = {OwnedCurve(std::move(pair.first)), OwnedCurve(std::move(pair.second))};
  }
  // These refer to the rails as stored, so they may be taken only after the replacement above,
  // which destroys the earlier curves.
  const CDtk3d_Curve &a = ruled->FirstRail(), &b = ruled->SecondRail();
  CDtk3d_ParamRange& v = ruled->m_ranges[kV];
  // The count has to be set before the range is read, because the step in v is divided by it.
  v.intervals = std::max({a.SampleCount(), b.SampleCount(), kFewestIntervals});
  ruled->ReadRangeFromRails();
  // The flags are tested at the ends of v, which are known just after the range has been read.
  v.startIsPoint = Distance(a.PointAt(v.min), b.PointAt(v.min)) < kRailsMeet;
  v.endIsPoint = Distance(a.PointAt(v.max), b.PointAt(v.max)) < kRailsMeet;
  // The rails lie at u = 0 and u = 1, and u runs a tenth beyond each.
  ruled->InitRange(kU, -kBeyondRails, 1 + kBeyondRails, kFewestIntervals);
  return ruled;
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_SRuled::ApexRail(const CDtk3d_CNurbs& rail,
                                                      const Dtk_pnt& apex) {
  CDtk3d_NurbsData data = rail.Shape().Tables();
  // With every pole at the apex the curve gives that point at each parameter, while its degree and
  // knots still match the real rail. Weights would change nothing, so they are dropped.
  std::ranges::fill(data.poles, apex);
  data.weights.clear();
  return CDtk3d_CNurbs::Make(std::move(data));
}

CDtk3d_SRuled::Ptr CDtk3d_SRuled::ToApex(const CDtk3d_Curve& curve, const Dtk_pnt& apex,
                                         bool apexFirst) {
  auto rail = CDtk3d_CNurbs::FromCurve(curve);
  auto point = rail ? ApexRail(*rail, apex) : nullptr;
  if (!point) return nullptr;
  // Read now, because the rail is moved into the surface below.
  const int intervals = std::max(rail->SampleCount(), kFewestIntervals);
  Ptr ruled(apexFirst ? new CDtk3d_SRuled(std::move(point), std::move(rail))
                      : new CDtk3d_SRuled(std::move(rail), std::move(point)));
  // u stops exactly at the apex, at 0 or 1, and reaches beyond the real rail alone. The point
  // flags must be set before the range is read, which uses them to leave the apex out.
  ruled->InitParam(kU, apexFirst, !apexFirst, apexFirst ? 0 : -kBeyondRails,
                   apexFirst ? 1 + kBeyondRails : 1, kFewestIntervals);
  ruled->m_ranges[kV].intervals = intervals;
  ruled->ReadRangeFromRails();
  return ruled;
}

CDtk3d_SRuled::Ptr CDtk3d_SRuled::Make(const CDtk3d_Curve& first, const Dtk_pnt& apex) {
  return ToApex(first, apex, false);
}

CDtk3d_SRuled::Ptr CDtk3d_SRuled::Make(const Dtk_pnt& apex, const CDtk3d_Curve& second) {
  return ToApex(second, apex, true);
}

bool CDtk3d_SRuled::HasCircles() const {
  return FirstRail().Kind() == CDtk3d_Kind::kCircle && SecondRail().Kind() == CDtk3d_Kind::kCircle;
}

// The index must be 0 or 1. A curve that can't become a NURBS curve leaves the old rail in place.
// The v range isn't read again, so it stays as it was.
bool CDtk3d_SRuled::SetRail(size_t index, const CDtk3d_Curve& curve) {
  auto rail = CDtk3d_CNurbs::FromCurve(curve);
  if (!rail) return false;
  m_rails[index] = OwnedCurve(std::move(rail));
  ClearSampleGrid();
  return true;
}

// Range, bounds, seam and step in v. An apex has no say.
void CDtk3d_SRuled::ReadRangeFromRails() {
  const CDtk3d_Curve& rail = ReferenceRail();
  // With an apex the rail stands in for both, so the conditions on two rails below come down to
  // one.
  const CDtk3d_Curve& other = Range(kU).HasPointBoundary() ? rail : SecondRail();
  CDtk3d_ParamRange& v = m_ranges[kV];
  v.min = v.boundMin = rail.Start();
  v.max = v.boundMax = rail.End();
  // The interval count must already be set and above zero.
  v.step = v.Length() / v.intervals;
  v.closed = rail.IsClosed() && other.IsClosed();
  // One rail that isn't periodic is enough to leave v without a period.
  SetPeriodic(kV, rail.IsPeriodic() && other.IsPeriodic() ? other.Period() : 0);
  ClearSampleGrid();
}

// Comparing and writing

bool CDtk3d_SRuled::IsEqual(const CDtk3d_Abs& other, double tolerance) const {
  const auto* surface = other.As<CDtk3d_SRuled>();
  return surface && CDtk3d_Surf::IsEqual(other, tolerance) &&
         FirstRail().IsEqual(surface->FirstRail(), tolerance) &&
         SecondRail().IsEqual(surface->SecondRail(), tolerance);
}

std::optional<double> CDtk3d_SRuled::IsOffsetOf(const CDtk3d_Surf& other, double) const {
  const auto* surface = other.As<CDtk3d_SRuled>();
  // The rails must match in order: a surface with the same two rails swapped isn't recognised.
  if (!surface || !AreOneCarrier(FirstRail(), surface->FirstRail()) ||
      !AreOneCarrier(SecondRail(), surface->SecondRail())) {
    return std::nullopt;
  }
  // With the other's offset at 5 and this one's at 2, the result is 3.
  return other.OffsetDistance() - m_offset;
}

CDtk3d_ParamMap CDtk3d_SRuled::GetParamMapTo(const CDtk3d_Surf& other) const {
  return CheckedParamMap({}, other, *this);
}

void CDtk3d_SRuled::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk3d_Surf::Write(file, owners);
  for (const OwnedCurve& rail : m_rails) rail->Write(file, 0);
}

// Evaluation

bool CDtk3d_SRuled::EvaluateRaw(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order) const {
  const Dtk_Range range = ReferenceRail().Range();
  const bool isNurbs = ReferenceRail().Kind() == CDtk3d_Kind::kCNurbs;
  const auto isOutside = [&] { return EndsOutside({uv.y, uv.y}, range) > 0; };
  // Over a seam v is folded back into the rail's range. Without one, an outside v goes to the
  // rails as it is.
  if (isNurbs && Range(kV).HasSeam() && isOutside())
    uv.y = PeriodicValue(uv.y, range.start, range.end);
  const bool isOnSeam = isNurbs && Range(kV).HasSeam() && !Range(kU).HasPointBoundary() &&
                        (uv.y < range.start + kTolerance || uv.y > range.end - kTolerance);
  // v is put exactly on the nearer end, so places within the tolerance of the seam share one point
  // and one tangent direction.
  if (isOnSeam) uv.y = uv.y < range.Middle() ? range.start : range.end;

  CDtk3d_CurvePoint a, b;
  FirstRail().Evaluate(a, uv.y, order);
  SecondRail().Evaluate(b, uv.y, order);
  // Both rails must have been evaluated by now, since the apex borrows its derivatives from the
  // opposite one.
  if (Range(kU).startIsPoint) FollowSlowly(a, b);
  if (Range(kU).endIsPoint) FollowSlowly(b, a);
  if (isOnSeam && order > 0) {
    a.D1 = AlongSeamTangent(FirstRail(), range, a.D1);
    b.D1 = AlongSeamTangent(SecondRail(), range, b.D1);
  }
  const double u = uv.x;
  // The surface is linear in u, so its higher derivatives in u alone stay as cleared here.
  at = {};
  at.uv = uv;
  // u isn't limited to 0 to 1: 1.1 lies past the second rail by a tenth of the distance between
  // the rails.
  at.P = a.P + u * (b.P - a.P);
  at.Du = b.P - a.P;
  at.Dv = (1 - u) * a.D1 + u * b.D1;
  at.Dvv = (1 - u) * a.D2 + u * b.D2;
  at.Dvvv = (1 - u) * a.D3 + u * b.D3;
  if (isNurbs && isOutside()) return true;
  at.Duv = b.D1 - a.D1;
  at.Duvv = b.D2 - a.D2;
  return true;
}

bool CDtk3d_SRuled::EvaluateOffset(CDtk3d_SurfPoint& at, const Dtk_2dpnt& uv, int order,
                                   double distance) const {
  if (std::abs(distance) < kTolerance) return EvaluateRaw(at, uv, order);
  if (!EvaluateForOffset(*this, at, uv, order)) return false;
  // The offset is worked out in place, so the carrier's tangents are copied first for the
  // comparison of senses.
  const CDtk3d_SurfPoint carrier = at;
  OffsetDerivatives(at, distance, order, 0);
  if (order > 0) KeepSenseOf(carrier, at);
  return true;
}

bool CDtk3d_SRuled::Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                             double extraOffset) const {
  constexpr double kShortDerivative = 0.001, kOnFirstRail = 1e-4;
  const double distance = m_offset + extraOffset;
  // Higher orders are cut to 2, and the third derivatives are cleared below, even where the rails
  // supplied them.
  if (!EvaluateOffset(at, uv, std::min(order, 2), distance)) return false;
  at.Dvvv = at.Duvv = {};
  return order < 1 || FixDegenerateDerivatives(
                          *this, at, kShortDerivative, {kOnFirstRail, Range(kV).min + kTolerance},
                          [&](CDtk3d_SurfPoint& inside, const Dtk_2dpnt& place) {
                            // The callback uses EvaluateOffset and not Evaluate, which would start
                            // the same repair again. It passes the same total distance, so the
                            // neighbouring place lies on the same offset surface.
                            return EvaluateOffset(inside, place, 1, distance);
                          });
}

double CDtk3d_SRuled::GetParamAspectRatio(const Dtk_2dpnt& uv) const {
  return AspectRatioFor(*this, uv, 1);
}

// Moves

void CDtk3d_SRuled::Scale(const Dtk_pnt& centre, double factor) {
  for (OwnedCurve& rail : m_rails) rail->Scale(centre, factor);
  // The offset is a length, so it grows with the rails, and the samples are scaled along instead
  // of being thrown away.
  m_offset *= factor;
  ScaleSampleGrid(centre, factor);
}

// A shift or a turn changes neither lengths nor the side of the normal, so here and in Rotate the
// offset stays.
void CDtk3d_SRuled::Translate(const Dtk_dir& vector) {
  for (OwnedCurve& rail : m_rails) rail->Translate(vector);
  TranslateSampleGrid(vector);
}

void CDtk3d_SRuled::Rotate(const Dtk_Axis& axis, double angle) {
  for (OwnedCurve& rail : m_rails) rail->Rotate(axis, angle);
  RotateSampleGrid(axis, angle);
}

void CDtk3d_SRuled::Mirror(const Dtk_Plane& plane) {
  for (OwnedCurve& rail : m_rails) rail->Mirror(plane);
  // The cross product of two mirrored tangents points opposite to the mirrored normal. Without the
  // change of sign, the offset surface would come out on the wrong side of the rails.
  m_offset = -m_offset;
  MirrorSampleGrid(plane);
}

void CDtk3d_SRuled::Transform(const CDtk3d_Matrix& matrix) {
  for (OwnedCurve& rail : m_rails) rail->Transform(matrix);
  m_offset *= OffsetFactorOf(matrix);
  TransformSampleGrid(matrix);
}

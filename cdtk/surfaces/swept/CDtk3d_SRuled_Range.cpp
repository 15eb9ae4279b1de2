// A ruled surface's ranges, and copies on other ones.
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/swept/CDtk3d_SRuled.h"
#include "cdtk/surfaces/swept/SweptRules.h"

using namespace cdtk;

namespace {

// Values of u on the two rails themselves. Beyond them, as at 1.1, the rulings are prolonged.
constexpr Dtk_Range kBetweenRails{0, 1};

// Null when the rail can't be prolonged or the result has no NURBS form.
CDtk3d_CNurbs::Ptr Lengthened(const CDtk3d_Curve& rail, const Growth& growth, bool lineOnly) {
  const auto longer = rail.Extend(growth.before, growth.after, {.lineOnly = lineOnly});
  return longer ? CDtk3d_CNurbs::FromCurve(*longer) : nullptr;
}

// Prolonging may give a rail new parameters. Both old ends must still be found at their old values
// before the other rail may simply be extended to the same limits.
bool KeepsParameters(const CDtk3d_Curve& longer, const CDtk3d_Curve& rail) {
  return Distance(longer.PointAt(rail.Start()), rail.StartPoint()) <= kTolerance &&
         Distance(longer.PointAt(rail.End()), rail.EndPoint()) <= kTolerance;
}

// Past the rail's ends, at the speed that it has there.
Dtk_Range RangeBySpeed(const CDtk3d_Curve& rail, const Growth& growth) {
  // A length becomes a parameter step: at speed 50 a growth of 10 adds 0.2. A rail that stands
  // still at its end adds nothing, which also avoids a division by zero.
  const auto paramsFor = [&](double length, double t) {
    const double speed = rail.DerivativeAt(t).Norm();
    return speed > kTolerance ? length / speed : 0;
  };
  const auto [start, end] = growth.range;
  return {start - paramsFor(growth.before, start), end + paramsFor(growth.after, end)};
}

}  // namespace

void CDtk3d_SRuled::SetRange(Along along, double from, double to) {
  // Written as a negation so that NaN is refused too. The range then stays as it was.
  if (!(std::abs(to - from) >= kTolerance)) return;
  CDtk3d_ParamRange& range = m_ranges[along];
  const CDtk3d_ParamRange old = range;
  const Dtk_Range rail = ReferenceRail().Range();
  if (along == kU) {
    DivideByOldStep(range, {from, to}, kBetweenRails);
  } else if (ReferenceRail().IsClosed()) {
    DivideByOldStep(range, WithinPeriod(Dtk_Range{from, to}.Rising(), rail), rail);
    // The surface closes in v only if its range covers the whole rail and the other rail closes as
    // well, or is an apex. Asking the second rail is enough: it is the reference itself only when
    // the first is an apex, and the test before it has then settled the matter.
    range.closed = range.Length() > rail.Length() - kTolerance &&
                   (Range(kU).HasPointBoundary() || SecondRail().IsClosed());
  } else {
    DivideByOldStep(range, {from, to}, rail);
    range.closed = false;
  }
  // A cached grid stays valid as long as the new range asks for the same samples.
  if (!HasSameSamples(range, old)) ClearSampleGrid();
}

std::optional<Dtk_Range> CDtk3d_SRuled::KnotDomain(Along along) const {
  if (along == kU) return kBetweenRails;
  for (const OwnedCurve& rail : m_rails) {
    // The first NURBS rail answers for both, since they share one range. Two circles have no knots
    // and give none.
    if (const auto* nurbs = rail->As<CDtk3d_CNurbs>())
      return Dtk_Range{nurbs->GetStartParameter(), nurbs->GetEndParameter()};
  }
  return std::nullopt;
}

CDtk2d_Box CDtk3d_SRuled::GetParamBox(bool extended) const {
  constexpr double kAcrossRails = 0.3, kAlongRails = 0.1;  // of the u range; of the rail's
  const Dtk_Range u = InUse(Range(kU)), v = InUse(Range(kV)), rail = ReferenceRail().Range();
  if (!extended) return BoxOf(u, v);
  // On a closed rail or towards an apex, v is just the reference rail's range. Otherwise it covers
  // both the range in use and the rail before it grows, as v may already reach past the rail.
  const bool grows = !ReferenceRail().IsClosed() && !Range(kU).HasPointBoundary();
  return BoxOf(Grown(u, kAcrossRails * u.Length()),
               grows ? Grown(Hull(v, rail), kAlongRails * rail.Length()) : rail);
}

CDtk2d_Box CDtk3d_SRuled::GetExactParamBox() const {
  return BoxOf(InUse(Range(kU)), Clipped(InUse(Range(kV)), ReferenceRail().Range()));
}

CDtk3d_SampleCounts CDtk3d_SRuled::GetSampleCounts(const CDtk3d_SampleRequest& request) const {
  const double tolerance = std::max(request.tolerance, kFinestSampling);
  const auto a = MeasureCurve(FirstRail(), request, tolerance);
  const auto b = MeasureCurve(SecondRail(), request, tolerance);
  const double v = Range(kV).Middle();
  // Rulings are straight, so two samples do across the rails. Along them the rail that needs more
  // decides: 12 and 30 with a maximum of 20 give 20. The width is measured on the middle ruling
  // only.
  return {{std::min(2, request.maxCount), std::min(std::max(a.count, b.count), request.maxCount)},
          {Distance(PointAt({Range(kU).min, v}), PointAt({Range(kU).max, v})),
           std::max(a.length, b.length)}};
}

// Other rails

// The reference rail and the other one, which an apex needn't give. False changes nothing.
bool CDtk3d_SRuled::SetRailsAlike(const CDtk3d_CNurbs& main, const CDtk3d_Curve* other) {
  // An apex is never the reference rail, so this index finds it if there is one. It is kept in a
  // local because the ranges are read anew below.
  const size_t index = 1 - ReferenceIndex();
  auto second = m_rails[index]->IsDegenerate() ? ApexRail(main, m_rails[index]->StartPoint())
                : other                        ? other->Clone()
                                               : nullptr;
  // Both rails are replaced only after this test, so a failure leaves the surface whole.
  if (!second) return false;
  m_rails[index] = OwnedCurve(std::move(second));
  m_rails[1 - index] = OwnedCurve(main.Copy());
  ReadRangeFromRails();
  return true;
}

// Cuts and prolongs both; points keep their parameters. False changes nothing.
bool CDtk3d_SRuled::SetRailsOver(const Dtk_Range& range) {
  if (!(range.Length() >= kTolerance)) return false;
  // Circles stay circles and are limited to one turn: 1 to 9 becomes 1 to about 7.28.
  if (HasCircles()) {
    for (OwnedCurve& rail : m_rails)
      rail->SetRange(range.start, std::min(range.end, range.start + kTwoPi));
    ReadRangeFromRails();
    return true;
  }
  // Both rails go over the same range, so each ruling still joins the points it joined before. For
  // an apex the second result isn't used and may be null.
  const auto main = ReferenceRail().ExtendAsNurbs(range.start, range.end);
  const auto other = m_rails[1 - ReferenceIndex()]->ExtendAsNurbs(range.start, range.end);
  return main && SetRailsAlike(*main, other.get());
}

// Answers the v range. Where the rails can't be prolonged alike they stay, and v goes past them.
Dtk_Range CDtk3d_SRuled::LengthenRails(const Growth& growth, bool lineOnly) {
  // A copy, because the reference rail is replaced before the old one is compared with the new one
  // at the end.
  const auto old = ReferenceRail().Clone();
  const CDtk3d_Curve& other = *m_rails[1 - ReferenceIndex()];
  const Dtk_Range bySpeed = RangeBySpeed(*old, growth);
  if (HasCircles()) {
    SetRailsOver(Hull(bySpeed, old->Range()));
    return bySpeed;
  }
  auto main = Lengthened(*old, growth, lineOnly);
  CDtk3d_CNurbs::Ptr second;
  if (main && KeepsParameters(*main, *old)) {
    second = other.ExtendAsNurbs(main->Start(), main->End());
  } else if (main) {
    // With changed parameters the other rail is lengthened by itself, along its tangents. It fits
    // only if it has the same order and pole count and accepts the main rail's knots; otherwise it
    // is dropped, and only an apex can still go on without it.
    second = Lengthened(other, growth, true);
    const bool fits = second && second->Order() == main->Order() &&
                      second->PoleCount() == main->PoleCount() &&
                      second->SetKnots(main->GetKnots());
    if (!fits) second.reset();
  }
  return main && SetRailsAlike(*main, second.get()) ? RangeOnProlonged(*old, *main, growth)
                                                    : bySpeed;
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_SRuled::CloneExtended(const CDtk3d_Margins& margins,
                                                          const Dtk_2dpnt& at,
                                                          bool rangesOnly) const {
  Ptr clone = Copy();
  const CDtk2d_Box exact = GetExactParamBox();
  // Margins are first used up on the rail itself, and only the rest prolongs it. With 3 left on
  // the rail and a margin of 5, the range moves to the rail's end and 2 remain.
  const Growth growth =
      GrowOnCurve(ReferenceRail(), {SideOf(exact, kV), margins.before.y, margins.after.y});
  const Dtk_Range v = RisingOr(
      growth.IsDone() ? growth.range : clone->LengthenRails(growth, rangesOnly), SideOf(exact, kV));
  // The ranges are set after the rails, since new rails bring their own range.
  clone->SetRange(kV, v.start, v.end);

  // Margins in u are lengths too and are divided by the ruling's length at the given v: with rails
  // 20 apart, a margin of 5 adds 0.25. Where the rails meet, u doesn't grow.
  const double width = Distance(PointAt({0, at.y}), PointAt({1, at.y}));
  const double perLength = width > kTolerance ? 1 / width : 0;
  clone->SetRange(kU, exact.min.x - perLength * margins.before.x,
                  exact.max.x + perLength * margins.after.x);
  return clone;
}

CDtk3d_SRuled::Ptr CDtk3d_SRuled::CloneOnRangeWithRails(const CDtk2d_Box& box,
                                                        bool rangesOnly) const {
  Ptr clone = Copy();
  Dtk_Range v = SideOf(box, kV);
  if (!rangesOnly) {
    const Dtk_Range exact = SideOf(GetExactParamBox(), kV);
    // The range is read back from the new rails, as circles may have been held to one turn. If the
    // box asks for the present range or the rails can't follow, v keeps the exact one.
    v = !AreSameRange(v, exact) && clone->SetRailsOver(v) ? InUse(clone->Range(kV)) : exact;
  }
  clone->SetRange(kV, v.start, v.end);
  clone->SetRange(kU, box.min.x, box.max.x);
  return clone;
}

CDtk3d_SRuled::Ptr CDtk3d_SRuled::CloneOnVRange(double from, double to) const {
  Ptr clone = Copy();
  const Dtk_Range asked = Dtk_Range{from, to}.Rising();
  // Clipping to the knots is what rules out prolonging, because SetRailsOver would otherwise do
  // it.
  clone->SetRailsOver(Clipped(asked, KnotDomain(kV).value_or(asked)));
  return clone;
}

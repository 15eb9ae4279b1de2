// An extrusion's ranges, and copies on other ones.
#include "cdtk/surfaces/swept/CDtk3d_SExtrud.h"
#include "cdtk/surfaces/swept/SweptRules.h"

using namespace cdtk;

namespace {

// Fits an extrusion's ranges to its profile and makes copies on wider or narrower ones. The kind
// of profile decides about v: circles and ellipses use the whole turn, a closed NURBS profile
// stays within its knots, an open one may be given a box beyond them, and the rest go by their own
// range. The u range has no such limits and is widened in the boxes only where it is finite. The
// cloning methods work on a copy and leave this surface as it is.
constexpr Dtk_Range kWholeTurn{0, kTwoPi};

// A missing end stays missing.
Dtk_Range GrownIfFinite(const CDtk3d_ParamRange& range, double margin) {
  return range.IsFinite() ? Grown(InUse(range), margin) : InUse(range);
}

}  // namespace

void CDtk3d_SExtrud::SetRange(Along along, double from, double to) {
  if (along == kU) return CDtk3d_Surf::SetRange(along, from, to);
  // Written as a negated comparison so that a NaN is refused too. The old range then stays, as it
  // does for an empty one.
  if (!(std::abs(to - from) >= kTolerance)) return;
  Dtk_Range v{from, to};
  if (HasClosedNurbsProfile()) {
    const Dtk_Range domain = *KnotDomain(kV);
    // With knots from 0 to 10, a request for 3 to 14 has the length 11 and gives the whole 0 to
    // 10. Only shorter ranges are put in rising order and brought inside.
    v = v.Length() > domain.Length() - kTolerance ? domain : WithinPeriod(v.Rising(), domain);
  } else if (HasRoundProfile()) {
    v = WithinPeriod(v.Rising(), kWholeTurn);
  }
  StoreVRange(v);
}

CDtk2d_Box CDtk3d_SExtrud::GetParamBox(bool extended) const {
  constexpr double kBeyondKnots = 0.1;  // of their range
  const auto& [u, v] = m_ranges;
  if (!extended) return BoxOf(InUse(u), InUse(v));
  // Half the length at either end doubles the range: 0 to 10 becomes -5 to 15.
  const Dtk_Range wide = GrownIfFinite(u, u.Length() / 2);
  if (HasRoundProfile()) return BoxOf(wide, kWholeTurn);
  const std::optional<Dtk_Range> domain = KnotDomain(kV);
  if (!domain) return BoxOf(wide, GrownIfFinite(v, v.Length() / 2));
  if (HasClosedNurbsProfile()) return BoxOf(wide, *domain);
  // For v from 2 to 12 and knots from 0 to 10 the hull is 0 to 12, and a tenth of the knots' range
  // at either end makes it -1 to 13.
  return BoxOf(wide, Grown(Hull(InUse(v), *domain), kBeyondKnots * domain->Length()));
}

CDtk2d_Box CDtk3d_SExtrud::GetParamBoxWithMargin(double margin) const {
  constexpr double kBeyondConic = 0.2;  // of the range
  const auto& [u, v] = m_ranges;
  if (HasRoundProfile()) return BoxOf(GrownIfFinite(u, margin), kWholeTurn);
  const std::optional<Dtk_Range> domain = KnotDomain(kV);
  if (!domain) {
    const bool isLine = Profile().Kind() == CDtk3d_Kind::kLine;
    return BoxOf(GrownIfFinite(u, margin),
                 GrownIfFinite(v, isLine ? margin : kBeyondConic * v.Length()));
  }
  if (HasClosedNurbsProfile()) return BoxOf(GrownIfFinite(u, margin), *domain);
  // The margin never exceeds the profile's own length, which limits how far it is prolonged.
  margin = std::min(margin, Profile().GetLength(kCoarseTolerance));
  // Dividing by the speed turns a length into a parameter step: a margin of 2 at speed 4 gives
  // 0.5. An end where the speed vanishes doesn't grow.
  const auto paramsAt = [&](double t) {
    const double speed = Profile().DerivativeAt(t).Norm();
    return speed > kTolerance ? margin / speed : 0;
  };
  return BoxOf(GrownIfFinite(u, margin),
               {domain->start - paramsAt(domain->start), domain->end + paramsAt(domain->end)});
}

CDtk3d_SampleCounts CDtk3d_SExtrud::GetSampleCounts(const CDtk3d_SampleRequest& request) const {
  const CDtk3d_Kind kind = Profile().Kind();
  // Kinds that aren't measured below keep the stored intervals, with one sample more than
  // intervals, and the length 0.
  CDtk3d_Curve::Chords v{0, Range(kV).intervals + 1};
  if (kind == CDtk3d_Kind::kLine || kind == CDtk3d_Kind::kCircle || kind == CDtk3d_Kind::kCNurbs)
    v = MeasureCurve(Profile(), request, std::max(request.tolerance, kFinestSampling));
  // Two samples are enough along u, where the surface is straight.
  return {{2, v.count}, {Range(kU).Length(), v.length}};
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_SExtrud::CloneExtended(const CDtk3d_Margins& margins,
                                                           const Dtk_2dpnt&,
                                                           bool rangesOnly) const {
  auto clone = std::make_unique<CDtk3d_SExtrud>(*this);
  const CDtk2d_Box exact = GetExactParamBox();
  // Both directions grow from the exact box and not from the stored ranges. ExtendV turns lengths
  // into parameters; along u the margins are added as they are.
  clone->ExtendV(SideOf(exact, kV), margins.before.y, margins.after.y, rangesOnly);
  clone->SetRange(kU, exact.min.x - margins.before.x, exact.max.x + margins.after.x);
  return clone;
}

std::unique_ptr<CDtk3d_SExtrud> CDtk3d_SExtrud::CloneWithVRange(double from, double to) const {
  auto clone = std::make_unique<CDtk3d_SExtrud>(*this);
  clone->CutNurbsProfile({from, to});
  return clone;
}

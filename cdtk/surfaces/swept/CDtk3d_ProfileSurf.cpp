#include "cdtk/surfaces/swept/CDtk3d_ProfileSurf.h"

#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/KnotBreaks.h"
#include "cdtk/surfaces/swept/SweptRules.h"
#include "numeric/PeriodicValue.h"

using namespace cdtk;

// The profile

const CDtk3d_CNurbs* CDtk3d_ProfileSurf::NurbsProfile() const {
  return Profile().As<CDtk3d_CNurbs>();
}

bool CDtk3d_ProfileSurf::HasClosedNurbsProfile() const {
  return NurbsProfile() && NurbsProfile()->Shape().EndPolesMeet();
}

double CDtk3d_ProfileSurf::ProfileParam(double v) const {
  const Dtk_Range turn = Profile().Range();
  const bool leadsRound = Range(kV).closed && !Profile().IsPeriodic();
  return leadsRound && EndsOutside({v, v}, turn) > 0 ? PeriodicValue(v, turn.start, turn.end) : v;
}

CDtk3d_Curve& CDtk3d_ProfileSurf::ChangeProfile() {
  m_shape.reset();
  m_widened.reset();
  return *m_profile;
}

void CDtk3d_ProfileSurf::ReplaceProfile(const CDtk3d_Curve& curve) {
  if (&curve != &ChangeProfile()) m_profile = OwnedCurve(curve.Clone());
}

int CDtk3d_ProfileSurf::IntervalsForChords(int count, double tolerance) const {
  if (!NurbsProfile()) return count;
  NurbsProfile()->ClearAuxiliaryPoints();
  const CDtk3d_Samples samples =
      Profile().Discretize(Profile().Start(), Profile().End(), tolerance);
  return std::max(count, static_cast<int>(samples.points.size()) - 1);
}

void CDtk3d_ProfileSurf::ReadRangeFromProfile() {
  CDtk3d_ParamRange& v = m_ranges[kV];
  v.min = v.boundMin = Profile().Start();
  v.max = v.boundMax = Profile().End();
  v.closed = Profile().IsClosed();
  v.step = v.Length() / v.intervals;
  ClearSampleGrid();
}

bool CDtk3d_ProfileSurf::CutNurbsProfile(const Dtk_Range& range) {
  if (!NurbsProfile()) return false;
  const auto [from, to] = Clipped(range, *KnotDomain(kV));
  ChangeProfile().SetRange(from, to);
  ReadRangeFromProfile();
  SetPeriodic(kV, Profile().Period());
  return true;
}

bool CDtk3d_ProfileSurf::ReparametrizeProfile() {
  auto* nurbs = ChangeProfile().As<CDtk3d_CNurbs>();
  if (!nurbs || !nurbs->ReparametrizeSegmentsByPolygon()) return false;
  ReadRangeFromProfile();
  if (Range(kV).IsPeriodic()) SetPeriodic(kV, Range(kV).Length());
  return true;
}

void CDtk3d_ProfileSurf::FollowProfileParameters(const Dtk_Range& old, double factor) {
  const Dtk_Range now = Profile().Range();
  const bool isBounded = Profile().HasFiniteRange();
  if (isBounded ? now == old : Profile().Kind() != CDtk3d_Kind::kLine || factor == 1) return;
  const auto follow = [&](double& t) {
    if (std::abs(t) >= kUnbounded) return;
    t = isBounded ? Stretched(t, {old.start, old.end}, {now.start, now.end}) : factor * t;
  };
  CDtk3d_ParamRange& v = m_ranges[kV];
  for (double* t : {&v.min, &v.max, &v.boundMin, &v.boundMax}) follow(*t);
  v.step = v.Length() / v.intervals;
  ClearSampleGrid();
}

std::optional<Dtk_2ddir> CDtk3d_ProfileSurf::GetParamScaleFactors(double factor) const {
  const std::optional<Dtk_2ddir> factors = CDtk3d_Surf::GetParamScaleFactors(factor);
  if (Profile().Kind() != CDtk3d_Kind::kLine) return factors;
  return Dtk_2ddir(factors ? factors->x : 1, std::abs(factor));
}

auto CDtk3d_ProfileSurf::ShapeOfProfile() const -> const ProfileShape& {
  if (!m_shape) m_shape = {Profile().IsPlanar(kTolerance), Profile().IsStraight(kTolerance)};
  return *m_shape;
}

CDtk3d_Foot CDtk3d_ProfileSurf::FootOnProfile(const Dtk_pnt& point, std::optional<double> start,
                                              double tolerance) const {
  const Dtk_Range reach = Hull(Profile().Range(), InUse(Range(kV)));
  // An ellipse is searched along its arc only.
  const bool seesWhole =
      Profile().IsClosed() || (Profile().IsPeriodic() && Profile().Kind() != CDtk3d_Kind::kEllipse);
  if (seesWhole || AreSameRange(reach, Profile().Range()))
    return Profile().ProjectPoint(point, start, tolerance);
  if (!m_widened || !AreSameRange(reach, m_widened->Range())) {
    auto widened = Profile().Clone();
    widened->SetRange(reach.start, reach.end);
    m_widened = std::move(widened);
  }
  return m_widened->ProjectPoint(point, start, tolerance);
}

// Ranges

std::optional<Dtk_Range> CDtk3d_ProfileSurf::KnotDomain(Along along) const {
  const CDtk3d_CNurbs* nurbs = along == kV ? NurbsProfile() : nullptr;
  if (!nurbs) return std::nullopt;
  return Dtk_Range{nurbs->GetStartParameter(), nurbs->GetEndParameter()};
}

CDtk2d_Box CDtk3d_ProfileSurf::GetExactParamBox() const {
  const Dtk_Range v = InUse(Range(kV));
  return BoxOf(InUse(Range(kU)), Clipped(v, KnotDomain(kV).value_or(v)));
}

void CDtk3d_ProfileSurf::StoreVRange(const Dtk_Range& range) {
  const CDtk3d_ParamRange old = Range(kV);
  DivideByOldStep(m_ranges[kV], range, KnotDomain(kV).value_or(range));
  if (!HasSameSamples(Range(kV), old) || !HasSameEnds(*this, kV, old, 0)) ClearSampleGrid();
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_ProfileSurf::CloneOnRange(const CDtk2d_Box& box,
                                                              bool rangesOnly) const {
  const Dtk_Range asked = SideOf(box, kV), exact = SideOf(GetExactParamBox(), kV);
  const bool leadsRound = Range(kV).closed && EndsOutside(asked, Profile().Range()) > 0;
  // The NURBS form of a conic has other parameters, and the conic itself needs no prolonging.
  if (rangesOnly || leadsRound || (!NurbsProfile() && Profile().Kind() != CDtk3d_Kind::kLine))
    return CDtk3d_Surf::CloneOnRange(box);
  auto clone = Clone();
  Dtk_Range v = exact;
  if (!AreSameRange(asked, exact)) {
    if (const auto curve = Profile().ExtendAsNurbs(asked.start, asked.end)) {
      static_cast<CDtk3d_ProfileSurf&>(*clone).SetProfile(*curve);
      v = RisingOr(curve->Range(), exact);
    } else if (!Profile().HasFiniteRange()) {
      v = asked;
    }
  }
  clone->SetRange(kU, box.min.x, box.max.x);
  clone->SetRange(kV, v.start, v.end);
  return clone;
}

void CDtk3d_ProfileSurf::ExtendV(const Dtk_Range& exact, double before, double after,
                                 bool lineOnly) {
  Growth growth = GrowOnCurve(Profile(), {exact, before, after});
  if (!growth.IsDone() && Range(kV).closed) {
    growth.range = Profile().Range();
  } else if (!growth.IsDone()) {
    if (const auto longer = Profile().Extend(growth.before, growth.after, {.lineOnly = lineOnly})) {
      growth.range = RangeOnProlonged(Profile(), *longer, growth);
      SetProfile(*longer);
    }
  }
  const Dtk_Range v = RisingOr(growth.range, exact);
  SetRange(kV, v.start, v.end);
}

std::vector<double> CDtk3d_ProfileSurf::FindVSplitParameters(Dtk_Range range, double u,
                                                             bool byCurvature, double ratio) const {
  constexpr double kMargin = 0.001;  // of the knot range
  const CDtk3d_CNurbs* nurbs = NurbsProfile();
  if (!nurbs) return {};
  range = Clipped(range, *KnotDomain(kV));
  const double margin = kMargin * nurbs->Shape().KnotLength();
  const std::span<const double> run = KnotsAround(nurbs->GetKnots(), Grown(range, margin));
  if (range.Length() < margin || run.empty()) return {};
  if (byCurvature) return CurvatureJumps(*this, kV, u, kU, run, ratio);

  std::vector<double> found;
  if (ratio > 0) {
    for (const SpacingJump& jump : SpacingJumps(run, ratio)) found.push_back(jump.knot);
    return found;
  }
  const auto [values, multiplicities] = GroupKnots(nurbs->GetKnots(), nurbs->Order(), kTolerance);
  for (size_t i = 0; i < values.size(); ++i) {
    if (multiplicities[i] == nurbs->Order() - 1) found.push_back(values[i]);
  }
  return found;
}

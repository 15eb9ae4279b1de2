#include "cdtk/intersect/CDtkIntCv_CurveCurve.h"

#include <algorithm>

#include "cdtk/intersect/plane/CurvePair.h"
#include "cdtk/intersect/plane/EvenPlane.h"
#include "cdtk/intersect/space/ClosedForms.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"

using cdtk::Distance;
using cdtk::kTolerance;

namespace {

// For IsSameGeometry alone, NURBS curves that have the same poles are one.
bool AreOneCarrier(const CDtk2d_Curve& a, const CDtk2d_Curve& b) {
  const auto* nurbs = a.As<CDtk2d_CNurbs>();
  return a.IsSameGeometry(b, kTolerance) &&
         (!nurbs || nurbs->Shape().HasSameBasis(b.As<CDtk2d_CNurbs>()->Shape()));
}

}  // namespace

// Operands

std::optional<Dtk_pnt> CDtkIntCv_Operand::EvaluatePoint(double t) const {
  if (m_curve) {
    CDtk3d_CurvePoint at;
    return m_curve->Evaluate(at, t, 0) ? std::optional(at.P) : std::nullopt;
  }
  const auto uv = m_pcurve->EvaluateDerivs(t, 0);
  CDtk3d_SurfPoint at;
  return uv && m_surface->Evaluate(at, uv->P, 0) ? std::optional(at.P) : std::nullopt;
}

std::optional<CDtk3d_CurvePoint> CDtkIntCv_Operand::EvaluateD2(double t) const {
  if (m_curve) return m_curve->EvaluateD2(t);
  const auto uv = m_pcurve->EvaluateD2(t);
  CDtk3d_SurfPoint at;
  if (!uv || !m_surface->Evaluate(at, uv->P, 2)) return std::nullopt;
  const auto image = [&](const Dtk_2ddir& step) { return step.x * at.Du + step.y * at.Dv; };
  const auto [du, dv] = Dtk_2dpnt(uv->D1);
  const Dtk_dir bend = du * du * at.Duu + 2 * du * dv * at.Duv + dv * dv * at.Dvv;
  return CDtk3d_CurvePoint{uv->t, at.P, image(uv->D1), bend + image(uv->D2)};
}

std::optional<double> CDtkIntCv_Operand::ProjectPoint(const Dtk_pnt& point, double start) const {
  if (!m_curve) return m_surface->ProjectPointOnPCurveD2(*m_pcurve, point, start, kTolerance).t;
  const CDtk3d_Foot foot = m_curve->ProjectPoint(point, start, kTolerance);
  return foot.found ? std::optional(foot.t) : std::nullopt;
}

// Intersecting

CDtkIntCv_CurveCurve::CDtkIntCv_CurveCurve(const CDtk3d_Curve& curve1, const CDtk3d_Curve& curve2,
                                           double tolerance, bool unbounded)
    : m_curve1(curve1), m_curve2(curve2), m_tolerance(tolerance), m_outcome(Compute(unbounded)) {}

CDtkIntCv_CurveCurve::CDtkIntCv_CurveCurve(const CDtkIntCv_Operand& curve1, double start1,
                                           const CDtkIntCv_Operand& curve2, double start2,
                                           double tolerance)
    : m_curve1(curve1),
      m_curve2(curve2),
      m_tolerance(tolerance),
      m_outcome(IntersectNear(start1, start2)) {}

CDtkIntCv_CurveCurve::CDtkIntCv_CurveCurve(const CDtk3d_Curve& curve1, const CDtk3d_Curve& curve2,
                                           const Dtk_pnt& near, double tolerance)
    : m_curve1(curve1), m_curve2(curve2), m_tolerance(tolerance) {
  const CDtk3d_Foot foot1 = curve1.ProjectPoint(near, std::nullopt, kTolerance);
  const CDtk3d_Foot foot2 = curve2.ProjectPoint(near, std::nullopt, kTolerance);
  if (!foot1.found || !foot2.found) return;
  m_outcome = IntersectNear(foot1.t, foot2.t);
  if (m_outcome.nearest) m_outcome.found &= m_outcome.gap < tolerance;
}

const CDtkIntCv_Result& CDtkIntCv_CurveCurve::At(int index) const {
  if (index >= 0 && index < Count()) return m_outcome.hits[static_cast<size_t>(index)];
  return m_outcome.closest[index > 0];
}

CDtkIntCv_CurveCurve::Outcome CDtkIntCv_CurveCurve::Compute(bool unbounded) const {
  const auto outcome = cdtk::in_space::IntersectInClosedForm(*m_curve1.Curve(), *m_curve2.Curve(),
                                                             {m_tolerance, unbounded});
  return outcome ? *outcome : IntersectNumeric();
}

// Lines and conics are intersected as whole carriers. Newton's method is for the others, and for
// those that lie in one plane without meeting.
CDtkIntCv_CurveCurve::Outcome CDtkIntCv_CurveCurve::IntersectNear(double start1,
                                                                  double start2) const {
  const auto isAnalytic = [](const CDtk3d_Curve* curve) {
    return curve && curve->Kind() != CDtk3d_Kind::kCNurbs;
  };
  if (isAnalytic(m_curve1.Curve()) && isAnalytic(m_curve2.Curve())) {
    const Outcome all = Compute(true);
    if (!all.found || all.status == CDtkIntCv_Status::kNone)
      return {.closest = {{{{}, start1, start2}, {{}, start1, start2}}}};
    const Dtk_pnt middle =
        m_curve1.Curve()->PointAt(start1).ScaleAbout(m_curve2.Curve()->PointAt(start2), 0.5);
    const auto nearest = std::ranges::min_element(
        all.hits, {}, [&](const CDtkIntCv_Result& hit) { return Distance(hit.point, middle); });
    if (nearest != all.hits.end())
      return {.status = CDtkIntCv_Status::kDone, .hits = {*nearest}, .found = true, .gap = all.gap};
  }

  const auto [met, gap, t1, t2, points] = RefinePoint(start1, start2);
  Outcome outcome{.found = met, .nearest = true, .gap = gap};
  outcome.closest = {{{points[0], t1, t2}, {points[1], t1, t2}}};
  if (met) {
    outcome.status = CDtkIntCv_Status::kDone;
    outcome.hits = {outcome.closest[0]};
  }
  return outcome;
}

// Pcurves

bool CDtkIntCv_CurveCurve::AreCoincidentOnSurface(const CDtk2d_Curve& a, const CDtk2d_Curve& b,
                                                  const CDtk3d_Surf* surface, double tolerance) {
  using namespace cdtk::in_plane;
  constexpr int kMostSteps = 10;
  constexpr double kTouching = 10 * 1e-6;
  if (AreOneCarrier(a, b)) return true;
  if (!a.IsBounded() || !b.IsBounded() || !surface) return false;

  const auto scales = [](const CDtk2d_Curve& c) { return IsFreeForm(c) && !c.HasOffset(); };
  const auto even = scales(a) && scales(b) ? EvenPlane::Of(*surface) : std::nullopt;
  const auto scaledA = even ? even->Scaled(a) : nullptr, scaledB = even ? even->Scaled(b) : nullptr;
  const CDtk2d_Curve &first = even ? *scaledA : a, &second = even ? *scaledB : b;
  const auto inSpace = [&](const Dtk_2dpnt& uv) {
    return surface->PointAt(even ? cdtk::Stretched(uv, even->toSurface) : uv);
  };

  const int steps = std::min(first.SampleCount(), kMostSteps);
  double smallest = kUnbounded;
  for (int i = 0; i <= std::max(steps, 0); ++i) {
    const Dtk_2dpnt uv = first.PointAt(
        i < steps ? std::lerp(first.Start(), first.End(), 1.0 * i / steps) : first.End());
    const CDtk2d_Foot foot = second.ProjectPoint(uv, std::nullopt);
    const double distance = Distance(inSpace(uv), inSpace(foot.P));
    if (!foot.found || !(distance <= tolerance)) return false;
    smallest = std::min(smallest, distance);
  }
  return smallest <= kTouching;
}

// The check behind the cascade: a search that misses no part of the surface.
#include <array>

#include "numeric/NearestPoint.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/projection/Dtk_PointProjCurve2.h"
#include "sources/util/projection/Dtk_SNURBS_Projector.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"

namespace Dtk_GeometricalTools {
namespace {

// A search over a whole shape, made when first needed; none when the shape has no NURBS form.
template <class Search>
struct Kept {
  bool isMade = false;
  std::optional<Search> search;
};

template <class Search, class Make>
const std::optional<Search>& KeptSearch(const Dtk_Surface& surface, const Make& make) {
  Kept<Search>& kept = *surface.GetKept<Kept<Search>>();
  if (!std::exchange(kept.isMade, true)) kept.search = make();
  return kept.search;
}

std::array<double, 3> Coordinates(const Dtk_pnt& point) { return {point.x, point.y, point.z}; }

// --- Any surface with ends ---

std::optional<NearestPointOnSurface> SearchOver(const Dtk_NurbsSurface* form) {
  if (!form) return std::nullopt;
  return NearestPointOnSurface(form->Spline(), Rational{form->IsRational()});
}

// The box of a closed net may lie across the seam, so such a net is not cut to it.
std::optional<NearestPointOnSurface> SearchOverDomain(const Dtk_Surface& surface) {
  const bool isOpenNet =
      surface.GetType() == DTK_TYPE_NURBS_SURFACE && !surface.IsUClosed() && !surface.IsVClosed();
  return isOpenNet && surface.HasDomain() ? SearchOver(surface.ToNurbs().get())
                                          : SearchOver(surface.ReadNurbs());
}

std::optional<Dtk_2dVector> Find(const std::optional<NearestPointOnSurface>& search,
                                 const Dtk_pnt& target, double bound) {
  const auto found = search ? search->Find(Coordinates(target), bound) : std::nullopt;
  return found ? std::optional(Dtk_2dVector{found->u, found->v}) : std::nullopt;
}

// --- An extrusion is its profile, seen along its direction ---

Dtk_pnt SeenAlong(const Dtk_dir& direction, const Dtk_pnt& point) {
  return point.ProjectOnPlane({{}, direction.GetNormalized()}).point;
}

std::optional<NearestPointOnCurve> SearchOverProfile(const Dtk_LinearExtrusionSurface& extrusion) {
  const Dtk_CurvePtr profile = Dtk_CloneCurve(extrusion.GetCurve());
  const Dtk_Domain box = extrusion.GetDomain();
  profile->TrimByParameters(box.uMin, box.uMax);
  const Dtk_NurbsCurvePtr form = profile->ToNurbs();
  if (!form) return std::nullopt;
  for (size_t i = 0; i < form->GetNumPoints(); ++i)
    form->SetPoint(i, SeenAlong(extrusion.GetDirection(), form->GetPoint(i)));
  return NearestPointOnCurve(form->Spline(), Rational{form->IsRational()});
}

std::optional<Dtk_2dVector> NearestOnExtrusion(const Dtk_LinearExtrusionSurface& extrusion,
                                               const Dtk_pnt& target, double bound) {
  const auto& search =
      KeptSearch<NearestPointOnCurve>(extrusion, [&] { return SearchOverProfile(extrusion); });
  const Dtk_dir& direction = extrusion.GetDirection();
  const auto found =
      search ? search->Find(Coordinates(SeenAlong(direction, target)), bound) : std::nullopt;
  if (!found) return std::nullopt;
  const Dtk_Result<Dtk_pnt> point = extrusion.GetCurve()->EvaluatePoint(found->parameter);
  if (!point) return std::nullopt;
  return Dtk_2dVector{found->parameter, Dtk_LineParameterOfPoint({*point, direction}, target)};
}

// --- A turned line without end ---

// Turning keeps the distance from the axis's origin. So beyond this part all points are farther
// from the target than the line's point next to that origin.
Dtk_Domain PartWithinReach(const Dtk_StandardRevolutionSurface& revolution, const Dtk_Line& line,
                           const Dtk_pnt& target) {
  const Dtk_Axis axis{line.GetOrigin(), line.GetDirection()};
  const Dtk_pnt& origin = revolution.GetAxisOrigin();
  const double middle = Dtk_LineParameterOfPoint(axis, origin);
  const double known = (target - line.EvaluatePoint(middle).value).Norm();
  const double reach = ((target - origin).Norm() + known) / axis.direction.Norm();
  return WithRange(revolution.GetDomain(), Along::kU, {middle - reach, middle + reach});
}

}  // namespace

// Of the surface without its offset; nothing unless it is nearer than the bound.
std::optional<Dtk_2dVector> Dtk_SNURBS_Projector::NearestPlace(double bound) const {
  const Dtk_pnt& target = m_request.m_Target;
  if (const auto* extrusion = dtk_Cast<Dtk_LinearExtrusionSurface>(&m_surface))
    return NearestOnExtrusion(*extrusion, target, bound);
  const auto* revolution = dtk_Cast<Dtk_StandardRevolutionSurface>(&m_surface);
  const auto* line =
      revolution ? dtk_Cast<Dtk_Line>(revolution->GetRevolvedCurve().get()) : nullptr;
  if (line && !HasEnds(m_surface.GetDomain()))
    return Find(SearchOver(m_surface.ToNurbs(PartWithinReach(*revolution, *line, target)).get()),
                target, bound);
  return Find(
      KeptSearch<NearestPointOnSurface>(m_surface, [&] { return SearchOverDomain(m_surface); }),
      target, bound);
}

// One more Newton run, from the nearest point, where the cascade has failed or something is nearer
// than its foot by more than the tolerance.
void Dtk_SNURBS_Projector::CheckAgainstNearestPoint(ProjectionFlags asked) {
  const bool hasFailed = m_step == ProjectorStep::kTotalFailed;
  const Dtk_PointProjSurf2 answer = m_request;
  const double toBeat = hasFailed ? kAnyDistance : answer.Distance() - answer.m_Tolerance;
  const std::optional<Dtk_2dVector> place = NearestPlace(toBeat + std::abs(m_offset));
  m_request.m_Flags = asked;
  if (place && EvaluateAt(*place) && m_request.Distance() < toBeat) {
    // The first order runs away from a foot that is farther than the radius of curvature.
    const NewtonOrder order = m_offset == 0 ? NewtonOrder::kSecond : NewtonOrder::kFirst;
    const double start = m_request.Distance();
    if (Newton(order, kDivergenceStart) == Outcome::kAccepted &&
        m_request.Distance() < start + answer.m_Tolerance) {
      m_step = ProjectorStep::kNearestPoint;
      return;
    }
  }
  m_request = hasFailed ? m_nearest.value_or(answer) : answer;
}

}  // namespace Dtk_GeometricalTools

// Pairs of surfaces without a closed form, and the intersection along a known curve.
#include "cdtk/intersect/CDtkIntSf_Intersection.h"
#include "cdtk/intersect/CDtkIntSf_Tracer.h"
#include "cdtk/intersect/search/CDtkIntSf_GeneralIntersector.h"
#include "cdtk/surfaces/swept/CDtk3d_ProfileSurf.h"

namespace {

bool UsesPartOfProfile(const CDtk3d_Surf& surface) {
  if (surface.Kind() != CDtk3d_Kind::kSExtrud && surface.Kind() != CDtk3d_Kind::kSRevol)
    return false;
  const CDtk3d_Curve& profile = static_cast<const CDtk3d_ProfileSurf&>(surface).Profile();
  return surface.Range(kV).min > profile.Start() + cdtk::kTolerance ||
         surface.Range(kV).max < profile.End() - cdtk::kTolerance;
}

// A clone with wider ranges; null when the surface serves as it is.
std::unique_ptr<CDtk3d_Surf> Widened(const CDtk3d_Surf& surface, bool fullSurfaces) {
  if (!fullSurfaces && !UsesPartOfProfile(surface)) return nullptr;
  auto clone = surface.Clone();
  if (fullSurfaces)
    clone->ResetParamRangeFromExtendedBox();
  else
    clone->ResetParamRange();
  return clone;
}

// A free-form result is traced once more; where that fails it stays as it is.
void Retrace(CDtkIntSf_Result& result, const CDtkIntSf_GeneralIntersector::Setting& setting) {
  const auto& [first, second] = result.pcurves;
  if (result.curve->Kind() != CDtk3d_Kind::kCNurbs || first->IsIsoLine() || second->IsIsoLine())
    return;
  CDtkIntSf_Tracer tracer({setting.surfaces, setting.offsets, setting.tolerance}, *result.curve,
                          {first.get(), second.get()});
  if (!tracer.Succeeded()) return;
  const uint32_t flags = result.flags;
  result = std::move(tracer).TakeResult();
  result.flags = flags;
  for (const size_t side : {0u, 1u})
    result.pcurves[side]->SetPeriods(setting.surfaces[side]->GetPeriods());
}

}  // namespace

CDtkIntSf_Status CDtkIntSf_Intersection::IntersectGeneral() {
  CDtkIntSf_GeneralIntersector::Setting setting{m_request.surfaces, m_request.offsets,
                                                m_request.tolerance, m_request.fullSurfaces};
  std::array<std::unique_ptr<CDtk3d_Surf>, 2> clones;
  for (const size_t side : {0u, 1u}) {
    clones[side] = Widened(*setting.surfaces[side], setting.fullSurfaces);
    if (clones[side]) setting.surfaces[side] = clones[side].get();
  }
  const CDtkIntSf_GeneralIntersector intersector(setting);
  std::vector<CDtkIntSf_Result> found;
  if (m_request.reference) found = intersector.TraceFromPoint(*m_request.reference);
  for (CDtkIntSf_Result& result : found) Retrace(result, setting);
  if (found.empty()) found = intersector.Search();
  for (CDtkIntSf_Result& result : found) m_results.push_back(std::move(result));
  return found.empty() ? CDtkIntSf_Status::kNone : CDtkIntSf_Status::kDone;
}

CDtkIntSf_Intersection::CDtkIntSf_Intersection(const CDtk3d_Surf& surface0,
                                               const CDtk2d_Curve& pcurve0,
                                               const CDtk3d_Surf& surface1,
                                               const CDtk2d_Curve& pcurve1,
                                               const CDtk3d_Curve& curve, double tolerance) {
  if (!Init({.surfaces = {&surface0, &surface1}, .fullSurfaces = true})) return;
  const std::array clones{surface0.Clone(), surface1.Clone()};
  for (const auto& clone : clones) clone->ResetParamRange();
  m_results = CDtkIntSf_GeneralIntersector(
                  {.surfaces = {clones[0].get(), clones[1].get()}, .tolerance = tolerance})
                  .TraceAlongCurve({&pcurve0, &pcurve1}, curve);
  m_status = m_results.empty() ? CDtkIntSf_Status::kNone : CDtkIntSf_Status::kDone;
}

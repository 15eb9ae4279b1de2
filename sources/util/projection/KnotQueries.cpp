#include "sources/util/projection/KnotQueries.h"

#include <algorithm>
#include <span>
#include <utility>

#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/projection/Dtk_UV3D_Convert.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_OffsetSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"

namespace {

Dtk_tab<double> Collect(std::span<const double> knots, const Dtk_KnotQuery& query,
                        Dtk_tab<double> values) {
  const auto offer = [&](double value) {
    if (values.IsEmpty() || value - values[values.Count() - 1] > query.minimumGap)
      values.PushBack(value);
  };
  const auto [low, high] = query.range.Rising();
  if (query.includeEnds) values.PushBack(low);
  for (auto knot = std::ranges::lower_bound(knots, low); knot != knots.end() && *knot <= high;
       knot = std::upper_bound(knot, knots.end(), *knot))
    offer(*knot);
  if (query.includeEnds) offer(high);
  return values;
}

// The curve whose parameter is the surface's u.
const Dtk_Curve* CurveAlongU(const Dtk_Surface& surface) {
  if (surface.GetType() == DTK_TYPE_LINEAR_EXTRUSION_SURFACE)
    return dtk_Cast<Dtk_LinearExtrusionSurface>(&surface)->GetCurve().get();
  if (surface.GetType() == DTK_TYPE_STANDARD_REVOLUTION_SURFACE)
    return dtk_Cast<Dtk_StandardRevolutionSurface>(&surface)->GetRevolvedCurve().get();
  return nullptr;
}

}  // namespace

Dtk_tab<double> Dtk_UV3D_Convert::CollectCurveKnots(const Dtk_Curve& curve,
                                                    const Dtk_KnotQuery& query,
                                                    Dtk_tab<double> values) {
  const auto* nurbs = dtk_Cast<Dtk_NurbsCurve>(&curve);
  return nurbs ? Collect(nurbs->Spline().knots, query, std::move(values)) : values;
}

Dtk_tab<double> Dtk_UV3D_Convert::CollectSurfaceKnots(const Dtk_Surface& surface, Along along,
                                                      const Dtk_KnotQuery& query,
                                                      Dtk_tab<double> values) {
  if (const auto* nurbs = dtk_Cast<Dtk_NurbsSurface>(&surface))
    return Collect(nurbs->GetKnotVector(along), query, std::move(values));
  if (const auto* offset = dtk_Cast<Dtk_OffsetSurface>(&surface))
    return CollectSurfaceKnots(*offset->GetBaseSurface(), along, query, std::move(values));
  if (const Dtk_Curve* curve = CurveAlongU(surface); curve && along == Along::kU)
    return CollectCurveKnots(*curve, query, std::move(values));
  if (!values.IsEmpty() || !query.includeEnds) return values;
  const auto [low, high] = query.range.Rising();
  return {low, high};
}

bool Dtk_UV3D_Convert::IsSameNurbsStructure(const Dtk_NurbsCurve& a, const Dtk_NurbsCurve& b) {
  if (a.GetDegree() != b.GetDegree() || a.IsRational() != b.IsRational()) return false;
  if (a.Spline().knots != b.Spline().knots) return false;
  for (size_t i = 0; i < a.GetNumPoints(); ++i)
    if (a.GetWeight(i) != b.GetWeight(i)) return false;
  return true;
}

#include "geom/bridge/surfaces/ConvertedProfile.h"

#include <utility>

#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/swept/SweptRules.h"
#include "geom/bridge/surfaces/AnalyticFromDtkSurface.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/surfaces/Dtk_TurnedSurface.h"

ConvertedProfile ConvertedProfile::Of(const Dtk_CurvePtr& source) {
  constexpr double kClosingGap = 0.001;  // as for an edge on one vertex
  std::unique_ptr<CDtk3d_Curve> curve = DtkToCDtk_Curve(source);
  if (!curve) return {};
  if (auto* nurbs = curve->As<CDtk3d_CNurbs>();
      nurbs && !nurbs->IsClosed() && nurbs->StartPoint().IsEqual(nurbs->EndPoint(), kClosingGap))
    nurbs->CloseEnds(kClosingGap);
  const CurveParameterChange change = CurveParameterChange::Of(*source, *curve);
  return {std::move(curve), change};
}

ConvertedProfile ConvertedProfile::OfWhole(const Dtk_CurvePtr& source) {
  const auto* nurbs = dtk_Cast<Dtk_NurbsCurve>(source.get());
  if (!nurbs) return Of(source);
  const Dtk_NurbsCurvePtr whole = Dtk_NurbsCurve::CreateCopy(*nurbs);
  Dtk_TrimNurbsCurveToDomain(*whole);
  const Dtk_Range domain = *whole->GetDomain();
  whole->TrimByParameters(domain.start, domain.end);
  return Of(whole);
}

void ConvertedProfile::BoundLine() {
  const double end = kFarEnd / std::abs(change.scale);
  if (!CDtk_IsCurveBounded(*curve)) curve->SetRange(-end, end);
}

CurveParameterChange ConvertedProfile::ChangeInto(const CDtk3d_Curve& held) const {
  return change.Shifted(cdtk::ParamChangeBetween(held, *curve).shift);
}

CDtk_ParamMapping MappingOfTurn(const Dtk_TurnedSurface& source,
                                const CurveParameterChange& change) {
  const bool leftHanded = !source.GetFrame().IsRightHanded();
  CDtk_ParamMapping mapping = change.IntoV(source.ProfileDirection(), leftHanded ? -1 : 1);
  mapping.leftHanded = leftHanded;
  return mapping;
}

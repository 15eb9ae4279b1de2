#include "geom/bridge/curves/CurveToNurbs.h"

#include "geom/bridge/curves/CDtkToDtk_Curve.h"
#include "geom/bridge/curves/DtkToCDtk_Curve.h"

Dtk_NurbsCurvePtr Dtk_CurveToNurbsViaCDtk(const Dtk_CurvePtr& curve, double tolerance) {
  const auto converted = DtkToCDtk_Curve(curve);
  const auto approximated = converted ? converted->ApproximateNurbs(tolerance) : nullptr;
  Dtk_NurbsCurvePtr nurbs = approximated ? CDtkToDtk_NurbsCurve(*approximated) : nullptr;
  if (!nurbs) return nurbs;
  nurbs->Reparametrize(curve->GetParamMin(), curve->GetParamMax());
  nurbs->SetInfo(curve->GetInfo());
  return nurbs;
}

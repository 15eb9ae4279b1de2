#include "geom/bridge/curves/CurveOffset.h"

#include <cmath>

#include "geom/bridge/curves/CDtkToDtk_Curve.h"
#include "geom/bridge/curves/DtkToCDtk_Curve.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

Dtk_NurbsCurvePtr ComputeOffset(const Dtk_CurvePtr& curve, double distance,
                                const Dtk_dir& direction) {
  if (!curve || !std::isfinite(distance + direction.Norm())) return nullptr;
  const bool isCut = curve->IsTrimmed() && curve->IsOfType(DTK_TYPE_NURBS_CURVE);
  std::unique_ptr<CDtk3d_Curve> moved =
      DtkToCDtk_Curve(isCut ? Dtk_CurvePtr(curve->ToNurbs()) : curve);
  if (!moved) return nullptr;
  moved->Offset(distance, -direction);

  // A conic that couldn't take the offset into its radius is offset in its NURBS form.
  const bool isConic = !moved->As<CDtk3d_Line>() && !moved->As<CDtk3d_CNurbs>();
  if (isConic && moved->HasOffset()) return ComputeOffset(curve->ToNurbs(), distance, direction);
  const Dtk_CurvePtr result = CDtkToDtk_Curve(moved.get(), true);
  return result ? result->ToNurbs() : nullptr;
}

#include "geom/bridge/curves/PCurveMapping.h"

#include <cmath>
#include <utility>

#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"

namespace {

using cdtk::kTolerance;

std::unique_ptr<CDtk2d_Curve> Stretchable(const CDtk2d_Curve& curve) {
  std::unique_ptr<CDtk2d_CNurbs> nurbs = CDtk2d_CNurbs::FromCurve(curve);
  if (!nurbs || !nurbs->HasOffset()) return nurbs;
  CDtk3d_CNurbs inSpace;
  inSpace.InitFrom2d(*nurbs);
  const auto plain = inSpace.ApproximateOffset(kOffsetSampling);
  return plain ? plain->Make2d() : nullptr;
}

std::unique_ptr<CDtk2d_Curve> Scaled(std::unique_ptr<CDtk2d_Curve> curve,
                                     const Dtk_2ddir& factors) {
  if (!curve || factors.IsEqual({1, 1}, kTolerance)) return curve;
  if (std::abs(factors.x - factors.y) >= kTolerance && curve->Kind() != CDtk2d_Kind::kLine)
    curve = Stretchable(*curve);
  if (curve) curve->Transform({Dtk_2ddir(factors.x, 0), Dtk_2ddir(0, factors.y)});
  return curve;
}

void SwapAxes(CDtk2d_Curve& curve) { curve.Transform({Dtk_2ddir(0, 1), Dtk_2ddir(1, 0)}); }

}  // namespace

std::unique_ptr<CDtk2d_Curve> MapPCurveFromSource(std::unique_ptr<CDtk2d_Curve> curve,
                                                  const CDtk_ParamMapping& mapping) {
  if (!curve) return nullptr;
  if (mapping.swap) SwapAxes(*curve);
  if (mapping.offset.Norm() > kTolerance) curve->Translate(mapping.offset);
  return Scaled(std::move(curve), mapping.scale);
}

std::unique_ptr<CDtk2d_Curve> MapPCurveToSource(std::unique_ptr<CDtk2d_Curve> curve,
                                                const CDtk_ParamMapping& mapping) {
  curve = Scaled(std::move(curve), {1 / mapping.scale.x, 1 / mapping.scale.y});
  if (!curve) return nullptr;
  if (mapping.offset.Norm() > kTolerance) curve->Translate(-mapping.offset);
  if (mapping.swap) SwapAxes(*curve);
  return curve;
}

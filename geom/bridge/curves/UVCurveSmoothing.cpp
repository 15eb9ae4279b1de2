#include "geom/bridge/curves/UVCurveSmoothing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "cdtk/surfaces/CDtk3d_Surf.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/curves/CornerKnots.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

namespace {

// Null where there is nothing to smooth.
const Dtk_NurbsCurve* CurveToSmooth(const Dtk_CurvePtr& curve) {
  const auto* const nurbs = dtk_Cast<Dtk_NurbsCurve>(curve.get());
  const bool has =
      nurbs && nurbs->GetDegree() > 1 && !nurbs->IsRational() && !Dtk_NurbsCurveHasNoC0Knot(*nurbs);
  return has ? nurbs : nullptr;
}

// How long a step in u and one in v are in space, at most along the curve. On a small surface a
// step counts as it is.
Dtk_2ddir LongestSteps(const Dtk_NurbsCurve& curve, const CDtk3d_Surf& surface) {
  constexpr int kPerSpan = 4;
  const CDtk_ParamMapping& mapping = surface.GetParamTransform();
  Dtk_2ddir longest(1, 1);
  for (size_t i = 1; i < curve.GetNumKnots(); ++i) {
    for (int k = 0; k <= kPerSpan; ++k) {
      const double share = static_cast<double>(k) / kPerSpan;
      const double t = std::lerp(curve.GetKnotValue(i - 1), curve.GetKnotValue(i), share);
      const Dtk_pnt uv = curve.EvaluatePoint(t).value;
      const auto at = surface.EvaluateD1(mapping.FromSource({uv.x, uv.y}));
      if (!at) continue;
      Dtk_2ddir steps(std::abs(mapping.scale.x) * at->Du.Norm(),
                      std::abs(mapping.scale.y) * at->Dv.Norm());
      if (mapping.swap) steps.SwapXY();
      longest = {std::max(longest.x, steps.x), std::max(longest.y, steps.y)};
    }
  }
  return longest;
}

Dtk_transfo Stretch(double alongU, double alongV) {
  return {{alongU, 0, 0}, {0, alongV, 0}, {0, 0, 1}, {}};
}

// As long as it is in space. Other parameters change what the limits of the smoothing mean.
Dtk_CurvePtr SmoothedInLengths(const Dtk_NurbsCurve& curve, const CDtk3d_Surf& surface,
                               std::span<const double> ranges, auto smooth) {
  const Dtk_2ddir steps = LongestSteps(curve, surface);
  const Dtk_NurbsCurvePtr stretched = Dtk_NurbsCurve::CreateCopy(curve);
  stretched->Transform(Stretch(steps.x, steps.y));
  for (const double range : ranges) {
    if (range > 0) stretched->Reparametrize(0, range);
    if (const Dtk_CurvePtr smoothed = smooth(*stretched)) {
      smoothed->Transform(Stretch(1 / steps.x, 1 / steps.y));
      return smoothed;
    }
  }
  return nullptr;
}

}  // namespace

Dtk_CurvePtr WithRoundedKnots(const Dtk_CurvePtr& curve, const CDtk3d_Surf& surface) {
  constexpr std::array kRanges{0.0, 1.0, 10.0};  // the first: as it is
  const Dtk_NurbsCurve* const source = CurveToSmooth(curve);
  if (!source) return curve;
  const Dtk_CurvePtr rounded =
      SmoothedInLengths(*source, surface, kRanges, [](const Dtk_NurbsCurve& stretched) {
        return stretched.GetTrimmedCopyLimitingMultiplicity();
      });
  return rounded ? rounded : curve;
}

Dtk_CurvePtr SmoothedUVCurve(const Dtk_CurvePtr& curve, const CDtk3d_Surf& surface) {
  constexpr std::array kRanges{1.0, 10.0, 20.0};
  const Dtk_NurbsCurve* const source = CurveToSmooth(curve);
  if (!source) return curve;
  const Dtk_CurvePtr smooth =
      SmoothedInLengths(*source, surface, kRanges, Dtk_SmoothNurbsCurveAtC0Knots);
  if (smooth) return smooth;
  dtk_Cast<Dtk_NurbsCurve>(curve.get())->Reparametrize(0, kRanges.back());
  return curve;
}

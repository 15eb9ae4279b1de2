// From the parameter plane into space.
#include <cmath>

#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/projection/AnalyticFeet.h"
#include "sources/util/projection/Dtk_UV3D_Convert.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"

namespace {

// Whether the curve's data say that this parameter is constant on it.
bool DetectIsoCurve2D(const Dtk_Curve& curve, Along fixed) {
  constexpr double kNoSlope = 1e-10;
  if (const auto* line = dtk_Cast<Dtk_Line>(&curve))
    return std::abs(Coordinate(line->GetDirection(), fixed)) < kNoSlope;
  const auto* nurbs = dtk_Cast<Dtk_NurbsCurve>(&curve);
  if (!nurbs) return false;
  for (size_t i = 1; i < nurbs->GetNumPoints(); ++i)
    if (Coordinate(nurbs->GetPoint(i), fixed) != Coordinate(nurbs->GetPoint(0), fixed))
      return false;
  return true;
}

// Whether the curve may turn round in that direction, so that its ends don't tell its course.
bool MayDoubleBack(const Dtk_Curve& curve, Along along) {
  const auto* nurbs = dtk_Cast<Dtk_NurbsCurve>(&curve);
  bool rises = false, falls = false;
  for (size_t i = 1; nurbs && i < nurbs->GetNumPoints(); ++i) {
    const double step = Coordinate(nurbs->GetPoint(i) - nurbs->GetPoint(i - 1), along);
    rises |= step > 0;
    falls |= step < 0;
  }
  return rises && falls;
}

// The fit then takes the chord.
void DropTangentAgainst(const Dtk_dir& chord, ConversionSample& sample) {
  if (chord.DotProduct(*sample.Tang2D) < 0) sample.Tang2D = Dtk_dir();
}

}  // namespace

Dtk_CurvePtr Dtk_UV3D_Convert::UVto3D() {
  if (m_Surface.GetType() == DTK_TYPE_PLANE) return UVto3DOnPlane();
  for (const Along fixed : {Along::kV, Along::kU}) {
    if (!DetectIsoCurve2D(*m_Curve, fixed) || MayDoubleBack(*m_Curve, Across(fixed))) continue;
    if (const Dtk_CurvePtr exact = UVto3DIso(fixed)) return exact;
  }
  if (const Dtk_CurvePtr joined = ConvertInPieces(CurveSpace::k3D)) return joined;
  const Dtk_NurbsCurvePtr whole = UVto3DBySampling(*m_Curve);
  if (whole) FinishResult(CurveSpace::k3D, *whole);
  return whole;
}

Dtk_CurvePtr Dtk_UV3D_Convert::UVto3DOnPlane() const {
  const bool isParametric = m_Curve->GetType() == DTK_TYPE_PARAMETRIC_CURVE;
  const Dtk_CurvePtr curve = isParametric ? Dtk_CurvePtr(m_Curve->ToNurbs()) : m_Curve;
  if (curve) curve->Transform(FrameOf(static_cast<const Dtk_PlaneSurface&>(m_Surface)));
  return curve;
}

Dtk_NurbsCurvePtr Dtk_UV3D_Convert::UVto3DBySampling(const Dtk_Curve& curve) {
  constexpr double kNoEndTangent = 1e-4, kSamePoint = 1e-8;
  if (SampleCurve2D(curve) != dtkNoError || EchantillonnerForSurface(curve) != dtkNoError)
    return nullptr;
  MergeSortPoints(m_Points);
  DropTangentAgainst(m_Points[1].Point2D - m_Points[0].Point2D, m_Points.front());
  DropTangentAgainst(m_Points.back().Point2D - m_Points[m_Points.size() - 2].Point2D,
                     m_Points.back());
  for (CU3_P& sample : m_Points)
    if (sample.Compute3DFrom2D(m_Surface, m_Options.extension) != dtkNoError) return nullptr;
  if (m_Points.back().Tang3D->Norm() < kNoEndTangent) m_Points.back().Tang3D = Dtk_dir();
  RemoveClosePoints(m_Points, CurveSpace::k3D, kSamePoint);
  if (Affine(CurveSpace::k3D, curve) != dtkNoError) return nullptr;
  return BuildResultCurve(CurveSpace::k3D);
}

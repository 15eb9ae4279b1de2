#include "sources/util/surfaces/ParameterSwap.h"

#include <gtest/gtest.h>

#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Parabola.h"
#include "sources/util/curves/Dtk_ParametricCurve.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/surfaces/Dtk_CylindricalSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "tests/numeric/RandomSurface.h"

namespace {

Dtk_pnt Swapped(const Dtk_pnt& point) { return {point.y, point.x, point.z}; }

Dtk_CurvePtr MovedPolynomial() {
  const Dtk_ParametricCurvePtr curve = Dtk_ParametricCurve::Create({3, 1});
  curve->SetParameters({0, 2});
  curve->SetCoefficient(0, 0, 1, 3);
  curve->SetCoefficient(0, 1, 2, 5);
  curve->Transform(Dtk_transfo({0.6, 0.8, 0}, {-0.8, 0.6, 0}, {0, 0, 1}, {7, 1, 0}));
  return curve;
}

}  // namespace

TEST(ParameterSwap, ACurveKeepsItsParametersAndTrim) {
  const Dtk_ConicPlacement placement{{1, 2, 0}, {0, 0, 1}, {0.6, 0.8, 0}};
  const Dtk_tab<Dtk_pnt> points{{0, 1, 0}, {3, 4, 0}, {5, 9, 0}};
  const Dtk_CurvePtr curves[] = {Dtk_Line::CreateFromPointDirection({{1, 2, 0}, {3, 1, 0}}),
                                 Dtk_Ellipse::Create(placement, 5, 2),
                                 Dtk_Parabola::Create(placement, 2),
                                 Dtk_Polyline::Create(points),
                                 Dtk_NurbsCurve::Create(2, {0, 0, 0, 2, 2, 2}, points, {1, 2, 1}),
                                 MovedPolynomial()};
  for (const Dtk_CurvePtr& source : curves) {
    SCOPED_TRACE(source->GetType());
    source->SetDimension(2);
    source->SetName(u"seam");
    source->TrimByParameters(0.25, 1.5);
    const Dtk_CurvePtr given = Dtk_CloneCurve(source);
    if (source->GetType() != DTK_TYPE_PARAMETRIC_CURVE) {
      given->TrimByParameters(0, 2);
      given->SetTrimmingPoints(source->StartPoint(), source->EndPoint());
    }
    const Dtk_CurvePtr swapped = Dtk_SwapCurveUV(given).value;
    ASSERT_TRUE(swapped);
    EXPECT_EQ(swapped->GetDimension(), 2);
    EXPECT_EQ(swapped->GetName(), source->GetName());
    EXPECT_NEAR(swapped->GetParamMin(), 0.25, 1e-9);
    EXPECT_EQ(swapped->GetEndPoint(), Swapped(source->GetEndPoint()));
    EXPECT_EQ(swapped->EvaluatePoint(0.7).value, Swapped(source->EvaluatePoint(0.7).value));
  }
  EXPECT_EQ(Dtk_SwapCurveUV(nullptr).status, dtkErrorNullPointer);
}

TEST(ParameterSwap, ASurfaceHasItsPointsAtTheExchangedPlace) {
  RandomSpline random(8);
  const Dtk_SurfacePtr plane =
      Dtk_PlaneSurface::Create({{1, 2, 3}, {0, 0, 1}}, {2, 0, 0}, {1, 3, 0});
  plane->TrimByDomain({0, 1, 5, 7});
  const Dtk_SurfacePtr net = Dtk_NurbsSurface::Create(RandomSurface(random, true, true));
  for (const Dtk_SurfacePtr& surface : {plane, net}) {
    const Dtk_SurfacePtr swapped = Dtk_SwapSurfaceUV(surface);
    const Dtk_Domain box = surface->GetDomain();
    EXPECT_EQ(swapped->GetDomain(), Transposed(box));
    const double u = std::lerp(box.uMin, box.uMax, 0.3), v = std::lerp(box.vMin, box.vMax, 0.8);
    EXPECT_EQ(swapped->EvaluatePoint(v, u).value, surface->EvaluatePoint(u, v).value);
    EXPECT_EQ(swapped->EvaluateNormal(v, u).value, -surface->EvaluateNormal(u, v).value);
  }
  const Dtk_SurfacePtr cylinder =
      Dtk_CylindricalSurface::Create({.origin = {}, .axis = {0, 0, 1}, .x = {1, 0, 0}}, 5);
  EXPECT_TRUE(Dtk_SwapSurfaceUV(cylinder) == cylinder);
}

#include "geom/bridge/curves/CurveToNurbs.h"

#include <gtest/gtest.h>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/entities/Dtk_Info.h"

namespace {

TEST(CurveToNurbs, StartsAndEndsAtTheSameParameters) {
  const Dtk_CurvePtr circle = Dtk_Ellipse::CreateCircle({{3, 4, 5}, {0, 0, 1}, {1, 0, 0}}, 10);
  circle->EditInfo().SetName("rim");
  for (const bool trimmed : {false, true}) {
    if (trimmed) circle->TrimByParameters(1, 4);
    const Dtk_NurbsCurvePtr nurbs = Dtk_CurveToNurbsViaCDtk(circle, 1e-4);
    ASSERT_TRUE(nurbs);
    EXPECT_EQ(nurbs->GetInfo(), circle->GetInfo());
    EXPECT_NEAR(nurbs->GetParamMin(), circle->GetParamMin(), 1e-9);
    EXPECT_NEAR(nurbs->GetParamMax(), circle->GetParamMax(), 1e-9);
    for (double t = circle->GetParamMin(); t <= circle->GetParamMax(); t += 0.1)
      EXPECT_NEAR((*nurbs->EvaluatePoint(t) - Dtk_pnt(3, 4, 5)).Norm(), 10, 1e-4);
    EXPECT_LT((nurbs->StartPoint() - circle->StartPoint()).Norm(), 1e-6);
    EXPECT_LT((nurbs->EndPoint() - circle->EndPoint()).Norm(), 1e-6);
  }
  const Dtk_CurvePtr endless = Dtk_Line::CreateFromPointDirection({{1, 2, 0}, {3, 4, 0}});
  EXPECT_FALSE(Dtk_CurveToNurbsViaCDtk(endless, 1e-4));
}

}  // namespace

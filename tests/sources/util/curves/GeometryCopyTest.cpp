#include "sources/util/GeometryCopy.h"

#include <gtest/gtest.h>

#include <cmath>

#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

namespace {

// A closed cubic on even knots, not clamped: it is complete from 3 to 7.
Dtk_NurbsCurvePtr PeriodicCurve() {
  Dtk_NurbsDefinition definition{3, {}, Dtk_tab<uint8_t>(11, 1), {}, {}};
  for (int i = 0; i <= 10; ++i) definition.knots.PushBack(i);
  for (int i = 0; i < 7; ++i)
    definition.points.PushBack({std::cos(i * M_PI / 2), std::sin(i * M_PI / 2), 0});
  return Dtk_NurbsCurve::CreateWithMultiplicities(definition);
}

}  // namespace

TEST(GeometryCopyTest, ClonesAnyCurve) {
  const Dtk_CurvePtr line = Dtk_Line::Create({0, 0, 0}, {1, 0, 0});
  const Dtk_CurvePtr copy = Dtk_CloneCurve(line);
  line->Reverse();
  EXPECT_EQ(copy->GetType(), DTK_TYPE_LINE);
  EXPECT_EQ(copy->EndPoint(), (Dtk_pnt{1, 0, 0}));
  EXPECT_FALSE(Dtk_CloneCurve(nullptr));
}

TEST(GeometryCopyTest, CutsToWhereTheCurveIsComplete) {
  const Dtk_NurbsCurvePtr curve = PeriodicCurve();
  const BSpline before = curve->Spline();
  curve->SetClosedFlag(true);
  EXPECT_TRUE(Dtk_TrimNurbsCurveToDomain(*curve));
  EXPECT_TRUE(curve->IsClosed());
  EXPECT_EQ(curve->GetDomain().value, (Dtk_Range{3, 7}));
  EXPECT_EQ(curve->GetKnotMultiplicity(0), 4);
  for (const double t : {3.0, 4.5, 7.0}) {
    Dtk_pnt expected;
    Evaluate(before, t, 0, {&expected.x, 3});
    EXPECT_EQ(curve->EvaluatePoint(t).value, expected) << t;
  }
  curve->SetClosedFlag(false);
  EXPECT_FALSE(Dtk_TrimNurbsCurveToDomain(*curve));
}

TEST(GeometryCopyTest, ClampsAnEndThatIsOffByRounding) {
  const Dtk_NurbsCurvePtr curve =
      Dtk_NurbsCurve::Create(2, {0, 0, 1e-12, 1, 1, 1}, {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}}, {});
  EXPECT_FALSE(curve->EvaluateDerivative(0.5, 1, {}));
  EXPECT_TRUE(Dtk_TrimNurbsCurveToDomain(*curve));
  EXPECT_EQ(curve->EvaluateDerivative(0.5, 1, {}).value, Dtk_dir(2, 0, 0));
}

TEST(GeometryCopyTest, ValidCurvesHaveFinitePoints) {
  const Dtk_NurbsCurvePtr curve = PeriodicCurve();
  EXPECT_TRUE(dtk_IsNurbsCurveValid(*curve));
  for (const double coordinate : {double{NAN}, double{INFINITY}, -2 * kUnbounded}) {
    curve->SetPoint(2, {0, coordinate, 0});
    EXPECT_FALSE(dtk_IsNurbsCurveValid(*curve)) << coordinate;
  }
}

#include "sources/util/curves/Dtk_Line.h"

#include "tests/sources/util/curves/CurveHarness.h"

TEST(Dtk_LineTest, StaysTheArcThatItShouldBe) {
  const Dtk_Axis line{{1, 2, 3}, {0.5, -2, 1}};
  CheckCurve({Dtk_Line::CreateFromPointDirection(line),
              [&](double t) { return line.point + t * line.direction; },
              {-2, 3}});
}

TEST(Dtk_LineTest, SegmentKeepsItsPlaceAtUnitSpeed) {
  const Dtk_LinePtr line = Dtk_Line::Create({0, 0, 0}, {2, 0, 0});
  EXPECT_EQ(line->GetDomain().value, (Dtk_Range{0, 1}));
  EXPECT_EQ(line->EvaluateDerivative(0.5, 1, {}).value, Dtk_dir(2, 0, 0));
  line->NormalizeParametrization();
  EXPECT_EQ(line->GetDomain().value, (Dtk_Range{0, 2}));
  EXPECT_EQ(line->GetLength(), 2);
  EXPECT_EQ(line->GetParameterOfPoint({1, 0, 0}).value, 1);

  line->SetTrimmingPoints({0.5, 0, 0}, {1, 0, 0});
  const Dtk_NurbsCurvePtr form = line->ToNurbs();
  EXPECT_EQ(form->GetStartPoint(), (Dtk_pnt{0.5, 0, 0}));
  EXPECT_EQ(form->GetEndPoint(), (Dtk_pnt{1, 0, 0}));
  EXPECT_EQ(form->GetKind(), DTK_TYPE_LINE);
}

TEST(Dtk_LineTest, EndlessLineHasNoForms) {
  const Dtk_LinePtr line = Dtk_Line::CreateFromPointDirection({{1, 0, 0}, {0, 3, 0}});
  EXPECT_EQ(line->GetDomain().value, (Dtk_Range{-kUnbounded, kUnbounded}));
  EXPECT_EQ(line->GetBoundingBox(false).status, dtkErrorNotProcessed);
  EXPECT_FALSE(line->ToNurbs());
  line->TrimByParameters(-1, 1);
  EXPECT_TRUE(line->ToNurbs());
  EXPECT_EQ(line->TrimByParameters(-kUnbounded, kUnbounded), dtkNoError);
  EXPECT_FALSE(line->IsTrimmed());
}

TEST(Dtk_LineTest, TellsPointsBesideIt) {
  const struct {
    Dtk_dir direction;
    Dtk_pnt point;
    int status;
    double parameter;
  } cases[] = {{{2, 0, 0}, {1, 0.0005, 0}, dtkNoError, 0.5},
               {{2, 0, 0}, {1, 0.002, 0}, dtkWarningDegeneratePoint, 0.5},
               {{0, 0, 0}, {1, 0, 0}, dtkErrorCannotCompute, 0}};
  for (const auto& [direction, point, status, parameter] : cases) {
    const auto found =
        Dtk_Line::CreateFromPointDirection({{0, 0, 0}, direction})->GetParameterOfPoint(point);
    EXPECT_EQ(found.status, status) << point;
    EXPECT_EQ(found.value, parameter) << point;
  }
}

#include "sources/util/curves/Dtk_Polyline.h"

#include "tests/sources/util/curves/CurveHarness.h"

namespace {

void CheckPolyline(const std::vector<Dtk_pnt>& corners) {
  const auto formula = [&](double t) {
    const double i = std::min(std::floor(t), static_cast<double>(corners.size()) - 2);
    const Dtk_pnt& corner = corners[static_cast<size_t>(i)];
    return corner + (t - i) * (corners[static_cast<size_t>(i) + 1] - corner);
  };
  CheckCurve({Dtk_Polyline::Create(Dtk_tab<Dtk_pnt>(corners)),
              formula,
              {0, static_cast<double>(corners.size()) - 1}});
}

const Dtk_tab<Dtk_pnt> kAngle{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}};

}  // namespace

TEST(Dtk_PolylineTest, StaysTheArcThatItShouldBe) {
  CheckPolyline({{0, 0, 0}, {2, 1, 0}, {3, 5, 1}, {4, 4, 2}, {9, 4, 0}});
  CheckPolyline({{0, 0, 0}, {4, 0, 1}, {5, 3, 0}, {1, 4, 2}, {0, 0, 0}});
}

TEST(Dtk_PolylineTest, DirectionAtACornerIsThatOfTheSegmentBefore) {
  const Dtk_PolylinePtr angle = Dtk_Polyline::Create(kAngle);
  const struct {
    double t;
    int order, status;
    Dtk_dir value;
  } cases[] = {{0, 1, dtkNoError, {1, 0, 0}},          {1, 1, dtkNoError, {1, 0, 0}},
               {1.5, 1, dtkNoError, {0, 1, 0}},        {2, 1, dtkNoError, {0, 1, 0}},
               {1.5, 0, dtkNoError, {1, 0.5, 0}},      {2.5, 0, dtkErrorOutOfRange, {}},
               {1.5, 2, dtkErrorNotYetImplemented, {}}};
  for (const auto& [t, order, status, value] : cases) {
    const Dtk_Result<Dtk_dir> found = angle->EvaluateDerivative(t, order, {});
    EXPECT_EQ(found.status, status) << t << ' ' << order;
    EXPECT_EQ(found.value, value) << t << ' ' << order;
  }
}

TEST(Dtk_PolylineTest, FormsFollowItsPoints) {
  const Dtk_PolylinePtr polyline = Dtk_Polyline::Create(kAngle);
  EXPECT_EQ(polyline->GetLength(), 2);
  EXPECT_EQ(polyline->ToNurbs()->GetNumPoints(), 3);
  polyline->AddPoint({4, 1, 0});
  EXPECT_EQ(polyline->GetLength(), 5);
  EXPECT_EQ(polyline->ToNurbs()->GetNumPoints(), 4);
  polyline->TrimByParameters(1, 3);
  polyline->SetPoint(3, {1, 3, 0});
  EXPECT_EQ(polyline->GetEndPoint(), (Dtk_pnt{1, 3, 0}));
  EXPECT_EQ(polyline->ToNurbs()->GetEndPoint(), (Dtk_pnt{1, 3, 0}));
}

TEST(Dtk_PolylineTest, StraightMeansOneWayOnOneLine) {
  const struct {
    Dtk_tab<Dtk_pnt> points;
    bool isStraight;
  } cases[] = {{{{0, 0, 0}}, false},
               {{{0, 0, 0}, {1, 0, 0}, {3, 0, 0}}, true},
               {{{0, 0, 0}, {3, 0, 0}, {1, 0, 0}}, false},
               {{{0, 0, 0}, {1, 0.001, 0}, {2, 0, 0}}, false}};
  for (const auto& [points, isStraight] : cases)
    EXPECT_EQ(Dtk_Polyline::Create(points)->IsStraight(), isStraight) << points[points.Count() - 1];
}

TEST(Dtk_PolylineTest, TooFewPoints) {
  EXPECT_FALSE(Dtk_Polyline::Create(Dtk_tab<Dtk_pnt>()));
  const Dtk_PolylinePtr point = Dtk_Polyline::Create(Dtk_tab<Dtk_pnt>{{1, 2, 3}});
  EXPECT_EQ(point->EvaluatePoint(0).value, (Dtk_pnt{1, 2, 3}));
  EXPECT_FALSE(point->ToNurbs());
  EXPECT_EQ(point->GetParameterOfPoint({0, 0, 0}).status, dtkErrorNullPointer);
  EXPECT_THROW(point->GetPoint(1), Dtk_Exception);
  EXPECT_THROW(point->SetPoint(1, {}), Dtk_Exception);
}

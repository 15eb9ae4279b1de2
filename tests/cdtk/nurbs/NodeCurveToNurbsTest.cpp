// Between NURBS curves and the curves of nodes.
#include "cdtk/curves2d/CDtk2d_Hermite.h"
#include "cdtk/curves2d/CDtk2d_Polygon.h"
#include "tests/cdtk/CurveTable.h"
#include "tests/cdtk/nurbs/NurbsFixtures.h"

namespace {

constexpr double kDegree = cdtk::kPi / 180;

TEST(PolygonToNurbs, ItsPointsArePolesOnlyWhereTheCurveStillPassesThem) {
  const std::vector<Dtk_2dpnt> flat{{0, 0}, {1, 0.001}, {2, 0.001}, {3, 0}};
  ExpectNumbers(CDtk2d_CNurbs::FromCurve(*CDtk2d_Polygon::Make(flat))->GetKnots(),
                {0, 0, 0, 2, 4, 4, 4});

  ExpectNumbers(
      CDtk2d_CNurbs::FromCurve(*CDtk2d_Polygon::Make(std::span(flat).first(2)))->GetKnots(),
      {0, 0, 2, 2});

  const std::vector<Dtk_2dpnt> bent{{0, 0}, {1, 1}, {2, 0}, {5, -1}, {6, 2}};
  const auto polygon = CDtk2d_Polygon::Make(bent);
  polygon->SetOffset(0.05);
  ExpectSameCurve(*CDtk2d_CNurbs::FromCurve(*polygon), *polygon);
  polygon->Scale({}, 0.01);
  ExpectSameCurve(*CDtk2d_CNurbs::FromCurve(*polygon), *polygon);
}

TEST(HermiteToNurbs, IsTheSameCurveOverAllItsSpans) {
  const std::vector<Dtk_2dpnt> points{{0, 0}, {1, 1}, {4, 1}, {6, -1}};
  const std::vector<Dtk_2ddir> tangents{{0.6, 0.8}, {0.8, 0.6}, {0.8, -0.6}, {0.6, -0.8}};
  const auto hermite = CDtk2d_Hermite::Make(points, tangents);
  hermite->SetOffset(0.05);
  hermite->SetPeriods({100, 0});
  const auto curve = CDtk2d_CNurbs::FromCurve(*hermite);
  ExpectSameCurve(*curve, *hermite);
  EXPECT_EQ(curve->Periods().x, 100);
}

TEST(NurbsPolyline, BecomesAPolygonWhenItTurnsGentlyLeft) {
  const auto turning = [](double degrees) {
    return CurveOf<CDtk2d_CNurbs>(2,
                                  {{-1, 0, 0},
                                   {0, 0, 0},
                                   {std::cos(degrees * kDegree), std::sin(degrees * kDegree), 0}})
        .ToPolygon(30 * kDegree);
  };
  EXPECT_EQ(turning(20)->Kind(), CDtk2d_Kind::kPolygon);
  EXPECT_EQ(turning(40), nullptr);
  EXPECT_EQ(turning(-1), nullptr);
  EXPECT_EQ(CurveOf<CDtk2d_CNurbs>(2, {kWave[0], kWave[1]}).ToPolygon(0)->Kind(),
            CDtk2d_Kind::kLine);
  EXPECT_EQ(Wave<CDtk2d_CNurbs>().ToPolygon(3), nullptr);
}

}  // namespace

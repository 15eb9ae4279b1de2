#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Hermite.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/curves2d/CDtk2d_Polygon.h"
#include "tests/cdtk/CurveTable.h"

namespace {

using cdtk::Distance;
using Points = std::vector<Dtk_2dpnt>;
using Row = CurveRow<CDtk2d_Curve>;

Points OnArc(int count, double sweep) {
  Points points;
  for (int k = 0; k < count; ++k) {
    const double share = 1.0 * k / (count - 1), angle = sweep * share * (0.8 + 0.2 * share);
    points.push_back({3 + 5 * std::cos(angle), 5 * std::sin(angle) - 1});
  }
  return points;
}

std::unique_ptr<CDtk2d_Hermite> HermiteOnArc(int count, double sweep) {
  const Points points = OnArc(count, sweep);
  std::vector<Dtk_2ddir> tangents;
  for (const Dtk_2dpnt& point : points) tangents.push_back((point - Dtk_2dpnt{3, -1}).Normal());
  return CDtk2d_Hermite::Make(points, tangents);
}

std::vector<double> ParamsOf(const CDtk2d_NodeCurve& curve) {
  std::vector<double> params;
  for (const auto& node : curve.Nodes()) params.push_back(node.t);
  return params;
}

const Points kZigzag{{0, 0}, {1, 1}, {2, 0}, {3, 1}, {4, 0}, {5, 1}};

TEST(NodeCurve, IsSound) {
  const auto beside = [](std::unique_ptr<CDtk2d_Curve> curve, double offset) {
    curve->Offset(offset);
    return curve;
  };
  const auto row = [](const char* name, std::unique_ptr<CDtk2d_Curve> curve) {
    return Row{.name = name, .curve = std::move(curve), .tolerance = 2e-7, .areaTolerance = 0.01};
  };
  for (const Row& r : {row("polygon", CDtk2d_Polygon::Make(OnArc(14, 2.6))),
                       row("closed polygon", CDtk2d_Polygon::Make(OnArc(31, cdtk::kTwoPi))),
                       row("polygon beside", beside(CDtk2d_Polygon::Make(OnArc(14, 2.6)), -0.5)),
                       row("Hermite", HermiteOnArc(14, 2.6)),
                       row("periodic Hermite", HermiteOnArc(31, cdtk::kTwoPi)),
                       row("Hermite beside", beside(HermiteOnArc(14, 2.6), 0.5))}) {
    ExpectSoundCurve(r);
  }
}

TEST(NodeCurve, ASpansBezierPolesLieAlongItsTangents) {
  const auto flat =
      CDtk2d_Hermite::Make(Points{{0, 0}, {3, 0}}, std::vector<Dtk_2ddir>{{1, 0}, {0, 1}});
  const std::array<Dtk_2dpnt, 4> poles = flat->GetSpanBezier(0);
  EXPECT_EQ(poles[1], (Dtk_2dpnt{1, 0}));
  EXPECT_EQ(poles[2], (Dtk_2dpnt{3, -0.3})) << "across the chord a leg is a tenth of it";
  EXPECT_EQ(poles[3], (Dtk_2dpnt{3, 0}));
}

TEST(NodeCurve, ASegmentIsExactInEveryForm) {
  const auto line = CDtk2d_Line::Through({1, 2}, {4, 6});
  const auto equation = [&](Dtk_2dpnt p) { return line->SignedDistance(p); };
  for (const Row& row : {Row{"polygon", CDtk2d_Polygon::MakeChord(*line), equation},
                         Row{"Hermite", CDtk2d_Hermite::MakeChord(*line), equation},
                         Row{"resampled", CDtk2d_Hermite::Resample(*line), equation}}) {
    ExpectSoundCurve(row);
    ExpectSoundForms(row);
    ExpectCutsJoin(row);
  }
}

TEST(NodeCurve, CutsAndJoinsStayNearTheCurve) {
  ExpectCutsJoin(
      Row{.name = "polygon", .curve = CDtk2d_Polygon::Make(OnArc(40, 2.6)), .tolerance = 1e-4});
  ExpectCutsJoin(Row{.name = "Hermite", .curve = HermiteOnArc(40, 2.6), .tolerance = 1e-5});
}

TEST(NodeCurve, NeedsTwoDistinctFinitePoints) {
  for (const Points& points : {Points{}, {{1, 1}}, {{1, 1}, {1, 1}}, {{0, 0}, {NAN, 1}, {2, 2}}}) {
    EXPECT_FALSE(CDtk2d_Polygon::Make(points));
    EXPECT_FALSE(CDtk2d_Hermite::Make(points, std::vector<Dtk_2ddir>(points.size())));
  }
  EXPECT_FALSE(CDtk2d_Hermite::Resample(CDtk2d_Line({0, 0}, {1, 0})));
  EXPECT_EQ(CDtk2d_Polygon::Make(Points{{0, 0}, {0, 5e-8}, {1, 0}, {2, 0}})->End(), 2);
}

TEST(Polygon, BlendsParabolas) {
  const auto arch = CDtk2d_Polygon::Make(std::span(kZigzag).first(3));
  EXPECT_EQ(arch->PointAt(0.5), (Dtk_2dpnt{0.5, 0.75}));
  EXPECT_EQ(arch->EvaluateD2(1.5)->D2, Dtk_2ddir(0, -2));
  EXPECT_EQ(arch->EvaluateD1(-3)->t, 0);
  // Halfway between y = 2 x - x^2 and y = (x - 2)^2 by the share of the span.
  EXPECT_EQ(CDtk2d_Polygon::Make(kZigzag)->PointAt(1.25),
            (Dtk_2dpnt{1.25, 0.75 * 0.9375 + 0.25 * 0.5625}));

  arch->SetPoint({1, 1}, 0);  // equal neighbours count as an end
  EXPECT_EQ(arch->PointAt(1.5), (Dtk_2dpnt{1.5, 0.5}));
}

TEST(Polygon, ACutReplacesTheNearerNodesUnlessItWouldMissThem) {
  const auto whole = CDtk2d_Polygon::Make(kZigzag);
  const auto straight =
      CDtk2d_Polygon::Make(Points{{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}});
  const auto cut = [](const CDtk2d_Polygon& polygon, double t1, double t2) {
    CDtk2d_Polygon part = polygon;
    part.SetRange(t1, t2);
    EXPECT_FALSE(part.IsClosed());
    return ParamsOf(part);
  };
  EXPECT_EQ(cut(*whole, 3, 1), (std::vector<double>{0, 1, 2}));
  EXPECT_EQ(cut(*straight, 1.75, 3.25), (std::vector<double>{0, 1.5}));
  EXPECT_EQ(cut(*whole, 1.75, 3.25), (std::vector<double>{0, 0.25, 1.25, 1.5}));
  EXPECT_EQ(cut(*whole, 1.5, 3.75), (std::vector<double>{0, 0.5, 1.5, 2.25}));
  EXPECT_EQ(cut(*whole, 0.25, 0.75), (std::vector<double>{0, 0.25, 0.5}));
  EXPECT_EQ(cut(*whole, 7, 9), ParamsOf(*whole));

  whole->SetLimits({7, 3}, {8, 4});  // both beyond the end
  EXPECT_FALSE(whole->IsClosed());
  ExpectSameCurve(*whole, *CDtk2d_Line::Through({7, 3}, {8, 4}));
}

TEST(Polygon, TakesInAPointOrMovesANodeToIt) {
  for (const auto& [t, params] :
       {std::pair<double, std::vector<double>>{2.5, {0, 1, 2, 2.5, 3, 4, 5}},
        {3.0625, {0, 1, 2, 3.0625, 4, 5}},
        {1.9375, {0, 1, 1.9375, 3, 4, 5}},
        {0.0625, {0, 0.0625, 1, 2, 3, 4, 5}},
        {5, {0, 1, 2, 3, 4, 5}}}) {
    const auto polygon = CDtk2d_Polygon::Make(kZigzag);
    polygon->SetPeriods({20, 0});
    const Dtk_2dpnt point = polygon->PointAt(t);
    EXPECT_EQ(polygon->InsertPoint(point + Dtk_2ddir(20, 0), {}, t), t);
    EXPECT_EQ(ParamsOf(*polygon), params);
    EXPECT_EQ(polygon->PointAt(t), point);
  }
}

TEST(Polygon, JoinKeepsEachPointWithItsParameter) {
  const auto first = CDtk2d_Polygon::Make(Points{{0, 0}, {1, 0}, {2, 0}});
  first->SetRange(0.5, 2);
  const auto next = CDtk2d_Polygon::Make(Points{{2, 0}, {3, 0}, {3.5, 0}, {5, 0}});
  next->SetPoint({3, 0}, 2);
  const auto joined = first->Join(*next);
  EXPECT_EQ(ParamsOf(*joined->As<CDtk2d_Polygon>()), (std::vector<double>{0, 0.5, 1.5, 2.5, 4.5}));

  // The joint goes between very uneven chords; a long line isn't taken in.
  EXPECT_EQ(first->Join(*CDtk2d_Polygon::Make(Points{{2, 0}, {22, 0}}))->GetPointCount(), 3);
  EXPECT_EQ(first->Join(*CDtk2d_Line::Through({2, 0}, {5, 0}))->Kind(), CDtk2d_Kind::kPolygon);
  EXPECT_NE(first->Join(*CDtk2d_Line::Through({2, 0}, {12, 0}))->Kind(), CDtk2d_Kind::kPolygon);
}

TEST(Hermite, RunsByItsChordsAndALittleBeyond) {
  const auto corner =
      CDtk2d_Hermite::Make(Points{{0, 0}, {3, 0}, {3, 4}}, std::vector<Dtk_2ddir>(3));
  EXPECT_NEAR(corner->GetNode(1).t, 6.0 / 7, 1e-15);
  EXPECT_EQ(corner->GetNode(1).tangent, Dtk_2ddir(0.6, 0.8));
  EXPECT_DOUBLE_EQ(corner->EvaluateD2(3)->t, 2.02);
  EXPECT_EQ(corner->EvaluateD2(3)->D2, Dtk_2ddir());

  const auto ring = CDtk2d_Hermite::Resample(CDtk2d_Circle(5, {}));
  EXPECT_TRUE(ring->IsClosed());
  EXPECT_FALSE(ring->IsPeriodic());  // its end chords differ by 7 degrees
  EXPECT_EQ(ring->PointAt(-0.5), ring->PointAt(48.5));
  EXPECT_NEAR(ring->PointAt(20.5).Norm(), 5, 1e-4);

  const auto smooth = HermiteOnArc(11, cdtk::kTwoPi);
  EXPECT_EQ(smooth->Period(), 10);
  smooth->SetRange(2, 7);
  EXPECT_FALSE(smooth->IsPeriodic() || smooth->IsClosed());
  EXPECT_EQ(smooth->End(), smooth->GetPointCount() - 1);
}

TEST(Hermite, AnEndMovesAndTakesTheDirection) {
  for (const bool atStart : {true, false}) {
    const auto curve = HermiteOnArc(8, 1);
    const double t = atStart ? curve->Start() : curve->End();
    const Dtk_2dpnt point = curve->PointAt(t) + Dtk_2ddir(0.1, 0);
    curve->SetEndPointAndTangent(point, {-0.6, 0.8}, atStart);
    EXPECT_EQ(curve->PointAt(t), point);
    EXPECT_EQ(curve->TangentAt(t).Normalized(), Dtk_2ddir(-0.6, 0.8));
  }
}

}  // namespace

#include "tests/cdtk/nurbs/NurbsFixtures.h"

namespace {

constexpr double kDegree = cdtk::kPi / 180;

// Two bent quadratic pieces. The second leaves the joint at an angle, with a leg of this length.
template <class Nurbs>
Nurbs TwoPieces(double degrees, double leg = 1) {
  const Dtk_pnt next{leg * std::cos(degrees * kDegree), leg * std::sin(degrees * kDegree), 0};
  return CurveOf<Nurbs>(3, {{-2, -1, 0}, {-1, 0, 0}, {0, 0, 0}, next, next + Dtk_dir(1, 3, 0)},
                        {0, 0, 0, 1, 1, 2, 2, 2});
}

template <class Nurbs>
class NurbsCorners : public testing::Test {};
TYPED_TEST_SUITE(NurbsCorners, NurbsClasses);

TEST(NurbsCornerRules, DifferInSpaceAndPlane) {
  const struct {
    double turn, leg, limit;
    size_t inSpace, inPlane;
  } cases[] = {{90, 1, 30, 2, 2}, {90, 1, 100, 0, 0},   {180, 1, 100, 2, 2}, {0, 1, 10, 0, 0},
               {5, 1, 10, 1, 0},  {0.005, 1, 10, 1, 1}, {5, 4, 10, 2, 0},    {5, 6, 10, 2, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const auto inSpace = TwoPieces<CDtk3d_CNurbs>(c.turn, c.leg).SplitAtCorners(c.limit);
    EXPECT_EQ(inSpace.size(), c.inSpace);
    EXPECT_EQ(TwoPieces<CDtk2d_CNurbs>(c.turn, c.leg).SplitAtCorners(c.limit).size(), c.inPlane);
    if (inSpace.size() != 1) continue;
    const auto poles = inSpace[0]->Shape().Poles();
    EXPECT_LT(cdtk::CrossNorm(poles[2] - poles[1], poles[3] - poles[2]), 1e-12);
  }
}

TYPED_TEST(NurbsCorners, PiecesFollowEachOtherAndAddUp) {
  const std::vector<Dtk_pnt> zigzag = {{0, 0, 0}, {1, 2, 0}, {3, 2, 0}, {3, 5, 0},
                                       {6, 6, 0}, {7, 1, 0}, {9, 0, 0}};
  std::vector<Dtk_pnt> withPause = zigzag;  // a piece that is one point
  withPause.insert(withPause.begin() + 2, 2, zigzag[2]);
  TypeParam square =
      CurveOf<TypeParam>(2, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}}, {}, {}, true);
  square.SetRange(0.1, 0.1);
  const std::pair<TypeParam, size_t> cases[] = {
      {CurveOf<TypeParam>(3, zigzag, {0, 0, 0, 1, 1, 2, 2, 3, 3, 3}, {1, 2, 1, 0.5, 1, 1, 1}), 3},
      {CurveOf<TypeParam>(3, zigzag, {0, 0, 0, 4, 4, 5, 6, 7, 7, 7}), 2},
      {CurveOf<TypeParam>(3, withPause, {0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4}), 3},
      {CurveOf<TypeParam>(2, zigzag), 6},
      {square, 5},
  };
  for (const auto& [curve, count] : cases) {
    const auto pieces = curve.SplitAtCorners(10);
    EXPECT_EQ(pieces.size(), count);
    auto end = curve.StartPoint();
    double length = 0;
    for (const auto& piece : pieces) {
      EXPECT_SAME_POINT(piece->StartPoint(), end);
      end = piece->EndPoint();
      length += piece->GetLength(1e-4);
    }
    EXPECT_SAME_POINT(end, curve.EndPoint());
    double chords = 0;
    for (int i = 0; i < 4200; ++i) {
      chords += cdtk::Distance(curve.PointAt(ParamAt(curve, i / 4200.0)),
                               curve.PointAt(ParamAt(curve, (i + 1) / 4200.0)));
    }
    EXPECT_NEAR(length, chords, 0.01);
  }
}

TEST(NurbsPcurveCorners, StraightPiecesAreLinesAndGapsAreBridged) {
  CDtk2d_CNurbs corner = CurveOf<CDtk2d_CNurbs>(2, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}});
  corner.SetPeriods({7, 0});
  corner.SetOffset(-1);
  const auto pieces = corner.SplitAtCorners(10);
  ASSERT_EQ(pieces.size(), 3u);
  EXPECT_SAME_POINT(pieces[1]->StartPoint(), Dtk_2dpnt(4, -1));
  EXPECT_SAME_POINT(pieces[1]->EndPoint(), Dtk_2dpnt(5, 0));
  for (const auto& piece : pieces) {
    EXPECT_EQ(piece->Kind(), CDtk2d_Kind::kLine);
    EXPECT_EQ(piece->Periods().x, 7);
  }
}

TEST(NurbsSpans, WithoutLengthLoseTheirRepeatedPole) {
  std::vector<Dtk_pnt> poles = kWave;
  poles[3] = poles[2];
  const CDtk3d_CNurbs source = CurveOf<CDtk3d_CNurbs>(3, poles, {0, 0, 0, 1, 1, 1 + 1e-9, 2, 2, 2});
  CDtk3d_CNurbs curve = source;
  EXPECT_TRUE(curve.RemoveDegenerateSpans(1e-6, 1e-6));
  ExpectNumbers(curve.GetKnots(), {0, 0, 0, 1, 1, 2, 2, 2});
  EXPECT_LT(DeviationFrom(curve, source), 1e-6);
  EXPECT_FALSE(curve.RemoveDegenerateSpans(1e-6, 1e-6));
}

}  // namespace

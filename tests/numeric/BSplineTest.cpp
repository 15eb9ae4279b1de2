#include "numeric/BSpline.h"

#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <limits>

#include "numeric/KnotVector.h"
#include "tests/numeric/RandomSpline.h"

using testing::ElementsAre;

namespace {

std::vector<double> PointAt(const BSpline& curve, double t) {
  std::vector<double> point(curve.dimension);
  Evaluate(curve, t, 0, point);
  return point;
}

double Distance(std::span<const double> a, std::span<const double> b) {
  double sum = 0;
  for (size_t i = 0; i < a.size(); ++i) sum += (a[i] - b[i]) * (a[i] - b[i]);
  return std::sqrt(sum);
}

bool MovesNothing(std::span<const double> before, std::span<const double> after) {
  return Distance(before, after) < 1e-10;
}

BSpline CubicOnUnitRange() { return {3, 2, {0, 0, 0, 0, 1, 1, 1, 1}, {0, 0, 1, 2, 3, 2, 4, 0}}; }

// A curve that went through changes, beside the original. Parameter t of the curve is the
// original's offset + direction * t.
class ChangedCurve {
 public:
  explicit ChangedCurve(RandomSpline& random)
      : random_(random),
        original_(
            random.Curve(random.Integer(1, 7), random.Integer(2, 4), random.Integer(0, 3) > 0)),
        curve_(original_) {}

  void ChangeOnce() {
    switch (random_.Integer(0, 4)) {
      case 0:
        return Insert();
      case 1:
        return RemoveWhatWasInserted();
      case 2:
        return RaiseDegree(curve_, std::min(curve_.degree + random_.Integer(1, 2), 9));
      case 3:
        return Cut();
      default:
        return TurnRound();
    }
  }

  void ExpectUnchangedShape() {
    ASSERT_TRUE(IsValid(curve_));
    for (int i = 0; i < 4; ++i) {
      const double t = RandomParameter();
      const double originalT = offset_ + direction_ * t;
      ASSERT_LT(Distance(PointAt(curve_, t), PointAt(original_, originalT)), 1e-11);
    }
  }

 private:
  double RandomParameter() { return random_.Number(DomainStart(curve_), DomainEnd(curve_)); }

  void Insert() {
    const bool atKnot = random_.Integer(0, 1) == 1;
    const double t =
        atKnot ? curve_.knots[random_.Integer(0, static_cast<int>(curve_.knots.size()) - 1)]
               : RandomParameter();
    if (!(DomainStart(curve_) <= t && t <= DomainEnd(curve_))) return;
    const int room = curve_.degree + 1 - KnotMultiplicity(curve_.knots, t);
    const int times = random_.Integer(0, room);
    ASSERT_TRUE(InsertKnot(curve_, t, times));
    const bool canGo = DomainStart(curve_) < t && t < DomainEnd(curve_);
    if (canGo) inserted_.push_back({t, times});
  }

  void RemoveWhatWasInserted() {
    if (inserted_.empty()) return;
    const auto [t, times] = inserted_.back();
    inserted_.pop_back();
    ASSERT_EQ(RemoveKnot(curve_, t, times, MovesNothing), times);
  }

  void Cut() {
    const double a = RandomParameter();
    const double b = RandomParameter();
    if (std::abs(a - b) < 0.05) return;
    ASSERT_TRUE(CutToRange(curve_, std::min(a, b), std::max(a, b)));
    std::erase_if(inserted_, [&](const auto& knot) {
      return knot.first <= DomainStart(curve_) || knot.first >= DomainEnd(curve_);
    });
  }

  void TurnRound() {
    const double ends = curve_.knots.front() + curve_.knots.back();
    Reverse(curve_);
    offset_ += direction_ * ends;
    direction_ = -direction_;
    inserted_.clear();  // the knots are others by a rounding
  }

  RandomSpline& random_;
  BSpline original_;
  BSpline curve_;
  std::vector<std::pair<double, int>> inserted_;
  double offset_ = 0;
  double direction_ = 1;
};

}  // namespace

TEST(BSpline, KeepsItsShapeThroughAnyChainOfChanges) {
  RandomSpline random(7);
  for (int chain = 0; chain < 10000; ++chain) {
    ChangedCurve curve(random);
    for (int i = 0; i < 8; ++i) {
      curve.ChangeOnce();
      if (HasFatalFailure()) FAIL() << "chain " << chain;
    }
    curve.ExpectUnchangedShape();
    if (HasFatalFailure()) FAIL() << "chain " << chain;
  }
}

TEST(BSpline, TellsWhatIsNoCurve) {
  EXPECT_TRUE(IsValid(CubicOnUnitRange()));
  EXPECT_TRUE(IsValid({2, 1, {0, 1, 2, 3, 4, 5}, {1, 2, 3}}));
  constexpr double kNan = std::numeric_limits<double>::quiet_NaN();
  const BSpline wrong[] = {
      {},
      {0, 1, {0, 1, 2}, {1, 2}},
      {3, 0, {0, 0, 0, 0, 1, 1, 1, 1}, {}},
      {3, 2, {0, 0, 0, 0, 1, 1, 1, 1}, {0, 0, 1, 2, 3, 2, 4}},  // half a point
      {3, 2, {0, 0, 0, 1, 1, 1}, {0, 0, 1, 2}},                 // too few points
      {3, 1, {0, 0, 0, 0, 1, 1, 1}, {0, 0, 1, 2}},              // too few knots
      {1, 1, {0, 0, 2, 1, 3, 3}, {0, 1, 2, 3}},                 // a knot descends
      {1, 1, {0, 0, kNan, 1, 1}, {0, 1, 2}},
      {1, 1, {0, 0, 1, 1, 1, 2, 2}, {0, 1, 2, 3, 4}},  // too often
      {1, 1, {1, 1, 1, 1}, {0, 1}},
  };
  for (const BSpline& curve : wrong) EXPECT_FALSE(IsValid(curve)) << &curve - wrong;
}

// x = t / (1 + t) with the weight 1 + t.
TEST(BSpline, RationalDerivativesOfAnyOrder) {
  const BSpline curve{1, 2, {0, 0, 1, 1}, {0, 1, 1, 2}};
  constexpr int kOrder = 6;
  for (const double t : {0.0, 0.3, 1.0}) {
    std::vector<double> derivatives(kOrder + 1);
    EvaluateRational(curve, t, kOrder, derivatives);
    EXPECT_NEAR(derivatives[0], t / (1 + t), 1e-15);
    double expected = -1;
    for (int k = 1; k <= kOrder; ++k) {
      expected *= -k;
      EXPECT_NEAR(derivatives[k], expected / std::pow(1 + t, k + 1), 1e-12) << k;
    }
  }
}

TEST(BSpline, DerivativesOfHighDegreesAndDimensionsAgreeWithDifferences) {
  RandomSpline random(3);
  for (const auto& [degree, dimension] : {std::pair{3, 3}, {5, 7}, {30, 2}}) {
    BSpline curve = random.Curve(degree, dimension, true);
    const double t = (DomainStart(curve) + DomainEnd(curve)) / 2 + 0.01;
    constexpr double kStep = 1e-6;
    std::vector<double> derivatives(3 * dimension);
    std::vector<double> before(derivatives), after(derivatives);
    Evaluate(curve, t, 2, derivatives);
    Evaluate(curve, t - kStep, 2, before);
    Evaluate(curve, t + kStep, 2, after);
    for (int i = 0; i < 2 * dimension; ++i) {
      const double slope = (after[i] - before[i]) / (2 * kStep);
      EXPECT_NEAR(derivatives[i + dimension], slope, 1e-5 * (1 + std::abs(slope))) << degree;
    }
  }
}

TEST(BSpline, InsertsKnotsUpToACutInTheCurve) {
  BSpline curve = CubicOnUnitRange();
  EXPECT_TRUE(InsertKnot(curve, 0.5, 1));
  EXPECT_THAT(curve.knots, ElementsAre(0, 0, 0, 0, 0.5, 1, 1, 1, 1));
  EXPECT_TRUE(InsertKnot(curve, 0.5, 3));
  EXPECT_TRUE(IsValid(curve));
  const std::span<const double> points = curve.points;
  EXPECT_THAT(points.subspan(6, 2), ElementsAre(2, 1.5));  // the curve's middle, once for each side
  EXPECT_THAT(points.subspan(8, 2), ElementsAre(2, 1.5));

  const BSpline before = curve;
  const double nan = std::numeric_limits<double>::quiet_NaN();
  for (const double t : {-1.0, 0.0, 0.5, 1.0, 2.0, nan}) EXPECT_FALSE(InsertKnot(curve, t, 1)) << t;
  EXPECT_EQ(curve.knots, before.knots);
  EXPECT_EQ(curve.points, before.points);
}

TEST(BSpline, RemovalIsRefusedOrMovesTheCurveNoFartherThanTold) {
  RandomSpline random(5);
  for (int round = 0; round < 200; ++round) {
    const BSpline curve = random.Curve(random.Integer(1, 5), 2, true);
    for (const double knot : ToDistinctKnots(curve.knots).values) {
      BSpline refused = curve;
      double move = 0;
      const auto refuse = [&](auto before, auto after) {
        move = Distance(before, after);
        return false;
      };
      EXPECT_EQ(RemoveKnot(refused, knot, 1, refuse), 0);
      EXPECT_EQ(refused.points, curve.points);

      BSpline reduced = curve;
      const bool isInner = curve.knots.front() < knot && knot < curve.knots.back();
      ASSERT_EQ(RemoveKnot(reduced, knot, 1, [](auto, auto) { return true; }), isInner ? 1 : 0);
      ASSERT_TRUE(IsValid(reduced));
      for (int i = 0; i < 20; ++i) {
        const double t = random.Number(curve.knots.front(), curve.knots.back());
        EXPECT_LE(Distance(PointAt(curve, t), PointAt(reduced, t)), move + 1e-12);
      }
    }
  }
}

TEST(BSpline, PiecesHoldTheBezierPointsOfTheDomain) {
  RandomSpline random(9);
  for (const bool clamped : {true, false}) {
    const BSpline curve = random.Curve(3, 2, clamped);
    const BSpline pieces = ToBezierPieces(curve);
    EXPECT_EQ(pieces.knots.front(), DomainStart(curve));
    EXPECT_EQ(pieces.knots.back(), DomainEnd(curve));
    for (size_t i = 0; i < PointCount(pieces); i += 4) {
      const double middle = (pieces.knots[i] + pieces.knots[i + 4]) / 2;
      const double* p = &pieces.points[2 * i];
      const double x = (p[0] + 3 * p[2] + 3 * p[4] + p[6]) / 8;
      EXPECT_NEAR(PointAt(curve, middle)[0], x, 1e-14);
    }
  }
}

// Without the functions that the ends would need, an open curve fades out towards the origin.
TEST(BSpline, OpenCurveIsCompleteInItsDomainOnly) {
  BSpline curve{2, 1, {0, 1, 2, 3, 4, 5, 6}, {1, 1, 1, 1}};
  const std::pair<double, double> cases[] = {{0, 0}, {1, 0.5}, {2, 1}, {3.3, 1},
                                             {4, 1}, {5, 0.5}, {6, 0}};
  for (const auto& [t, x] : cases) EXPECT_NEAR(PointAt(curve, t)[0], x, 1e-15) << t;

  EXPECT_FALSE(CutToRange(curve, 1, 4));
  EXPECT_FALSE(CutToRange(curve, 3, 3));
  EXPECT_TRUE(CutToRange(curve, DomainStart(curve), DomainEnd(curve)));
  EXPECT_THAT(curve.knots, ElementsAre(2, 2, 2, 3, 4, 4, 4));
}

TEST(BSpline, AnExtendedEndContinuesTheLastPolynomial) {
  RandomSpline random(41);
  for (int round = 0; round < 100; ++round) {
    BSpline curve = random.Curve(random.Integer(1, 5), 2, round % 2);
    BSpline clamped = curve;
    CutToRange(clamped, DomainStart(curve), DomainEnd(curve));
    EXPECT_FALSE(ExtendEnd(curve, DomainEnd(curve)));
    const double end = DomainEnd(curve) + random.Number(0.01, 0.2);
    ASSERT_TRUE(ExtendEnd(curve, end));
    EXPECT_TRUE(IsValid(curve));
    EXPECT_EQ(DomainEnd(curve), end);
    for (const double part : {0.0, 0.3, 0.7, 0.9, 0.99, 1.0}) {
      const double t = std::lerp(DomainStart(curve), end, part);
      EXPECT_LT(Distance(PointAt(curve, t), PointAt(clamped, t)), 1e-11);
    }
  }
}

TEST(BSpline, GoesOnStraightAndSmoothly) {
  RandomSpline random(42);
  for (int round = 0; round < 20; ++round) {
    BSpline curve = random.Curve(random.Integer(1, 5), 2, round % 2);
    CutToRange(curve, DomainStart(curve), DomainEnd(curve));
    const double joint = DomainEnd(curve), end = joint + random.Number(0.1, 3);
    std::array<double, 4> last{};
    Evaluate(curve, joint, 1, last);
    BSpline longer = curve;
    ASSERT_TRUE(ExtendEndStraight(longer, end, std::span(last).last(2)));
    EXPECT_TRUE(IsValid(longer));
    EXPECT_EQ(KnotMultiplicity(longer.knots, joint), curve.degree - 1);
    for (const double part : {0.3, 1.0}) {
      const double way = part * (end - joint);
      const std::vector<double> expected{last[0] + way * last[2], last[1] + way * last[3]};
      EXPECT_LT(Distance(PointAt(longer, joint + way), expected), 1e-11);
      const double inside = std::lerp(DomainStart(curve), joint, part);
      EXPECT_LT(Distance(PointAt(longer, inside), PointAt(curve, inside)), 1e-11);
    }
  }
}

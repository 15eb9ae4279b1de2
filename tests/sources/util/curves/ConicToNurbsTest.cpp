#include "sources/util/curves/ConicToNurbs.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Hyperbola.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Parabola.h"
#include "sources/util/entities/Dtk_Info.h"

using testing::DoubleEq;
using testing::ElementsAre;
using testing::Pointwise;

namespace {

const Dtk_ConicPlacement kFlat{{0, 0, 0}, {0, 0, 1}, {1, 0, 0}};

// The largest distance between points at the same parameter.
double Distance(const Dtk_Curve& curve, const Dtk_Curve& form) {
  constexpr int kCount = 10000;
  const Dtk_Range range = form.GetDomain().value;
  double largest = 0;
  for (int i = 0; i <= kCount; ++i) {
    const double t = range.start + range.Length() * i / kCount;
    const Dtk_dir gap = form.EvaluatePoint(t).value - curve.EvaluatePoint(t).value;
    largest = std::max(largest, gap.Norm());
  }
  return largest;
}

// The largest distance of the form's points from a circle round the origin.
double OffRadius(const Dtk_Curve& form, const Dtk_Range& range, double radius) {
  constexpr int kCount = 10000;
  double largest = 0;
  for (int i = 0; i <= kCount; ++i) {
    const Dtk_pnt point = form.EvaluatePoint(range.start + range.Length() * i / kCount).value;
    largest = std::max(largest, std::abs(point.Norm() - radius));
  }
  return largest;
}

}  // namespace

TEST(ConicToNurbsTest, ArcsAreAsFineAsTheirSizeAsks) {
  const struct {
    double radius, end;
    size_t points;
    double distance;
  } cases[] = {{1, 2 * M_PI, 15, 6e-5},  {50, 2 * M_PI, 27, 6e-5}, {500, 2 * M_PI, 51, 1e-5},
               {1, M_PI / 2, 6, 1.6e-5}, {20, M_PI, 15, 2e-5},     {5e-7, 2 * M_PI, 6, 1e-7}};
  for (const auto& [radius, end, points, distance] : cases) {
    const Dtk_EllipsePtr circle = Dtk_Ellipse::CreateCircle(kFlat, radius);
    circle->TrimByParameters(0, end);
    const Dtk_NurbsCurvePtr form = circle->ToNurbs();
    EXPECT_EQ(form->GetNumPoints(), points) << radius;
    EXPECT_LE(Distance(*circle, *form), distance) << radius;
    EXPECT_EQ(form->GetKind(), DTK_TYPE_ELLIPSE);
    EXPECT_EQ(form->IsClosed(), !circle->IsTrimmed());
  }
}

// Much more would be a fault, much less another rule for the pieces. The two pieces at a seam stray
// farther, for the sake of their common tangent.
TEST(ConicToNurbsTest, CirclesAreAsRoundAsTheirPiecesAllow) {
  const struct {
    double radius, end, distance;
  } cases[] = {{1, 2 * M_PI, 4.6e-5},
               {50, 2 * M_PI, 3.1e-5},
               {500, 2 * M_PI, 4.7e-6},
               {1, M_PI / 2, 1.6e-5}};
  for (const auto& [radius, end, distance] : cases) {
    const Dtk_EllipsePtr circle = Dtk_Ellipse::CreateCircle(kFlat, radius);
    circle->TrimByParameters(0, end);
    const Dtk_Range range =
        circle->IsTrimmed() ? Dtk_Range{0, end} : Dtk_Range{end / 4, 3 * end / 4};
    const double found = OffRadius(*circle->ToNurbs(), range, radius);
    EXPECT_LE(found, distance) << radius;
    EXPECT_GE(found, 0.9 * distance) << radius;
  }
}

TEST(ConicToNurbsTest, TellsWhereAProfileIsInterpolated) {
  const Dtk_CurvePtr circle = Dtk_Ellipse::CreateCircle(kFlat, 1);
  const Dtk_ConicInterpolation arc = *Dtk_ConicInterpolationSetup(circle.get(), {1, 4}, 2);
  EXPECT_THAT(arc.parameters, Pointwise(DoubleEq(), {2.0, 2.5, 3.0, 4.0, 5.0, 6.0, 7.0, 7.5, 8.0}));
  EXPECT_THAT(arc.knots, ElementsAre(2, 2, 2, 2, 2, 2, 5, 5, 5, 8, 8, 8, 8, 8, 8));

  const Dtk_CurvePtr parabola = Dtk_Parabola::Create(kFlat, 1);
  EXPECT_EQ(Dtk_ConicInterpolationSetup(parabola.get(), {-1, 1})->segments, 4);
  EXPECT_EQ(Dtk_ConicInterpolationSetup(parabola.get(), {-1, 1}, 1, 3)->parameters.size(), 21u);
  EXPECT_EQ(Dtk_ConicInterpolationSetup(nullptr, {0, 1}).status, dtkErrorNullPointer);
  EXPECT_EQ(Dtk_ConicInterpolationSetup(circle->ToNurbs().get(), {0, 1}).status,
            dtkTypeNotSupported);
}

TEST(ConicToNurbsTest, WholeCircleClosesSmoothly) {
  const Dtk_NurbsCurvePtr form = Dtk_Ellipse::CreateCircle(kFlat, 3)->ToNurbs();
  EXPECT_EQ(form->GetStartPoint(), form->GetEndPoint());
  const Dtk_dir start = form->EvaluateDerivative(0, 1, {}).value;
  const Dtk_dir end = form->EvaluateDerivative(2 * M_PI, 1, {}).value;
  EXPECT_NEAR((start - end).Norm(), 0, 1e-12);
}

TEST(ConicToNurbsTest, FinerUnderANonLinearTransform) {
  const Dtk_EllipsePtr circle = Dtk_Ellipse::CreateCircle(kFlat, 1);
  circle->EditInfo().AddAttribute("#IsNonLinearTransfoSurface", 1);
  EXPECT_EQ(circle->ToNurbs()->GetNumPoints(), 63u);
}

// From nearly straight to a sharp bend in a long curve.
TEST(ConicToNurbsTest, OpenConicsAreFollowedAtAnyLength) {
  constexpr double kTolerance = 0.0015;
  for (const double size : {0.01, 1.0, 100.0})
    for (const double length : {1.0, 100.0, 10000.0}) {
      const Dtk_CurvePtr curves[] = {Dtk_Hyperbola::Create(kFlat, size, size),
                                     Dtk_Parabola::Create(kFlat, size)};
      for (const Dtk_CurvePtr& curve : curves) {
        curve->TrimByParameters(-0.37 * length, length);
        const Dtk_NurbsCurvePtr form = curve->ToNurbs();
        EXPECT_LE(Distance(*curve, *form), kTolerance) << size << ", " << length;
        EXPECT_LE(form->GetNumPoints(), 300u) << size << ", " << length;
        EXPECT_EQ(form->GetKind(), curve->GetType());
      }
    }
}

// Both ends lie near the origin, but the rounding of what lies between them exceeds the tolerance.
TEST(ConicToNurbsTest, NoFormForCoordinatesWithoutPrecision) {
  constexpr double kAxis = 1e15;
  const Dtk_ConicPlacement far{{-kAxis * std::sqrt(2), 0, 0}, {0, 0, 1}, {1, 0, 0}};
  const Dtk_HyperbolaPtr hyperbola = Dtk_Hyperbola::Create(far, kAxis, 1);
  hyperbola->TrimByParameters(-1, 1);
  EXPECT_FALSE(hyperbola->ToNurbs());
}

TEST(ConicToNurbsTest, ArcWithoutLength) {
  const Dtk_HyperbolaPtr hyperbola = Dtk_Hyperbola::Create(kFlat, 1, 1);
  hyperbola->TrimByParameters(2, 2 + 1e-9);
  const Dtk_NurbsCurvePtr form = hyperbola->ToNurbs();
  ASSERT_TRUE(form);
  EXPECT_EQ(form->GetDegree(), 1u);
  EXPECT_EQ(form->GetEndPoint(), hyperbola->EvaluatePoint(2).value);
}

TEST(ConicToNurbsTest, RationalFormIsExact) {
  for (const auto& [start, end] : {Dtk_Range{0, 2 * M_PI}, Dtk_Range{5, 8}, Dtk_Range{2, 0.5}}) {
    const Dtk_EllipsePtr ellipse = Dtk_Ellipse::Create(kFlat, 3, 2);
    ellipse->SetName("hole");
    ellipse->TrimByParameters(start, end);
    const Dtk_NurbsCurvePtr form = Dtk_EllipseToRationalNurbs(*ellipse);
    EXPECT_EQ(form->GetNumPoints(), 9u);
    EXPECT_EQ(form->GetName(), "hole");
    EXPECT_EQ(form->GetStartPoint(), ellipse->GetStartPoint());
    EXPECT_EQ(form->GetEndPoint(), ellipse->GetEndPoint());
    const Dtk_Range range = form->GetDomain().value;
    EXPECT_DOUBLE_EQ(range.Length(), std::abs(end - start));
    for (int i = 0; i <= 100; ++i) {
      const Dtk_pnt point = form->EvaluatePoint(range.start + range.Length() * i / 100).value;
      EXPECT_NEAR(std::hypot(point.x / 3, point.y / 2), 1, 1e-14);
    }
  }
}

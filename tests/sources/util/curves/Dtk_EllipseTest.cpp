#include "sources/util/curves/Dtk_Ellipse.h"

#include <gtest/gtest.h>

#include <cmath>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "tests/sources/util/BaseTypes/geometry/RandomGeometry.h"

namespace {

const Dtk_ConicPlacement kFlat{{0, 0, 0}, {0, 0, 1}, {1, 0, 0}};

}  // namespace

TEST(Dtk_EllipseTest, ParameterOfPoint) {
  const struct {
    Dtk_pnt point;
    double parameter;
  } cases[] = {{{2, 0, 0}, 0},           {{2, -1e-12, 0}, 0},   {{-2, 0, 0}, M_PI},
               {{0, -1, 0}, 1.5 * M_PI}, {{0, 3, 0}, M_PI / 2}, {{0, 0, 0}, 0}};
  const Dtk_EllipsePtr ellipse = Dtk_Ellipse::Create(kFlat, 2, 1);
  for (const auto& [point, parameter] : cases)
    EXPECT_DOUBLE_EQ(ellipse->GetParameterOfPoint(point).value, parameter) << point;
}

TEST(Dtk_EllipseTest, FormsFollowTheTrim) {
  const Dtk_EllipsePtr circle = Dtk_Ellipse::CreateCircle(kFlat, 2);
  circle->TrimByParameters(0, M_PI / 2);
  EXPECT_EQ(circle->ToNurbs()->GetEndPoint(), (Dtk_pnt{0, 2, 0}));
  circle->SetTrimmingPoints({0, 2, 0}, {-2, 0, 0});
  EXPECT_EQ(circle->ToNurbs()->GetStartPoint(), (Dtk_pnt{0, 2, 0}));
  EXPECT_EQ(circle->ToNurbs()->GetEndPoint(), (Dtk_pnt{-2, 0, 0}));
}

TEST(Dtk_EllipseTest, ArcAgainstItsDirection) {
  const Dtk_EllipsePtr circle = Dtk_Ellipse::CreateCircle(kFlat, 2);
  circle->TrimByParameters(M_PI / 2, 0);
  EXPECT_EQ(circle->GetBoundingBox(false)->min, (Dtk_pnt{0, 0, 0}));
  EXPECT_EQ(circle->GetBoundingBox(false)->max, (Dtk_pnt{2, 2, 0}));
  EXPECT_EQ(circle->ToNurbs()->GetStartPoint(), (Dtk_pnt{0, 2, 0}));
  EXPECT_NEAR(circle->ToNurbs()->GetLength(), M_PI, 0.001);
}

TEST(Dtk_EllipseTest, Reversed) {
  const Dtk_EllipsePtr circle = Dtk_Ellipse::CreateCircle(kFlat, 1);
  circle->Reverse();
  EXPECT_EQ(circle->GetStartPoint(), (Dtk_pnt{1, 0, 0}));
  EXPECT_EQ(circle->EvaluatePoint(M_PI / 2).value, (Dtk_pnt{0, -1, 0}));

  const Dtk_EllipsePtr arc = Dtk_Ellipse::CreateCircle(kFlat, 1);
  arc->TrimByParameters(0, M_PI / 2);
  arc->Reverse();
  EXPECT_EQ(arc->GetStartPoint(), (Dtk_pnt{0, 1, 0}));
  EXPECT_DOUBLE_EQ(arc->GetParamMin(), M_PI / 2);
  EXPECT_DOUBLE_EQ(arc->GetParamMax(), M_PI);
}

// A nearly straight arc in inches has a radius whose last digit is worth more than 1e-10.
TEST(Dtk_EllipseTest, CircleOfAnySizeStaysACircle) {
  const Dtk_transfo inches({25.4, 0, 0}, {0, 25.4, 0}, {0, 0, 25.4}, {});
  RandomGeometry random;
  for (int i = 0; i < 100; ++i) {
    const Dtk_dir normal = random.UnitVector();
    const Dtk_EllipsePtr circle =
        Dtk_Ellipse::CreateCircle({{}, normal, normal.AnyPerpendicular()}, 1e6);
    circle->Transform(inches);
    ASSERT_TRUE(circle->IsCircle()) << normal;
    EXPECT_NEAR(circle->GetMinorRadius(), 25.4e6, 1e-7);
  }
}

TEST(Dtk_EllipseTest, BoxFitsTheArc) {
  constexpr double kMargin = 0.001;  // round ellipses that don't lie flat
  RandomGeometry random;
  for (int i = 0; i < 200; ++i) {
    const bool isFlat = i % 2 == 0;
    const Dtk_dir normal = isFlat ? Dtk_dir(0, 0, 1) : random.UnitVector();
    const Dtk_dir x = normal.AnyPerpendicular().Rotate(normal, random.Number(0, 7));
    const Dtk_EllipsePtr ellipse = Dtk_Ellipse::Create({random.Vector(), normal, x}, 5, 2);
    const double start = random.Number(-7, 7);
    ellipse->TrimByParameters(start, start + random.Number(-6, 6));

    Dtk_Box expected;
    for (int k = 0; k <= 10000; ++k) {
      const double length = ellipse->GetParamMax() - ellipse->GetParamMin();
      expected.Merge(ellipse->EvaluatePoint(ellipse->GetParamMin() + length * k / 10000).value);
    }
    const double margin = isFlat ? 0 : kMargin;
    const Dtk_Box box = ellipse->GetBoundingBox(false).value;
    EXPECT_THAT(box.min, IsNear(expected.min - Dtk_dir(margin, margin, margin), 1e-5));
    EXPECT_THAT(box.max, IsNear(expected.max + Dtk_dir(margin, margin, margin), 1e-5));
  }
}

TEST(Dtk_EllipseTest, ChordsStayWithinTheTolerance) {
  const struct {
    double major, minor, tolerance;
    size_t points;
  } cases[] = {{10, 10, 0.01, 141},
               {10, 10, 0.1, 45},
               {10, 10, 20, 3},
               {1000, 1, 0.01, 1406},
               {1, 1, 1e-7, 5000}};
  for (const auto& [major, minor, tolerance, points] : cases) {
    const Dtk_EllipsePtr ellipse = Dtk_Ellipse::Create(kFlat, major, minor);
    const Dtk_PolylinePtr polyline = ellipse->Discretize(100, tolerance);
    ASSERT_EQ(polyline->GetNumPoints(), points);
    const double step = 2 * M_PI / static_cast<double>(points - 1);
    for (size_t i = 1; i < points; ++i) {
      const Dtk_pnt middle = ellipse->EvaluatePoint((static_cast<double>(i) - 0.5) * step).value;
      const Dtk_pnt& from = polyline->GetPoint(i - 1);
      const Dtk_pnt foot =
          middle.ProjectOnLine({from, (polyline->GetPoint(i) - from).GetNormalized()});
      EXPECT_LE((middle - foot).Norm(), std::max(tolerance, 1e-6)) << major << ", " << minor;
    }
  }
}

// What ellipses, hyperbolas and parabolas have in common.
#include <gtest/gtest.h>

#include <cmath>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Hyperbola.h"
#include "sources/util/curves/Dtk_Parabola.h"
#include "tests/sources/util/EntityFile.h"
#include "tests/sources/util/curves/CurveHarness.h"

namespace {

// A placement off the axes, and the same point by it.
const Dtk_dir kX(2.0 / 3, 1.0 / 3, -2.0 / 3), kY(-2.0 / 3, 2.0 / 3, -1.0 / 3);
const Dtk_ConicPlacement kPlacement{{1, -2, 3}, kX.CrossProduct(kY), kX};

std::function<Dtk_pnt(double)> InPlace(std::function<double(double)> x,
                                       std::function<double(double)> y) {
  return [=](double t) { return kPlacement.center + x(t) * kX + y(t) * kY; };
}

}  // namespace

TEST(ConicTest, EllipseStaysTheArcThatItShouldBe) {
  CheckCurve(
      {Dtk_Ellipse::Create(kPlacement, 5, 2),
       InPlace([](double t) { return 5 * std::cos(t); }, [](double t) { return 2 * std::sin(t); }),
       {0, 2 * M_PI},
       1e-3});
}

TEST(ConicTest, CircleStaysTheArcThatItShouldBe) {
  CheckCurve(
      {Dtk_Ellipse::CreateCircle(kPlacement, 3),
       InPlace([](double t) { return 3 * std::cos(t); }, [](double t) { return 3 * std::sin(t); }),
       {0, 2 * M_PI},
       1e-3});
}

TEST(ConicTest, HyperbolaStaysTheArcThatItShouldBe) {
  CheckCurve(
      {Dtk_Hyperbola::Create(kPlacement, 1, 2),
       InPlace([](double t) { return std::cosh(t); }, [](double t) { return 2 * std::sinh(t); }),
       {-1.5, 2},
       2e-3});
}

TEST(ConicTest, ParabolaStaysTheArcThatItShouldBe) {
  CheckCurve({Dtk_Parabola::Create(kPlacement, 0.5),
              InPlace([](double t) { return t * t / 2; }, [](double t) { return t; }),
              {-3, 2},
              2e-3});
}

TEST(ConicTest, DerivativesAreTheSlopesOfTheOnesBefore) {
  constexpr double kStep = 1e-5;
  const struct {
    Dtk_CurvePtr curve;
    int highestOrder;
  } cases[] = {{Dtk_Ellipse::Create(kPlacement, 5, 2), 3},
               {Dtk_Hyperbola::Create(kPlacement, 1, 2), 2},
               {Dtk_Parabola::Create(kPlacement, 0.5), 2}};
  for (const auto& [curve, highestOrder] : cases) {
    for (const double t : {-2.5, -0.3, 0.0, 1e-9, 0.7, 4.0})
      for (int order = 1; order <= highestOrder; ++order) {
        const Dtk_dir change = curve->EvaluateDerivative(t + kStep, order - 1).value -
                               curve->EvaluateDerivative(t - kStep, order - 1).value;
        EXPECT_THAT(curve->EvaluateDerivative(t, order).value, IsNear(change / (2 * kStep), 1e-8))
            << curve->GetType() << " at " << t << ", order " << order;
      }
    EXPECT_EQ(curve->EvaluateDerivative(0, highestOrder + 1).status, dtkErrorNotYetImplemented);
  }
}

TEST(ConicTest, SettersKeepTheParametersOfATrim) {
  const Dtk_EllipsePtr ellipse = Dtk_Ellipse::CreateCircle({{0, 0, 0}, {0, 0, 1}, {2, 0, 0}}, 1);
  ellipse->TrimByParameters(0, M_PI / 2);
  ellipse->ToNurbs();
  ellipse->Discretize(3, 0.1);
  ellipse->SetRadii(3, 2);
  ellipse->SetCenterPoint({1, 0, 0});
  for (const Dtk_CurvePtr& curve : {Dtk_CurvePtr(ellipse), Dtk_CurvePtr(ellipse->ToNurbs()),
                                    Dtk_CurvePtr(ellipse->Discretize(3, 0.1))}) {
    EXPECT_EQ(curve->GetStartPoint(), (Dtk_pnt{4, 0, 0}));
    EXPECT_EQ(curve->GetEndPoint(), (Dtk_pnt{1, 2, 0}));
  }
}

TEST(ConicTest, EndlessOnesHaveNoForms) {
  for (const Dtk_CurvePtr& curve : {Dtk_CurvePtr(Dtk_Hyperbola::Create(kPlacement, 1, 2)),
                                    Dtk_CurvePtr(Dtk_Parabola::Create(kPlacement, 1))}) {
    EXPECT_FALSE(curve->ToNurbs());
    EXPECT_FALSE(curve->Discretize(3, 0.1));
    EXPECT_EQ(curve->GetBoundingBox().status, dtkTypeNotSupported);
    EXPECT_EQ(curve->GetDomain().value, (Dtk_Range{-kUnbounded, kUnbounded}));
    curve->TrimByParameters(0, 1);
    EXPECT_TRUE(curve->ToNurbs());
  }
}

TEST(ConicTest, CanonicalParameters) {
  const Dtk_ConicPlacement flat{{0, 0, 0}, {0, 0, 1}, {1, 0, 0}};
  EXPECT_EQ(Dtk_ConicCanonicalPoint(*Dtk_Hyperbola::Create(flat, 2, 3), 1).value,
            (Dtk_pnt{2 * std::cosh(1), 3 * std::sinh(1), 0}));
  EXPECT_EQ(Dtk_ConicCanonicalPoint(*Dtk_Parabola::Create(flat, 2), 3).value, (Dtk_pnt{18, 12, 0}));
  EXPECT_EQ(Dtk_ConicCanonicalPoint(*Dtk_Ellipse::CreateCircle(flat, 1), 1).status,
            dtkTypeNotSupported);
}

TEST(ConicTest, ComesBackFromAFile) {
  const Dtk_ConicPlacement other{{0, 0, 0}, {0, 0, 1}, {1, 0, 0}};
  const struct {
    Dtk_ConicPtr written, read;
  } cases[] = {{Dtk_Ellipse::Create(kPlacement, 5, 2), Dtk_Ellipse::CreateCircle(other, 1)},
               {Dtk_Hyperbola::Create(kPlacement, 1, 2), Dtk_Hyperbola::Create(other, 1, 1)},
               {Dtk_Parabola::Create(kPlacement, 0.5), Dtk_Parabola::Create(other, 1)}};
  for (const auto& [written, read] : cases) {
    EntityFile file;
    written->SetAuxiliaryValue(7);
    written->TrimByParameters(1, 2);
    file.Write(*written);
    EXPECT_EQ(file.Read(*read), dtkNoError);
    EXPECT_EQ(read->GetAuxiliaryValue(), 7);
    EXPECT_EQ(read->GetStartPoint(), written->GetStartPoint());
    EXPECT_EQ(read->EvaluatePoint(1.5).value, written->EvaluatePoint(1.5).value);
  }
}

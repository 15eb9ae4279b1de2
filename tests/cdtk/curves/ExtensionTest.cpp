#include <gtest/gtest.h>

#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "tests/cdtk/RandomCurves.h"
#include "tests/cdtk/nurbs/NurbsFixtures.h"

namespace {

using namespace cdtk;

TEST(Extension, ChangesTheLengthAndKeepsTheOldPoints) {
  for (const double offset : {0.0, 0.5}) {
    auto wave = Wave<CDtk3d_CNurbs>();
    SetSideways(wave, offset);
    const double length = wave.GetLength(1e-3);
    for (const auto& [atStart, atEnd] : {std::pair{2.0, 3.0}, {-4, 3}, {2, -5}, {-4, -5}, {0, 0}}) {
      for (const bool lineOnly : {false, true}) {
        SCOPED_TRACE(testing::PrintToString(std::tuple(offset, atStart, atEnd, lineOnly)));
        const auto changed = wave.Extend(atStart, atEnd, {.lineOnly = lineOnly});
        EXPECT_NEAR(changed->GetLength(1e-3), length + atStart + atEnd, 0.1);
        EXPECT_LT(LargestDistance({wave.PointAt(0.5), wave.PointAt(2.5)}, *changed), 1e-6);
        if (lineOnly && atStart > 0) {
          EXPECT_LT(
              Distance(changed->StartPoint(),
                       wave.StartPoint() - atStart * wave.EvaluateBase(0, 1).D1.GetNormalized()),
              1e-6);
        } else if (!lineOnly) {
          EXPECT_AT(changed->PointAt(1.5), wave.PointAt(1.5));
        }
      }
    }
    EXPECT_NEAR(wave.Extend(-2 * length, 0)->GetLength(1e-3), length, 1e-6);
  }
}

TEST(Extension, OnACylinderStaysOnIt) {
  const CDtk3d_Cylinder cylinder(10, {}, {1, 0, 0}, {0, 1, 0});
  const auto pcurve = CDtk2d_Line::Through({20, 0}, {30, 4});
  const auto helix = cylinder.Make3dCurve(*pcurve, 0.01);
  for (const CDtk2d_Curve* given : {static_cast<CDtk2d_Line*>(nullptr), pcurve.get()}) {
    const auto longer = helix->Extend(6, 8, {.pcurve = given, .surface = &cylinder});
    EXPECT_NEAR(longer->GetLength(1e-3), std::hypot(10, 4) + 14, 0.05);
    EXPECT_LT(Largest(*longer, [](auto p) { return std::hypot(p.x, p.y) - 10; }), 0.01);
    EXPECT_LT(longer->StartPoint().z, -2);
    EXPECT_GT(longer->EndPoint().z, 6);
  }
}

TEST(Extension, ToParametersKeepsThoseOfTheOldPoints) {
  for (const auto& [name, curve] : CurvesOfEveryBuild<CDtk3d_CNurbs>()) {
    if (curve.Range().Length() < 1e-5) continue;
    for (const auto& [from, to] :
         {std::pair{-0.1, 1.2}, {0.3, 1 + 5e-7}, {-0.2, 0.6}, {0.2, 0.7}}) {
      SCOPED_TRACE(name + testing::PrintToString(std::pair(from, to)));
      const auto changed = curve.ExtendAsNurbs(ParamAt(curve, from), ParamAt(curve, to));
      ASSERT_TRUE(changed);
      EXPECT_NEAR(changed->Start(), ParamAt(curve, from), 1e-9);
      EXPECT_NEAR(changed->End(), ParamAt(curve, to), 1e-9);
      EXPECT_LT(
          Distance(changed->PointAt(ParamAt(curve, 0.45)), curve.PointAt(ParamAt(curve, 0.45))),
          1e-4);
    }
  }
  const auto exact = QuarterCircle<CDtk3d_CNurbs>().ExtendAsNurbs(-0.3, 1.3, Beyond::kPolynomial);
  EXPECT_LT(Largest(*exact, [](auto p) { return p.Norm() - 1; }), 1e-9);
  EXPECT_FALSE(CurveOf<CDtk3d_CNurbs>(3, {{0, 0, 0}, {1, 1, 0}, {1, 1, 0}}).ExtendAsNurbs(0, 2));
}

}  // namespace

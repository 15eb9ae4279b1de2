#include <gtest/gtest.h>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cone.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"
#include "cdtk/surfaces/analytic/CDtk3d_Torus.h"
#include "cdtk/surfaces/swept/CDtk3d_SExtrud.h"
#include "cdtk/surfaces/swept/CDtk3d_SRevol.h"
#include "tests/cdtk/surfaces/Patches.h"

namespace {

using namespace cdtk;

// (v cos u, v sin u, u / 2) at u = 0, v = 1.
TEST(SurfaceCurvature, AHelicoidIsASaddleWithStraightRulings) {
  CDtk3d_SurfPoint at;
  at.Du = {0, 1, 0.5};
  at.Dv = {1, 0, 0};
  at.Duu = {-1, 0, 0};
  at.Duv = {0, 1, 0};
  const auto c = CDtk3d_Surf::PrincipalCurvatures(at).value();
  EXPECT_NEAR(c.k1, 0.4, 1e-12);
  EXPECT_NEAR(c.k2, -0.4, 1e-12);
  EXPECT_NEAR(std::abs(c.d1.DotProduct(at.Dv)), std::sqrt(0.5), 1e-12);
  EXPECT_EQ(c.d1.CrossProduct(c.d2), c.normal);
  at.Dv = {};
  EXPECT_FALSE(CDtk3d_Surf::PrincipalCurvatures(at));
}

TEST(SurfaceCurvature, DoesNotDependOnTheSpeedOfTheParameters) {
  for (const auto& [inX, inY] : {std::pair{30.0, 1.0}, {1.0, 30.0}, {0.01, 0.01}}) {
    const auto patch = Quadric{0.01, -0.02, 0.015, inX, inY}.Patch();
    EXPECT_NEAR(patch->GetIsoCurvature({}, kU).curvature, 0.02, 1e-9);
    EXPECT_NEAR(patch->GetIsoCurvature({}, kV).curvature, -0.04, 1e-9);
    EXPECT_NEAR(patch->GetNormalCurvature({}, {1, 1, 0}).curvature, 0.005, 1e-9);
    EXPECT_NEAR(patch->GetParamAspectRatio({}), inX / inY, 1e-3 * inX / inY);
  }
}

TEST(SurfaceCurvature, AStepInUIsSoMuchLongerThanOneInV) {
  CDtk3d_Torus torus(3, 10, kWorld);
  torus.SetOffset(-1);
  const CDtk3d_SExtrud extruded(CDtk3d_Circle(4, {}, {1, 0, 0}, {0, 1, 0}), Dtk_dir(0, 0, 9));
  const CDtk3d_SRevol turned(*CDtk3d_Line::Through({3, 0, 0}, {3, 0, 9}), {{}, {0, 0, 1}});
  for (const CDtk3d_Surf* surface :
       {static_cast<const CDtk3d_Surf*>(&torus), static_cast<const CDtk3d_Surf*>(&extruded),
        static_cast<const CDtk3d_Surf*>(&turned)}) {
    const Dtk_2dpnt uv{0.7, 1.2};
    const CDtk3d_SurfPoint at = surface->EvaluateD1(uv).value();
    EXPECT_NEAR(surface->GetParamAspectRatio(uv), at.Du.Norm() / at.Dv.Norm(), 1e-5);
  }
}

TEST(SurfaceCurvature, ACircleThroughThreePointsFindsASpheresRadius) {
  const CDtk3d_Sphere sphere(2, kWorld);
  EXPECT_NEAR(sphere.EstimateCurvatureAlongDirection({0, 0}, {0, 0, 1}), -0.5, 1e-9);
  EXPECT_EQ(Quadric{}.Patch()->EstimateCurvatureAlongDirection({0, 0}, {1, 1, 0}), 0);
}

// The second patch measures 0.05 over [0, 10]: its derivatives are tiny.
TEST(SurfaceNormals, DerivativesOfAnOffsetAgreeWithItsPoints) {
  for (const Quadric& shape : {Quadric{0.3, -0.2, 0.4}, Quadric{3, -2, 4, 0.025, 0.025, {0, 10}}}) {
    const auto patch = shape.Patch();
    const double offset = shape.halfX / 3, h = 1e-5 * shape.knots.Length();
    const Dtk_2dpnt uv{0.3, 0.6};
    const auto at = [&](double du, double dv) {
      return patch->EvaluateWithNormals({uv.x + du, uv.y + dv}, 2, offset).value().at;
    };
    const auto expectRate = [&](const Dtk_dir& rate, const Dtk_pnt& after, const Dtk_pnt& before) {
      EXPECT_LT((rate - (after - before) / (2 * h)).Norm(), 1e-6 * rate.Norm());
    };
    EXPECT_EQ(at(0, 0).P, patch->PointAt(uv) + offset * patch->Normal(uv));
    expectRate(at(0, 0).Du, at(h, 0).P, at(-h, 0).P);
    expectRate(at(0, 0).Dv, at(0, h).P, at(0, -h).P);
    expectRate(at(0, 0).Duu, at(h, 0).Du, at(-h, 0).Du);
    expectRate(at(0, 0).Dvv, at(0, h).Dv, at(0, -h).Dv);
    expectRate(at(0, 0).Duv, at(0, h).Du, at(0, -h).Du);
  }
}

TEST(SingularPoints, ApexAndPolesAreFoundAndOffsetsThatCollapse) {
  const CDtk3d_Cone cone(kPi / 4, kWorld, 2);
  EXPECT_EQ(cone.IsSingularPoint({1, -2.0005}, 0.001), Singularity::kAnyU);
  EXPECT_EQ(cone.IsSingularPoint({1, -2.002}, 0.001), Singularity::kNone);
  CDtk3d_Sphere sphere(1, kWorld);
  EXPECT_EQ(sphere.IsSingularPoint({kPi / 2, 1}, 0.001), Singularity::kPinched);
  EXPECT_EQ(sphere.IsSingularPoint({kPi / 2 + 1e-6, 1}, 0), Singularity::kAnyV);
  sphere.SetOffset(0.5);
  EXPECT_EQ(sphere.GetRevolutionAxis()->axis.point, (Dtk_pnt{0, 0, -1.5}));
  EXPECT_EQ(sphere.GetRevolutionAxis()->length, 3);

  CDtk3d_Cylinder cylinder(3, kWorld);
  cylinder.SetRange(kV, 2, 7);
  const CDtk3d_SRevol turned(*CDtk3d_Line::Through({3, 0, 2}, {5, 0, 7}), {{}, {0, 0, 1}});
  for (const auto& axis : {cylinder.GetRevolutionAxis(), turned.GetRevolutionAxis()}) {
    EXPECT_EQ(axis->axis.point, (Dtk_pnt{0, 0, 2}));
    EXPECT_NEAR(axis->length, 5, 1e-12);
  }
  cylinder.SetOffset(-1);
  EXPECT_TRUE(cylinder.IsOffsetDegenerate(-2));
  EXPECT_FALSE(cylinder.IsOffsetDegenerate(-1.9));
  const auto trough = Quadric{0.25}.Patch();
  EXPECT_TRUE(trough->IsOffsetDegenerate(1.99));
  EXPECT_FALSE(trough->IsOffsetDegenerate(1.97));
  EXPECT_FALSE(trough->IsOffsetDegenerate(-2));
  EXPECT_FALSE(trough->GetRevolutionAxis());
}

}  // namespace

/*
 * Checks points, directions and matrices of the plane, mostly as the parameters of a periodic
 * surface. Distances, folding and comparison have to respect the seam, where nearly a whole period
 * apart means close together. Further tests fix the range of angles, the order in which matrices
 * and mappings act, and how a tangent in space becomes a step in the parameters.
 */
#include <gtest/gtest.h>

#include "cdtk/base/CDtk2d_Matrix.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"

namespace {

using cdtk::kPi;
using cdtk::kTwoPi;

// A period of 0 in the second parameter means that there is none.
const Dtk_2ddir kPeriodInU(kTwoPi, 0);

TEST(PlaneValues, PointsAcrossASeamAreClose) {
  Dtk_2ddir apart = Dtk_2dpnt{kTwoPi - 0.01, 7} - Dtk_2dpnt{0.01, 7};
  EXPECT_NEAR(apart.PeriodicNorm(kPeriodInU), 0.02, 1e-12);
  // Differences within the given tolerances count as none at all.
  EXPECT_EQ(apart.PeriodicNorm(kPeriodInU, {0.03, 0.03}), 0);
  // Whole periods are dropped, but no nearer side is sought: 6.26 is less than 2 pi and stays,
  // though `PeriodicNorm` sees 0.02.
  EXPECT_EQ(apart.WithoutWholePeriods(kPeriodInU), apart);
  EXPECT_NEAR(apart.PeriodicNormalize(kPeriodInU), 0.02, 1e-12);
  // Points the short way, across the seam.
  EXPECT_EQ(apart, Dtk_2ddir(-1, 0));
  EXPECT_EQ(Dtk_2ddir(-4 - 2 * kTwoPi, 9).WithoutWholePeriods(kPeriodInU), Dtk_2ddir(-4, 9));
  EXPECT_TRUE(Dtk_2dpnt().IsEqualPeriodic({kTwoPi - 1e-9, 0}, kPeriodInU, 1e-7));
  EXPECT_FALSE(Dtk_2dpnt().IsEqualPeriodic({0, kTwoPi}, kPeriodInU, 1e-7));
}

TEST(PlaneValues, FoldingMovesByWholePeriods) {
  // The arguments are the corners of the base period. In the second parameter both are 1, so there
  // is no period and -3 stays.
  EXPECT_EQ((Dtk_2dpnt{7.5, -3}.FoldIntoPeriod({0, 1}, {2, 1})), (Dtk_2dpnt{1.5, -3}));
  // The shift stops after 100 periods, while -2.5 needs just 3 to reach 0.5.
  EXPECT_EQ((Dtk_2dpnt{1e9, -2.5}.FoldIntoPeriod({0, 0}, {1, 1})), (Dtk_2dpnt{1e9 - 100, 0.5}));
  EXPECT_EQ((Dtk_2dpnt{4001, -3001}.FoldNearPoint({2, 1}, {10, 10}, 0.5)), (Dtk_2dpnt{1, -1}));

  const auto upright = Dtk_2dpnt{1, 0}.GetLineEquation({1, 5}, 1e-7).value();
  // On the line x = 1, -2 is 3 away and 8 would be 7 away.
  EXPECT_EQ((Dtk_2dpnt{28, 30}.FoldNearLine(upright, {10, 10})), (Dtk_2dpnt{-2, 30}));
  EXPECT_EQ((Dtk_2dpnt{28, 30}.ProjectOnLineEquation(upright, 1e-7)), (Dtk_2dpnt{1, 30}));
  const auto diagonal = Dtk_2dpnt{0, 0}.GetLineEquation({1, 1}, 1e-7).value();
  EXPECT_EQ((Dtk_2dpnt{12, 2}.FoldNearLine(diagonal, {10, 10})), (Dtk_2dpnt{2, 2}));
  EXPECT_FALSE(Dtk_2dpnt().GetLineEquation({1e-8, 0}, 1e-7));
}

TEST(PlaneValues, ComparisonOnASurfaceTellsTheSeam) {
  const CDtk3d_Cylinder cylinder(1, {}, {1, 0, 0}, {0, 1, 0});
  const Dtk_2dpnt p{0.1, 0.5};
  EXPECT_EQ(p.CompareOnSurface(&cylinder, p, 1e-7), 4u);
  // 4 means the same point, 8 the same after whole periods, and 0 different ones. Without a
  // surface nothing is compared and the answer is 4.
  EXPECT_EQ(p.CompareOnSurface(&cylinder, {0.1 - 2 * kTwoPi, 0.5}, 1e-7), 8u);
  EXPECT_EQ(p.CompareOnSurface(&cylinder, {0.1, 0.5 + kTwoPi}, 1e-7), 0u);
  EXPECT_EQ(p.CompareOnSurface(nullptr, {9, 9}, 1e-7), 4u);
}

TEST(PlaneValues, AnglesRunCounterClockwiseFromZero) {
  EXPECT_EQ(Dtk_2ddir(1e-8, -1e-8).Angle(0), 0);
  EXPECT_EQ(Dtk_2ddir(1, -1e-9).Angle(1e-7), 0);
  // 2 pi - 1e-17 rounds to 2 pi itself, yet the result must stay below a full turn.
  EXPECT_LT(Dtk_2ddir(1, -1e-17).Angle(0), kTwoPi);
  EXPECT_NEAR(Dtk_2ddir(1, -1e-3).Angle(1e-7), kTwoPi - 1e-3, 1e-9);
  EXPECT_DOUBLE_EQ(Dtk_2ddir(1, 0).AngleFrom({0, 2}, 1e-7), 1.5 * kPi);
  // The part along the direction drops out, and the part across it is divided by the length: 1 /
  // 2.
  EXPECT_EQ(Dtk_2ddir(2, 0).NormalizedDerivative({5, 1}), Dtk_2ddir(0, 0.5));
}

TEST(PlaneValues, MatricesComposeInvertAndSolve) {
  const CDtk2d_Matrix shear({1, 0}, {2, 4}), quarter = CDtk2d_Matrix::Rotation(kPi / 2);
  const Dtk_2dpnt p{1, 1};
  // The left factor acts first: the shear takes (1, 1) to (3, 4), and the quarter turn takes that
  // to (-4, 3). `PreMultiply` puts its argument in front.
  EXPECT_EQ(p.Transformed(shear * quarter), (Dtk_2dpnt{-4, 3}));
  CDtk2d_Matrix turnFirst = shear;
  turnFirst.PreMultiply(quarter);
  EXPECT_EQ(p.Transformed(turnFirst), (Dtk_2dpnt{1, 4}));
  EXPECT_EQ((Dtk_2dpnt{3, 4}.Transformed(shear.Inverted())), p);
  EXPECT_EQ(shear.GetRow(0), Dtk_2ddir(1, 2));

  CDtk2d_Matrix other({1, 2}, {2, 4});
  // The columns are parallel, so the determinant is 0 and there is no inverse.
  EXPECT_EQ(other.Invert(), 0);
  EXPECT_FALSE(Dtk_2ddir::SolveLinear(other, {1, 0}));
  other.SetSymmetry(Dtk_2ddir(1, 1).Normalized());
  EXPECT_EQ((Dtk_2dpnt{3, 4}.Transformed(other)), (Dtk_2dpnt{4, 3}));

  // Solves x (1, 2) + y (3, -1) + (-11, -1) = 0; with 2 and 3 the first row gives 2 + 9 - 11.
  const auto solution = Dtk_2ddir::SolveLinear({1, 2}, {3, -1}, {-11, -1}).value();
  EXPECT_EQ((Dtk_2dpnt{solution.x, solution.y}), (Dtk_2dpnt{2, 3}));
}

TEST(PlaneValues, AMappingSwapsThenShiftsThenScales) {
  const CDtk_ParamMapping mapping{true, {1, 2}, {10, -1}};
  // (3, 4) is swapped to (4, 3), shifted to (5, 5) and scaled to (50, -5).
  EXPECT_EQ(mapping.FromSource({3, 4}), (Dtk_2dpnt{50, -5}));
  EXPECT_EQ(mapping.ToSource({50, -5}), (Dtk_2dpnt{3, 4}));
  EXPECT_TRUE(mapping.IsActive());
  // The swap and the one negative factor each turn the plane over, so together they don't.
  EXPECT_FALSE(mapping.TurnsOver());
  EXPECT_FALSE(CDtk_ParamMapping().IsActive());
}

TEST(PlaneValues, ATangentOfASurfaceIsAStepInItsParameters) {
  const CDtk3d_Cylinder cylinder(1, {}, {1, 0, 0}, {0, 1, 0});
  // At a distance of 1 from the surface the radius is 2, so -6 along the tangent (-1, 0, 0) is a
  // step of 3 in the angle. The 5 along the axis stays 5.
  EXPECT_EQ(cylinder.ParamDirFromTangent({-6, 0, 5}, {kPi / 2, 1}, 1), Dtk_2ddir(3, 5));
  EXPECT_FALSE(cylinder.ParamDirFromTangent({0, 1, 0}, {0, 0}, 1e5));
}

}  // namespace

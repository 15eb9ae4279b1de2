#include "framework/Maths.h"

#include <gtest/gtest.h>

#include <random>

namespace ZEK {
namespace {

TEST(Maths, PlaneCoordinatesAndTheirInverseAgree) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> number(-10, 10);
  const auto vector = [&] { return Vector{number(random), number(random), number(random)}; };
  for (int i = 0; i < 100; ++i) {
    const Position origin{number(random), number(random), number(random)};
    const Vector normal = vector();
    const Vector x = MathUtil::Normalize(MathUtil::CrossProduct(vector(), normal));
    const Vector y = MathUtil::CrossProduct(MathUtil::Normalize(normal), x);
    const auto inPlane = [&](double u, double v) -> Position {
      return {origin.x + u * x.x + v * y.x, origin.y + u * x.y + v * y.y,
              origin.z + u * x.z + v * y.z};
    };

    const BoundingBox2D box =
        Util::ProjectBoundingBox(inPlane(20, -3), inPlane(-20, 7), origin, normal, x);
    EXPECT_NEAR(box.uMin, -20, 1e-12);
    EXPECT_NEAR(box.uMax, 20, 1e-12);
    EXPECT_NEAR(box.vMin, -3, 1e-12);
    EXPECT_NEAR(box.vMax, 7, 1e-12);

    const auto inverse =
        TransformUtil::InverseMatrix(TransformUtil::CoordChangeTransform(origin, x, normal));
    ASSERT_TRUE(inverse);
    const Position point = Position{4, 5, 0}.TransformBy(*inverse), expected = inPlane(4, 5);
    EXPECT_NEAR(point.x, expected.x, 1e-12);
    EXPECT_NEAR(point.y, expected.y, 1e-12);
    EXPECT_NEAR(point.z, expected.z, 1e-12);
  }
  EXPECT_FALSE(TransformUtil::InverseMatrix(Matrix3d({1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {})));
}

TEST(Maths, ParallelMeansWithinAnAngle) {
  const Vector up{0, 0, 5};
  const struct {
    Vector vector;
    bool isParallel, isAntiParallel;
  } cases[] = {
      {{0, 0, 0.1}, true, false},     {{0, 0, -3}, false, true}, {{9e-7, 0, 1}, true, false},
      {{1.1e-6, 0, 1}, false, false}, {{0, 0, 0}, false, false}, {{1, 0, 0}, false, false},
      {{0, -9e-7, -1}, false, true},
  };
  for (const auto& [vector, isParallel, isAntiParallel] : cases) {
    EXPECT_EQ(MathUtil::IsParallel(up, vector, MathUtil::kANGULARTOLERANCE), isParallel);
    EXPECT_EQ(MathUtil::IsAntiParallel(up, vector, MathUtil::kANGULARTOLERANCE), isAntiParallel);
  }
}

TEST(Maths, ColoursAreRoundedIntoBytes) {
  const Color colour(0.5, 0.9999, 1.5);
  EXPECT_EQ(colour.Red(), 128);
  EXPECT_EQ(colour.Green(), 255);
  EXPECT_EQ(colour.Blue(), 255);
}

}  // namespace
}  // namespace ZEK

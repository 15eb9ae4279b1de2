#include "geom/records/VectorRoutines.h"

#include <gtest/gtest.h>

#include <numbers>
#include <vector>

#include "numeric/BasisValues.h"

namespace {

constexpr double kPi = std::numbers::pi;

TEST(VectorRoutines, KnownValues) {
  const std::vector<double> knots{0, 0, 0, 1, 2, 2, 2};
  const std::pair<double, double> cases[] = {{direction_norm({3, 4, 12}, 2), 5},
                                             {dot_directions({1, 2, 3}, {4, 5, 6}, 2), 14},
                                             {point_distance_nd({1, 1, 1}, {4, 5, 13}, 3), 13},
                                             {point_line_distance({5, 3, 4}, {}, {2, 0, 0}), 5},
                                             {unit_vector_2d(1, 1, 4, 5)[1], 0.8},
                                             {polar_angle(-1, -1), -0.75 * kPi},
                                             {polar_angle(0, -1), 1.5 * kPi},
                                             {angle_of_xy(1, 0), 2 * kPi},
                                             {angle_of_xy(-1, -1e-12), kPi - 1e-12},
                                             {angle_of_xy(-1, -1), 1.25 * kPi},
                                             {angle_of_xy(1, -1), 1.75 * kPi},
                                             {normalize_angle(-2 * kPi), 2 * kPi},
                                             {normalize_angle(2 * kPi - 1e-9), 0},
                                             {normalize_angle(-1), 2 * kPi - 1},
                                             {fmod_trunc(-1e10 - 0.5, 2), -0.5},
                                             {round_to_multiple(2.5, 1), 3},
                                             {round_to_multiple(-2.5, 1), -3},
                                             {round_to_multiple(1e10 + 0.2, 0.5), 1e10},
                                             {round_to_multiple(5, 1e-9), 0},
                                             {factorial(12), 479001600},
                                             {binomial_coefficient(20, 10), 184756},
                                             {b_spline_basis(2, 1, 1, knots), 0},
                                             {b_spline_basis(1, 3, 1, knots), 0.5},
                                             {b_spline_basis(1, 3, 0.5, knots), 0.625},
                                             {b_spline_basis(3, 3, 2, knots), 1},
                                             {b_spline_basis(4, 3, 2, knots), 0}};
  for (const auto& c : cases) EXPECT_NEAR(c.first, c.second, 1e-13) << "row " << &c - cases;
}

TEST(VectorRoutines, Directions) {
  EXPECT_FALSE(normalize_direction({1e-8, 0, 5}, 2));
  EXPECT_EQ(normalize_direction({3, 4, 5}, 2), Dtk_dir(0.6, 0.8, 5));
  EXPECT_EQ(orthogonal_direction({1, 2, 3}), Dtk_dir(0, 3, -2));
  EXPECT_EQ(orthogonal_direction({0, 0, 1}), Dtk_dir(1, 0, 0));
  EXPECT_EQ(orthogonal_direction({3, 2, 1}), Dtk_dir(-2, 3, 0));
  EXPECT_EQ(plane_normal_through_points({}, {2, 0, 0}, {0, 3, 0}), Dtk_dir(0, 0, 1));
  EXPECT_TRUE(points_collinear({}, {1, 0, 0}, {-2, 1e-9, 0}, 1e-6));
  EXPECT_TRUE(points_collinear({}, {1, 0, 0}, {}, 1e-6));
  EXPECT_FALSE(points_collinear({}, {1, 0, 0}, {2, 0.1, 0}, 1e-6));
}

}  // namespace

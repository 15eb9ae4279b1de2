/*
 * Runs RepairIntersectingLoops on planar faces whose loops cross themselves or each other, and on
 * the sound solids of the shared table. Each case builds a body, repairs it with one of the two
 * checks switched on, and then looks for faults and compares areas. A repaired area is worked out
 * by hand from the union of the holes, so a part that two holes share must be taken off once only.
 */
#include "geom/solid/IntersectingLoops.h"

#include <gtest/gtest.h>

#include "tests/cdtk/topology/SolidTable.h"

namespace {

TEST(IntersectingLoops, SoundSolidsStayAsTheyAre) {
  for (const SolidRow& row : SolidTable()) {
    SolidBuilder body;
    row.BuildIn(body);
    // Nothing may be reported here. For the mutual check below the result isn't compared, only
    // that no face keeps the crossing mark and that the volume is unchanged.
    EXPECT_EQ(RepairIntersectingLoops(body.solid, {.selfIntersections = true}, 0.001), 0)
        << row.name;
    RepairIntersectingLoops(body.solid, {.mutualIntersections = true}, 0.001);
    EXPECT_EQ(body.solid.CountFaces(FaceFlag::kCrossingLoops), 0) << row.name;
    EXPECT_EQ(FaultBeside(body.solid, row.volume), "") << row.name;
  }
}

// Outlines run counterclockwise and holes clockwise, while the island runs counterclockwise again.
// The areas follow from that: two 4 by 4 holes that share a 2 by 2 corner leave 400 - (16 + 16 -
// 4) = 372. In the row with the island, the holes take 100 + 16 - 4 = 112 and the island of 4
// comes back as a second face, so 292. The figure of eight has a signed area of 0 as it stands,
// and becomes two triangles of 25 that meet at (5, 5).
TEST(IntersectingLoops, CrossedLoopsBecomeSeveralFaces) {
  const struct {
    const char* name;
    std::vector<SolidBuilder::Polygon> loops;
    LoopChecks checks;
    int faces;
    double area;
  } rows[] = {
      {"hole across the side",
       {{{0, 0}, {10, 0}, {10, 10}, {0, 10}}, {{8, 3}, {8, 6}, {12, 6}, {12, 3}}},
       {.mutualIntersections = true},
       1,
       94},
      {"hole that touches the side",
       {{{0, 0}, {10, 0}, {10, 10}, {0, 10}}, {{8, 3}, {8, 6}, {10, 6}, {10, 3}}},
       {.mutualIntersections = true},
       1,
       94},
      {"holes that overlap",
       {{{0, 0}, {20, 0}, {20, 20}, {0, 20}},
        {{4, 4}, {4, 8}, {8, 8}, {8, 4}},
        {{6, 6}, {6, 10}, {10, 10}, {10, 6}}},
       {.mutualIntersections = true},
       1,
       372},
      {"hole across the side, and another one",
       {{{0, 0}, {20, 0}, {20, 20}, {0, 20}},
        {{5, 16}, {5, 22}, {11, 22}, {11, 16}},
        {{10, 2}, {10, 8}, {15, 8}, {15, 2}}},
       {.mutualIntersections = true},
       1,
       346},
      {"hole in a hole, along its side",
       {{{0, 0}, {20, 0}, {20, 20}, {0, 20}},
        {{4, 4}, {4, 8}, {8, 8}, {8, 4}},
        {{4, 5}, {4, 7}, {6, 7}, {6, 5}}},
       {.mutualIntersections = true},
       1,
       384},
      {"slots that share a corner",
       {{{0, 0}, {20, 0}, {20, 20}, {0, 20}},
        {{4, 4}, {4, 6}, {16, 6}, {16, 4}},
        {{4, 5}, {4, 16}, {6, 16}, {6, 5}}},
       {.mutualIntersections = true},
       1,
       356},
      {"holes that overlap, one with an island",
       {{{0, 0}, {20, 0}, {20, 20}, {0, 20}},
        {{4, 4}, {4, 14}, {14, 14}, {14, 4}},
        {{12, 12}, {12, 16}, {16, 16}, {16, 12}},
        {{6, 6}, {8, 6}, {8, 8}, {6, 8}}},
       {.mutualIntersections = true},
       2,
       292},
      {"figure of eight",
       {{{0, 0}, {10, 10}, {10, 0}, {0, 10}}},
       {.selfIntersections = true},
       2,
       50},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    SolidBuilder body;
    std::vector<SolidBuilder::Loop> loops;
    for (const auto& polygon : row.loops) loops.push_back(body.Outline(polygon, 0));
    body.solid.AddShell();
    body.Face(SolidBuilder::Plane(0), loops);
    // The result is 1 for rows that end with two faces too, so it doesn't count the faces that
    // come out.
    EXPECT_EQ(RepairIntersectingLoops(body.solid, row.checks, 0.001), 1);
    EXPECT_EQ(FirstFault(body.solid), "");
    EXPECT_EQ(body.solid.CountFaces(), row.faces);
    // No row expects 0, so an area that can't be had fails as well.
    EXPECT_NEAR(SurfaceArea(*body.solid.Shells().First()).value_or(0), row.area, 1e-6);
  }
}

// Each ring is cut in two places.
TEST(IntersectingLoops, RoundHolesThatOverlapBecomeOne) {
  constexpr double kRadius = 5;
  // All distances are below the diameter of 10, so the circles cross in two points, from nearly
  // the same circle to a narrow overlap.
  for (const double apart : {1.0, 6.0, 9.9}) {
    SolidBuilder body;
    body.solid.AddShell();
    body.Face(SolidBuilder::Plane(0),
              {body.Outline({{-20, -10}, {20, -10}, {20, 10}, {-20, 10}}, 0),
               {{body.Circle({}, kRadius), true}},
               {{body.Circle({apart, 0, 0}, kRadius), true}}});
    EXPECT_EQ(RepairIntersectingLoops(body.solid, {.mutualIntersections = true}, 0.001), 1);
    EXPECT_EQ(FirstFault(body.solid), "");
    // Half the angle that the common chord spans at either centre. For 6 apart it is acos(0.6) =
    // 0.927, the lens in common is 25 * (1.855 - 0.96) = 22.36, and the face keeps 800 - 157.08 +
    // 22.36 = 665.28.
    const double half = std::acos(apart / 2 / kRadius);
    const double common = kRadius * kRadius * (2 * half - std::sin(2 * half));
    EXPECT_NEAR(SurfaceArea(*body.solid.Shells().First()).value_or(0),
                800 - 2 * cdtk::kPi * kRadius * kRadius + common, 1e-3)
        << apart;
  }
}

}  // namespace

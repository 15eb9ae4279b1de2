/*
 * Checks CheckBodies from both sides: sound bodies must give reports without faults and with the
 * right measures, and a body with one changed field must give a fault. A sketched box supplies
 * figures that can be worked out by hand. The tests on saved bodies skip themselves when those are
 * absent.
 */
#include "tests/xt/BodyRules.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/xt/graph/SampleBodies.h"
#include "xt/graph/XMT_Lowlevel_Accessors.h"

namespace {

using testing::IsEmpty;

constexpr int kFin = 17;

// One faulty body is enough. With no bodies reported the answer is false.
bool HasFault(const XMT_Lowlevel_Accessors& graph) {
  return std::ranges::any_of(CheckBodies(graph), [](const auto& b) { return !b.faults.empty(); });
}

// The figures fit a box of 10 by 20 by 30: volume 6000, area 2 (200 + 300 + 600) = 2200, edges 4
// (10 + 20 + 30) = 240.
TEST(BodyRules, MeasureABlock) {
  const std::vector<BodyReport> bodies = CheckBodies(SketchedBox());
  ASSERT_EQ(bodies.size(), 1u);
  EXPECT_THAT(bodies[0].faults, IsEmpty());
  EXPECT_EQ(bodies[0].counts, (BodyCounts{6, 6, 12, 8}));
  EXPECT_NEAR(bodies[0].volume, 6000, 1e-9);
  EXPECT_NEAR(bodies[0].area, 2200, 1e-9);
  EXPECT_NEAR(bodies[0].length, 240, 1e-9);
}

TEST(BodyRules, PassWhatNxSaved) {
  if (!SavedBody::ArePresent()) GTEST_SKIP();
  for (const SavedBody& saved : {kBlock, kBracket, kPattern}) {
    const std::vector<BodyReport> bodies = CheckBodies(saved.Data());
    // Without this, an empty list would pass the loop below unchecked.
    ASSERT_THAT(bodies, testing::Not(IsEmpty())) << saved.part;
    for (const BodyReport& body : bodies) {
      EXPECT_THAT(body.faults, IsEmpty()) << saved.part;
      EXPECT_GT(body.volume, 0) << saved.part;
    }
  }
}

TEST(BodyRules, FindOneChangedSenseOrLink) {
  if (!SavedBody::ArePresent()) GTEST_SKIP();
  for (const SavedBody& saved : {kBlock, kBracket, kPattern}) {
    XMT_Lowlevel_Accessors graph(saved.Data());
    // Puts the old value back after the check, so that each trial has a single change. A value
    // equal to the old one changes nothing and counts as found.
    const auto isFound = [&](int node, std::string_view field, int value) {
      const int sound = graph.GetIntField(node, field);
      graph.SetField(node, field, value);
      const bool hasFault = HasFault(graph);
      graph.SetField(node, field, sound);
      return hasFault || value == sound;
    };
    // The cast gives both elements the type int, which the braced list needs.
    for (const int type : {kFin, int{kXmtFace}}) {
      const std::vector<int> nodes = graph.CollectNodes(type);
      for (const int node : {nodes.front(), nodes[nodes.size() / 2], nodes.back()}) {
        SCOPED_TRACE(saved.part + ", node " + std::to_string(node));
        EXPECT_TRUE(isFound(node, "sense", graph.IsSensePositive(node) ? '-' : '+'));
        if (type != kFin) continue;
        // The wrong value is the same link of the eighth fin, so it is a plausible reference and
        // not a broken number. This needs at least eight fins.
        for (const char* link :
             {"loop", "forward", "backward", "vertex", "other", "edge", "next_at_vx"})
          EXPECT_TRUE(isFound(node, link, graph.GetIntField(nodes[7], std::string_view(link))))
              << link;
      }
    }
  }
}

}  // namespace

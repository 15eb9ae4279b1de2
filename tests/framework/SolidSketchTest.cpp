/*
 * Builds solids from numbered edges and faces, writes them as transmit data and checks what is
 * read back from the bytes. The functions at the top make the sketches, and Cases adds the node
 * count, lump count and volume expected of each. TransmitNodes turns the bytes into nodes, from
 * which TransmitVolume computes the volume; other tests look at senses, vertices, colours and
 * refusals. Edges and faces count from 1 in the order in which they are added, and a negative
 * number in a loop runs along the edge backwards.
 */
#include "framework/SolidSketch.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <numbers>
#include <stdexcept>

#include "tests/framework/TransmitChecker.h"
#include "tests/framework/TransmitNodes.h"
#include "tests/framework/TransmitVolume.h"

namespace ZEK {
namespace {

constexpr TransmitVersion kVersions[] = {TransmitVersion::k18, TransmitVersion::k33};

SolidSketch Cube() {
  SolidSketch s;
  s.Box({0, 0, 0}, {10, 10, 10});
  return s;
}

// The circles become edges 1 and 2. Each is used once forwards and once backwards: the bottom,
// which faces down, takes -1 and the cylinder +1, the top takes +2 and the cylinder -2.
SolidSketch Pin() {
  SolidSketch s;
  s.Circle({0, 0, 0}, 4);
  s.Circle({0, 0, 25}, 4);
  s.Plane({0, 0, 0}, kDown, {{-1}});
  s.Plane({0, 0, 25}, kUp, {{+2}});
  s.Cylinder({0, 0, 0}, kUp, 4, Material::kInside, {{+1}, {-2}});
  return s;
}

// A pin that lies along X, so that no axis is the usual one.
SolidSketch LyingPin() {
  const SketchVector along{1, 0, 0};
  SolidSketch s;
  s.Circle({-5, 7, 3}, 4, along);
  s.Circle({20, 7, 3}, 4, along);
  s.Plane({-5, 7, 3}, {-1, 0, 0}, {{-1}});
  s.Plane({20, 7, 3}, along, {{+2}});
  // The cylinder's point may lie anywhere on the axis: here x = 0, between the ends at -5 and 20.
  s.Cylinder({0, 7, 3}, along, 4, Material::kInside, {{+1}, {-2}});
  return s;
}

SolidSketch Plate() {
  SolidSketch s;
  s.Box({0, 0, 0}, {100, 60, 10}, {{50, 30, 12}});
  return s;
}

SolidSketch ColouredPlateAndCube() {
  SolidSketch s = Plate();
  s.ColourFace(7, {1, 0, 0});
  // Box returns a face number, here that of the cube's bottom, which is face 8 after the plate's
  // seven.
  s.ColourFace(s.Box({200, 0, 0}, {10, 10, 10}), {0, 0.25, 1});
  s.ColourBody({0.5, 0.5, 0.5});
  return s;
}

// Enough nodes for references that take two values.
SolidSketch ManyCubes() {
  SolidSketch s;
  // Steps of 20 leave gaps of 10, so each cube is a lump of its own. At 85 nodes a cube, the body
  // has 34002 nodes, beyond the index 32766 that a reference of one value can reach.
  for (int i = 0; i < 400; ++i) s.Box({20.0 * (i % 20), 20.0 * (i / 20), 0}, {10, 10, 10});
  return s;
}

struct Case {
  const char* name;
  SolidSketch sketch;
  size_t nodes;
  size_t lumps;
  double volume;
};

std::vector<Case> Cases() {
  // The plate is 100 * 60 * 10 less a hole of radius 12 and depth 10. In the node counts below, 2
  // nodes serve the whole body and 85 each cube, hence 87 for one cube; the 12 are what the three
  // colours add.
  const double pin = 16 * 25 * std::numbers::pi, plate = 60000 - 144 * 10 * std::numbers::pi;
  return {{"cube", Cube(), 87, 1, 1000},
          {"pin", Pin(), 23, 1, pin},
          {"lying pin", LyingPin(), 23, 1, pin},
          {"plate", Plate(), 101, 1, plate},
          {"coloured lumps", ColouredPlateAndCube(), 101 + 85 + 12, 2, plate + 1000},
          {"many lumps", ManyCubes(), 2 + 400 * 85, 400, 400000}};
}

// Node types.
constexpr int kBody = 1, kFace = 14, kVertex = 18, kRegion = 19, kAttribute = 81;

TEST(SolidSketch, EnclosesItsVolume) {
  for (const Case& c : Cases()) {
    for (TransmitVersion version : kVersions) {
      SCOPED_TRACE(c.name);
      const TransmitNodes nodes(c.sketch.Transmit(version));
      EXPECT_EQ(nodes.size(), c.nodes);
      EXPECT_EQ(nodes.OfType(kRegion).size(), 1 + c.lumps);
      EXPECT_NEAR(TransmitVolume::Of(nodes), c.volume, 1e-13 * c.volume);
    }
  }
}

TEST(SolidSketch, HasNoSenseThatCouldBeTurnedRound) {
  for (const SolidSketch& sketch : {Pin(), Plate()}) {
    TransmitNodes nodes(sketch.Transmit(TransmitVersion::k33));
    const double volume = TransmitVolume::Of(nodes);
    for (int i = 1; i <= static_cast<int>(nodes.size()); ++i) {
      const auto sense = nodes[i].fields.find("sense");
      if (sense == nodes[i].fields.end()) continue;
      const double given = sense->second[0];
      sense->second[0] = given == '+' ? '-' : '+';
      // The comparison is negated so that an infinite volume, or one that isn't a number, counts
      // as changed too. The sense is then put back, so each pass turns a single one round.
      EXPECT_FALSE(std::abs(TransmitVolume::Of(nodes) - volume) < 1) << "node " << i;
      sense->second[0] = given;
    }
  }
}

TEST(SolidSketch, PassesTheIndependentChecker) {
  if (!TransmitChecker::IsPresent()) GTEST_SKIP() << "the checker isn't here";
  std::vector<std::vector<std::byte>> all;
  for (const Case& c : Cases()) all.push_back(c.sketch.Transmit(TransmitVersion::k33));
  for (const SolidSketch& sketch : {Pin(), ColouredPlateAndCube()}) {
    all.push_back(sketch.Transmit(TransmitVersion::k18));
  }
  EXPECT_EQ(TransmitChecker::FaultsOf(all), "");
}

TEST(SolidSketch, NamesAllHalfedgesThatEndAtAVertex) {
  const TransmitNodes nodes(Plate().Transmit(TransmitVersion::k18));
  for (int vertex : nodes.OfType(kVertex)) {
    const std::vector<int> ending = nodes.Chain(nodes[vertex].Ref("halfedge"), "next_at_vx");
    // Three edges meet at a corner of the box, and one halfedge of each ends there. The hole's
    // circles must have no vertex, as it would turn up here with another count.
    EXPECT_EQ(ending.size(), 3u);
    for (int halfedge : ending) EXPECT_EQ(nodes[halfedge].Ref("vertex"), vertex);
  }
}

TEST(SolidSketch, ColoursFacesAndTheBody) {
  for (TransmitVersion version : kVersions) {
    const TransmitNodes nodes(ColouredPlateAndCube().Transmit(version));
    const auto colourOf = [&](int owner, const std::string& kind) {
      const TransmitNodes::Node& attribute = nodes[nodes[owner].Ref("attributes_features")];
      const TransmitNodes::Node& definition = nodes[attribute.Ref("definition")];
      EXPECT_EQ(attribute.Ref("owner"), owner);
      EXPECT_EQ(nodes[definition.Ref("identifier")].Text("string"), kind);
      return nodes[attribute.Ref("fields")].fields.at("values");
    };
    const std::vector<int> faces = nodes.OfType(kFace);
    // OfType returns ascending node indices, so faces[6] is face 7 as long as the faces are
    // written in the order of their numbers.
    const int wall = faces[6], bottomOfCube = faces[7];
    EXPECT_EQ(colourOf(wall, "SDL/TYSA_COLOUR"), (TransmitNodes::Values{1, 0, 0}));
    EXPECT_EQ(colourOf(bottomOfCube, "SDL/TYSA_COLOUR"), (TransmitNodes::Values{0, 0.25, 1}));
    EXPECT_EQ(colourOf(kBody, "SDL/TYSA_COLOUR_2"), (TransmitNodes::Values{0.5, 0.5, 0.5}));

    // Every attribute is found from the body, by its kind.
    const TransmitNodes::Node& list = nodes[nodes[kBody].Ref("attribute_chains")];
    std::vector<int> found;
    // Each entry starts the chain of one kind. Sorting makes the order of the chains irrelevant,
    // while an attribute that is missing or stands in two chains still fails the comparison.
    for (double first : nodes[list.Ref("list_block")].fields.at("entries")) {
      std::ranges::copy(nodes.Chain(static_cast<int>(first), "next_of_type"), back_inserter(found));
    }
    std::ranges::sort(found);
    EXPECT_EQ(found, nodes.OfType(kAttribute));
  }
}

TEST(SolidSketch, RefusesWhatEnclosesNoSolid) {
  const struct {
    const char* fault;
    std::function<void(SolidSketch&)> add;
  } cases[] = {
      {"edge 13 lacks a face on one side",
       [](SolidSketch& s) {
         // The cube has edges 1 to 12, so the circle becomes 13, and no face uses it.
         s.Circle({5, 5, 0}, 1);
       }},
      {"edge 1 has two faces on one side",
       [](SolidSketch& s) {
         // The cube's own faces already take both sides of its edges, so a seventh face finds edge
         // 1 occupied.
         s.Plane({0, 0, 0}, kUp, {{1, 4, 7, 10}});
       }},
      {"face 7 has a loop that isn't closed",
       [](SolidSketch& s) {
         s.Plane({0, 0, 0}, kUp, {{1, 7}});
       }},
      {"face 7 has no loop",
       [](SolidSketch& s) {
         s.Plane({0, 0, 0}, kUp, {});
       }},
      {"edge 99 doesn't exist",
       [](SolidSketch& s) {
         s.Plane({0, 0, 0}, kUp, {{99}});
       }},
      {"a body without faces", [](SolidSketch& s) { s = {}; }},
      {"a length that isn't above 0",
       [](SolidSketch& s) {
         s.Box({0, 0, 0}, {10, -10, 10});
       }},
      {"a direction without length",
       [](SolidSketch& s) {
         s.Line({1, 2, 3}, {1, 2, 3});
       }},
  };
  for (const auto& c : cases) {
    SolidSketch sketch = Cube();
    try {
      c.add(sketch);
      // A sketch may be refused while it is being added to or here, so both calls stand in the
      // try. An exception of another type isn't caught and fails the test.
      sketch.Transmit(TransmitVersion::k33);
      ADD_FAILURE() << "accepted: " << c.fault;
    } catch (const std::invalid_argument& refused) {
      EXPECT_STREQ(refused.what(), c.fault);
    }
  }
}

}  // namespace
}  // namespace ZEK

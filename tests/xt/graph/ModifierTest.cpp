/*
 * Tests how attributes and features are added to bodies and removed from them. Most tests change a
 * graph with XMT_Modifier, save it and check the bytes through TransmitNodes, a separate reader,
 * so that a mistake of the modifier can't hide itself. Attributes hang in two chains at once, that
 * of their owner and that of their definition, and a list on the body leads to the definitions'
 * chains. The helpers ValuesOf, BrokenLinks and ListBlocks check that these stay consistent.
 */
#include <gtest/gtest.h>

#include <ctime>
#include <string>
#include <vector>

#include "tests/framework/TransmitChecker.h"
#include "tests/framework/TransmitNodes.h"
#include "tests/xt/graph/SampleBodies.h"
#include "xt/graph/XMT_Modifier.h"

namespace {

constexpr int kFace = 14, kDefinition = 80, kAttribute = 81, kGroup = 90, kMember = 91;

// The digits of the second string become the "actions" of the definition, one entry for each
// digit, as DefinitionsSayWhatTheirAttributesAre shows for the face numbers.
constexpr XMT_AttributeKind kBodyNumber{"body_id", "00003500"};
constexpr XMT_AttributeKind kReference{"UG2/CMOD_BREF_ATTRIBUTE", "00003600"};
constexpr XMT_AttributeKind kContext{"UG2/PART_CONTEXT_ATTRIBUTE", "00003500"};
constexpr XMT_AttributeKind kNesting{"UG2/CMOD_NEST_ATTRIBUTE", "00003500"};
constexpr XMT_AttributeKind kFeature{"UG2/CMOD_FEAT_ATTRIBUTE", "00003500"};
constexpr XMT_AttributeKind kFaceNumber{"UG2/CMOD_FACR_ATTRIBUTE", "00003600"};

// What a part does with a body that it takes in: marks of an earlier part go, its own ones come.
std::vector<std::byte> Marked(const std::vector<std::byte>& data) {
  XMT_Modifier graph(data);
  // Features go first: they are found by an attribute of this kind on their group, which the loop
  // below removes.
  graph.RemoveFeatures(kFeature.identifier);
  for (const auto& kind : {kBodyNumber, kReference, kContext, kNesting, kFeature, kFaceNumber}) {
    graph.RemoveAttributes(kind.identifier);
  }
  // Node 1 is the body. Its three attributes, the two of the group and one for each face make up
  // the marks that the tests count.
  graph.AddIntAttribute(1, kBodyNumber, {8});
  graph.AddIntAttribute(1, kReference, {14, 1, 0});
  graph.AddIntAttribute(1, kContext, {23});
  const int group = graph.CreateFeature(1);
  graph.AddIntAttribute(group, kNesting, {0});
  graph.AddIntAttribute(group, kFeature, {13});
  int number = 0;
  for (const int face : graph.CollectNodes(kFace)) {
    graph.AddFeatureMember(face, group);
    // Faces are numbered from 1 in the order of CollectNodes, and each repeats the 13 that its
    // group carries.
    graph.AddIntAttribute(face, kFaceNumber, {13, ++number});
  }
  return graph.Save();
}

using Integers = std::vector<int>;

// The integers of each attribute of a definition.
std::vector<Integers> ValuesOf(const TransmitNodes& nodes, const std::string& identifier) {
  std::vector<Integers> all;
  for (const int attribute : nodes.OfType(kAttribute)) {
    // The identifier is two steps away, as the attribute refers to its definition and that to a
    // text node.
    const TransmitNodes::Node& definition = nodes[nodes[attribute].Ref("definition")];
    if (nodes[definition.Ref("identifier")].Text("string") != identifier) continue;
    // Added before the fields are read, so an attribute without fields still counts, with an empty
    // list.
    all.emplace_back();
    for (const double values : nodes[attribute].fields.at("fields")) {
      // Each entry of "fields" is the number of a node with the values, kept as a double by the
      // reader. Only the first value is taken, which is enough for fields of one integer.
      all.back().push_back(nodes[static_cast<int>(values)].Ref("values"));
    }
  }
  return all;
}

// Nodes whose neighbour in a chain doesn't lead back to them.
std::vector<int> BrokenLinks(const TransmitNodes& nodes) {
  // Each pair is a field and the one that must lead back. An attribute, for instance, is in the
  // chains of its owner and of its definition.
  const std::pair<const char*, const char*> links[] = {{"next", "previous"},
                                                       {"next_of_type", "previous_of_type"},
                                                       {"next_member", "previous_member"}};
  std::vector<int> broken;
  for (const int type : {kAttribute, kGroup, kMember}) {
    for (const int node : nodes.OfType(type)) {
      for (const auto& [there, back] : links) {
        // Not each of the types has all these links.
        if (!nodes[node].fields.contains(there)) continue;
        const int next = nodes[node].Ref(there), previous = nodes[node].Ref(back);
        // Both directions are checked from each node, so one wrong link can report a node twice or
        // two nodes. A 0 is an end of the chain and has nothing to lead back.
        if (next != 0 && nodes[next].Ref(back) != node) broken.push_back(node);
        if (previous != 0 && nodes[previous].Ref(there) != node) broken.push_back(node);
      }
    }
  }
  return broken;
}

// Used and all slots of the blocks that list the attribute definitions. Each entry must lead to all
// attributes of one definition.
std::vector<std::pair<int, int>> ListBlocks(const TransmitNodes& nodes) {
  // The list hangs on the body, node 1. It names its first block, and the blocks are chained.
  const TransmitNodes::Node& list = nodes[nodes[1].Ref("attribute_chains")];
  std::vector<std::pair<int, int>> blocks;
  size_t listed = 0;
  int definitions = 0;
  for (const int block : nodes.Chain(list.Ref("list_block"), "next_block")) {
    const TransmitNodes::Values& entries = nodes[block].fields.at("entries");
    blocks.emplace_back(nodes[block].Ref("n_entries"), entries.size());
    // Only the first "n_entries" slots are in use; the rest of a block is spare room.
    for (int i = 0; i < blocks.back().first; ++i, ++definitions) {
      const std::vector<int> chain = nodes.Chain(static_cast<int>(entries[i]), "next_of_type");
      listed += chain.size();
      for (const int attribute : chain) {
        EXPECT_EQ(nodes[attribute].Ref("definition"), nodes[chain[0]].Ref("definition"));
      }
    }
  }
  EXPECT_EQ(definitions, list.Ref("list_length"));
  EXPECT_EQ(definitions, nodes.OfType(kDefinition).size());
  // Together with the check of definitions above, equal totals show that no attribute has dropped
  // out of its chain and no definition is missing from the list.
  EXPECT_EQ(listed, nodes.OfType(kAttribute).size());
  return blocks;
}

// A body to mark and what is expected after Marked has run on it. The numbers include what the
// body had before and keeps.
struct MarkedBody {
  std::string name;
  std::vector<std::byte> data;
  size_t nodes, attributes;
  int highestNodeId;
  std::vector<std::pair<int, int>> listBlocks;
};

std::vector<MarkedBody> MarkedBodies() {
  // The box has 6 faces, so its 11 attributes are 3 on the body, 2 on the group and 6 on faces.
  // They have 6 definitions, which lie in a block of 8 slots. Marking takes 12 new node ids, 11
  // for the attributes and one for the group. A second marking leaves as many nodes but raises the
  // highest id from 74 to 86, because the ids of removed nodes aren't used again.
  const std::vector<std::byte> box = SketchedBox();
  std::vector<MarkedBody> bodies = {
      {"box", box, 141, 11, 74, {{6, 8}}},
      {"box of an old release", SketchedBox(ZEK::TransmitVersion::k18), 141, 11, 74, {{6, 8}}},
      {"box that was in a part", Marked(box), 141, 11, 86, {{6, 8}}}};
  if (SavedBody::ArePresent()) {
    bodies.push_back({"block", kBlock.Data(), 143, 12, 93, {{7, 20}}});
    bodies.push_back({"bracket", kBracket.Data(), 611, 161, 809, {{20, 20}}});
    bodies.push_back({"pattern", kPattern.Data(), 1233, 336, 1755, {{20, 20}, {1, 20}}});
  }
  return bodies;
}

TEST(Modifier, MarksOfAPartReplaceThoseOfAnEarlierOne) {
  // Collected so that the checker gets all bodies in one call at the end.
  std::vector<std::vector<std::byte>> written;
  for (const MarkedBody& body : MarkedBodies()) {
    SCOPED_TRACE(body.name);
    written.push_back(Marked(body.data));
    const TransmitNodes nodes(written.back());
    EXPECT_EQ(nodes.size(), body.nodes);
    EXPECT_EQ(nodes.OfType(kAttribute).size(), body.attributes);
    EXPECT_EQ(nodes[1].Ref("highest_node_id"), body.highestNodeId);
    EXPECT_EQ(ListBlocks(nodes), body.listBlocks);
    EXPECT_EQ(BrokenLinks(nodes), std::vector<int>());

    EXPECT_EQ(ValuesOf(nodes, "UG2/CMOD_BREF_ATTRIBUTE"), (std::vector<Integers>{{14, 1, 0}}));
    std::vector<Integers> faceNumbers;
    // One attribute for each face, in order and without gaps. Marks left over from an earlier part
    // would make this list longer.
    for (int i = 1; i <= std::ssize(nodes.OfType(kFace)); ++i) faceNumbers.push_back({13, i});
    EXPECT_EQ(ValuesOf(nodes, "UG2/CMOD_FACR_ATTRIBUTE"), faceNumbers);
    ASSERT_EQ(nodes.OfType(kGroup).size(), 1);
    const int firstMember = nodes[nodes.OfType(kGroup)[0]].Ref("first_member");
    EXPECT_EQ(nodes.Chain(firstMember, "next_member").size(), faceNumbers.size());
  }
  if (TransmitChecker::IsPresent()) {
    EXPECT_EQ(TransmitChecker::FaultsOf(written), "");
  }
}

TEST(Modifier, DefinitionsSayWhatTheirAttributesAre) {
  const TransmitNodes nodes(Marked(SketchedBox()));
  const int face = nodes.OfType(kFace)[0];
  // Members of features and attributes share this chain. The loop passes over nodes without a
  // definition until it meets the face number.
  int attribute = nodes[face].Ref("attributes_features");
  while (nodes[attribute].fields.count("definition") == 0) attribute = nodes[attribute].Ref("next");
  const TransmitNodes::Node& definition = nodes[nodes[attribute].Ref("definition")];
  using Values = TransmitNodes::Values;
  // The entries are the digits of "00003600", and the two fields stand for the two integers that
  // each face number has.
  EXPECT_EQ(definition.fields.at("actions"), (Values{0, 0, 0, 0, 3, 6, 0, 0}));
  EXPECT_EQ(definition.fields.at("fields"), (Values{1, 1}));
  // Only the entry at index 4 is set, for the faces that own this attribute.
  EXPECT_EQ(definition.fields.at("legal_owners"),
            (Values{0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0}));
  EXPECT_EQ(definition["type_id"], 9000);
}

TEST(Modifier, TheFacesOfAGeneralBodyFindIt) {
  constexpr int kShell = 13;
  XMT_Modifier graph(SketchedBox());
  // With this field cleared, a face can't reach the body through its shell's direct link, and
  // FindPart still has to return node 1.
  for (const int shell : graph.CollectNodes(kShell)) graph.SetField(shell, "body", 0);
  for (const int face : graph.CollectNodes(kFace)) EXPECT_EQ(graph.FindPart(face), 1);
}

TEST(Modifier, EachNodeIdLeadsToItsNode) {
  XMT_Modifier graph(SketchedBox());
  const int group = graph.CreateFeature(1);
  const int attribute = graph.AddIntAttribute(group, kNesting, {0});
  const auto nodes = graph.CollectAllNodes();
  EXPECT_EQ(nodes.size(), 1 + 62 + 1);  // the body, its nodes but the half edges, the group
  for (const auto& [id, type] : nodes) {
    EXPECT_EQ(graph.GetNodeType(graph.FindNodeByNodeId(id)), type) << id;
  }
  // The attribute has a node id too, but it is left out of CollectAllNodes, and looking for its id
  // finds nothing.
  EXPECT_EQ(graph.FindNodeByNodeId(graph.GetIntField(attribute, "node_id")), 0);
}

// The modeller leaves out attributes of some kinds, and the fields that name them stay.
TEST(Modifier, AChainThatLeadsToNoNodeIsEmpty) {
  XMT_Modifier graph(SketchedBox());
  // Appending and deleting a node yields a number that surely names no node.
  const int face = graph.CollectNodes(kFace)[0], leftOut = graph.AppendNode(kAttribute);
  graph.DeleteNode(leftOut);
  graph.SetField(face, "attributes_features", leftOut);
  graph.SetField(1, "attribute_chains", leftOut);
  // Both chains have to start anew here. Following the stale number would tie the attribute to a
  // node that doesn't exist.
  const int attribute = graph.AddIntAttribute(face, kFaceNumber, {13, 1});
  const TransmitNodes nodes(graph.Save());
  EXPECT_EQ(nodes[face].Ref("attributes_features"), attribute);
  // The new list begins with a block of one slot, filled by the only definition.
  EXPECT_EQ(ListBlocks(nodes), (std::vector{std::pair(1, 1)}));
}

// Blocks as NX fills them: one is full, the next has a free slot, and then none is left.
TEST(Modifier, TheListOfDefinitionsGrowsOverItsBlocks) {
  XMT_Modifier handmade(SketchedBox());
  std::vector<int> firsts;
  for (const char* name : {"a", "b", "c"}) {
    // Each name makes a definition with a single attribute, which is the start of its chain and
    // thus what a list entry has to name.
    firsts.push_back(handmade.AddIntAttribute(1, {name, "00000000"}, {0}));
  }
  const int list = handmade.GetNodeRefField(1, "attribute_chains");
  const int block = handmade.CreateListBlock(std::span(firsts).first(2), 2);
  // The second block gets one entry for its two slots, which leaves the free one.
  handmade.SetField(block, "next_block", handmade.CreateListBlock(std::span(firsts).last(1), 2));
  handmade.SetField(list, "list_block", block);
  handmade.SetField(list, "block_length", 2);

  // Saved and read again, so the modifier meets these blocks as it would in data from elsewhere.
  XMT_Modifier graph(handmade.Save());
  const struct {
    const char* added;
    std::vector<std::pair<int, int>> blocks;
  } steps[] = {{"c", {{2, 2}, {1, 2}}}, {"d", {{2, 2}, {2, 2}}}, {"e", {{5, 8}}}};
  // "c" has a definition already, so the blocks stay as they are. "d" takes the free slot. For "e"
  // all four slots are taken, and the five entries move into one block of 8.
  for (const auto& [added, blocks] : steps) {
    graph.AddIntAttribute(1, {added, "00000000"}, {0});
    EXPECT_EQ(ListBlocks(TransmitNodes(graph.Save())), blocks) << added;
  }
  EXPECT_EQ(graph.GetIntField(list, "block_length"), 8);
}

TEST(Modifier, NodesOutsideABodyOwnNothing) {
  XMT_Modifier graph(SketchedBox());
  const int loner = graph.CreateIntValuesNode(5);
  const std::vector<std::byte> before = graph.Save();
  // A negative number, no node, a node that belongs to no body, and a number behind the last node.
  for (const int owner : {-1, 0, loner, loner + 1}) {
    EXPECT_EQ(graph.AddIntAttribute(owner, kBodyNumber, {8}), 0) << owner;
    EXPECT_EQ(graph.CreateFeature(owner), 0) << owner;
    EXPECT_EQ(graph.AddFeatureMember(1, owner), 0) << owner;
  }
  // A refused call must leave nothing behind, not even a new definition or an unused value node.
  EXPECT_EQ(graph.Save(), before);
}

// 30 times as many attributes, on one node and of one definition, may take 30 times the processor
// time; walking a chain for each would take 900 times as long.
TEST(Modifier, ChainsAreNotWalkedForEachAttribute) {
  // The body is read before the clock starts, so only the adding is measured. std::clock counts
  // processor time, which other processes disturb less than elapsed time.
  const auto timeFor = [](int attributes) {
    XMT_Modifier graph(SketchedBox());
    const auto start = std::clock();
    for (int i = 0; i < attributes; ++i) graph.AddIntAttribute(1, kBodyNumber, {i});
    return std::clock() - start;
  };
  // The limit of 200 lies well between the factors 30 and 900, which leaves room for uneven
  // measurements.
  EXPECT_LT(timeFor(60000), 200 * timeFor(2000));
}

}  // namespace

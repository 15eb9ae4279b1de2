/*
 * Checks the marks that a part writes into Parasolid transmit data and the analysis of the body
 * that goes with them. Most tests build data from a sketch or change the graph of a sketched box,
 * hand the bytes to a part, and then compare the entry in accum.bodies with the data in the part's
 * Parasolid block. Two tests call the steps directly, first FindTopology and then AddNxAttributes,
 * which changes the graph. The last tests cover where faces and edges get their infos and how data
 * keep marks that they already carry. Bodies saved by NX take part where their files are present.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/topology/Dtk_Body.h"
#include "tests/framework/TransmitChecker.h"
#include "tests/sources/util/topology/TestBodies.h"
#include "tests/ugw/writer/TestPart.h"
#include "tests/ugw/writer/TransmitMarks.h"
#include "tests/xt/graph/SampleBodies.h"
#include "ugw/file/ParasolidBloc.h"
#include "ugw/writer/bodies/NxAttributes.h"
#include "ugw/writer/session/PartWriting.h"
#include "xt/graph/XMT_Modifier.h"

namespace {

using namespace Dtk_Ugw;
using namespace TransmitMarks;
using Parasolid::SAnalyse::Body;
using UGS::Solid::BodyKind;
using UGS::Solid::CurveKind;
using UGS::Solid::SurfaceKind;
using Bytes = std::vector<std::byte>;
using Integers = std::vector<int>;

template <class Item>
std::set<int> NodeIds(const Dtk_LargeVector<Item>& items) {
  std::set<int> ids;
  for (const Item& item : items) ids.insert(item.nodeId);
  return ids;
}

Bytes Transmit(const ZEK::SolidSketch& sketch) {
  return sketch.Transmit(ZEK::TransmitVersion::k33);
}

Bytes Pin() {
  using enum ZEK::Material;
  ZEK::SolidSketch pin;
  pin.Circle({0, 0, 0}, 4);
  pin.Circle({0, 0, 25}, 4);
  // A loop names its edges by number, with a sign for the direction. The planes use -1 and +2, the
  // cylinder +1 and -2, so each circle is used once each way, as a closed solid needs.
  pin.Plane({0, 0, 0}, ZEK::kDown, {{-1}});
  pin.Plane({0, 0, 25}, ZEK::kUp, {{+2}});
  pin.Cylinder({0, 0, 0}, ZEK::kUp, 4, kInside, {{+1}, {-2}});
  return Transmit(pin);
}

Bytes TwoLumps() {
  ZEK::SolidSketch sketch;
  sketch.Box({0, 0, 0}, {10, 10, 10}, {{5, 5, 2}});
  sketch.Box({20, 0, 0}, {10, 10, 10});
  return Transmit(sketch);
}

// A body whose shells hang on its regions alone.
Bytes GeneralBox() {
  constexpr int kGeneralBody = 6, kShell = 13;
  XMT_Modifier graph(SketchedBox());
  graph.SetField(1, "body_type", kGeneralBody);
  // Node 1 is the body. The links between body and shells are cut in both directions, so the
  // analysis has to reach the shells through the regions.
  graph.SetField(1, "shell", 0);
  for (const int shell : graph.CollectNodes(kShell)) graph.SetField(shell, "body", 0);
  return graph.Save();
}

struct SolidCase {
  std::string name;
  Bytes data;
  size_t faces, edges;
  Dtk_Box box;  // in metres
};

std::vector<SolidCase> Solids() {
  std::vector<SolidCase> solids = {
      {"box", SketchedBox(), 6, 12, {{0, 0, 0}, {0.01, 0.02, 0.03}}},
      {"pin", Pin(), 3, 2, {{-0.004, -0.004, 0}, {0.004, 0.004, 0.025}}},
      {"two lumps, one with a hole", TwoLumps(), 13, 26, {{0, 0, 0}, {0.03, 0.01, 0.01}}},
      {"general body", GeneralBox(), 6, 12, {{0, 0, 0}, {0.01, 0.02, 0.03}}},
  };
  if (!SavedBody::ArePresent()) return solids;
  // The boxes are those that NX stored.
  solids.push_back({"block", kBlock.Data(), 6, 12, {{0, 0, 0}, {0.0508, 0.0508, 0.0762}}});
  solids.push_back(
      {"bracket", kBracket.Data(), 13, 29, {{0, 0, -0.035687}, {0.0381, 0.0381, 0.035687}}});
  solids.push_back({"pattern",
                    kPattern.Data(),
                    28,
                    68,
                    {{-0.034925, 0.015621, -0.0355854}, {-0.003175, 0.0286512, 0.0355854}}});
  return solids;
}

// What the records get from the analysis must be what stands in the transmit data.
TEST(TransmitAttributes, AnalysisAndMarksNameTheSame) {
  // One part takes all the bodies, so the ids go on from one to the next: one block id per body,
  // and a pair for the feature and the body reference. The third body, i = 2, gets block 10,
  // feature 17 and body reference 18.
  TestPart part;
  std::vector<Bytes> written;
  for (const SolidCase& solid : Solids()) {
    SCOPED_TRACE(solid.name);
    const int i = static_cast<int>(written.size());
    ASSERT_EQ(AddParasolidBuffer(*part, solid.data, nullptr), 0);
    ASSERT_EQ(part->accum.bodies.size(), i + 1);
    const Body& body = part->accum.bodies.back();
    written.push_back(part->file.GetParasolidBlocs()[i]->transmitData);
    const TransmitNodes nodes(written.back());

    EXPECT_EQ(body.block.ugid, 8 + i);
    EXPECT_EQ(body.featureId, 13 + 2 * i);
    EXPECT_EQ(body.bodyReferenceId, 14 + 2 * i);
    using Found = std::multimap<int, Integers>;
    // Found maps the node id of the owner to the integers of the mark. As a multimap it also shows
    // a mark that was written twice. The owner 1 is the body.
    EXPECT_EQ(Marks(nodes, "body_id"), (Found{{1, {8 + i}}}));
    EXPECT_EQ(Marks(nodes, "UG2/CMOD_BREF_ATTRIBUTE"), (Found{{1, {14 + 2 * i, 1, 0}}}));
    EXPECT_EQ(Marks(nodes, "UG2/PART_CONTEXT_ATTRIBUTE"), (Found{{1, {23}}}));
    EXPECT_EQ(Marks(nodes, "UG2/CMOD_FEAT_ATTRIBUTE"), (Found{{body.groupNodeId, {13 + 2 * i}}}));
    EXPECT_EQ(Marks(nodes, "UG2/CMOD_NEST_ATTRIBUTE"), (Found{{body.groupNodeId, {0}}}));
    // No edge of these bodies has a mark, though the analysis lists them all. Marks for edges
    // depend on numbers that come with the data, as EdgesKeepTheNumbersThatOnlyTheyHave shows.
    EXPECT_EQ(Marks(nodes, "UG2/CMOD_EDGR_ATTRIBUTE"), Found());
    Found faces;
    for (const auto& face : body.faces) faces.insert({face.nodeId, {13 + 2 * i, face.faceNumber}});
    EXPECT_EQ(Marks(nodes, "UG2/CMOD_FACR_ATTRIBUTE"), faces);

    EXPECT_EQ(body.faces.size(), solid.faces);
    EXPECT_EQ(body.edges.size(), solid.edges);
    EXPECT_EQ(NodeIds(body.faces), NodeIdsOfType(nodes, kFace));
    EXPECT_EQ(NodeIds(body.edges), NodeIdsOfType(nodes, kEdge));
    EXPECT_EQ(body.box.min, solid.box.min);
    EXPECT_EQ(body.box.max, solid.box.max);
  }
  if (TransmitChecker::IsPresent()) {
    EXPECT_EQ(TransmitChecker::FaultsOf(written), "");
  }
}

TEST(TransmitAttributes, ABodyGetsTheMarksAndNothingElse) {
  TestPart part;
  const auto stored = [&](const Bytes& data) {
    EXPECT_EQ(AddParasolidBuffer(*part, data, nullptr), 0);
    return TransmitNodes(part->file.GetParasolidBlocs().back()->transmitData);
  };
  EXPECT_EQ(TransmitNodes(SketchedBox()).size(), 87);
  const TransmitNodes box = stored(SketchedBox());
  // 87 nodes plus 54 new ones, which is the sum of the counts below. The eleven attributes are
  // five for body and group and one for each of the six faces. The nineteen values match one node
  // per integer: 1 + 3 + 1 + 1 + 1 for those five and 2 * 6 for the faces.
  EXPECT_EQ(box.size(), 141);
  // Names, definitions, attributes and values; the group and its members; the list and its blocks.
  const std::map<int, size_t> added = {{79, 6}, {80, 6}, {81, 11}, {82, 19},
                                       {90, 1}, {91, 6}, {70, 1},  {74, 4}};
  for (const auto& [type, count] : added) EXPECT_EQ(box.OfType(type).size(), count) << type;

  if (!SavedBody::ArePresent()) return;
  const TransmitNodes pattern = stored(kPattern.Data());  // it brings 337 attributes
  // This body gets 5 marks and 28 more for its faces. If they were merely added there would be 370
  // attributes, so 34 of those it brought have made way.
  EXPECT_EQ(pattern.OfType(kAttribute).size(), 336);
  EXPECT_EQ(pattern[1].Ref("highest_node_id"), 1755);
}

TEST(TransmitAttributes, WithTheNumbersOfNxTheMarksAreThoseOfNx) {
  if (!SavedBody::ArePresent()) GTEST_SKIP() << "no files of NX";
  XMT_Modifier graph(kBlock.Data());
  // Taken before AddNxAttributes, which changes this same graph.
  const TransmitNodes ofNx(graph.Save());
  Body body;
  body.block.ugid = 8;
  // These are the numbers that NX gave the body; with them set, the marks can be compared value by
  // value.
  body.featureId = 5;
  body.bodyReferenceId = 6;
  ASSERT_TRUE(Parasolid::AddNxAttributes(graph, *Parasolid::SAnalyse::FindTopology(graph), body));
  const TransmitNodes ours(graph.Save());

  // Groups get new ids, and NX numbers the faces in an order of its own.
  const auto values = [](const TransmitNodes& nodes, const char* identifier) {
    std::multiset<Integers> all;
    for (const auto& [owner, integers] : Marks(nodes, identifier)) all.insert(integers);
    return all;
  };
  for (const char* identifier : {"body_id", "UG2/CMOD_BREF_ATTRIBUTE", "UG2/CMOD_NEST_ATTRIBUTE",
                                 "UG2/CMOD_FEAT_ATTRIBUTE", "UG2/CMOD_FACR_ATTRIBUTE"}) {
    // Two empty sets would be equal, so the mark must first be there at all.
    EXPECT_FALSE(values(ofNx, identifier).empty()) << identifier;
    EXPECT_EQ(values(ours, identifier), values(ofNx, identifier)) << identifier;
  }
  // This mark isn't in the loop above, since its value differs from that of NX.
  EXPECT_EQ(values(ofNx, "UG2/PART_CONTEXT_ATTRIBUTE"), std::multiset{Integers{25}});
  EXPECT_EQ(values(ours, "UG2/PART_CONTEXT_ATTRIBUTE"), std::multiset{Integers{23}});
}

// Twelve numbers from 71 on; or six, each given by two features.
TEST(TransmitAttributes, EdgesKeepTheNumbersThatOnlyTheyHave) {
  for (const int features : {1, 2}) {
    XMT_Modifier graph(SketchedBox());
    Integers edges = graph.CollectNodes(kEdge);
    for (int i = 0; i < std::ssize(edges); ++i) {
      // With two features, edges 0 and 1 both get 71, one from feature 5 and one from feature 6,
      // then 2 and 3 get 72, and so on up to 76. No number belongs to one edge alone then.
      const int feature = 5 + i % features;
      graph.AddIntAttribute(edges[i], {Parasolid::kEdgeNumber, "00003600"},
                            {feature, feature, 1, 71 + i / features});
    }
    TestPart part;
    ASSERT_EQ(AddNXAttributesToTransmitBuffer(*part, graph.Save()), 0);
    const Body& body = part->accum.bodies.back();
    const auto marks = Marks(TransmitNodes(part->file.GetParasolidBlocs().back()->transmitData),
                             "UG2/CMOD_EDGR_ATTRIBUTE");
    // Shared numbers are dropped without a mark, and the edges are numbered afresh from 1.
    EXPECT_EQ(marks.size(), features == 1 ? 12 : 0);
    std::set<int> numbers;
    for (const auto& edge : body.edges) {
      numbers.insert(edge.edgeNumber);
      // Without marks the range is empty and nothing is compared. With them, the feature 5 of the
      // incoming data must have given way to the id that this part assigned.
      for (auto [mark, end] = marks.equal_range(edge.nodeId); mark != end; ++mark)
        EXPECT_EQ(mark->second, (Integers{body.featureId, body.featureId, 1, edge.edgeNumber}));
    }
    EXPECT_EQ(numbers.size(), 12);
    EXPECT_EQ(*numbers.begin(), features == 1 ? 71 : 1);
  }
}

// The body's own chain of shells comes first, then the regions in their order, whatever the order
// of the nodes.
TEST(TransmitAttributes, FacesComeShellByShell) {
  constexpr int kShell = 13;
  ZEK::SolidSketch sketch;
  for (const double x : {0, 20, 40}) sketch.Box({x, 0, 0}, {10, 10, 10});
  XMT_Modifier graph(Transmit(sketch));
  const std::vector<int> regions = graph.CollectChain(1, "region");  // the void, then the lumps
  ASSERT_EQ(regions.size(), 4);
  // The chain now runs 1, 3, 2 while the nodes stay where they are, so an analysis that went by
  // the order of the nodes would give another sequence.
  graph.SetField(regions[1], "next", regions[3]);
  graph.SetField(regions[3], "next", regions[2]);
  graph.SetField(regions[2], "next", 0);
  Integers expected;
  for (const int region : {regions[1], regions[3], regions[2]}) {
    const int shell = graph.GetNodeRefField(region, "shell");
    ASSERT_EQ(graph.GetNodeType(shell), kShell);
    // The graph hands out indices of nodes, while the analysis stores node ids, hence GetNodeId
    // before comparing.
    for (const int face : graph.CollectChain(shell, "face"))
      expected.push_back(graph.GetNodeId(face));
  }
  TestPart part;
  ASSERT_EQ(AddParasolidBuffer(*part, graph.Save(), nullptr), 0);
  Integers found;
  for (const auto& face : part->accum.bodies[0].faces) found.push_back(face.nodeId);
  EXPECT_EQ(found.size(), 18);
  EXPECT_EQ(found, expected);
}

TEST(TransmitAttributes, AWireBodyHasItsEdgesOnItsShell) {
  constexpr int kShell = 13, kWireBody = 2;
  XMT_Modifier graph(SketchedBox());
  const std::vector<int> edges = graph.CollectNodes(kEdge);
  graph.DeleteNodesOfType(kFace);
  graph.SetField(1, "body_type", kWireBody);
  graph.SetField(1, "edge", 0);
  // The edges leave the body and hang on this shell as a chain that runs backwards: 11, 10, down
  // to 0, where next is 0 for the end. So edges.back() must be found first and get number 1.
  graph.SetField(graph.CollectNodes(kShell).back(), "edge", edges.back());
  for (size_t i = 0; i < edges.size(); ++i)
    graph.SetField(edges[i], "next", i > 0 ? edges[i - 1] : 0);
  TestPart part;
  ASSERT_EQ(AddParasolidBuffer(*part, graph.Save(), nullptr), 0);
  const Body& body = part->accum.bodies[0];
  ASSERT_EQ(body.edges.size(), 12);
  EXPECT_EQ(body.edges[0].nodeId, graph.GetNodeId(edges.back()));
  EXPECT_EQ(body.edges[0].edgeNumber, 1);
  EXPECT_EQ(part.Save().All<UGS::Solid::Edge>().size(), 12);
}

TEST(TransmitAttributes, KindsOfGeometry) {
  TestPart part;
  ASSERT_EQ(AddParasolidBuffer(*part, Pin(), nullptr), 0);
  const Body& pin = part->accum.bodies[0];
  EXPECT_EQ(pin.kind, BodyKind::kSolid);
  std::multiset<SurfaceKind> surfaces;
  for (const auto& face : pin.faces) surfaces.insert(face.kind);
  EXPECT_EQ(surfaces,
            (std::multiset{SurfaceKind::kPlane, SurfaceKind::kPlane, SurfaceKind::kCylinder}));
  for (const auto& edge : pin.edges) EXPECT_EQ(edge.kind, CurveKind::kCircle);
}

TEST(TransmitAttributes, OnlyKnownGeometryGivesABox) {
  constexpr int kSphere = 53, kSplineCurve = 134;
  const std::vector<std::tuple<int, const char*, int>> changes = {{kFace, "surface", kSphere},
                                                                  {kEdge, "curve", kSplineCurve}};
  for (const auto& [type, field, geometry] : changes) {
    XMT_Modifier graph(SketchedBox());
    // A bare node of a type from which no box is worked out takes the place of one surface or
    // curve. The body is still accepted, but a single such node leaves the whole box empty.
    graph.SetField(graph.CollectNodes(type)[0], field, graph.AppendNode(geometry));
    TestPart part;
    ASSERT_EQ(AddParasolidBuffer(*part, graph.Save(), nullptr), 0) << field;
    EXPECT_TRUE(part->accum.bodies[0].box.IsEmpty()) << field;
  }
}

// An edge of a cube as a half circle bends out of the cube, or into it the other way round.
TEST(TransmitAttributes, ArcsCountAsFarAsTheyAreUsed) {
  constexpr int kCircle = 31;
  ZEK::SolidSketch cube;
  cube.Box({0, 0, 0}, {10, 10, 10});
  std::vector<double> sizes;  // length, width and height together
  for (const char sense : {'+', '-'}) {
    XMT_Modifier graph(Transmit(cube));
    const int edge = graph.CollectNodes(kEdge)[0], line = graph.GetNodeRefField(edge, "curve");
    const Dtk_dir along(*graph.GetVectorField(line, "direction"));
    // pvec is one end of the edge and the edge is 0.01 long, so this is its middle. A circle of
    // radius 0.005 around it passes through both ends.
    const Dtk_pnt middle = *graph.GetVectorField(line, "pvec") + 0.005 * along;
    const int circle = graph.AppendNode(kCircle);
    graph.SetRealArrayField(circle, "centre", std::array{middle.x, middle.y, middle.z});
    // The edge runs along an axis, so shifting the components gives a normal at right angles to
    // it: (1, 0, 0) becomes (0, 0, 1).
    graph.SetRealArrayField(circle, "normal", std::array{along.y, along.z, along.x});
    graph.SetRealArrayField(circle, "x_axis", std::array{along.x, along.y, along.z});
    graph.SetRealField(circle, "radius", 0.005);
    graph.SetField(circle, "sense", sense);
    graph.SetField(edge, "curve", circle);
    TestPart part;
    ASSERT_EQ(AddParasolidBuffer(*part, graph.Save(), nullptr), 0);
    const Dtk_dir diagonal = part->accum.bodies[0].box.max - part->accum.bodies[0].box.min;
    sizes.push_back(diagonal.x + diagonal.y + diagonal.z);
  }
  // Which sense bends outwards depends on the edge, so the sizes are sorted. Inwards the cube
  // stays at 3 * 0.010; outwards one side grows by the radius to 0.015, which gives 0.035.
  std::ranges::sort(sizes);
  EXPECT_NEAR(sizes[0], 0.030, 1e-12);
  EXPECT_NEAR(sizes[1], 0.035, 1e-12);
}

TEST(TransmitAttributes, AnythingButOneBodyIsRefused) {
  constexpr int kBody = 12, kShell = 13;
  const auto changed = [](auto change) {
    XMT_Modifier graph(SketchedBox());
    change(graph);
    return graph.Save();
  };
  const Bytes box = SketchedBox();
  const std::map<std::string, Bytes> refused = {
      {"nothing", {}},
      {"cut data", {box.begin(), box.end() - 100}},
      {"two bodies", changed([](XMT_Modifier& graph) { graph.AppendNode(kBody); })},
      {"no body", changed([](XMT_Modifier& graph) { graph.DeleteNode(1); })},
      {"neither faces nor edges", changed([](XMT_Modifier& graph) {
         graph.DeleteNodesOfType(kFace);
         graph.DeleteNodesOfType(kEdge);
       })},
      {"a face without body", changed([](XMT_Modifier& graph) {
         for (const int shell : graph.CollectNodes(kShell)) graph.DeleteNode(shell);
       })}};
  // One part for all cases, so that anything a refused body left behind would show in the two
  // checks at the end.
  TestPart part;
  const size_t blocks = part->file.GetBlocs().size();
  for (const auto& [name, data] : refused) {
    EXPECT_EQ(AddParasolidBuffer(*part, data, nullptr), dtkErrorNullPointer) << name;
  }
  EXPECT_EQ(part->file.GetBlocs().size(), blocks);
  EXPECT_TRUE(part->accum.bodies.empty());
}

// References that lead anywhere, wrong counts and types. The sanitizers watch this test.
TEST(TransmitAttributes, DamagedDataDoNoHarm) {
  TestPart part;
  ASSERT_EQ(AddParasolidBuffer(*part, Pin(), nullptr), 0);
  // These data already carry the marks, so the damage reaches the marks too.
  const Bytes whole = part->file.GetParasolidBlocs()[0]->transmitData;
  for (size_t i = 0; i + 1 < whole.size(); ++i) {
    for (const int value : {1, 2, 30}) {
      Bytes data = whole;
      // Two neighbouring bytes become 0 and then 1, 2 or 30, which read high byte first is a small
      // reference, count or type. The pair moves on by one byte each time, and the loop stops
      // where the second byte would lie past the end.
      data[i] = std::byte{0};
      data[i + 1] = static_cast<std::byte>(value);
      XMT_Modifier graph(data);
      const auto topology = Parasolid::SAnalyse::FindTopology(graph);
      Body body;
      // Refusing damaged data is a valid answer; what is accepted goes on to the analysis.
      if (!topology || !Parasolid::AddNxAttributes(graph, *topology, body)) continue;
      AnalyseTransmitData(graph, *topology, body);
      ASSERT_EQ(body.faces.size(), topology->faces.size()) << i;
    }
  }
}

// Gives the first face an attribute with one field of reals.
void AddReals(XMT_Modifier& graph, const char* identifier, const std::vector<double>& reals) {
  constexpr int kRealValues = 83;
  if (reals.empty()) return;
  const int values = graph.AppendNode(kRealValues, reals.size());
  graph.SetRealArrayField(values, "values", reals);
  graph.CreateAttribute(graph.CollectNodes(kFace)[0], {identifier, "00000000"}, {&values, 1});
}

// What isn't as it should be counts as absent.
TEST(TransmitInfos, FacesTakeTheColoursOfTheData) {
  struct Case {
    const char* name;
    std::vector<double> colour, translucency;
    Dtk_RGB expected;
  };
  // Components are scaled by 255 and cut down: 0.5 gives 127. Translucency turns into alpha the
  // other way round: 0.25 gives 0.75 * 255 = 191. A colour that is incomplete or unset is dropped
  // as a whole; a translucency of 300 is dropped alone and the colour stays.
  const std::vector<Case> cases = {
      {"none", {}, {}, {}},
      {"a colour", {0.5, 1, 0}, {}, {127, 255, 0}},
      {"a translucent one", {0.5, 1, 0}, {0.25}, {127, 255, 0, 191}},
      {"an opaque one", {0.5, 1, 0}, {0}, {127, 255, 0}},
      {"two components", {0.5, 1}, {}, {}},
      {"an unset component", {XMT_Lowlevel::kNullReal, 0, 0}, {}, {}},
      {"a translucency out of range", {0.5, 1, 0}, {300}, {127, 255, 0}}};
  TestPart part;
  for (const Case& c : cases) {
    XMT_Modifier graph(SketchedBox());
    AddReals(graph, "SDL/TYSA_COLOUR", c.colour);
    AddReals(graph, "SDL/TYSA_TRANSLUCENCY", c.translucency);
    const Dtk_InfoPtr info = Dtk_Info::Create();
    ASSERT_EQ(AddParasolidBuffer(*part, graph.Save(), info), 0) << c.name;
    const Body& body = part->accum.bodies.back();
    EXPECT_EQ(body.info, info);
    for (const auto& face : body.faces) {
      // The attributes hang on the first face node, which is number 1; the colour must not spread
      // to the other five.
      EXPECT_EQ(face.info->GetColor(), face.faceNumber == 1 ? c.expected : Dtk_RGB()) << c.name;
    }
  }
}

TEST(TransmitInfos, FacesAndEdgesKnowWhatTheyWereMadeFrom) {
  TestPart part;
  const Dtk_BodyPtr source = MakeBlock({10, 20, 30});
  source->EditInfo().SetName("block");
  // The six faces get 100 to 105, so the mark 103 on faces[2] leads to the source face with index
  // 3. The order of faces in the two bodies doesn't matter, as the id alone makes the link.
  int32_t id = 100;
  for (const Dtk_FacePtr& face : source->GetEntities<Dtk_Face>()) face->EditInfo().SetId(id++);
  const Dtk_EdgePtr edge = source->GetEntities<Dtk_Edge>()[4];
  edge->EditInfo().SetId(7);
  source->GetEntities<Dtk_Edge>()[5]->EditInfo().SetId(0);  // as if of all that have no id

  constexpr XMT_AttributeKind kDtkId{"DTK_ID", "00000000"};
  XMT_Modifier graph(SketchedBox());
  const std::vector<int> faces = graph.CollectNodes(kFace), edges = graph.CollectNodes(kEdge);
  graph.AddIntAttribute(faces[2], kDtkId, {103});
  graph.AddIntAttribute(faces[3], kDtkId, {104, 105});  // not ours
  graph.AddIntAttribute(edges[9], kDtkId, {7});
  // The same graph goes in as a buffer and as a file, and both ways must give the same infos.
  const Dtk_string path = part.Folder() / "body.x_b";
  ASSERT_EQ(graph.SaveToFile(path), 0);

  ASSERT_EQ(RegisterParasolidBuffer(*part, graph.Save(), source), 0);
  ASSERT_EQ(RegisterParasolidFile(*part, path, source), 0);
  for (const Body& body : part->accum.bodies) {
    EXPECT_EQ(body.info, source->GetInfo());
    for (const auto& face : body.faces) {
      const bool isKnown = face.faceNumber == 3;
      EXPECT_EQ(face.info, isKnown ? source->GetEntities<Dtk_Face>()[3]->GetInfo() : nullptr);
    }
    for (const auto& item : body.edges) {
      const bool isKnown = item.nodeId == graph.GetNodeId(edges[9]);
      EXPECT_EQ(item.info, isKnown ? edge->GetInfo() : nullptr);
    }
  }
}

TEST(MarkedTransmitData, StayAsTheyAreAndTellTheirMarks) {
  TestPart first{60}, second{60};
  // The box comes second, so its ids aren't those that a fresh part gives to its first body. Kept
  // ids can thus be told from new ones.
  ASSERT_EQ(AddNXAttributesToTransmitBuffer(*first, Pin()), 0);
  ASSERT_EQ(AddNXAttributesToTransmitBuffer(*first, SketchedBox()), 0);
  const Body& marked = first->accum.bodies.back();
  XMT_Modifier graph(first->file.GetParasolidBlocs().back()->transmitData);
  // The face numbers go and one edge gets 77, so the data mix marks that are there with marks that
  // are missing.
  graph.RemoveAttributes(Parasolid::kFaceNumber.identifier);
  graph.AddIntAttribute(graph.GetNodeRefField(1, "edge"), {Parasolid::kEdgeNumber, "00003600"},
                        {marked.featureId, marked.featureId, 1, 77});
  const Bytes data = graph.Save();

  // With kKeep the ids are read from the data and the bytes go in unchanged.
  ASSERT_EQ(AddNXAttributesToTransmitBuffer(*second, data, NxMarks::kKeep), 0);
  EXPECT_EQ(second->file.GetParasolidBlocs().back()->transmitData, data);
  const Body& kept = second->accum.bodies.back();
  EXPECT_EQ(std::tie(kept.featureId, kept.bodyReferenceId, kept.groupNodeId),
            std::tie(marked.featureId, marked.bodyReferenceId, marked.groupNodeId));
  // What has no mark is numbered by its place: the last of six faces is 6, and the second edge is
  // 2, though the first one keeps 77.
  EXPECT_EQ(kept.faces.back().faceNumber, 6);
  EXPECT_EQ(kept.edges[0].edgeNumber, 77);
  EXPECT_EQ(kept.edges[1].edgeNumber, 2);

  // Neither call adds a body: these data would repeat the ids of the one just added, and a bare
  // Pin has no marks to keep.
  EXPECT_EQ(AddNXAttributesToTransmitBuffer(*second, data, NxMarks::kKeep), dtkErrorNullPointer);
  EXPECT_EQ(AddNXAttributesToTransmitBuffer(*second, Pin(), NxMarks::kKeep), dtkErrorNullPointer);
  // Two, because the second body of a fresh part gets the feature id that the kept body already
  // has here. Three different ids show that the taken one is passed over.
  for (int i = 0; i < 2; ++i) ASSERT_EQ(AddNXAttributesToTransmitBuffer(*second, Pin()), 0);
  std::set<int32_t> features;
  for (const Body& body : second->accum.bodies) features.insert(body.featureId);
  EXPECT_EQ(features.size(), 3u);
}

}  // namespace

/*
 * Checks that a graph read from Transmit data can be turned into the layout of another release
 * without losing what both layouts hold. The tests build or load a graph, call Transcode, and then
 * look at the fields directly or at the bytes that Save returns. Transcode changes the graph in
 * place, so later steps of a test work on the result of the earlier ones. A release that cannot
 * take the graph gives an error status and leaves it as it was.
 */
#include "xt/graph/XMT_Trancoder.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "tests/framework/TransmitChecker.h"
#include "tests/framework/TransmitNodes.h"
#include "tests/xt/graph/HandmadeData.h"
#include "tests/xt/graph/SampleBodies.h"

namespace {

using Bytes = std::vector<std::byte>;

constexpr int kBody = 12, kLimit = 41, kIntegerPool = 191, kPolyline = 200, kMesh = 201;

// The data hold a header, a user field size of zero and the terminator, so the first node that a
// test appends is the first of the graph.
XMT_Trancoder EmptyGraph(const std::string& schemaNumber) {
  return XMT_Trancoder(HandmadeData("SCH_2801194_" + schemaNumber).Int(0).End());
}

TEST(Trancoder, FieldsOfBothReleasesKeepTheirValues) {
  std::vector<Bytes> bodies = {SketchedBox(ZEK::TransmitVersion::k18)};
  if (SavedBody::ArePresent()) bodies.insert(bodies.end(), {kBlock.Data(), kPattern.Data()});
  std::vector<Bytes> written;
  for (const Bytes& body : bodies) {
    XMT_Trancoder graph(body);
    graph.DeleteNode(graph.CreateIntValuesNode(1));  // leaves a gap
    const int last = graph.CreateIntValuesNode(2);
    // One graph goes through all three releases in turn. The first step brings it to 18007, the
    // second to 31001 and the third back, so the first and third saves have to agree byte for
    // byte.
    for (const char* schema : {"18007", "31001", "18007"}) {
      ASSERT_EQ(graph.Transcode(schema), 0);
      written.push_back(graph.Save());
    }
    const size_t count = written.size();
    EXPECT_EQ(written[count - 1], written[count - 3]);

    const TransmitNodes old(written[count - 3]), later(written[count - 2]);
    EXPECT_EQ(later.size(), old.size());
    // The fields are listed from the older release, so one that 31001 adds is not compared, and
    // one that it lost makes at() throw. Type 1 marks an index without a node, such as the gap
    // made above.
    for (int node = 1; node <= last; ++node) {
      if (graph.GetNodeType(node) == 1) continue;
      EXPECT_EQ(later[node].type, old[node].type);
      for (const auto& [field, values] : old[node].fields) {
        EXPECT_EQ(later[node].fields.at(field), values) << node << ' ' << field;
      }
    }
  }
  if (TransmitChecker::IsPresent()) {
    EXPECT_EQ(TransmitChecker::FaultsOf(written), "");
  }
}

TEST(Trancoder, TheDataNameTheirNewRelease) {
  const struct {
    const char *schema, *key, *version;
  } cases[] = {{"31001", "SCH_3101042_31001", "31.01.042"},
               {"30000", "SCH_2801194_30000", "28.01.194"}};
  // The middle part of the key gives the version: 3101042 is read as 31, 01 and 042. The key for
  // 30000 shows that this part need not match the release behind it.
  for (const auto& [schema, key, version] : cases) {
    XMT_Trancoder graph(SketchedBox());
    ASSERT_EQ(graph.Transcode(schema), 0);
    const XMT_Lowlevel read(graph.Save());
    EXPECT_EQ(read.Graph().schemaKey, key);
    EXPECT_EQ(read.Graph().version, version);
  }
}

// An INTEGER_COMB of which some fields are stored in another way, and some are missing.
TEST(Trancoder, IntegersTakeTheirNewWidth) {
  constexpr int kMark = 239;
  HandmadeData data("SCH_3101042_31001_13006");
  data.Short(kMark).Int(0).Short(kIntegerPool).Byte(4).ShortText("INTEGER_COMB").ShortText("");
  for (const auto& [name, code] :
       {std::pair{"encoding", "d"}, {"n_integers", "w"}, {"n_max_integers", "u"}, {"shift", "f"}}) {
    data.ShortText(name).Short(0).Ref(0).ShortText(code);
  }
  // The values follow the four fields described above. The field encoding was stored in four bytes
  // and keeps only the lowest, so 0x1234 becomes 0x34. The counts are read without a sign, as
  // 40000 would be negative in a signed short. The last two integers are the halves of one real,
  // 2.0. The field teeth is not described and so starts at 0.
  XMT_Trancoder graph(data.Ref(1).Int(0x1234).Short(40000).Byte(200).Int(0x40000000).Int(0).End());
  ASSERT_EQ(graph.Transcode("31001"), 0);
  EXPECT_EQ(graph.GetIntField(1, "encoding"), 0x34);
  EXPECT_EQ(graph.GetIntField(1, "n_integers"), 40000);
  EXPECT_EQ(graph.GetIntField(1, "n_max_integers"), 200);
  EXPECT_EQ(graph.GetIntField(1, "shift"), 0);  // no real becomes an integer
  EXPECT_EQ(graph.GetIntArrayField(1, "teeth"), std::vector{0});
}

TEST(Trancoder, ALimitFromBeforeTermsHasAnyTerm) {
  XMT_Trancoder graph = EmptyGraph("18007");
  const int limit = graph.AppendNode(kLimit, 2);
  graph.SetField(limit, "type", 'T');
  graph.SetRealArrayField(limit, "hvec", std::vector<double>{1, 2, 3, 4, 5, 6});
  ASSERT_EQ(graph.Transcode("31001"), 0);
  EXPECT_EQ(graph.GetIntField(limit, "type"), 'T');
  // The older layout has no such field, so Transcode has to fill it with a value that claims
  // nothing about the limit.
  EXPECT_EQ(graph.GetIntField(limit, "term_use"), '?');
  EXPECT_EQ(graph.GetRealArrayField(limit, "hvec"), (std::vector<double>{1, 2, 3, 4, 5, 6}));
}

TEST(Trancoder, WhatTheReleaseLacksIsRefused) {
  EXPECT_EQ(XMT_Trancoder(Bytes()).Transcode("31001"), -1);
  XMT_Trancoder graph = EmptyGraph("31001");
  graph.AppendNode(kMesh);
  const Bytes before = graph.Save();
  EXPECT_EQ(graph.Transcode("99999"), -102);
  // Release 13006 can be read, but it is refused as the target for a graph that holds a mesh.
  EXPECT_EQ(graph.Transcode("13006"), -102);
  EXPECT_EQ(graph.Save(), before);
}

TEST(Trancoder, MeshesAndPolylinesGetTheirOwnPlace) {
  XMT_Trancoder graph = EmptyGraph("18007");
  const int body = graph.AppendNode(kBody);
  const int mesh = graph.AppendNode(kMesh), polyline = graph.AppendNode(kPolyline);
  graph.SetField(body, "surface", mesh);
  graph.SetField(body, "curve", polyline);
  ASSERT_EQ(graph.Transcode("31001"), 0);
  // This follows Transcode: until then the body refers to the mesh by its surface and to the
  // polyline by its curve. The call moves both references and leaves 0 in the old fields, so
  // neither node is named twice.
  graph.MoveBodyBoundaries();
  const TransmitNodes nodes(graph.Save());
  EXPECT_EQ(nodes[body].Ref("boundary_mesh"), mesh);
  EXPECT_EQ(nodes[body].Ref("boundary_polyline"), polyline);
  EXPECT_EQ(nodes[body].Ref("surface"), 0);
  EXPECT_EQ(nodes[body].Ref("curve"), 0);
}

}  // namespace

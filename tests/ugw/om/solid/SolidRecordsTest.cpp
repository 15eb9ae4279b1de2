// Bodies with their faces and edges, and the references and lists of the modelling block.
#include <gmock/gmock.h>

#include "tests/ugw/om/RecordFields.h"
#include "ugw/om/feature/FEATURE_RECORD.h"
#include "ugw/om/solid/FaceEdgeReferences.h"
#include "ugw/om/solid/SolidRecords.h"

namespace Dtk_Ugw::UGS {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;
using SolidRecords = RecordFields;

constexpr UGBLOCID kBlock{8};

TEST_F(SolidRecords, FieldsOfBodies) {
  // Takes number 0, so that the body is 1 and a link to it differs from plain zeros.
  Add();
  const auto body = Add(MakeShared<Solid::Body>(kBlock, Solid::BodyKind::kSheet));
  Solid::Face face(kBlock, body, 17, Solid::SurfaceKind::kTorus);
  face.translucency = 49;
  Solid::Edge edge(kBlock, body, 18, Solid::CurveKind::kEllipse);
  body->secondBlock = {9};

  const std::string ofBody = "08 00*7 8E 13 02 00 FF*6 09 00 00 00";
  ExpectFields<Solid::Topol>(*body, ofBody, ofBody + " 01");
  // Block 8, number 17 = 0x11, two bytes that tell a face (8C 13) from a body (8E 13) or an edge
  // (8A 13), the kind of surface, and the body's number 1. The translucency 49 = 0x31 follows, in
  // format 60 behind four more bytes.
  const std::string ofFace = "08 00 00 00 11 00 00 00 8C 13 19 00 01 00 00 00 ";
  ExpectFields<Solid::Topol>(face, ofFace + "31 90", ofFace + "FF*4 31 90");
  const std::string ofEdge = "08 00 00 00 12 00 00 00 8A 13 04 00 01 00 00 00";
  ExpectFields<Solid::Topol>(edge, ofEdge, ofEdge);
}

TEST_F(SolidRecords, AFaceKeepsItsFlagsWhenTheByteTellsNone) {
  // Each face starts with the flags 0x50. The bytes 0x60 and 0x90 replace them, while 0x00 leaves
  // them as they were.
  for (const auto& [byte, flags] : {std::pair(0x60, 0x60), {0x90, 0x90}, {0x00, 0x50}}) {
    auto bytes = Written(Solid::Face(), 45, block);
    // In format 45 the flags are the last byte of a face.
    bytes.back() = static_cast<std::byte>(byte);
    Solid::Face face;
    face.transpFlags = 0x50;
    RFlux(bytes, 45, &block)(face);
    EXPECT_EQ(face.transpFlags, flags) << byte;
  }
}

TEST_F(SolidRecords, ABodyKeepsItsFacesAndEdges) {
  const auto body = Add(MakeShared<Solid::Body>(kBlock, Solid::BodyKind::kSolid));
  const auto firstEdge = Add<Solid::Edge>(), secondEdge = Add<Solid::Edge>();
  EXPECT_THAT(Referenced(*body), IsEmpty());
  // The face is added last and gets number 3, yet it is listed first: the order given to
  // InitContent counts, not the one in the block.
  body->InitContent({Add<Solid::Face>(), firstEdge, secondEdge});
  EXPECT_THAT(Referenced(*body), ElementsAre(3, 1, 2));
  EXPECT_THAT(body->subObjects.items, IsEmpty());
  // Two sets with 0x10 = 16 slots each. In the first, three numbers and FF*52 make 64 bytes, that
  // is 16 slots, and both numbers behind them are 3. The second is empty: FF*64, then zeros.
  const std::string sets = "00 00 01 10 00*3 " + Ints({3, 1, 2}) + "FF*52 " + Ints({3, 3}) +
                           "00 00 01 10 00*3 FF*64 00*8 FF FF 08 00*3";
  ExpectFields(*body, sets, sets + " 01");
}

// Sixteen slots, then the next power of two.
TEST_F(SolidRecords, SlotsOfASet) {
  for (const auto& [objects, slots] : {std::pair(0, 16), {16, 16}, {17, 32}, {33, 64}}) {
    OM::Oset set;
    // The same object is put in again and again, and count still goes up to the full number, so
    // Fill doesn't drop repeats.
    set.Fill(OM::StorableObjects(size_t(objects), MakeShared<OM::TaggedObject>()));
    EXPECT_EQ(set.slots.size(), size_t(slots));
    EXPECT_EQ(set.count, objects);
  }
}

TEST_F(SolidRecords, TheBoxOfABody) {
  Solid::Body body;
  body.GetOptPointerValue().SetName("block");
  body.InitContent({}, Solid::Body::Box{{1, 2, 3}, {4, 5, 6}});
  // The name's record was made first and is sub-object 0, so the box comes behind it.
  const auto box = DynamicCast<OM::OptDoubleValues>(body.subObjects.items.at(1));
  ASSERT_TRUE(box);
  EXPECT_EQ(box->attributeName, "m_cachedBodyBox");
  EXPECT_THAT(box->value, ElementsAre(1, 2, 3, 4, 5, 6));
}

// Format 45 has them in record areas, format 60 in members.
TEST_F(SolidRecords, ModellingParameters) {
  Solid::Parameter parameter;
  const auto tolerances = parameter.FindValue<RM_double_record_area>(0xC040020);
  const auto units = parameter.FindValue<RM_int_record_area>(0x10040);
  ASSERT_TRUE(tolerances && units);
  parameter.SetParameter0(7830.64, 4, 45);
  // With -1 as the units, only the value changes; the 4 of the call before stays.
  parameter.SetParameter0(1000, -1, 45);
  parameter.SetParameter1(0.01, 45);
  parameter.SetParameter2(0.5, 45);
  EXPECT_THAT(tolerances->value, ElementsAre(1000, 0.01, 0.5));
  EXPECT_THAT(units->value, ElementsAre(0, 4));
  // Calls for format 45 leave the members alone.
  EXPECT_EQ(parameter.density, 0);

  // With fewer than three values the area is left as it is: neither 0.02 nor 1 gets in, although
  // places 0 and 1 exist.
  tolerances->value.resize(2);
  parameter.SetParameter1(0.02, 45);
  parameter.SetParameter0(1, 2, 45);  // the units stay those of the old density
  EXPECT_THAT(tolerances->value, ElementsAre(1000, 0.01));
  EXPECT_THAT(units->value, ElementsAre(0, 4));

  parameter.SetParameter0(5, 10, 60);
  parameter.SetParameter1(3, 60);
  parameter.SetParameter2(4, 60);
  parameter.optimizeCurveDistanceFactor = 1;
  parameter.optimizeCurveAngleFactor = 2;
  parameter.facetDistanceTolerance = 6;
  parameter.facetAngularTolerance = 7;
  parameter.facetMaximumWidth = 8;
  parameter.facetMaximumChordLength = 9;
  parameter.checkOptimizeCurve = 11;
  parameter.checkFacetMaximumWidth = 12;
  parameter.checkFacetMaximumChordLength = 13;
  parameter.treatDegree1SplineAsPolyline = 14;
  // The values 1 to 14 were given in the order of the file, so two swapped fields would show: nine
  // doubles (1 is 00*6 F0 3F), 10 in four bytes, and 11 to 14 in one byte each.
  ExpectFields(
      parameter, "",
      "00*6 F0 3F 00*7 40 00*6 08 40 00*6 10 40 00*6 14 40 00*6 18 40 00*6 1C 40 00*6 20 40 "
      "00*6 22 40 0A 00 00 00 0B 0C 0D 0E 01");
}

TEST_F(SolidRecords, FieldsOfReferences) {
  // The numbers in the bytes below follow from this order: tail 0, set 1, previous 2, next 3, and
  // then the features 4 and 5.
  const auto tail = Add(), set = Add(), previous = Add(), next = Add();
  const auto feature = Add<FEATURE_RECORD>(), second = Add<FEATURE_RECORD>();
  FACE_REFERENCE face(tail, feature, kBlock, 17, 3);
  // The formats differ in order: the 3 given last to the constructor is behind the entity in
  // format 45 and before it in format 60.
  ExpectFields(face, "04 00 00 00 FF*6 08 00 00 00 11 00 00 00 8C 13 03 00*7",
               "04 00 00 00 03 00*7 08 00 00 00 11 00 00 00 8C 13");

  EDGE_REFERENCE edge(tail, feature, kBlock, 18, 3);
  edge.secondFeature = second;
  ExpectFields(edge,
               "04 00 00 00 05 00 00 00 FF*6 08 00 00 00 12 00 00 00 8A 13 01 00 00 00 03 00*7",
               "04 00 00 00 05 00 00 00 01 00 00 00 03 00*7 08 00 00 00 12 00 00 00 8A 13");
  // Only the tail counts as a reference; the features don't, though both are in the bytes.
  EXPECT_THAT(Referenced(edge), ElementsAre(0));
  EXPECT_EQ(edge.GetReferencedObject(), tail);

  edge.previous = previous;
  edge.next = next;
  // Here the whole object is written, not just its own fields. The neighbours 2 and 3 come before
  // the feature 4, with four FF bytes in between in format 45 and two in format 60.
  EXPECT_THAT(WrittenHex(edge, 45, block),
              StartsWith(Bytes("02 00 02 00 02 00*3 03 00*3 FF*4 00*4 04")));
  EXPECT_THAT(WrittenHex(edge, 60, block),
              StartsWith(Bytes("02 00 02 00 02 00*3 03 00*3 FF*2 00*4 04")));

  BREF body(kBlock, set, tail);
  body.previous = previous;
  body.next = next;
  body.density = 1;
  // 03 00*9 F0 3F is two values: the next one's number 3 in four bytes, then the density 1 as a
  // double.
  ExpectFields<CM_object>(body, "02 00 00 00 03 00*9 F0 3F 01 00 00 00 FF*4 00*4 08 00*7 8E 13",
                          "02 00 00 00 03 00*9 F0 3F 01 00 00 00 FF*4 "
                          "00 FF*6 00*4 08 00*7 8E 13 00*4");
  EXPECT_THAT(Referenced(body), ElementsAre(0));
}

// The faces and edges of an axis system belong to no body.
TEST_F(SolidRecords, ReferencesWithoutAnEntity) {
  const auto tail = Add();
  const auto feature = Add<FEATURE_RECORD>();
  FACE_REFERENCE face(tail, feature, 2);
  EDGE_REFERENCE edge(tail, feature, 2);
  // Without an entity its block, number and type are ten zero bytes. In format 60 they follow the
  // eight bytes of the 2, which makes 02 00*17. An edge made this way has its one feature in both
  // places.
  ExpectFields(face, "01 00 00 00 FF*6 00*10 02 00*7", "01 00 00 00 02 00*17");
  ExpectFields(edge, "01 00 00 00 01 00 00 00 FF*6 00*10 02 00 00 00 02 00*7",
               "01 00 00 00 01 00 00 00 02 00 00 00 02 00*17");
}

TEST_F(SolidRecords, Lists) {
  EXPECT_EQ(CM_LIST::MakeList({}), nullptr);

  const auto a = Add(), b = Add(), c = Add();
  const auto list = Add(CM_LIST::MakeList({c, a, b}));
  // The nodes have to be in the block as well, or the links to them would be written as empty.
  for (const auto& node : list->GetNodes()) Add(ShaPtr(node));
  ASSERT_EQ(block.objects.size(), 7u);
  // The list holds its last node 6, its first node 4 and the count 3. Object 5 is the middle node:
  // previous 4, next 6, and a, which is object 0.
  EXPECT_EQ(WrittenHex(*list, 45, block), "06 00 00 00 04 00 00 00 03 00 00 00");
  EXPECT_EQ(WrittenHex(*block.objects[5], 60, block), "04 00 00 00 06 00 00 00 00 00 00 00");
  EXPECT_THAT(Referenced(*list), ElementsAre(4, 5, 6));

  // Damage: the last node leads back to the second one, or to the first.
  const auto nodes = list->GetNodes();
  // Either way GetNodes must stop at the first node it meets again and return the same three.
  for (size_t i : {1, 0}) {
    nodes[2]->next = ShaPtr(nodes[i]);
    EXPECT_EQ(list->GetNodes(), nodes);
  }
}

TEST_F(SolidRecords, NodesOfBodies) {
  const auto tail = Add();
  CM_KI_NODE kiNode(kBlock);
  CM_EID_NODE eidNode(tail);
  // A CM_KI_NODE holds the ten bytes that also stand for a body in a BREF; a CM_EID_NODE is just a
  // link, here to object 0.
  ExpectFields(kiNode, "08 00*7 8E 13", "08 00*7 8E 13");
  ExpectFields(eidNode, "00 00 00 00", "00 00 00 00");
}

TEST(BlockNumbers, StayWhenThePartHasTheBlock) {
  struct : TestBlock {
    bool HasBlock(uint32_t ugid) override { return ugid == 8; }
  } block;
  // A number that the part doesn't know is read as 0: 9 becomes 0, while 8 stays.
  for (uint32_t ugid : {8, 9}) {
    const auto bytes = Written(UGBLOCID{ugid}, 45, block);
    UGBLOCID read;
    RFlux(bytes, 45, &block)(read);
    EXPECT_EQ(read.ugid, ugid == 8 ? 8u : 0u);
  }
}

}  // namespace
}  // namespace Dtk_Ugw::UGS

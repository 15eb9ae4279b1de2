// The features of a part, their parameters, and the record that lists them.
#include <gmock/gmock.h>

#include "tests/ugw/om/RecordFields.h"
#include "ugw/om/feature/CM_part.h"
#include "ugw/om/feature/ESS_part.h"

namespace Dtk_Ugw::UGS {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using FeatureRecords = RecordFields;

// Checks the records that describe the features of a part: the Init methods that fill a feature
// for its kind, the parameters they attach, and the lists that tie features, faces, edges and
// nodes to the part. The tests build small graphs in the block, then compare written bytes and the
// numbers of referenced objects. As those numbers follow the order of the Add calls, moving one
// changes the expected bytes. Writing a part also numbers its features and chains them, and a part
// that was read needs its list rebuilt from that chain.
TEST_F(FeatureRecords, FieldsOfABody) {
  const auto faces = Add<CM_LIST>(), edges = Add<CM_LIST>();
  const auto body = Add<BREF>();
  const auto tail = Add(), set = Add();
  // The set hangs on the body and not on the feature, yet the feature reports it as referenced: it
  // is the 4 at the end of the list below.
  body->features = set;
  FEATURE_RECORD feature;
  feature.InitBrepFeature({8}, 17, body);
  feature.faceList = faces;
  feature.edgeList = edges;
  feature.tail = tail;
  feature.featureIndex = 5;

  const std::string kind = "03 05 00 00 00 42 52 45 50 00 ";
  // A table with the single number 8, followed by 17, which is 11 in hex. Both come from the call
  // of InitBrepFeature.
  const std::string group = "01 01 00 00 00 08 00 00 00 11 00 00 00 75 17 ";
  ExpectFields(
      feature,
      "7B 14 AE 47 E1 7A 84 3F 01 00 00 00 FF*8 " + kind + "00 00 00 FF*40 00*4 " + group +
          "01 01 00 00 00 01 00 FF*6 02 00 00 00 FF*2 00*9 FF*4 00 00 00 00 00 FF 1F 00 00 "
          "03 00 00 00 FF*8 05 00 00 00 00*12 00 00 01 00 01 00 01 00 00",
      "7B 14 AE 47 E1 7A 84 3F FF*8 00 00 00 00 01 00 00 00 FF*8 " + kind +
          "00 00 00 FF*2 00*5 FF*36 00*4 " + group +
          "01 01 00 00 00 01 00 02 00 00 00 FF*12 00*16 FF*2 00 FF*2 00 FF*2 03 00 00 00 "
          "05 00 00 00 FF 1F 00 00 00*4 FF*8 00*12 02 00*9 01 00 01 00 00 01 00 00 00");
  EXPECT_THAT(Referenced(feature), ElementsAre(0, 1, 3, 2, 4));
}

TEST_F(FeatureRecords, Kinds) {
  const auto tail = Add(), second = Add();
  struct Row {
    std::string_view kind, parameters;
    void (*init)(FEATURE_RECORD& feature, FEATURE_RECORD::Tail tail, FEATURE_RECORD::Tail second);
    // Most kinds refer to the tail only, which is object 0. DATUM_CSYS takes the second object too
    // and therefore overrides this default with 0 and 1.
    std::vector<int32_t> referenced = {0};
  };
  const Row rows[] = {
      {"ARC", "UGS::ABC_feature_parms", [](auto& f, auto t, auto) { f.InitArcFeature(t); }},
      {"LINE", "UGS::ABC_feature_parms", [](auto& f, auto t, auto) { f.InitLineFeature(t); }},
      {"POINT", "UGS::ABC_feature_parms", [](auto& f, auto t, auto) { f.InitPointFeature(t); }},
      {"SPLINE", "UGS::BCURVE_feature_parms",
       [](auto& f, auto t, auto) { f.InitSplineFeature(t); }},
      {"DATUM_CSYS",
       "UGS::DATUM_CSYS_PARMS",
       [](auto& f, auto t, auto u) { f.InitDatumCsysFeature(t, u); },
       {0, 1}},
      {"DATUM_PLANE", "UGS::DPLANE_CONSTR_PARMS",
       [](auto& f, auto t, auto) { f.InitDatumPlaneFeature(t); }},
      {"ABSOLUTE_DATUM_PLANE", "UGS::ABS_DPLANE_PARMS",
       [](auto& f, auto t, auto) { f.InitAbsoluteDatumPlaneFeature({}, t); }},
      {"ABSOLUTE_DATUM_AXIS", "UGS::ABS_DAXIS_PARMS",
       [](auto& f, auto t, auto) { f.InitAbsoluteDatumAxisFeature({}, {}, t); }},
  };
  for (const Row& row : rows) {
    FEATURE_RECORD feature;
    // A new feature refers to nothing, so what is found after init was put there by init.
    EXPECT_THAT(Referenced(feature), IsEmpty());
    row.init(feature, tail, second);
    EXPECT_EQ(feature.kind.text, row.kind);
    // The kind is a text and the parameters are an object of a matching class. ARC, LINE and POINT
    // share one class, so the class of the parameters alone doesn't tell the kind.
    EXPECT_EQ(feature.parameters.GetObject()->GetClassName(), row.parameters);
    EXPECT_EQ(Referenced(feature), row.referenced) << row.kind;
    EXPECT_EQ(feature.indexInRMPartTab, 205);
    EXPECT_EQ(feature.featureMask, 0x1FFD);
    EXPECT_THAT(feature.shortValues, ElementsAre(0, 0, 0, 0));
  }
}

// In format 60 the end of a record tells the kind once more.
TEST_F(FeatureRecords, FlagsOfAKind) {
  for (const auto& [kind, flags] :
       {std::pair("POINT", "00*12 02 00*18"), {"DELETE", "00*20 05 00*6 01 00 00 00"}}) {
    FEATURE_RECORD feature;
    // Nothing but the kind is set, so the differences at the end of the record follow from this
    // text.
    feature.kind = kind;
    // Both expectations cover the last 31 bytes, 12 + 1 + 18 for POINT and 20 + 1 + 6 + 4 for
    // DELETE. Counted from 0, POINT has a 2 in byte 12, while DELETE has a 5 in byte 20 and a 1 in
    // byte 27.
    EXPECT_THAT(OwnFields(feature, 60), testing::EndsWith(Bytes(flags))) << kind;
  }
}

TEST_F(FeatureRecords, ParametersOfCurves) {
  Add();
  const auto tail = Add();
  ABC_feature_parms arc(tail);
  // Written in front of the link to the tail, object 1. The spline below keeps its default, which
  // comes out as FF*4.
  arc.value = 7;
  ExpectFields<FEATURE_PARMS>(arc, "00 07 00 00 00 01 00 00 00",
                              "00 FF FF 00 00 00 00 00 07 00 00 00 01 00 00 00 00");
  BCURVE_feature_parms spline(tail);
  ExpectFields<FEATURE_PARMS>(spline, "00 FF*4 01 00 00 00",
                              "00 FF FF 00 00 00 00 00 FF*4 01 00 00 00");
}

TEST_F(FeatureRecords, ParametersOfDatums) {
  const std::string zero = "00*8 ", one = "00*6 F0 3F ", two = "00*7 40 ", three = "00*6 08 40 ",
                    four = "00*6 10 40 ";
  ABS_DAXIS_PARMS axis({1, 2, 3}, {1, 2, 4});
  // The two points as they were passed in, six doubles, with no direction worked out from them.
  const std::string points = one + two + three + one + two + four + "FF*4";
  ExpectFields(axis, "00*8 01 " + points, "00*9 01 00 00 00 " + points);

  // The YZ plane through (1, 2, 3).
  ABS_DPLANE_PARMS plane(Dtk_transfo({0, 1, 0}, {0, 0, 1}, {1, 0, 0}, {1, 2, 3}));
  // The origin comes first, then the X, Y and Z axes of the transform. Z is (1, 0, 0), the normal
  // of the YZ plane.
  const std::string frame =
      one + two + three + zero + one + zero + zero + zero + one + one + zero + zero + "FF*4";
  // The number behind the leading zeros depends on the format here, 1F in 45 and 26 in 60. A
  // constrained plane has 0D in both.
  ExpectFields(plane, "00 1F 00 00 00 01 00 00 01 " + frame,
               "00 00 26 00 00 00 01 00 00 01 00 00 00 " + frame);

  DPLANE_CONSTR_PARMS constrained;
  ExpectFields<DATUM_PLANE_PARMS>(constrained, "00 0D 00 00 00 01 00 00 01 FF*6",
                                  "00 00 0D 00 00 00 01 00 00 01 00 00 00 FF*10 00");
}

// The coordinate system, its origin, the axes and the planes. There is room for six of these.
TEST_F(FeatureRecords, ParametersOfAnAxisSystem) {
  const auto feature = MakeShared<FEATURE_RECORD>();
  OM::StorableObjects faces, edges;
  for (int i = 0; i < 4; ++i) {
    // Each pass adds a face object and then an edge object, so the faces get the numbers 0, 2, 4,
    // 6 and the edges 1, 3, 5, 7. The last argument runs down from 3 to 0.
    faces.push_back(MakeShared<FACE_REFERENCE>(Add(), feature, 3 - i));
    edges.push_back(MakeShared<EDGE_REFERENCE>(Add(), feature, 3 - i));
  }
  const auto csys = Add(), origin = Add();
  feature->faceList = Add(CM_LIST::MakeList(faces));
  feature->edgeList = Add(CM_LIST::MakeList(edges));
  // The axes and planes are taken from the feature's two lists, so these are filled before this
  // call.
  feature->InitDatumCsysFeature(csys, origin);

  auto& parameters = dynamic_cast<DATUM_CSYS_PARMS&>(*feature->parameters.GetObject());
  // After FF FF come the axis system, 8, and the origin, 9. The six places then take the edges 1,
  // 3, 5, 7 and the faces 0 and 2, and there is none left for the faces 4 and 6.
  const std::string links =
      "FF FF 08 00 00 00 09 00 00 00 01 00 00 00 03 00 00 00 05 00 00 00 07 00 00 00 "
      "00 00 00 00 02 00 00 00 ";
  ExpectFields(parameters, "00*8 01 " + links + "00 01 00",
               "00*9 01 00 00 00 " + links + "00*9 01 00 00 00 00");
  Add(feature);
}

TEST_F(FeatureRecords, FieldsOfThePart) {
  const auto kiList = Add<CM_LIST>(), eidList = Add<CM_LIST>();
  const auto part = Add<CM_part>();
  part->kiNodeList = kiList;
  part->eidNodeList = eidList;
  part->firstFaceReference = Add<FACE_REFERENCE>();
  part->firstEdgeReference = Add<EDGE_REFERENCE>();
  part->firstBodyReference = Add<BREF>();
  part->featureRecord = Add<FEATURE_RECORD>();
  // Braces evaluate their entries from left to right, so the first feature is sure to be object 7
  // and the second 8. In the arguments of a function call that order would be open.
  part->features = {Add<FEATURE_RECORD>(), Add<FEATURE_RECORD>()};

  const std::string references = "03 00 00 00 04 00 00 00 FF*8 ";
  // Only the first feature, 7, is written as a link, and 8 has to be reached from it. The node
  // lists 0 and 1 stand in format 45 but not in 60.
  ExpectFields(
      *part,
      "FF*8 00 00 00 00 01 00 00 00 " + references +
          "07 00 00 00 FF*4 05 00 00 00 05 00 00 00 00 06 00 00 00 FF*10 02 00 00 00",
      "FF*8 " + references +
          "07 00 00 00 FF*4 05 00 00 00 05 00 00 00 00 06 00 00 00 FF*18 02 00 00 00 00*6");
  // Both features, the feature record and the two node lists are reported. The first face, edge
  // and body references, objects 3 to 5, are not, though the record links to them.
  EXPECT_THAT(Referenced(*part), ElementsAre(7, 8, 6, 1, 0));
}

// A part names its first feature; each one leads to the next.
TEST_F(FeatureRecords, TheListOfFeatures) {
  const auto part = Add<CM_part>(), copy = Add<CM_part>();
  for (int i = 0; i < 3; ++i) part->features.push_back(Add<FEATURE_RECORD>());
  const auto features = part->features;

  // Writing the part gives the features their indexes, which were not set when they were pushed
  // into the list. The checks below and the reading of the copy rely on this having happened.
  const auto bytes = Written(*part, 60, block);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(features[i]->featureIndex, i);
  RFlux(bytes, 60, &block)(*copy);
  // Reading brings back the first feature only. Writing the copy in this state still gives the
  // same bytes.
  EXPECT_EQ(copy->features, decltype(features){features[0]});
  EXPECT_EQ(Written(*copy, 60, block), bytes);

  // Follows the chain from the first feature and fills the list again, so that the copy holds the
  // same three objects as the part.
  copy->PrepareForSave();  // as the block does when it has been read
  EXPECT_EQ(copy->features, features);
  EXPECT_EQ(Written(*copy, 60, block), bytes);

  // Hangs the last feature under the one before it. Rebuilding must still find three features in
  // their order, and it clears this owner.
  features[2]->SetOwner(features[1]);  // damage
  copy->RebuildFeatureList();
  EXPECT_EQ(copy->features, features);
  EXPECT_FALSE(features[2]->owner);
}

TEST_F(FeatureRecords, NodesOfBodies) {
  CM_part part;
  for (uint32_t ugid : {8, 9}) {
    // The part starts without node lists, so the first call has to make them. Each call adds one
    // node to both, which leaves a count of 2 and the node with ugid 9 as the last.
    part.AddToNodeLists(MakeShared<CM_EID_NODE>(), MakeShared<CM_KI_NODE>(UGBLOCID{ugid}));
  }
  const auto eidNodes = part.eidNodeList.GetTarget(), kiNodes = part.kiNodeList.GetTarget();
  EXPECT_EQ(eidNodes->count, 2);
  EXPECT_TRUE(DynamicCast<CM_EID_NODE>(eidNodes->last.GetTarget()));
  EXPECT_EQ(DynamicCast<CM_KI_NODE>(kiNodes->last.GetTarget())->body.block.ugid, 9u);
  ReleaseGraph({eidNodes, kiNodes});
}

TEST_F(FeatureRecords, FieldsOfTheExpressions) {
  ESS_part part;
  part.expressionsByName = Add();
  part.fileReferences = Add();
  part.expressions = Add();
  part.groupManager = Add();
  const std::string common = "FF*12 00 00 00 00 01 00 00 00 02 00 00 00 00 FF*4 00*3 ";
  // The group manager, object 3, is written in format 60 only, but it is reported as referenced
  // without regard to a format.
  ExpectFields(part, common + "00*13 0E 01",
               common + "03 00 00 00 00 00 FF*4 00*16 1E 01 00 01 01");
  EXPECT_THAT(Referenced(part), ElementsAre(0, 1, 2, 3));
}

TEST_F(FeatureRecords, AnEntryOfTheGuidTableKeepsANumberThatNamesNoObject) {
  CM_guid_table_elem entry;
  entry.text = "A";
  // The block of this test is empty, so 2355 can't be the number of an object in it. It must be
  // written as a plain number and not be replaced by the mark of a missing link.
  entry.number = 2355;
  const std::string fields = Text(3, "A") + Ints({2355, 0, 0, 0, 0});
  ExpectFields(entry, fields, fields);
}

}  // namespace
}  // namespace Dtk_Ugw::UGS

// The records of meshes.
#include <gmock/gmock.h>

#include "tests/ugw/om/RecordFields.h"
#include "ugw/om/facet/FacetData.h"
#include "ugw/om/facet/JtBody.h"
#include "ugw/om/solid/SolidRecords.h"
#include "ugw/om/view/Views.h"

namespace Dtk_Ugw::UGS {
namespace {

using testing::ElementsAre;

// Checks the records of meshes: the bytes of points, triangles and levels of detail in formats 45
// and 60, and the table that tells which triangle lies behind each edge. Triangles turns a list of
// corners into topology data for one format, and the choice of format decides what its corner
// table holds. Point data is built from points and normals, which are stored as single floats.
// Links appear as the numbers that Add() gave out, or as a tag that a test puts into the block
// itself.
constexpr uint32_t kFree = FACET_int_topology_data::kFreeEdge;

struct FacetRecords : RecordFields {
  // The corners of triangles; the normals are numbered backwards.
  static FACET_int_topology_data Triangles(const std::vector<uint32_t>& points, int format) {
    // Reversing makes a mix-up of the two tables visible: corners 0 1 2 0 2 3 get the normals 3 2
    // 0 2 1 0.
    const std::vector<uint32_t> normals(points.rbegin(), points.rend());
    return {points, normals, format};
  }
};

TEST_F(FacetRecords, FieldsOfTheRecordsInThePart) {
  Add();
  FACET_topology mesh;
  mesh.view = Add<VIEW_base>();
  mesh.facetData = Add<OM::TaggedObject>();
  ExpectFields(mesh, "01 00*3 00*4 02 00*3 00*4", "09 00*3 00*16 02 00*3 00");
  // Object 2 is the facet data. The view, object 1, has a link in the record but isn't reported as
  // referenced.
  EXPECT_THAT(Referenced(mesh), ElementsAre(2));

  FACET_model model;
  model.facetData = Add<OM::TaggedObject>();
  ExpectFields(model, "03 00*3", "03 00*3");
  EXPECT_THAT(Referenced(model), ElementsAre(3));
}

TEST_F(FacetRecords, FieldsOfPoints) {
  Add();
  const Dtk_pnt points[] = {{1, 2, 3}, {0.1, 5, 6}};
  const Dtk_dir normals[] = {{0, 0, 1}};
  FACET_float_model_data data(points, normals);
  data.topology = Add<FACET_int_topology_data>();
  data.model = Add<OM::TaggedObject>();
  // This count is written as it stands and needn't agree with the table: 3 goes into the record
  // while the table below has one entry.
  data.thirdCount = 3;
  data.third = {-2};
  const std::string start =
      "02 00 02 00 3A 8C 30 E2 8E 79 45 3E 2D 43 1C EB E2 36 0A 3F 2D 43 1C EB E2 36 0A 3F ";
  // First come two points, one normal, the third count and the link to the model, object 2. The
  // tables count floats and not points, so two points make 6 entries. 0.1 becomes CD CC CC 3D, its
  // nearest single float.
  const std::string end =
      "02 00*3 01 00*3 03 00*3 02 00*3 "
      "01 06 00*3 00*2 80 3F 00*3 40 00*2 40 40 CD CC CC 3D 00*2 A0 40 00*2 C0 40 "
      "01 03 00*3 00*8 00*2 80 3F 01 01 00*3 00*3 C0";
  EXPECT_EQ(WrittenHex(data, 45, block), Bytes(start + "FF*4 01 00*3 00 FF*10 " + end));
  EXPECT_EQ(WrittenHex(data, 60, block), Bytes(start + "01 00*3 FF*4 00 FF*16 " + end));
  EXPECT_THAT(Referenced(data), ElementsAre(2, 1));
}

TEST_F(FacetRecords, FieldsOfTriangles) {
  Add();
  const auto body = Add();
  // The two triangles share the edge between points 0 and 2. Format 45 numbers the corners 0 1 2
  // in each triangle. Format 60 names the triangle behind each edge instead: the third edge of
  // triangle 0 has 1, the first edge of triangle 1 has 0, and the other four have the mark of a
  // free edge.
  auto square45 = Triangles({0, 1, 2, 0, 2, 3}, 45), square60 = Triangles({0, 1, 2, 0, 2, 3}, 60);
  square45.body = square60.body = body;
  const std::string corners =
      "01 06 00*3 00*4 01 00*3 02 00*3 00*4 02 00*3 03 00*3 "
      "01 06 00*3 03 00*3 02 00*3 00*4 02 00*3 01 00*3 00*4 ";
  EXPECT_EQ(WrittenHex(square45, 45, block),
            Bytes("02 00 02 00 00*104 FF*4 03 01 00*3 00*4 01 03 00*3 03 00*3 06 00*3 00*4 01 00*3 "
                  "FF*4 00 FF*2 00*13 02 00*3 "
                  "00*8 01 00*3 00*4 01 00*3 00*12 01 00*3 00*5 01 00*5 " +
                  corners + "01 06 00*3 00*4 01 00*3 02 00*3 00*4 01 00*3 02 00*3 00*2"));
  EXPECT_EQ(WrittenHex(square60, 60, block),
            Bytes("02 00 02 00 00*104 FF*4 03 01 00*3 00 01 02 00*3 03 00*3 06 00*3 01 00*3 00 "
                  "FF*2 00*3 FF*4 00 02 00*3 "
                  "00*12 01 00*3 01 00*3 03 00*3 01 00*3 00*32 01 00*2 " +
                  corners + "01 06 00*3 00*3 40 00*3 40 01 00*3 00*4 00*3 40 00*3 40 00*2"));
  EXPECT_THAT(Referenced(square60), ElementsAre(1));
}

TEST_F(FacetRecords, SizesForOneTriangle) {
  const Dtk_pnt points[3] = {};
  const Dtk_dir normal[] = {{0, 0, 1}};
  FACET_float_model_data data(points, normal);
  // 28 bytes of start, 19 of links and marks, 16 of counts and model link, 41 for nine floats, 17
  // for three floats and one byte for the empty third table make 122. Format 60 has 25 in place of
  // the 19.
  EXPECT_EQ(Written(data, 45, block).size(), 122u);
  EXPECT_EQ(Written(data, 60, block).size(), 128u);
  EXPECT_EQ(Written(Triangles({0, 1, 2}, 45), 45, block).size(), 262u);
  EXPECT_EQ(Written(Triangles({0, 1, 2}, 60), 60, block).size(), 262u);
}

TEST_F(FacetRecords, TrianglesBehindEdges) {
  // Entry i of the second list belongs to the edge that starts at corner i, and the last edge of a
  // triangle leads back to its first corner. Direction doesn't matter: two triangles that both run
  // from 0 to 1 still find each other. Where three share an edge, they point round in a ring, 0 to
  // 1, 1 to 2 and 2 to 0. Corners that don't fill a triangle get no entry.
  const struct {
    std::vector<uint32_t> points, behind;
  } cases[] = {
      {{0, 1, 2, 0, 3, 1, 1, 3, 2, 2, 3, 0}, {1, 2, 3, 3, 2, 0, 1, 3, 0, 2, 1, 0}},  // closed
      {{0, 1, 2, 0, 1, 3}, {1, kFree, kFree, 0, kFree, kFree}},  // one of them upside down
      {{0, 1, 2, 1, 0, 3, 0, 1, 4}, {1, kFree, kFree, 2, kFree, kFree, 0, kFree, kFree}},
      {{0, 1, 2, 7}, {kFree, kFree, kFree}},  // a corner too many
      {{}, {}},
  };
  for (const auto& [points, behind] : cases) {
    EXPECT_THAT(Triangles(points, 60).corners, testing::ElementsAreArray(behind));
  }
}

TEST_F(FacetRecords, EmptyTablesReadEmpty) {
  for (int format : {45, 60}) {
    const auto bytes = Written(FACET_float_model_data(), format, block);
    const Dtk_pnt point[] = {{1, 2, 3}};
    // Starts with a point in it, so that a reader which skips an empty table and leaves the old
    // content alone would be noticed.
    FACET_float_model_data data(point, {});
    RFlux f(bytes, format, &block);
    f(data);
    EXPECT_TRUE(data.points.empty());
  }
}

TEST_F(FacetRecords, FieldsOfJtBodies) {
  Facet::JT::Body body;
  body.color = 7;
  // Makes one level of detail and hands it the colour set above: the 7 stands in the level's table
  // of colours and nowhere else in the record.
  body.Init();
  const std::string level = "00 01 01 00*3 00*4 01 01 00*3 07 00*3 01 01 00*3 00*4 ";
  const std::string end = "6F 12 03 3A D8 0F 49 3F 00*2 7A 44 6F 12 03 3A 00*8 00*6 03 01 00*3 00 ";
  ExpectFields(body, "01 00*3 00*3 01 01 00*3 00*2 " + level + end + "08 00*3",
               "01 00*3 00*3 00*4 01 01 00*3 00*2 " + level + "00*2 FF*2 " + end + "FF*4 08 00*3");

  body.mode = 0;
  body.levels.clear();
  // Adds four bytes behind the 8 that ended the record before. With the levels cleared, their list
  // shrinks to a single zero byte and the colour is gone from the bytes.
  body.optionalValue = 9;
  ExpectFields(body, "00*4 00*3 00 03 01 00*3 00 08 00*3 09 00*3",
               "00*4 00*3 00*4 00 03 01 00*3 00 FF*4 08 00*3 09 00*3");
}

TEST_F(FacetRecords, FieldsOfLevelsOfDetail) {
  const auto face = MakeShared<Solid::Face>();
  // Puts the face into the block under tag 0x20, and the level's link to it is written as that
  // tag.
  block.tagged[0x20] = face;
  Facet::JT::BodyLOD level;
  level.faces = {face};
  level.first = {1};
  level.colors = {2};
  level.third = {3};
  level.fourth = {4};
  level.fifth = {5};
  level.tolerances = {1, 2, 3, 4, 5, 6};
  level.rest = {1, 2, 3, 4, 5, 6};
  const std::string start =
      "01 01 00*3 20 00*3 01 01 00*3 01 00*3 01 01 00*3 02 00*3 01 01 00*3 03 00*3 ";
  const std::string end =
      "00*2 80 3F 00*3 40 00*2 40 40 00*2 80 40 00*2 A0 40 00*2 C0 40 01 02 03 04 05 06";
  // The fourth and fifth tables are written in format 60 only, between the third table and the six
  // floats.
  ExpectFields(level, start + end, start + "01 01 00*3 04 00*3 01 01 00*3 05 00*3 FF*2 " + end);
}

}  // namespace
}  // namespace Dtk_Ugw::UGS

// Meshes in a part: what a reader of its file gets.
#include "ugw/writer/FacetBodies.h"

#include <gmock/gmock.h>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/Dtk_Info.h"
#include "sources/util/mesh/Dtk_mesh_face.h"
#include "tests/TemporaryFolder.h"
#include "tests/ugw/file/RealPartFiles.h"
#include "tests/ugw/file/StructureCheck.h"
#include "tests/ugw/writer/SettingsRecords.h"
#include "ugw/om/facet/FacetData.h"
#include "ugw/om/facet/FacetRecords.h"

namespace Dtk_Ugw {
namespace {

using namespace UGS;
using testing::ElementsAre;
using testing::IsEmpty;

// The coordinates lie flat, three to a point: point 2 takes the entries 6, 7 and 8.
Dtk_dir PointAt(const JLTab<float>& coordinates, uint32_t i) {
  return {coordinates[3 * i], coordinates[3 * i + 1], coordinates[3 * i + 2]};
}

// Adds up the signed tetrahedra between each triangle and the origin. For a closed mesh the parts
// outside it cancel out, so the place of the mesh doesn't matter, and the result is positive if
// the triangles face outwards. The condition i + 2 < size ends the loop at once for an empty
// table, where size - 2 would wrap around.
double SignedVolume(const FACET_float_model_data& points) {
  const JLTab<uint32_t>& corners = points.topology.GetTarget()->points;
  double volume = 0;
  for (size_t i = 0; i + 2 < corners.size(); i += 3) {
    volume += Dtk_dir::TripleProduct(PointAt(points.points, corners[i]),
                                     PointAt(points.points, corners[i + 1]),
                                     PointAt(points.points, corners[i + 2])) /
              6;
  }
  return volume;
}

// Sides as fans that share the eight vertices.
Dtk_meshPtr MakeBox(const Dtk_dir& size, size_t faces) {
  // The bits of a vertex number pick its corner: 5 is binary 101, so it lies at the far end in x
  // and z and at 0 in y. The box begins at x = 100, which lets a test notice a lost offset.
  const Dtk_meshPtr mesh = Dtk_mesh::Create(kPosition);
  for (int i = 0; i < 8; ++i) {
    mesh->AddVertex(
        {.position = {100 + (i & 1) * size.x, (i >> 1 & 1) * size.y, (i >> 2) * size.z}});
  }
  // The corners of each side run so that its normal points out of the box, which makes the signed
  // volume positive.
  const Dtk_IndexTab sides[] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
  for (size_t i = 0; i < faces; ++i) mesh->AddMeshFace();
  // Deals the six sides out in turn: with 3 faces, face 0 gets sides 0 and 3. The number of faces
  // must not be 0, because of the remainder.
  for (size_t i = 0; i < 6; ++i) mesh->GetMeshFace(i % faces)->AddTriangleFan(sides[i]);
  return mesh;
}

struct Variant {
  int format;
  bool isMetric;
};

// Each variant is a format with a unit. Tests add meshes to the part, save it and look at the data
// that come back through a second file object.
struct FacetBodies : testing::TestWithParam<Variant> {
  // The data of all facet blocks, as they come back from the part's file.
  std::vector<ShaPtr<FACET_float_model_data>> SaveAndOpen() {
    // The records and the facet data are linked just before saving, once all bodies are there.
    for (const FacetBodyItem& body : part.accum.facetBodies) LinkRecordsToFacetData(part, body);
    EXPECT_EQ(part.file.Save(), 0);
    EXPECT_THAT(StructureFindings(FileBytes(folder / "part.prt")), IsEmpty());
    // The file is a member, so a test can also fetch records from it after this call.
    EXPECT_EQ(file.OpenFromFile(folder / "part.prt"), 0);
    std::vector<ShaPtr<FACET_float_model_data>> found;
    for (const auto& block : file.GetBlocs()) {
      if (block->Type() != BlocType::kFB) continue;
      const auto& facets = dynamic_cast<const StandardBloc&>(*block);
      found.push_back(facets.GetPartObject<FACET_float_model_data>());
    }
    return found;
  }

  const TemporaryFolder folder;
  const PartEntry entry = NewEntry("part");
  BarePart part{entry, folder / "any.prt", GetParam().format, GetParam().isMetric};
  File file{"part", "", Header{}};
};
INSTANTIATE_TEST_SUITE_P(Formats, FacetBodies,
                         testing::Values(Variant{45, true}, Variant{45, false}, Variant{60, true},
                                         Variant{60, false}));

// The mesh is in units of the part and the stored data are in metres, so an inch counts as 0.0254.
// The volume is 3 * 4 * 5 = 60 units cubed, which takes the factor to the third power.
TEST_P(FacetBodies, KeepVolumeAndPlace) {
  ASSERT_EQ(AddFacetBodies(part, MakeBox({3, 4, 5}, 1)), 0);
  const auto bodies = SaveAndOpen();
  ASSERT_EQ(bodies.size(), 1u);
  const double metres = GetParam().isMetric ? 0.001 : 0.0254;
  const double volume = 60 * std::pow(metres, 3);
  // The tolerance is relative because the points are stored as floats.
  EXPECT_NEAR(SignedVolume(*bodies[0]), volume, volume * 1e-6);
  EXPECT_EQ(bodies[0]->pointCount, 8);
  // A fan over four corners gives 2 triangles, and 6 sides give 12.
  EXPECT_EQ(bodies[0]->topology.GetTarget()->count, 12);
  EXPECT_FLOAT_EQ(bodies[0]->points[0], static_cast<float>(100 * metres));

  const auto model =
      file.GetBloc<StandardBloc>(BlocType::kRM)->GetPartObject<RM_part>()->GetFirstInPartTab(138);
  const auto box = model->FindValue<RM_one_complex_record_area>(BBOXVL::kRecordCode);
  ASSERT_TRUE(box);
  // In x the box runs from 100 to 103, so its centre is at 101.5. This value is a double, which
  // allows the narrow tolerance.
  EXPECT_NEAR(box->value.GetObject()->doubles[0], 101.5 * metres, 1e-12);  // centre
}

// Links over the borders of blocks, there and back.
TEST_P(FacetBodies, RecordsAndDataNameEachOther) {
  // Three faces become three bodies, each with its own facet block, so a link that leads to the
  // wrong block can be noticed.
  ASSERT_EQ(AddFacetBodies(part, MakeBox({1, 1, 1}, 3)), 0);
  const auto bodies = SaveAndOpen();
  ASSERT_EQ(bodies.size(), 3u);
  // A link leads to a Tail2 node and only that node to the object; the answer is null if the
  // target is anything else.
  const auto objectOf = [](const StrongLink<OM::StorableObject>& link) {
    const auto node = std::dynamic_pointer_cast<Tail2>(link.GetTarget());
    return node ? node->object : nullptr;
  };
  for (const auto& points : bodies) {
    const auto triangles = points->topology.GetTarget();
    const auto model = std::dynamic_pointer_cast<FACET_model>(objectOf(points->model));
    const auto topology = std::dynamic_pointer_cast<FACET_topology>(objectOf(triangles->body));
    ASSERT_TRUE(model && topology);
    EXPECT_EQ(objectOf(model->facetData), points);
    EXPECT_EQ(objectOf(topology->facetData), triangles);
    // The two records also name each other directly, each under its own code.
    EXPECT_EQ(model->FindValue<RM_one_link_record_area>(0x20016A81)->value.GetTarget(), topology);
    EXPECT_EQ(topology->FindValue<RM_one_link_record_area>(0x16A81)->value.GetTarget(), model);
  }
}

// --- What goes into a block ---

struct FacetNumbers : testing::Test {
  // Reads the data straight from the block in memory. An index without a body throws, so the test
  // fails there.
  const FACET_float_model_data& PointsOf(size_t body) {
    return *part.accum.facetBodies.at(body).block->GetPartObject<FACET_float_model_data>();
  }

  const PartEntry entry = NewEntry("part");
  // No test with this part saves it, so the path is only a name.
  BarePart part{entry, "/any.prt", 60};
};

// Points are numbered by their first use in a face: the corners 3, 1, 2, 1, 0, 2 become 0, 1, 2,
// 1, 3, 2. The second face counts from 0 again and stores its own copies of the vertices it shares
// with the first. The polyline makes no body, so three faces give two.
TEST_F(FacetNumbers, BeginAnewInEachFace) {
  const Dtk_meshPtr mesh = Dtk_mesh::Create(kPosition | kNormal);
  for (int i = 0; i < 4; ++i)
    mesh->AddVertex({.position = {i * 1.0, i * i * 1.0, 0}, .normal = {0, 0, i * 2.0}});
  mesh->AddMeshFace()->AddTriangles({3, 1, 2, 1, 0, 2});
  mesh->AddMeshFace()->AddPolyline({0, 1});  // nothing to see
  mesh->AddMeshFace()->AddTriangles({2, 0, 3});
  ASSERT_EQ(AddFacetBodies(part, mesh), 0);
  ASSERT_EQ(part.accum.facetBodies.size(), 2u);
  const auto first = PointsOf(0).topology.GetTarget(), second = PointsOf(1).topology.GetTarget();
  EXPECT_THAT(first->points, ElementsAre(0, 1, 2, 1, 3, 2));
  EXPECT_EQ(first->normals, first->points);
  EXPECT_THAT(second->points, ElementsAre(0, 1, 2));
  // Vertices 2, 0 and 3 in the order of their use, turned from millimetres into metres.
  EXPECT_THAT(PointsOf(1).points,
              ElementsAre(0.002F, 0.004F, 0.0F, 0.0F, 0.0F, 0.0F, 0.003F, 0.009F, 0.0F));
  EXPECT_THAT(PointsOf(1).normals, ElementsAre(0, 0, 4, 0, 0, 0, 0, 0, 6));  // as they are
}

// Each triangle gets one normal for its three corners. The first has the edges (1, 0, 0) and (0,
// 0, 3), whose cross product (0, -3, 0) is brought to length 1. The second has its corners on one
// line and gets a zero normal instead of a division by zero.
TEST_F(FacetNumbers, TrianglesGetNormalsWhereTheMeshHasNone) {
  const Dtk_meshPtr mesh = Dtk_mesh::Create(kPosition);
  for (const Dtk_pnt& p : {Dtk_pnt{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {0, 0, 3}})
    mesh->AddVertex({.position = p});
  mesh->AddMeshFace()->AddTriangles({0, 1, 3, 0, 1, 2});
  ASSERT_EQ(AddFacetBodies(part, mesh), 0);
  EXPECT_THAT(PointsOf(0).normals, ElementsAre(0, -1, 0, 0, 0, 0));
  EXPECT_THAT(PointsOf(0).topology.GetTarget()->normals, ElementsAre(0, 0, 0, 1, 1, 1));
}

TEST_F(FacetNumbers, VerticesThatAreMissingAreRefused) {
  const Dtk_meshPtr mesh = MakeBox({1, 1, 1}, 2);
  // The box has vertices 0 to 7, so 8 is the first number out of range. It stands in the second
  // face, and the sound first face must not be left behind as a body either.
  mesh->GetMeshFace(1)->AddTriangles({0, 1, 8});
  EXPECT_EQ(AddFacetBodies(part, mesh), dtkErrorCorruptedEntity);
  EXPECT_THAT(part.accum.facetBodies, IsEmpty());
}

// --- What it looks like ---

struct FacetDisplay : FacetNumbers {
  // Colours live in the session.
  void SetUp() override {
    ASSERT_EQ(Dtk_API::StartAPI(testing::TempDir()), 0);
    AddSettingsRecords(part);
  }
  void TearDown() override {
    // The bodies go before the session ends, as the colours they hold belong to it.
    part.accum = {};
    Dtk_API::StopAPI(false);
  }
};

TEST_F(FacetDisplay, ComesFromTheFaceOrElseTheMesh) {
  const Dtk_RGB red{255, 0, 0}, blue{0, 0, 255};
  // A full channel of 255 corresponds to 5 in the palette's steps.
  const uint16_t kRed = PaletteIndex(5, 0, 0), kBlue = PaletteIndex(0, 0, 5), kNone = 0x7FFF;
  // The face's layer counts only if the face has a colour of its own: in the third case its layer
  // 3 gives way to the mesh's 7. A layer of -1 counts as not set, and an empty colour as none.
  const struct {
    Dtk_RGB faceColor, meshColor;
    int faceLayer, meshLayer;
    uint16_t color, layer;
  } cases[] = {
      {red, blue, 3, 7, kRed, 3},
      {red, blue, -1, 7, kRed, 7},
      {{}, blue, 3, 7, kBlue, 7},
      {{}, {}, 3, 7, kNone, 7},
  };
  for (const auto& c : cases) {
    const Dtk_meshPtr mesh = MakeBox({1, 1, 1}, 1);
    mesh->EditInfo().SetName("hidden");
    mesh->EditInfo().SetBlankedStatus(1);
    mesh->EditInfo().SetColor(c.meshColor);
    mesh->EditInfo().SetLayer(c.meshLayer);
    mesh->GetMeshFace(0)->EditInfo().SetColor(c.faceColor);
    mesh->GetMeshFace(0)->EditInfo().SetLayer(c.faceLayer);
    ASSERT_EQ(AddFacetBodies(part, mesh), 0);
    // The part is shared by all cases, so the newest body is the last one.
    const FACET_topology& record = *part.accum.facetBodies.back().topology;
    EXPECT_EQ(record.color, c.color);
    EXPECT_EQ(record.layer, c.layer);
    EXPECT_FALSE(record.isShown);
    const auto name = record.FindValue<RM_one_complex_record_area>(NAMREC::kRecordCode);
    ASSERT_TRUE(name);
    EXPECT_EQ(name->value.GetObject()->strings3[0].text, "hidden");
  }
}

}  // namespace
}  // namespace Dtk_Ugw

// Faces and meshes that began as records, read back from a part file.
#include "geom/records/model/PolyhedralMesh.h"
#include "geom/records/model/RecordToCurve.h"
#include "geom/records/model/RecordToSurface.h"
#include "geom/records/surfaces/SurfaceToBSpline.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/NaturalLoop.h"
#include "tests/geom/records/HandmadeRecords.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/ugw/writer/TestPart.h"
#include "tests/xt/BodyBuilder.h"
#include "tests/xt/BodyRules.h"
#include "ugw/writer/WriterInterface.h"
#include "xt/graph/XMT_Lowlevel_Accessors.h"

namespace records::handmade {
namespace {

// Half a disc of radius 2, below it a rectangle of 4 by 3, and to the right of that the segment of
// a parabola, 1 high.
Dtk_BodyPtr PlaneFace() {
  const Contour outline = {
      dtk_CurveFromRecord(*Curve(Trimmed(new_circle_xy(0, 0, 2), 0., kPi))),
      dtk_CurveFromRecord(*Curve(Polyline({{-2, 0, 0}, {-2, -3, 0}}))),
      dtk_CurveFromRecord(*Curve(new_line_from_points({-2, -3, 0}, {2, -3, 0}))),
      dtk_CurveFromRecord(*Curve(Spline<bezier_curve>(2, {{2, -3, 0}, {4, -1.5, 0}, {2, 0, 0}})))};
  BodyBuilder builder({.hasUVCurves = false});
  return builder.Sheet(builder.Flat({outline}));
}

// Of the radii 10 and 2, in its natural boundary.
Dtk_BodyPtr Torus() {
  const auto ring = Made<toroidal_surface>([](auto& r) {
    r.position = new_placement_from_values({});
    r.major_radius = 10;
    r.minor_radius = 2;
  });
  const nurbs_surface_ptr net = surface_to_b_spline_in_domain(*Surface(ring));
  BodyBuilder builder;
  const Dtk_FacePtr whole = Dtk_Face::Create(builder.Body());
  whole->SetSurface(dtk_NurbsSurfaceFromRecord(*net));
  whole->SetDomain({0, 2 * kPi, 0, 2 * kPi});
  EXPECT_EQ(Dtk_TopologyTools::BuildNaturalLoop(whole, builder.Body()), 0);
  return builder.Solid({{whole, OrientationOf(true)}});
}

// The unit cube, with a square hole of a quarter in the side z = 1.
Dtk_meshPtr Cube() {
  polyhedral_mesh source;
  for (int i = 0; i < 8; ++i)
    source.coordinates.push_back({1. * (i & 1), 1. * (i >> 1 & 1), 1. * (i >> 2)});
  source.coordinates.insert(source.coordinates.end(),
                            {{.25, .25, 1}, {.25, .75, 1}, {.75, .75, 1}, {.75, .25, 1}});
  for (const auto& corners : {std::vector{4, 5, 7, 6},
                              {0, 2, 3, 1},
                              {0, 1, 5, 4},
                              {2, 6, 7, 3},
                              {0, 4, 6, 2},
                              {1, 3, 7, 5}})
    source.faces.push_back({{}, {corners}});
  source.faces[0].loops.push_back({8, 9, 10, 11});
  const Dtk_meshPtr mesh = Dtk_mesh::Create(kPosition);
  EXPECT_EQ(polyhedral_mesh_to_mesh(*mesh, source), 0);
  return mesh;
}

std::vector<Dtk_pnt> VerticesOf(std::span<const std::byte> data) {
  const XMT_Lowlevel_Accessors graph(data);
  std::vector<Dtk_pnt> millimetres;
  for (const int vertex : graph.CollectNodes(kXmtVertex))
    millimetres.push_back(
        1000 * Dtk_dir(*graph.GetVectorField(graph.GetNodeRefField(vertex, "point"), "pvec")));
  return millimetres;
}

TEST(RecordsInParts, KeepVerticesAreaAndVolume) {
  const Dtk_Ugw::ModelSession session;
  std::vector<std::vector<std::byte>> data;
  for (const int format : {45, 60}) {
    const auto file = session.folder / "records.prt";
    ASSERT_EQ(DtkUgw_StartWriter(file, format, true, 0), 0);
    EXPECT_EQ(DtkUgw_WriteDtkBody(PlaneFace()), 0);
    EXPECT_EQ(DtkUgw_WriteDtkBody(Torus()), 0);
    EXPECT_EQ(DtkUgw_WriteDtkMesh(Cube()), 0);
    ASSERT_EQ(DtkUgw_EndWriter(), 0);

    const Dtk_Ugw::SavedPart part(file);
    std::vector<BodyReport> bodies;
    for (const auto* stored : part.GetFile().GetParasolidBlocs()) {
      data.push_back(stored->transmitData);
      bodies.push_back(CheckBodies(data.back()).at(0));
      EXPECT_THAT(bodies.back().faults, testing::IsEmpty());
    }
    ASSERT_EQ(bodies.size(), 2u);
    EXPECT_THAT(VerticesOf(data[data.size() - 2]),
                testing::UnorderedElementsAre(IsAt({2, 0, 0}), IsAt({-2, 0, 0}), IsAt({-2, -3, 0}),
                                              IsAt({2, -3, 0})));
    for (const Dtk_pnt& p : VerticesOf(data.back()))
      EXPECT_NEAR(std::hypot(std::hypot(p.x, p.y) - 10, p.z), 2, 1e-6);
    EXPECT_NEAR(bodies[0].area, 2 * kPi + 12 + 2, 1e-6);
    EXPECT_NEAR(bodies[1].volume, 80 * kPi * kPi, 0.1);
    // Seen from the origin, the hole takes a pyramid of 1/12 away.
    double cubicMetres = 0;
    for (const auto& side : Dtk_Ugw::Stored::MeshesOf(part))
      cubicMetres += Dtk_Ugw::Stored::SignedVolume(*side);
    EXPECT_NEAR(cubicMetres * 1e9, 11. / 12, 1e-5);
  }
  if (TransmitChecker::IsPresent()) {
    EXPECT_EQ(TransmitChecker::FaultsOf(data), "");
  }
}

}  // namespace
}  // namespace records::handmade

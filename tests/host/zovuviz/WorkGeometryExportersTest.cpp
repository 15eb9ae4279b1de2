#include "host/zovuviz/WorkGeometryExporters.h"

#include "host/zovuviz/NXDTKPointExporter.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "tests/host/zovuviz/ExporterTest.h"
#include "tests/sources/util/BaseTypes/geometry/RandomGeometry.h"

namespace ZEK {
namespace {

using testing::Optional;

class WorkGeometryExporters : public ExporterTest {
 protected:
  // The shell of a body that has this one alone.
  static Dtk_ShellPtr ShellOf(const NXDTKGeometryProxyPtr& proxy) {
    const auto& body = std::get<Dtk_BodyPtr>(proxy->GetContent());
    EXPECT_EQ(body->GetNumOpenShells(), 1u);
    return *body->GetOpenShell(0);
  }
  static Dtk_PlaneSurfacePtr PlaneOf(const NXDTKGeometryProxyPtr& proxy) {
    const Dtk_OrientedFace face = *ShellOf(proxy)->GetFace(0);
    EXPECT_EQ(face.orientation, Dtk_Orientation::kForward);
    return Dtk_PlaneSurfacePtr::DynamicCastFrom(face.face->GetSurface());
  }
};

TEST_F(WorkGeometryExporters, PlanesKeepTheirNormal) {
  const Vector tilted{0, -0.6, 0.8};
  const struct {
    Vector normal;
    std::optional<Vector> given;
    Dtk_dir x;
  } cases[] = {
      {{0, 0, 3}, std::nullopt, {1, 0, 0}},
      {{0, 2, 0}, std::nullopt, {1, 0, 0}},
      {{0, -1, 0}, std::nullopt, {-1, 0, 0}},
      {{0, 0, 1}, Vector{0, 5, 0}, {0, 1, 0}},
      {{0, 0, 1}, Vector{0, 1, 1e-4}, {0, 1, 0}},  // a little off the plane
      {{0, 0, 1}, Vector{1, 0, 1}, {1, 0, 0}},
      {{0, 0, 1}, Vector{0, 0, -4}, {1, 0, 0}},  // across it
      {{0, 0, 1}, Vector{0, 0, 0}, {1, 0, 0}},
      {tilted, Vector{0, 8, 6}, {0, 0.8, 0.6}},
  };
  for (const auto& expected : cases) {
    MemoryWorkPlane plane;
    plane.origin = {1, 2, 3};
    plane.normal = expected.normal;
    plane.xDirection = expected.given;
    const Dtk_PlaneSurfacePtr surface = PlaneOf(NXDTKWorkPlaneExporter(model, plane).Export());
    ASSERT_TRUE(surface);
    const Vector normal = MathUtil::Normalize(expected.normal);
    EXPECT_THAT(surface->GetNormal(), IsNear(Dtk_dir(normal.x, normal.y, normal.z), 1e-15));
    EXPECT_THAT(surface->GetUDirection(), IsNear(expected.x, 1e-15));
    EXPECT_EQ(surface->GetOrigin(), (Dtk_pnt{1, 2, 3}));
    EXPECT_FALSE(surface->HasDomain());
  }
}

TEST_F(WorkGeometryExporters, PlanesKeepTheirCorners) {
  MemoryWorkPlane plane;
  plane.origin = {1, 1, 5};
  plane.xDirection = Vector{0, 1, 0};
  plane.extent = {{-9, 21, 5}, {11, -19, 5}};
  const Dtk_PlaneSurfacePtr surface = PlaneOf(NXDTKWorkPlaneExporter(model, plane).Export());
  EXPECT_EQ(surface->GetDomain(), (Dtk_Domain{-20, 20, -10, 10}));
  EXPECT_EQ(surface->EvaluatePoint(-20, -10).value, (Dtk_pnt{11, -19, 5}));
}

TEST_F(WorkGeometryExporters, PlanesWithoutNormalAreLost) {
  auto& plane = source.Add<MemoryWorkPlane>(u"Ebene");
  plane.normal = {};
  EXPECT_FALSE(NXDTKWorkPlaneExporter(model, plane).Export());
  EXPECT_THAT(Losses(), testing::ElementsAre("Ebene: a plane without normal"));
}

TEST_F(WorkGeometryExporters, AxesAndPointsAreWires) {
  MemoryWorkAxis axis;
  axis.start = {1, 1, 1};
  axis.end = {1, 1, 6};
  const auto made = ShellOf(NXDTKWorkAxisExporter(model, axis).Export())->GetWireCurves(0);
  const auto line = Dtk_LinePtr::DynamicCastFrom(made.value[0]);
  EXPECT_EQ(line->GetOrigin(), (Dtk_pnt{1, 1, 1}));
  EXPECT_EQ(line->GetDirection(), (Dtk_dir{0, 0, 5}));

  MemoryWorkPoint workPoint;
  workPoint.location = {4, 5, 6};
  const auto points = ShellOf(NXDTKWorkPointExporter(model, workPoint).Export())->GetWireCurves(0);
  EXPECT_EQ(Dtk_PointPtr::DynamicCastFrom(points.value[0])->GetPoint(), (Dtk_pnt{4, 5, 6}));
}

TEST_F(WorkGeometryExporters, FreePointsArePoints) {
  auto& point = source.Add<MemoryPoint>(u"Spitze");
  point.location = {7, 8, 9};
  const NXDTKGeometryProxyPtr proxy = NXDTKPointExporter(model, point).Export();
  EXPECT_EQ(std::get<Dtk_PointPtr>(proxy->GetContent())->GetPoint(), (Dtk_pnt{7, 8, 9}));
  EXPECT_EQ(proxy->Info().GetName(), u"Spitze");
}

}  // namespace
}  // namespace ZEK

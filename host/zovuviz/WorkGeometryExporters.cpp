#include "host/zovuviz/WorkGeometryExporters.h"

#include "host/common/FrameworkGeometry.h"
#include "host/zovuviz/EntityAttributes.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Shell.h"

namespace ZEK {
namespace {

Dtk_ShellPtr AddOpenShell(const Dtk_BodyPtr& body) {
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  body->AddOpenShell(shell);
  return shell;
}

// The given direction without its part along the normal. Where nothing is left of it, or nothing
// was given, one at right angles to the Y axis.
Vector XDirectionOf(const IWorkPlane& plane, const Vector& normal) {
  using namespace MathUtil;
  const Vector given = Normalize(plane.XDirection().value_or(Vector()));
  const Vector inPlane = CrossProduct(CrossProduct(normal, given), normal);
  if (VectorLength(inPlane) > kANGULARTOLERANCE) return Normalize(inPlane);

  const Vector y{0, 1, 0};
  const bool isAlongY =
      IsParallel(normal, y, kANGULARTOLERANCE) || IsAntiParallel(normal, y, kANGULARTOLERANCE);
  return Normalize(CrossProduct(isAlongY ? Vector{0, 0, -1} : y, normal));
}

}  // namespace

NXDTKGeometryProxyPtr NXDTKWorkAxisExporter::Export() const {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  AddOpenShell(body)->AddWire(
      {Dtk_Line::Create(NXDTKMakePoint(axis_.StartPoint()), NXDTKMakePoint(axis_.EndPoint()))});
  return NXDTKMakeProxy(body, NXDTKEntityAttributes(axis_), model_.RenderStyles());
}

NXDTKGeometryProxyPtr NXDTKWorkPlaneExporter::Export() const {
  const Position origin = plane_.Origin();
  const Vector normal = MathUtil::Normalize(plane_.Normal());
  if (!(MathUtil::VectorLength(normal) > 0)) {
    model_.ReportLoss(plane_, "a plane without normal");
    return nullptr;
  }
  const Vector x = XDirectionOf(plane_, normal);
  const Dtk_PlaneSurfacePtr surface = Dtk_PlaneSurface::Create(
      {NXDTKMakePoint(origin), NXDTKMakeDirection(normal)}, NXDTKMakeDirection(x));
  if (const std::optional<IWorkPlane::Corners> extent = plane_.Extent()) {
    const BoundingBox2D box =
        Util::ProjectBoundingBox(extent->first, extent->second, origin, normal, x);
    surface->TrimByDomain({box.uMin, box.uMax, box.vMin, box.vMax});
  }

  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_FacePtr face = Dtk_Face::Create(body);
  face->SetSurface(surface);
  AddOpenShell(body)->AddFace(face, Dtk_Orientation::kForward);
  return NXDTKMakeProxy(body, NXDTKEntityAttributes(plane_), model_.RenderStyles());
}

NXDTKGeometryProxyPtr NXDTKWorkPointExporter::Export() const {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  AddOpenShell(body)->AddWirePoints({Dtk_Point::Create(NXDTKMakePoint(point_.Location()))});
  return NXDTKMakeProxy(body, NXDTKEntityAttributes(point_), model_.RenderStyles());
}

}  // namespace ZEK

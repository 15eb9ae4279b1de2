#include "host/common/ModelWorkGeometry.h"

#include "host/common/FrameworkGeometry.h"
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

}  // namespace

Vector NXDTKPlaneXDirection(const std::optional<Vector>& given, const Vector& normal) {
  using namespace MathUtil;
  const Vector inPlane =
      CrossProduct(CrossProduct(normal, Normalize(given.value_or(Vector()))), normal);
  if (VectorLength(inPlane) > kANGULARTOLERANCE) return Normalize(inPlane);

  const Vector y{0, 1, 0};
  const bool isAlongY =
      IsParallel(normal, y, kANGULARTOLERANCE) || IsAntiParallel(normal, y, kANGULARTOLERANCE);
  return Normalize(CrossProduct(isAlongY ? Vector{0, 0, -1} : y, normal));
}

Dtk_BodyPtr NXDTKMakeWorkPlane(const Position& origin, const Vector& normal,
                               const std::optional<Vector>& xDirection,
                               const std::optional<IWorkPlane::Corners>& extent) {
  const Vector z = MathUtil::Normalize(normal);
  if (!(MathUtil::VectorLength(z) > 0)) return nullptr;
  const Vector x = NXDTKPlaneXDirection(xDirection, z);
  const Dtk_PlaneSurfacePtr surface = Dtk_PlaneSurface::Create(
      {NXDTKMakePoint(origin), NXDTKMakeDirection(z)}, NXDTKMakeDirection(x));
  if (extent) {
    const BoundingBox2D box = Util::ProjectBoundingBox(extent->first, extent->second, origin, z, x);
    surface->TrimByDomain({box.uMin, box.uMax, box.vMin, box.vMax});
  }

  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_FacePtr face = Dtk_Face::Create(body);
  face->SetSurface(surface);
  AddOpenShell(body)->AddFace(face, Dtk_Orientation::kForward);
  return body;
}

Dtk_BodyPtr NXDTKMakeWorkAxis(const Position& start, const Position& end) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  AddOpenShell(body)->AddWire({Dtk_Line::Create(NXDTKMakePoint(start), NXDTKMakePoint(end))});
  return body;
}

Dtk_BodyPtr NXDTKMakeWorkPoint(const Position& location) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  AddOpenShell(body)->AddWirePoints({Dtk_Point::Create(NXDTKMakePoint(location))});
  return body;
}

}  // namespace ZEK

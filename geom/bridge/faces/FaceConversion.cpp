#include "geom/bridge/faces/FaceConversion.h"

#include <algorithm>

#include "geom/bridge/faces/BoundedSurface.h"
#include "geom/bridge/surfaces/CDtk_SurfToDtkSurface.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Vertex.h"

namespace {

bool IsBounded(double from, double to) { return from > -kUnbounded && to < kUnbounded; }

// The mappings hold only up to whole periods, so this serves directions without one.
Dtk_Domain Remapped(const Dtk_Domain& box, const CDtk_ParamMapping& from,
                    const CDtk_ParamMapping& to) {
  const Dtk_2dpnt p = to.ToSource(from.FromSource({box.uMin, box.vMin}));
  const Dtk_2dpnt q = to.ToSource(from.FromSource({box.uMax, box.vMax}));
  return {std::min(p.x, q.x), std::max(p.x, q.x), std::min(p.y, q.y), std::max(p.y, q.y)};
}

// Where the image has no end, it gets the face's.
void BoundImage(ProjectionSurface& image, const Dtk_Domain& ofFace,
                const CDtk_ParamMapping& mappingOfFace) {
  Dtk_Domain box = image.surface->GetDomain();
  const Dtk_Domain own = Remapped(ofFace, mappingOfFace, image.mapping);
  const bool hasU = IsBounded(box.uMin, box.uMax), hasV = IsBounded(box.vMin, box.vMax);
  if (hasU && hasV) return;
  if (!hasU) box.uMin = own.uMin, box.uMax = own.uMax;
  if (!hasV) box.vMin = own.vMin, box.vMax = own.vMax;
  image.surface->TrimByDomain(box);
}

// Swept and NURBS surfaces may have changed on their way in, and so have cones that came as turned
// lines.
bool NeedsImage(const CDtk3d_Surf& converted, const Dtk_Surface& source) {
  const CDtk3d_Kind kind = converted.Kind();
  if (kind == CDtk3d_Kind::kCone) return source.GetType() == DTK_TYPE_STANDARD_REVOLUTION_SURFACE;
  return !converted.IsAnalytic() && kind != CDtk3d_Kind::kSMesh;
}

std::optional<ProjectionSurface> ImageOf(const CDtk3d_Surf& converted, const Dtk_Face& face,
                                         ConversionOptions options) {
  const auto copy = converted.Clone();
  ProjectionSurface image{CDtk_SurfToDtkSurface(*copy, options | kRenewCurves)};
  if (!image.surface) return std::nullopt;
  image.mapping = copy->GetParamTransform();
  if (const Dtk_Result<Dtk_Domain> own = face.GetDomain();
      own && !converted.HasDegenerateBoundary())
    BoundImage(image, *own, converted.GetParamTransform());
  return image;
}

}  // namespace

bool IsAtPole(const Dtk_Edge& edge, const CDtk3d_Surf& surface) {
  constexpr double kAtPole = 0.01;
  const Dtk_VertexPtr vertex = edge.GetStartVertex().value;
  const Dtk_PointPtr point = vertex ? vertex->GetPoint() : nullptr;
  return point && surface.HasDegenerateBoundary() &&
         surface.IsSingular(surface.ParamOfPoint(point->GetPoint()), kAtPole);
}

const ProjectionSurface& FaceConversion::Projection() {
  if (keptProjection) return *keptProjection;
  const CDtk3d_Surf& converted = *face.Surface();
  const Dtk_SurfacePtr own = BoundedSurfaceOf(*source);
  if (own && NeedsImage(converted, *own)) keptProjection = ImageOf(converted, *source, options);
  if (!keptProjection) keptProjection = {own, converted.GetParamTransform()};
  return *keptProjection;
}

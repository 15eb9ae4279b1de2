#include "cdtk/faces/PointInShell.h"

#include "cdtk/faces/FaceNormals.h"
#include "cdtk/intersect/CDtkIntSf_LineSurface.h"

namespace {

using cdtk::kTolerance;
using Contact = CDtkIntSf_LineSurface::Contact;

constexpr double kFinestRay = 1e-8;  // decides between a touch and two crossings

ShellPlace OnBoundaryOf(PointPlace place) {
  switch (place) {
    case PointPlace::kOnEdge:
      return ShellPlace::kOnEdge;
    case PointPlace::kOnVertex:
      return ShellPlace::kOnVertex;
    default:
      return ShellPlace::kOnFace;
  }
}

// The nearest face on the ray. Where several meet at one place, the first that the ray would come
// upon if it were moved a little: its inside points farther back, or it bends more.
struct NearestFace {
  double x = kUnbounded;
  double normalX = -1, inwardsX = 1, curvature = -kUnbounded;

  bool IsOutside() const {
    if (std::abs(normalX) >= kTolerance) return normalX < 0;
    return curvature < 0;
  }

  void TakeBoundary(const CDtkTopo_Face& face, const RayHit& hit, double tolerance) {
    const auto& [inwards, normal] = hit.on.side;
    const Dtk_dir across = hit.touches ? Dtk_dir(1, 0, 0) : inwards;
    const double bend = GetNormalCurvature(face, hit.uv, across).curvature;
    const NearestFace other{hit.x, normal.x, inwards.x, normal.x < -kTolerance ? -bend : bend};
    const bool sameSlope = std::abs(other.inwardsX - inwardsX) < kTolerance;
    const bool comesFirst = sameSlope ? other.curvature < curvature : other.inwardsX < inwardsX;
    if (hit.x <= x - tolerance || comesFirst) *this = other;
  }
};

}  // namespace

RayOnFace IntersectRayAlongX(const CDtkTopo_Face& face, const Dtk_pnt& point, double farthest,
                             double tolerance) {
  const CDtk3d_Surf* surface = face.Surface();
  if (!surface || face.Has(FaceFlag::kInvalidTrim) || surface->IsOffsetDegenerate(0)) return {};
  const CDtk3d_Box& box = surface->GetBoundingBox();
  if (box.valid && (box.max.x <= point.x - tolerance || box.min.x >= farthest)) return {};

  const auto meet = [&](double precision) {
    return CDtkIntSf_LineSurface(*surface, point, CDtkIntSf_LineSurface::Axis::kX, precision);
  };
  auto meeting = meet(tolerance);
  if (meeting.Status() == Contact::kTouches && tolerance > kFinestRay) meeting = meet(kFinestRay);

  RayOnFace result;
  if (meeting.Count() == 0 && meeting.Status() == Contact::kLiesOn) {
    const PointPlace place = ClassifyPoint(face, surface->ParamOfPoint(point), tolerance).place;
    if (place != PointPlace::kOutside) result.start = place;
  }
  for (const auto& [uv, t] : meeting.Records()) {
    const double x = point.x + t;
    if (x <= point.x - tolerance || x >= farthest) continue;
    const PointClass on = ClassifyPoint(face, uv, tolerance);
    if (on.place != PointPlace::kOutside)
      result.hits.push_back({x, uv, on, meeting.Status() == Contact::kTouches});
  }
  return result;
}

ShellPlace ClassifyPoint(const CDtkTopo_Shell& shell, const Dtk_pnt& point, double tolerance) {
  NearestFace nearest;
  for (const CDtkTopo_Face& face : shell.Faces()) {
    const auto ray = IntersectRayAlongX(face, point, nearest.x + tolerance, tolerance);
    if (ray.start) return OnBoundaryOf(*ray.start);
    for (const RayHit& hit : ray.hits) {
      const bool inside = hit.on.place == PointPlace::kInside;
      if (hit.x >= nearest.x + tolerance || (inside && hit.touches)) continue;
      if (hit.x < point.x + tolerance) {
        if (!inside && !face.Has(FaceFlag::kInClosedShell)) return ShellPlace::kOutside;
        return OnBoundaryOf(hit.on.place);
      }
      if (inside) {
        nearest = {hit.x, GetNormal(face, hit.uv).x, 1, kUnbounded};
      } else {
        nearest.TakeBoundary(face, hit, tolerance);
      }
    }
  }
  return nearest.IsOutside() ? ShellPlace::kOutside : ShellPlace::kInside;
}

// The geometry of a CollectedPart, and the frames in which it is given.
#include <cmath>
#include <utility>

#include "host/common/FrameworkGeometry.h"
#include "host/common/ModelMeshes.h"
#include "host/common/ModelWorkGeometry.h"
#include "host/legacy/toolkit/CollectedPart.h"
#include "sources/util/curves/Dtk_Point.h"

namespace ZEK {
namespace {

// From the frame's own coordinates to those in which the frame itself is given.
Position OutOf(const Dtk_transfo& frame, const Position& point) {
  return NXDTKMakePosition(frame.TransformPoint(NXDTKMakePoint(point)));
}

// The way back from OutOf, by projecting the offset from the origin on each axis. This holds only
// for perpendicular axes of length 1. With origin (10, 0, 0), X axis (0, 1, 0) and Y axis (-1, 0,
// 0), the point (10, 5, 0) has the offset (0, 5, 0) and becomes (5, 0, 0).
Position Into(const Dtk_transfo& frame, const Position& point) {
  const Dtk_dir offset = NXDTKMakePoint(point) - frame.GetOrigin();
  return {offset.DotProduct(frame.GetXdir()), offset.DotProduct(frame.GetYdir()),
          offset.DotProduct(frame.GetZdir())};
}

}  // namespace

// --- Frames ---

const Dtk_transfo* CollectedPart::FindFrame(UGW_TAG tag) const {
  const auto found = objects_.find(tag);
  // get_if also answers null for a tag of geometry or of a group, so callers need just one check
  // for unknown and unsuitable tags.
  return found == objects_.end() ? nullptr : std::get_if<Dtk_transfo>(&found->second.content);
}

UGW_RESULT<UGW_TAG> CollectedPart::CreateMatrix(const Vector& givenX, const Vector& givenY) {
  // The given Y needn't be perpendicular to X; it only fixes the plane and the side. X (1, 0, 0)
  // and Y (1, 1, 0) give Z (0, 0, 1), and Z x X then gives the true Y (0, 1, 0).
  Dtk_dir x = NXDTKMakeDirection(givenX), z = x.CrossProduct(NXDTKMakeDirection(givenY));
  // Parallel vectors have a zero cross product, which leaves no direction for Z.
  if (!x.TryNormalize() || !z.TryNormalize()) return {kBadArgument};
  return AddObject({nullptr, Dtk_transfo(x, z.CrossProduct(x), z, {})});
}

UGW_RESULT<UGW_TAG> CollectedPart::CreateCsys(const Position& origin, UGW_TAG matrix) {
  // The tag of a coordinate system does as well as that of a matrix: only the axes are taken, and
  // its origin is replaced.
  const Dtk_transfo* axes = FindFrame(matrix);
  if (!axes) return {kUnknownTag};
  return AddObject({nullptr, Dtk_transfo(axes->GetXdir(), axes->GetYdir(), axes->GetZdir(),
                                         NXDTKMakePoint(origin))});
}

int CollectedPart::SetWorkCsys(UGW_TAG csys) {
  // Checked before it is stored, because MapPoint, CreateEllipse and the annotations dereference
  // this frame without a check.
  if (!FindFrame(csys)) return kUnknownTag;
  workCsys_ = csys;
  return kDone;
}

UGW_RESULT<Position> CollectedPart::MapPoint(UGW_SYSTEM from, const Position& point,
                                             UGW_SYSTEM to) {
  // Once the two systems differ, the target alone decides the direction below.
  if (from == to) return {kDone, point};
  const Dtk_transfo& work = *FindFrame(workCsys_);
  return {kDone, to == kWorkSystem ? Into(work, point) : OutOf(work, point)};
}

UGW_RESULT<Position> CollectedPart::PointInMatrix(const Position& point, UGW_TAG matrix) {
  const Dtk_transfo* axes = FindFrame(matrix);
  if (!axes) return {kUnknownTag};
  return {kDone, Into(*axes, point)};
}

// --- Points and curves ---

UGW_RESULT<UGW_TAG> CollectedPart::CreatePoint(const Position& point) {
  return AddGeometry(Dtk_Point::Create(NXDTKMakePoint(point)));
}

UGW_RESULT<UGW_TAG> CollectedPart::AddCurve(const ICurveData& data) {
  // Holds either the curve or the reason why there is none; the caller only learns that the
  // argument was bad.
  const CurveOrFault made = NXDTKMakeCurve(data);
  const auto* curve = std::get_if<Dtk_CurvePtr>(&made);
  return curve ? AddGeometry(*curve) : UGW_RESULT<UGW_TAG>{kBadArgument};
}

UGW_RESULT<UGW_TAG> CollectedPart::CreateLine(const UGW_LINE& line) {
  return AddCurve(IStraightData{line.start, line.end});
}

UGW_RESULT<UGW_TAG> CollectedPart::CreateArc(const UGW_ARC& arc) {
  // A circle is an ellipse with equal radii, so the ratio becomes 1, and with rotation 0 its
  // angles count from the matrix's X axis.
  return CreateEllipse({arc.centre, arc.radius, arc.radius, arc.start, arc.end, 0, arc.matrix});
}

UGW_RESULT<UGW_TAG> CollectedPart::CreateEllipse(const UGW_ELLIPSE& ellipse) {
  const Dtk_transfo* axes = FindFrame(ellipse.matrix);
  if (!axes) return {kUnknownTag};
  // The direction of the first radius, turned from X towards Y in the matrix's plane. The rotation
  // is in radians: 0 gives the X axis, pi / 2 the Y axis. The axes have length 1, so multiplying
  // by the radius gives the major axis its full length.
  const Dtk_dir first =
      std::cos(ellipse.rotation) * axes->GetXdir() + std::sin(ellipse.rotation) * axes->GetYdir();
  return AddCurve(IEllipseData{.centre = OutOf(*FindFrame(workCsys_), OutOf(*axes, ellipse.centre)),
                               .normal = NXDTKMakeVector(axes->GetZdir()),
                               .majorAxis = NXDTKMakeVector(ellipse.firstRadius * first),
                               .ratio = ellipse.secondRadius / ellipse.firstRadius,
                               .range = {ellipse.start, ellipse.end}});
}

UGW_RESULT<UGW_TAG> CollectedPart::CreateBSplineCurve(const UGW_BSPLINE& curve) {
  // The order is one more than the degree: order 4 is a cubic.
  INurbsCurveData data{.degree = curve.order - 1, .knots = curve.knots, .controlPoints = {}};
  // Poles lie flat in fours: x, y, z, weight. An incomplete four at the end is left out.
  for (size_t i = 0; i + 3 < curve.poles.size(); i += 4) {
    // The coordinates come multiplied by their weight and are divided here: (2, 4, 0, 2) becomes
    // the point (1, 2, 0) with weight 2.
    const double *pole = &curve.poles[i], weight = pole[3];
    data.controlPoints.push_back({{pole[0] / weight, pole[1] / weight, pole[2] / weight}, weight});
  }
  return AddCurve(data);
}

// --- Bodies and meshes ---

UGW_RESULT<UGW_TAGS> CollectedPart::AddParasolidBodies(std::span<const int> bodies) {
  const int version = format_ == 45 ? 180 : 330;
  // Every body is transmitted before the first is added. If the third fails, the return drops the
  // buffers of the first two and the part is unchanged.
  std::vector<ZEKParaSolidBufferWrapper> buffers(bodies.size());
  for (size_t i = 0; i < bodies.size(); ++i) {
    // Set before the call that fills the records, so that they can also be freed on the early
    // return below.
    buffers[i].records.get_deleter().freeRecords = toolkit_.parasolid.PS_MEMORY_block_f;
    const int error = toolkit_.parasolid.PS_PART_transmit_b(
        1, &bodies[i], ParasolidBridgePSComponent::kTransmitFormat, version,
        buffers[i].records.get());
    if (error != 0) return {kNotInThisFormat};
  }
  UGW_TAGS tags;
  for (ZEKParaSolidBufferWrapper& buffer : buffers)
    tags.push_back(AddGeometry(std::move(buffer)).value);
  return {kDone, std::move(tags)};
}

UGW_RESULT<UGW_TAG> CollectedPart::CreateFacetBody(const UGW_FACET_BODY& body) {
  PolygonSet triangles;
  triangles.vertexIndices.reserve(3 * body.facets.size());
  for (const auto& [vertices, normals] : body.facets) {
    // Three indices per facet are what the flat list and its reserve count on; one quadrilateral
    // would shift all the triangles after it.
    if (vertices.size() != 3) return {kBadArgument};
    triangles.vertexIndices.insert(triangles.vertexIndices.end(), vertices.begin(), vertices.end());
    triangles.normalIndices.insert(triangles.normalIndices.end(), normals.begin(), normals.end());
  }
  const MeshNumbers numbers{body.vertices, body.normals};
  // Normals aren't counted per facet above; the complete set is checked here, before a mesh is
  // made from it.
  if (!IsUsable(numbers, triangles)) return {kBadArgument};
  return AddGeometry(NXDTKMakeMesh(numbers, {&triangles}));
}

UGW_RESULT<UGW_TAG> CollectedPart::AddJtMesh(std::span<const std::byte> data) {
  ZEKJTMeshBufferWrapper buffer;
  // A copy, since the span only borrows the caller's bytes and the part is written much later.
  buffer.bytes.assign(data.begin(), data.end());
  return AddGeometry(std::move(buffer));
}

// --- Work geometry ---

UGW_RESULT<UGW_TAG> CollectedPart::AddWorkGeometry(const Dtk_BodyPtr& body) {
  // A null body means that no geometry could be made from the input; the datum methods leave that
  // check to this one.
  return body ? AddGeometry(body) : UGW_RESULT<UGW_TAG>{kBadArgument};
}

UGW_RESULT<UGW_TAG> CollectedPart::CreateDatumAxis(const UGW_DATUM_AXIS& axis) {
  return AddWorkGeometry(NXDTKMakeWorkAxis(axis.start, axis.end));
}

UGW_RESULT<UGW_TAG> CollectedPart::CreateDatumPlane(const UGW_DATUM_PLANE& plane) {
  return AddWorkGeometry(
      NXDTKMakeWorkPlane(plane.origin, plane.normal, std::nullopt, std::nullopt));
}

UGW_RESULT<UGW_TAG> CollectedPart::CreateBoundedDatumPlane(const UGW_BOUNDED_PLANE& plane) {
  const auto& [first, second, third, last] = plane.corners;
  // X runs along the edge from the first corner to the second, and isn't normalized here: (0, 0,
  // 0) and (4, 0, 0) give (4, 0, 0).
  const Vector x = NXDTKMakeVector(NXDTKMakePoint(second) - NXDTKMakePoint(first));
  return AddWorkGeometry(NXDTKMakeWorkPlane(plane.origin, plane.normal, x, {{first, last}}));
}

}  // namespace ZEK

#include "cdtk/surfaces/CDtk3d_SMesh.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves/CDtk3d_Curve.h"
#include "sources/util/BaseTypes/Numbers.h"

namespace {

constexpr size_t kCorners = 3;

void WriteAsFloats(CDtkTools_BrepFile& file, const Dtk_pnt& p) {
  file.WriteFloat3(static_cast<float>(p.x), static_cast<float>(p.y), static_cast<float>(p.z));
}

}  // namespace

std::unique_ptr<CDtk3d_SMesh> CDtk3d_SMesh::Make(Tables tables) {
  const auto isFinite = [](const Dtk_pnt& point) { return std::isfinite(point.Norm()); };
  const bool isSound =
      tables.triangleIndices.size() % kCorners == 0 &&
      dtk_AreBelow(tables.triangleIndices, tables.points.size()) &&
      (tables.normals.empty() || dtk_AreBelow(tables.normalIndices, tables.normals.size())) &&
      std::ranges::all_of(tables.points, isFinite);
  return std::unique_ptr<CDtk3d_SMesh>(isSound ? new CDtk3d_SMesh(std::move(tables)) : nullptr);
}

CDtk3d_SMesh::CDtk3d_SMesh(Tables tables) : m_tables(std::move(tables)) {
  for (const Along along : kBothDirections) InitRange(along, 0, 1, 1);
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_SMesh::Clone() const {
  return std::make_unique<CDtk3d_SMesh>(*this);
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_SMesh::IsoCurve(Along, double, double, double) const {
  return nullptr;
}

// Boxes

CDtk2d_Box CDtk3d_SMesh::GetParamBox(bool extended) const {
  CDtk2d_Box box = BoxOfRanges();
  if (extended) box.Scale(2);
  return box;
}

CDtk3d_Box CDtk3d_SMesh::ComputeBoundingBox() const {
  CDtk3d_Box box;
  for (const Dtk_pnt& point : m_tables.points) box.AddPoint(point);
  return box;
}

// Moves

void CDtk3d_SMesh::MovePoints(const auto& imageOf) {
  for (Dtk_pnt& point : m_tables.points) point = imageOf(point);
  ClearSampleGrid();
}

void CDtk3d_SMesh::ScaleRanges(double factor) {
  for (CDtk3d_ParamRange& range : m_ranges) {
    for (double* value : {&range.min, &range.max, &range.step}) *value *= factor;
  }
}

void CDtk3d_SMesh::Scale(const Dtk_pnt& centre, double factor) {
  ScaleRanges(factor);
  MovePoints([&](const Dtk_pnt& point) { return point.ScaleAbout(centre, factor); });
}

void CDtk3d_SMesh::Translate(const Dtk_dir& vector) {
  MovePoints([&](const Dtk_pnt& point) { return point + vector; });
}

void CDtk3d_SMesh::Rotate(const Dtk_Axis& axis, double angle) {
  const CDtk3d_Matrix turn = CDtk3d_Matrix::Rotation(axis.direction, angle);
  MovePoints(
      [&](const Dtk_pnt& point) { return point.TransformAbout(axis.point, turn.Elements()); });
  for (Dtk_dir& normal : m_tables.normals) normal = normal.MultiplyByMatrix3(turn.Elements());
}

void CDtk3d_SMesh::Mirror(const Dtk_Plane& plane) {
  MovePoints([&](const Dtk_pnt& point) { return point.MirrorAboutPlane(plane); });
  for (Dtk_dir& normal : m_tables.normals)
    normal = Dtk_dir(normal.MirrorAboutDirection(plane.normal));
}

void CDtk3d_SMesh::Transform(const CDtk3d_Matrix& matrix) {
  const double volume = std::abs(matrix.Determinant());
  if (std::abs(volume - 1) > cdtk::kTolerance) ScaleRanges(std::cbrt(volume));
  MovePoints([&](const Dtk_pnt& point) { return point.MultiplyByMatrix3(matrix.Elements()); });
  for (Dtk_dir& normal : m_tables.normals) normal = normal.RotateAndNormalize(matrix.Elements());
}

// The record

Dtk_dir CDtk3d_SMesh::NormalAtCorner(size_t corner) const {
  const auto& [points, indices, normals, normalIndices] = m_tables;
  if (!normals.empty() && normalIndices.size() == indices.size())
    return normals[normalIndices[corner]];
  const size_t first = corner - corner % kCorners;
  const Dtk_pnt &a = points[indices[first]], &b = points[indices[first + 1]],
                &c = points[indices[first + 2]];
  return (b - a).CrossProduct(c - a).GetNormalized();
}

void CDtk3d_SMesh::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk3d_Surf::Write(file, owners);
  const std::vector<uint32_t>& indices = m_tables.triangleIndices;
  const auto corners = static_cast<int32_t>(indices.size());
  file.WriteInt2(corners, static_cast<int32_t>(indices.size() / kCorners));
  for (size_t corner = 0; corner < indices.size(); ++corner) {
    WriteAsFloats(file, m_tables.points[indices[corner]]);
    WriteAsFloats(file, NormalAtCorner(corner));
  }
  for (int32_t first = 0; first < corners; first += int32_t{kCorners}) {
    file.WriteInt3(first, first + 1, first + 2);
    file.WriteInt(0);
  }
}

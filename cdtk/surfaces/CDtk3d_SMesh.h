// Triangles that stand in for a surface, so that a face that has nothing else can travel with the
// others. It can be moved, boxed and written. It has no points at (u, v): evaluation fails, and
// with it all that rests on it. Its ranges start as [0, 1] and mean nothing.
#pragma once

#include <cstdint>

#include "cdtk/surfaces/CDtk3d_Surf.h"

class CDtk3d_SMesh final : public CDtk3d_Surf {
 public:
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kSMesh;

  // Three indices make a triangle. The normals count when each corner has an index into them.
  struct Tables {
    std::vector<Dtk_pnt> points{};
    std::vector<uint32_t> triangleIndices{};
    std::vector<Dtk_dir> normals{};
    std::vector<uint32_t> normalIndices{};
  };
  // Null for an incomplete triangle, an index beyond its table, and a point that isn't finite.
  static std::unique_ptr<CDtk3d_SMesh> Make(Tables tables);

  const std::vector<Dtk_pnt>& GetPoints() const { return m_tables.points; }
  const std::vector<uint32_t>& GetTriangleIndices() const { return m_tables.triangleIndices; }
  const std::vector<Dtk_dir>& GetNormals() const { return m_tables.normals; }
  const std::vector<uint32_t>& GetNormalIndices() const { return m_tables.normalIndices; }
  CDtk2d_Box GetParamBoxWithMargin(double margin) const { return BoxOfRanges(margin); }

  CDtk3d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk3d_Surf> Clone() const override;
  // Every corner of every triangle with its normal, in single precision.
  void Write(CDtkTools_BrepFile& file, int owners) const override;

  // The triangles keep the order of their corners.
  void Scale(const Dtk_pnt& centre, double factor) override;
  void Translate(const Dtk_dir& vector) override;
  void Rotate(const Dtk_Axis& axis, double angle) override;
  void Mirror(const Dtk_Plane& plane) override;
  void Transform(const CDtk3d_Matrix& matrix) override;

  CDtk2d_Box GetParamBox(bool extended) const override;  // extended: twice as long each way
  CDtk3d_Box ComputeBoundingBox() const override;        // tight; not valid without points

  std::optional<CDtk3d_Axis3> GetPosition() const override { return std::nullopt; }
  std::optional<double> IsOffsetOf(const CDtk3d_Surf&, double) const override {
    return std::nullopt;
  }
  bool Evaluate(CDtk3d_SurfPoint&, Dtk_2dpnt, int, double = 0) const override { return false; }
  std::unique_ptr<CDtk3d_Curve> IsoCurve(Along, double, double, double) const override;

 private:
  explicit CDtk3d_SMesh(Tables tables);

  Dtk_dir NormalAtCorner(size_t corner) const;
  void ScaleRanges(double factor);
  void MovePoints(const auto& imageOf);

  Tables m_tables;
};

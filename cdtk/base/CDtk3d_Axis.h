// Placements in space, which lines, conics and analytic surfaces hold by value.
//
// The constructors bring the directions to length 1 and leave a zero one as it is; nothing makes
// them square to each other. All three scalings move the origin only. A placement's record has no
// head, since it stands inside its owner's. Equal placements have their origins within the
// tolerance and their directions within a thousandth of it, coordinate by coordinate.
#pragma once

#include <memory>
#include <optional>

#include "cdtk/base/CDtk3d_Abs.h"

// A line, or a plane by a point and its normal.
class CDtk3d_Axis1 final : public CDtk3d_Abs, public CDtk3d_Copies<CDtk3d_Axis1> {
 public:
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kAxis1;

  CDtk3d_Axis1() = default;
  CDtk3d_Axis1(const Dtk_pnt& point, const Dtk_dir& along)
      : origin(point), direction(along.GetNormalized()) {}
  static CDtk3d_Axis1 Through(const Dtk_pnt& from, const Dtk_pnt& to) { return {from, to - from}; }

  Dtk_Axis AsLine() const { return {origin, direction}; }
  Dtk_Plane AsPlane() const { return {origin, direction}; }
  CDtk3d_Axis1 Reversed() const;
  std::unique_ptr<CDtk3d_Axis1> Clone() const { return std::make_unique<CDtk3d_Axis1>(*this); }

  CDtk3d_Kind Kind() const override { return kKind; }
  void Scale(const Dtk_pnt& centre, double factor) override;
  void Translate(const Dtk_dir& vector) override { origin += vector; }
  void Rotate(const Dtk_Axis& axis, double angle) override;
  void Mirror(const Dtk_Plane& plane) override;
  void Transform(const CDtk3d_Matrix& matrix) override;
  void ScaleAxes(const Dtk_dir& factors) override;
  void ScaleInFrame(const Dtk_pnt::ScalingFrame& frame) override;
  bool IsEqual(const CDtk3d_Abs& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners = 0) const override;

  Dtk_pnt origin;
  Dtk_dir direction;
};

// A frame. It is made right-handed; Mirror and a mirroring Transform leave it left-handed.
class CDtk3d_Axis3 final : public CDtk3d_Abs, public CDtk3d_Copies<CDtk3d_Axis3> {
 public:
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kAxis3;

  CDtk3d_Axis3() = default;                                                // all zero
  CDtk3d_Axis3(const Dtk_pnt& point, const Dtk_dir& x, const Dtk_dir& y);  // Z = X x Y
  CDtk3d_Axis3(const Dtk_pnt& point, const Dtk_dir& z);  // X is Z's AnyPerpendicular
  static CDtk3d_Axis3 TowardsPoint(const Dtk_pnt& point, const Dtk_pnt& pointOnX, const Dtk_dir& z);
  // Y points to the side of the third point. None when the three lie on one line.
  static std::optional<CDtk3d_Axis3> Through(const Dtk_pnt& point, const Dtk_pnt& pointOnX,
                                             const Dtk_pnt& pointInPlane);

  void SetPosition(const CDtk3d_Axis3& other) { *this = other; }
  void MakeRightHanded() { *this = {origin, X, Y}; }  // only Z changes
  // A point's coordinates in the frame, and back.
  Dtk_dir ToLocal(const Dtk_pnt& point) const;
  Dtk_pnt FromLocal(const Dtk_pnt& local) const;
  std::unique_ptr<CDtk3d_Axis3> Clone() const { return std::make_unique<CDtk3d_Axis3>(*this); }

  CDtk3d_Kind Kind() const override { return kKind; }
  void Scale(const Dtk_pnt& centre, double factor) override;
  void Translate(const Dtk_dir& vector) override { origin += vector; }
  void Rotate(const Dtk_Axis& axis, double angle) override;
  void Mirror(const Dtk_Plane& plane) override;
  void Transform(const CDtk3d_Matrix& matrix) override;
  void ScaleAxes(const Dtk_dir& factors) override;
  void ScaleInFrame(const Dtk_pnt::ScalingFrame& frame) override;
  bool IsEqual(const CDtk3d_Abs& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners = 0) const override;

  Dtk_pnt origin;
  Dtk_dir X, Y, Z;
};

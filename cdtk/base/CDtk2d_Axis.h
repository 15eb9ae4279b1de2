// Placements in the plane, which lines and conics hold by value.
//
// The constructors bring the directions to length 1 and leave a zero one as it is; nothing makes
// them square to each other. Scale moves the origin only. A placement's record has no head, since
// it stands inside its owner's. IsSameAxis is IsEqual with origins that may lie periods apart.
#pragma once

#include "cdtk/base/CDtk2d_Abs.h"

class CDtk2d_Axis1 final : public CDtk2d_Abs {
 public:
  static constexpr CDtk2d_Kind kKind = CDtk2d_Kind::kAxis1;

  CDtk2d_Axis1() = default;
  CDtk2d_Axis1(const Dtk_2dpnt& point, const Dtk_2ddir& along)
      : origin(point), direction(along.Normalized()) {}
  static CDtk2d_Axis1 Through(const Dtk_2dpnt& from, const Dtk_2dpnt& to) {
    return {from, to - from};
  }

  Dtk_2dAxis AsLine() const { return {origin, direction}; }
  bool IsSameAxis(const CDtk2d_Axis1& other, const Dtk_2ddir& periods, double tolerance) const;

  CDtk2d_Kind Kind() const override { return kKind; }
  void Scale(const Dtk_2dpnt& centre, double factor) override;
  void Translate(const Dtk_2ddir& vector) override { origin += vector; }
  void Rotate(const Dtk_2dpnt& centre, double angle) override;
  void Transform(const CDtk2d_Matrix& matrix) override;
  bool IsEqual(const CDtk2d_Abs& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners = 0) const override;

  Dtk_2dpnt origin;
  Dtk_2ddir direction;
};

// A frame of either hand.
class CDtk2d_Axis2 final : public CDtk2d_Abs {
 public:
  static constexpr CDtk2d_Kind kKind = CDtk2d_Kind::kAxis2;

  CDtk2d_Axis2() = default;  // all zero
  explicit CDtk2d_Axis2(const Dtk_2dpnt& point) : origin(point), X(1, 0), Y(0, 1) {}
  CDtk2d_Axis2(const Dtk_2dpnt& point, const Dtk_2ddir& x, const Dtk_2ddir& y)
      : origin(point), X(x.Normalized()), Y(y.Normalized()) {}

  // 1 when X turns into Y counter-clockwise, else -1.
  double Sense() const { return X.CrossProduct(Y) < 0 ? -1 : 1; }
  bool IsSameAxis(const CDtk2d_Axis2& other, const Dtk_2ddir& periods, double tolerance) const;

  CDtk2d_Kind Kind() const override { return kKind; }
  void Scale(const Dtk_2dpnt& centre, double factor) override;
  void Translate(const Dtk_2ddir& vector) override { origin += vector; }
  void Rotate(const Dtk_2dpnt& centre, double angle) override;
  void Transform(const CDtk2d_Matrix& matrix) override;
  bool IsEqual(const CDtk2d_Abs& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners = 0) const override;

  Dtk_2dpnt origin;
  Dtk_2ddir X, Y;
};

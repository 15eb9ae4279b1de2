// A profile turned about an axis: u is the angle, right-handed and 0 at the profile, with the
// period 2 pi.
//
// An end of the profile within 0.005 of the axis is moved onto it, unless the whole is as thin.
// That boundary is then a point, beyond which v doesn't go; its flag stays set when the range moves
// away, or the profile is replaced.
#pragma once

#include "cdtk/surfaces/swept/CDtk3d_ProfileSurf.h"

class CDtk3d_SRevol final : public CDtk3d_ProfileSurf {
 public:
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kSRevol;

  // A whole turn.
  CDtk3d_SRevol(const CDtk3d_Curve& profile, const CDtk3d_Axis1& axis);
  CDtk3d_SRevol(const CDtk3d_Curve& profile, const Dtk_pnt& from, const Dtk_pnt& to)
      : CDtk3d_SRevol(profile, CDtk3d_Axis1::Through(from, to)) {}
  // A whole sphere or torus, with its offset in a NURBS profile. Null for other kinds.
  static std::unique_ptr<CDtk3d_SRevol> FromSurface(const CDtk3d_Surf& source);

  const CDtk3d_Axis1& Axis() const { return m_axis; }
  void SetProfile(const CDtk3d_Curve& curve) override;  // u is a whole turn again
  bool SetProfileRange(double from, double to);         // cuts a NURBS profile; false for others

  // A point as seen from the axis. The direction has length 1, or is zero on the axis.
  struct RadialFrame {
    Dtk_pnt foot;
    Dtk_dir direction;
    double distance = 0;
  };
  RadialFrame GetRadialFrame(const Dtk_pnt& point) const;
  RadialFrame GetProfileRadialFrame(double t) const { return GetRadialFrame(Profile().PointAt(t)); }
  RadialFrame GetSurfaceRadialFrame(double v) const { return GetRadialFrame(PointAt({0, v})); }
  // Up to where a point counts as on the axis: less than the most for what is as thin all along.
  double DistanceOnAxis(double most) const;
  bool IsOffsetSideValid() const;  // the offset hasn't carried the surface across its axis

  CDtk3d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk3d_Surf> Clone() const override;
  std::unique_ptr<CDtk3d_SRevol> MirroredClone(const Dtk_Plane& plane) const;
  bool IsEqual(const CDtk3d_Abs& other, double tolerance) const override;  // not the profiles
  void Write(CDtkTools_BrepFile& file, int owners) const override;
  std::optional<CDtk3d_Axis3> GetPosition() const override;

  // Every point keeps its u: a mirror reverses the axis.
  void Scale(const Dtk_pnt& centre, double factor) override;
  void Translate(const Dtk_dir& vector) override;
  void Rotate(const Dtk_Axis& axis, double angle) override;
  void Mirror(const Dtk_Plane& plane) override;
  void Transform(const CDtk3d_Matrix& matrix) override;

  // On the axis Du is 1e-6 long, and points as it does next to it. Derivatives fail where the
  // profile runs along the axis, and order 3 with an offset.
  bool Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                double extraOffset = 0) const override;
  bool EvaluateRaw(CDtk3d_SurfPoint& at, const Dtk_2dpnt& uv, int order) const;  // the carrier
  double GetParamAspectRatio(const Dtk_2dpnt& uv) const override;

  // In u, and in v on a circle, an end that isn't above the start is a turn later, and more than a
  // turn is one. A circle that keeps off the axis takes the v range as its own.
  void SetRange(Along along, double from, double to) override;
  CDtk2d_Box GetParamBox(bool extended) const override;  // the extended one stops short of the axis
  CDtk2d_Box GetLimitedExtendedParamBox(double maxLength) const;
  Dtk_2dpnt ClampUParam(Dtk_2dpnt uv) const;  // into the u range; over the seam when it is closed
  CDtk3d_SampleCounts GetSampleCounts(const CDtk3d_SampleRequest& request) const override;
  // With rangesOnly the profile is prolonged along its end tangents.
  std::unique_ptr<CDtk3d_Surf> CloneExtended(const CDtk3d_Margins& margins, const Dtk_2dpnt& at,
                                             bool rangesOnly = false) const override;

  // Within 0.001 of the axis, u is the start's, or 0.
  CDtk3d_Inversion InvertPoint(const Dtk_pnt& point, std::optional<Dtk_2dpnt> start,
                               double tolerance, int order) const override;
  // Exact, but along v with an offset within 0.01. Null for a parallel on the axis.
  std::unique_ptr<CDtk3d_Curve> IsoCurve(Along fixed, double value, double from,
                                         double to) const override;
  std::unique_ptr<CDtk2d_Curve> ProjectCurve(const CDtk3d_Curve& curve, double tolerance,
                                             double precision) const override;

  // Zero unless the map carries the other's points over.
  CDtk3d_ParamMap GetParamMapTo(const CDtk3d_Surf& other) const override;
  std::optional<double> IsOffsetOf(const CDtk3d_Surf& other, double tolerance) const override;

 private:
  bool SnapProfileEndsToAxis();
  bool EvaluateOffset(CDtk3d_SurfPoint& at, const Dtk_2dpnt& uv, int order, double distance) const;
  double RoomBeyondEnd(double t, double sense) const;
  bool IsOnAxis(double t) const { return GetProfileRadialFrame(t).distance < cdtk::kTolerance; }
  double VOffAxis() const;
  void SetURange(double from, double to);
  void SetVRange(double from, double to);
  void SetArcRange(double from, double to);
  std::optional<CDtk3d_SurfPoint> FootInMeridian(const Dtk_pnt& point, double angle,
                                                 const std::optional<Dtk_2dpnt>& start,
                                                 double tolerance) const;
  std::optional<CDtk3d_SurfPoint> FootOnEitherSide(const Dtk_pnt& point,
                                                   const std::optional<Dtk_2dpnt>& start,
                                                   double tolerance) const;
  std::unique_ptr<CDtk3d_Curve> Meridian(double from, double to) const;

  CDtk3d_Axis1 m_axis;
};

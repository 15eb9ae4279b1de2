// A profile moved along a direction d: the point at (u, v) is C(v) + u d, and the normal d x C'(v).
//
// u has no seam. v has the profile's; on a circle or ellipse it has the period 2 pi, arcs too,
// unless d lies in their plane.
#pragma once

#include "cdtk/surfaces/swept/CDtk3d_ProfileSurf.h"

class CDtk3d_SExtrud final : public CDtk3d_ProfileSurf {
 public:
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kSExtrud;

  // u runs from 0 to the length. A direction that comes with its length is taken as it is.
  CDtk3d_SExtrud(const CDtk3d_Curve& profile, const Dtk_dir& direction, double length);
  CDtk3d_SExtrud(const CDtk3d_Curve& profile, const Dtk_dir& vector)
      : CDtk3d_SExtrud(profile, vector.GetNormalized(), vector.Norm()) {}
  CDtk3d_SExtrud(const CDtk3d_Curve& profile, const Dtk_pnt& from, const Dtk_pnt& to)
      : CDtk3d_SExtrud(profile, to - from) {}

  const Dtk_dir& Direction() const { return m_direction; }
  bool IsUFinite() const { return Range(kU).IsFinite(); }
  void SetProfile(const CDtk3d_Curve& curve) override;
  // For a straight profile that doesn't run along d: the frame, with the offset, whose Y runs along
  // the profile and whose Z is the normal.
  std::optional<CDtk3d_Axis3> GetPlane(double tolerance) const;

  CDtk3d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk3d_Surf> Clone() const override;
  bool IsEqual(const CDtk3d_Abs& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;
  std::optional<CDtk3d_Axis3> GetPosition() const override;  // at the profile's start

  void Scale(const Dtk_pnt& centre, double factor) override;  // a negative one leaves u falling
  void Translate(const Dtk_dir& vector) override;
  void Rotate(const Dtk_Axis& axis, double angle) override;
  void Mirror(const Dtk_Plane& plane) override;
  void Transform(const CDtk3d_Matrix& matrix) override;

  // With an offset, order 3 fails.
  bool Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                double extraOffset = 0) const override;
  Dtk_dir Normal(const Dtk_2dpnt& uv, bool unit = true) const override;  // always of length 1
  double GetParamAspectRatio(const Dtk_2dpnt& uv) const override;

  // v stays in [0, 2 pi] on circles and ellipses, and inside the knots of a closed NURBS curve.
  void SetRange(Along along, double from, double to) override;
  CDtk2d_Box GetParamBox(bool extended) const override;
  CDtk2d_Box GetParamBoxWithMargin(double margin) const;  // a length
  CDtk3d_SampleCounts GetSampleCounts(const CDtk3d_SampleRequest& request) const override;
  // With rangesOnly the profile is prolonged along its end tangents.
  std::unique_ptr<CDtk3d_Surf> CloneExtended(const CDtk3d_Margins& margins, const Dtk_2dpnt& at,
                                             bool rangesOnly = false) const override;
  // The copy whose NURBS profile is cut to the range; a plain copy for other profiles.
  std::unique_ptr<CDtk3d_SExtrud> CloneWithVRange(double from, double to) const;

  // On a planar profile the point is first moved along d into its plane.
  CDtk3d_Inversion InvertPoint(const Dtk_pnt& point, std::optional<Dtk_2dpnt> start,
                               double tolerance, int order) const override;
  // Exact, but within 0.01 when an offset surface's profile isn't square to d.
  std::unique_ptr<CDtk3d_Curve> IsoCurve(Along fixed, double value, double from,
                                         double to) const override;

  // Zero unless the map carries the other's points over.
  CDtk3d_ParamMap GetParamMapTo(const CDtk3d_Surf& other) const override;
  // Null unless the profile lies in a plane that is square to d.
  std::unique_ptr<CDtk3d_Surf> OffsetExact(double distance) const override;
  std::optional<double> IsOffsetOf(const CDtk3d_Surf& other, double tolerance) const override;
  // A ruled surface from the pull's origin to the farther end of the u range. The pull has to run
  // along d, unless the profile's plane is slanted: then d takes its place.
  std::unique_ptr<CDtk3d_Surf> MakeDraftSurface(const CDtk3d_Axis1& pull,
                                                double angle) const override;

 private:
  bool HasRoundProfile() const;
  void ScaleU(double factor);
  double Reach(double tolerance) const;
  std::optional<Dtk_Plane> SectionPlane() const;
  bool IsSquareToProfile() const;

  Dtk_dir m_direction;
};

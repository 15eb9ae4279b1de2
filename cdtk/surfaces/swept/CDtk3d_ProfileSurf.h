// What extrusions and surfaces of revolution share: u moves a profile, a curve of any kind of which
// the surface has a copy, and v is the profile's parameter.
//
// Moves keep every point's v, except where they change the profile's own parameters: scaling does
// that to a line, and the v range follows.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "cdtk/surfaces/CDtk3d_Surf.h"
#include "cdtk/surfaces/swept/OwnedCurve.h"

class CDtk3d_CNurbs;

class CDtk3d_ProfileSurf : public CDtk3d_Surf {
 public:
  const CDtk3d_Curve& Profile() const { return *m_profile; }
  // Range, bounds, seam and samples in v become those of the curve.
  virtual void SetProfile(const CDtk3d_Curve& curve) = 0;
  // A chain of Bezier pieces gets knots that follow its control polygon; the shape stays. False
  // for other profiles.
  bool ReparametrizeProfile();

  // Where a face on a NURBS profile should be split: where the curvature along u, at that u, or
  // else the length of the spans changes by more than the ratio. Without curvature and ratio: all
  // knots at which the profile may have a corner.
  std::vector<double> FindVSplitParameters(Dtk_Range range, double u, bool byCurvature,
                                           double ratio) const;

  // Unless rangesOnly, a line or NURBS profile becomes a NURBS curve over the box's v range, if
  // that isn't the exact box's. Points keep their parameters.
  std::unique_ptr<CDtk3d_Surf> CloneOnRange(const CDtk2d_Box& box,
                                            bool rangesOnly = false) const override;
  CDtk2d_Box GetExactParamBox() const override;  // the ranges, inside a NURBS profile's knots
  std::optional<Dtk_Range> KnotDomain(Along along) const override;
  std::optional<Dtk_2ddir> GetParamScaleFactors(double factor) const override;

 protected:
  explicit CDtk3d_ProfileSurf(const CDtk3d_Curve& profile) : m_profile(profile.Clone()) {}

  const CDtk3d_CNurbs* NurbsProfile() const;  // null for other kinds
  bool HasClosedNurbsProfile() const;
  // Where the profile has the point at v. A closed profile leads round, with a corner at its seam,
  // too: there the curve itself would go on straight.
  double ProfileParam(double v) const;
  // Whoever changes the profile does so through this.
  CDtk3d_Curve& ChangeProfile();
  void ReplaceProfile(const CDtk3d_Curve& curve);
  // Raises the count to what a NURBS profile needs for chords within the tolerance.
  int IntervalsForChords(int count, double tolerance) const;
  void ReadRangeFromProfile();  // with bounds, closure and step
  // Cuts a NURBS profile to what the range has inside its knots. False for other kinds.
  bool CutNurbsProfile(const Dtk_Range& range);
  // After the profile, whose range was `old`, has grown by the factor.
  void FollowProfileParameters(const Dtk_Range& old, double factor);
  // Stores the v range with its count. The grid stays when nothing has changed.
  void StoreVRange(const Dtk_Range& range);
  // Grows v from the exact box by lengths, prolonging the profile as far as that is needed. What
  // would pass a seam is a whole turn.
  void ExtendV(const Dtk_Range& exact, double before, double after, bool lineOnly);

  // The profile within 1e-7, kept until it changes.
  struct ProfileShape {
    std::optional<Dtk_Plane> plane;
    std::optional<Dtk_Axis> line;
  };
  const ProfileShape& ShapeOfProfile() const;
  // On the profile as far as the v range reaches.
  CDtk3d_Foot FootOnProfile(const Dtk_pnt& point, std::optional<double> start,
                            double tolerance) const;

 private:
  OwnedCurve m_profile;
  mutable std::optional<ProfileShape> m_shape;
  mutable std::shared_ptr<const CDtk3d_Curve> m_widened;  // the profile over a wider v range
};

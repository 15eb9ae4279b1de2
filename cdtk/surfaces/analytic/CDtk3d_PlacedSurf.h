// What planes, cylinders, cones, spheres and tori share: a formula in a frame, which stays
// right-handed under all moves. They can't be distorted, and points are inverted in closed form.
//
// After a move every point is the image of an old one, and the normal keeps its side. Parameters
// stay, but for two things: those that are lengths grow with the surface (GetParamScaleFactors),
// and a mirror or a negative factor turns one of them round (GetReverseParamMap).
//
// The range of an angle is held within one turn from 0. A request that lies wholly outside is first
// moved there by whole turns, and one without length asks for all there is.
#pragma once

#include <initializer_list>

#include "cdtk/curves/CDtk3d_Curve.h"
#include "cdtk/surfaces/CDtk3d_Surf.h"

class CDtk3d_PlacedSurf : public CDtk3d_Surf {
 public:
  const CDtk3d_Axis3& Position() const { return m_position; }  // of the carrier
  Dtk_Axis Axis() const { return {m_position.origin, m_position.Z}; }
  std::optional<CDtk3d_Axis3> GetPosition() const final { return m_position; }

  void Scale(const Dtk_pnt& centre, double factor) final;
  void Translate(const Dtk_dir& vector) final;
  void Rotate(const Dtk_Axis& axis, double angle) final;
  void Mirror(const Dtk_Plane& plane) final;
  void Transform(const CDtk3d_Matrix& matrix) final;

 protected:
  explicit CDtk3d_PlacedSurf(const CDtk3d_Axis3& position) : m_position(position) {}

  // A kind's share in the moves

  virtual void ScaleShape(double factor) = 0;  // above 0; radii, and ranges that are lengths
  virtual void RenewSampleCounts() {}          // after Scale
  virtual void TurnOver() = 0;  // makes the mirrored frame right-handed; the points stay

  void ScaleRange(Along along, double factor);     // bounds and period too
  void ReverseRange(Along along, double sum = 0);  // t becomes sum - t
  void SampleAsCircle(Along along, double radius, double turn = cdtk::kTwoPi);

  // Angles, or what stands for them

  struct AngleRule {
    Dtk_Range allowed{0, cdtk::kTwoPi};
    double turn = cdtk::kTwoPi;  // 0: the direction doesn't come round
    double radius = 1;           // a step that makes no way on it tells no count
    double across = 0;           // the other parameter, where closure is judged
    int fewestIntervals = 3, mostIntervals = cdtk::kMostIntervals;
  };
  static Dtk_Range IntoFirstTurn(double from, double to, double turn);
  void SetAngleRange(Along along, double from, double to, const AngleRule& rule);
  void InitWholeTurn(Along along, int intervals, double turn = cdtk::kTwoPi);
  // Grows the range by the margins, which are lengths on that radius; a turn or more is all there
  // is.
  void ExtendAngle(Along along, const CDtk3d_Margins& margins, double radius,
                   double turn = cdtk::kTwoPi);
  // Grown at both ends by half of what it lacks of a turn, as far as the first turn goes.
  Dtk_Range TowardsWholeTurn(Along along) const;
  CDtk3d_SampleCounts CountsOnCircles(const Dtk_2ddir& radii,
                                      const CDtk3d_SampleRequest& request) const;
  static int ArcCount(double span, double radius, const CDtk3d_SampleRequest& request);

  // Around the axis

  struct Spokes {
    Dtk_dir outwards, ahead;  // of length 1
  };
  Spokes SpokesAt(double angle) const;
  double AngleTo(const CDtk3d_Axis3& other) const;  // from X to the other's X, 0 to below 2 pi
  double SenseOf(const CDtk3d_Axis3& other) const;  // -1 when its Z runs against this one, else 1
  // What turns a tilt of the axis into a distance: the v range, if the tolerance isn't tiny.
  double Reach(double tolerance) const;

  // The ends of an inversion. An angle goes next to the start's, or else into the first turn.
  // The radius makes it a length: 1 where it is one already.
  double NearStart(Along along, double angle, double radius,
                   const std::optional<Dtk_2dpnt>& start) const;
  CDtk3d_Inversion Accepted(const Dtk_2dpnt& uv, int order) const;
  static CDtk3d_Inversion Refused(const std::optional<Dtk_2dpnt>& start);

  // The iso-curves that are lines, and circles about the axis. Null when that is a point.
  std::unique_ptr<CDtk3d_Curve> StraightIsoCurve(Along fixed, double value, double from,
                                                 double to) const;
  std::unique_ptr<CDtk3d_Curve> Parallel(Along fixed, double value, double from, double to,
                                         double leastRadius = cdtk::kTolerance) const;
  // The circle of constant v about a centre in the meridian's plane.
  std::unique_ptr<CDtk3d_Curve> Meridian(const Dtk_pnt& centre, double v, double from,
                                         double to) const;
  CDtk3d_Box BoxOfRims() const;  // of the parallels at the ends of v
  // A circle about the axis, seen on a plane across it: it turns about that plane's normal.
  std::unique_ptr<CDtk3d_Curve> OutlineCircle(const Dtk_Plane& plane, double radius,
                                              const std::optional<Dtk_Range>& angles) const;

  void WriteRecord(CDtkTools_BrepFile& file, int owners, std::initializer_list<double> sizes) const;

  CDtk3d_Axis3 m_position;

 private:
  void FollowFrame(double factor, bool isMirrored);
};

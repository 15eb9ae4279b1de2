// A torus: with t = u + phase and rho = r + offset, the point at (u, v) is
// centre + (R + rho cos t) (X cos v + Y sin v) - rho sin t Z.
//
// u goes round the tube, downwards from the outer equator, and a mirror turns it round. v goes
// about the axis, with the period 2 pi; its range may pass the seam where most of it lies beyond.
//
// A ring has the phase 0 until its seam is moved. A tube that reaches the axis has the phase -pi,
// and u ends on the axis in two boundaries that are points. It is the outer part when R is
// positive, and the lemon inside it when R is negative.
#pragma once

#include "cdtk/surfaces/analytic/CDtk3d_PlacedSurf.h"

class CDtk3d_Circle;

class CDtk3d_Torus final : public CDtk3d_PlacedSurf, public CDtk3d_Copies<CDtk3d_Torus> {
 public:
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kTorus;

  // The tube's radius comes first. Where the tube crosses the axis, u has no period and its natural
  // bounds lie there.
  CDtk3d_Torus(double minorRadius, double majorRadius, const CDtk3d_Axis3& position);
  // With these u always has the period 2 pi, and the bounds of a whole turn.
  static CDtk3d_Torus Periodic(double minorRadius, double majorRadius,
                               const CDtk3d_Axis3& position);
  CDtk3d_Torus(double minorRadius, double majorRadius, const Dtk_pnt& centre, const Dtk_dir& x,
               const Dtk_dir& y)
      : CDtk3d_Torus(Periodic(minorRadius, majorRadius, {centre, x, y})) {}
  CDtk3d_Torus(double minorRadius, double majorRadius, const Dtk_pnt& centre, const Dtk_dir& axis)
      : CDtk3d_Torus(Periodic(minorRadius, majorRadius, {centre, axis})) {}
  // The ranges start at 0; but u lies evenly about the outer equator when the tube reaches the
  // axis.
  CDtk3d_Torus(double minorRadius, double majorRadius, const CDtk3d_Axis3& position,
               const Dtk_2ddir& spans);
  // Whole, with the seams outside the part that the two arcs span.
  CDtk3d_Torus(const CDtk3d_Circle& profile, const CDtk3d_Circle& path);

  const Dtk_pnt& Centre() const { return m_position.origin; }
  double MinorRadius() const { return m_minor; }  // of the carrier
  double MajorRadius() const { return m_major; }
  double TubeRadius() const { return m_minor + m_offset; }
  double Phase() const { return m_phase; }
  void SetPhase(double phase);  // ranges and bounds stay, so they cover another part of the tube

  CDtk3d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk3d_Surf> Clone() const override;
  std::unique_ptr<CDtk3d_Surf> CloneExtended(const CDtk3d_Margins& margins, const Dtk_2dpnt& at,
                                             bool rangesOnly = false) const override;
  std::optional<CDtk3d_Analytic> AsAnalytic() const override;
  // The same set of points, with the axis in either sense.
  bool IsEqual(const CDtk3d_Abs& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;

  std::unique_ptr<CDtk3d_Surf> OffsetExact(double distance) const override;
  bool CanOffset(double wholeOffset) const override;
  std::optional<double> IsOffsetOf(const CDtk3d_Surf& other, double tolerance) const override;

  void SetRange(Along along, double from, double to) override;  // u ends at the axis
  // Extended: each range grown at both ends by half of what it lacks.
  CDtk2d_Box GetParamBox(bool extended) const override;
  CDtk3d_ParamMap GetParamMapTo(const CDtk3d_Surf& other) const override;
  double GetParamAspectRatio(const Dtk_2dpnt& uv) const override;  // 1 on the axis
  CDtk3d_SampleCounts GetSampleCounts(const CDtk3d_SampleRequest& request) const override;
  CDtk3d_Box ComputeBoundingBox() const override;

  // On the axis Dv is 1e-6 long, so that it has a direction. A tube without width has points, but
  // no derivatives.
  bool Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                double extraOffset = 0) const override;
  Dtk_dir Normal(const Dtk_2dpnt& uv, bool unit = true) const override;  // always of length 1
  // Refuses nothing unless the tube is thinner than the tolerance. A point of the axis gets the
  // start's v, else 0, and goes to where the tube crosses the axis, if it does. The centre of a
  // ring gets u = 0.
  CDtk3d_Inversion InvertPoint(const Dtk_pnt& point, std::optional<Dtk_2dpnt> start,
                               double tolerance, int order) const override;

  std::unique_ptr<CDtk3d_Curve> IsoCurve(Along fixed, double value, double from,
                                         double to) const override;
  // Seen along the axis: the outer and the inner circle. Square to it: two lines and two circles.
  // From elsewhere nothing.
  Curves Outline(const Dtk_Plane& plane, bool keepRange, double tolerance) const override;

 private:
  CDtk3d_Torus(const CDtk3d_Axis3& position, double minorRadius, double majorRadius);  // no ranges

  bool IsRing() const;
  int IntervalsOfTurn(Along along) const;
  void InitRanges(const Dtk_2ddir& spans, std::optional<int> fewestIntervals);
  Dtk_Range AllowedTubeRange() const;
  double ParallelRadius(double u) const;
  bool HasAxisOf(const CDtk3d_Torus& other, double tolerance) const;
  void ScaleShape(double factor) override;
  void RenewSampleCounts() override;
  void TurnOver() override;

  double m_minor, m_major, m_phase = 0;
};

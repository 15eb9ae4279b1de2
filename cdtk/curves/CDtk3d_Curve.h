// A curve in space: a range of a carrier (line, conic or NURBS curve), perhaps moved sideways.
//
// With an offset d and its direction R, the point at t is C(t) + d * unit(R x C'(t)); everything
// here speaks of that curve unless it says "carrier". Curves that are handed back are new and the
// caller's; null is failure. Length and box are kept until the curve changes.
#pragma once

#include <memory>
#include <optional>
#include <span>

#include "cdtk/base/CDtk3d_Abs.h"
#include "cdtk/base/CDtk3d_Axis.h"
#include "cdtk/base/CDtk3d_Box.h"
#include "cdtk/base/CDtk_CurveState.h"
#include "cdtk/base/CurveValues.h"

class CDtk2d_Curve;
class CDtk3d_Circle;
class CDtk3d_CNurbs;
class CDtk3d_Line;
class CDtk3d_Surf;

// How a curve is prolonged. With a surface and the curve's pcurve, the new ends lie on it.
struct CDtk3d_Extension {
  bool lineOnly = false;
  const CDtk2d_Curve* pcurve = nullptr;
  const CDtk3d_Surf* surface = nullptr;
  Beyond beyond = Beyond::kStraight;
};

// A whole circle: centre + radius * (X cos t + Y sin t).
struct CDtk3d_CircleData {
  Dtk_pnt centre;
  Dtk_dir X, Y;
  double radius = 0;
};

class CDtk3d_Curve : public CDtk3d_Abs, public CDtk_CurveState {
 public:
  using Point = Dtk_pnt;
  using Vector = Dtk_dir;

  virtual std::unique_ptr<CDtk3d_Curve> Clone() const = 0;
  // Range, period, flags and offset, too. IsSameGeometry asks for carrier, sense and offset only.
  bool IsEqual(const CDtk3d_Abs& other, double tolerance) const override;
  virtual bool IsSameGeometry(const CDtk3d_Curve& other, double tolerance) const;
  void Write(CDtkTools_BrepFile& file, int owners) const override;

  // Range and offset

  bool IsClosed() const { return m_closed; }
  // The part from t1 to t2, or between the feet of two points. On a periodic carrier a t2 below t1
  // means the way over the seam, and equal values the whole turn; elsewhere the order doesn't
  // matter. The points stay where they are, but may get other parameters.
  virtual void SetRange(double t1, double t2) = 0;
  virtual void SetLimits(const Dtk_pnt& first, const Dtk_pnt& last) = 0;
  // The same points from the old end to the old start; the range may change.
  virtual void Reverse() = 0;

  const Dtk_dir& OffsetDirection() const { return m_offsetDirection; }  // of length 1 once set
  void SetOffset(double distance, const Dtk_dir& direction);  // a zero direction changes nothing
  // Moves the curve farther sideways. Lines and circles take that into their carriers.
  virtual void Offset(double distance, const Dtk_dir& direction);

  // Evaluation

  // The point and its derivatives up to the order, 0 to 3. Parameters outside the range are
  // welcome.
  virtual bool Evaluate(CDtk3d_CurvePoint& at, double t, int order, Beyond beyond = {}) const = 0;
  std::optional<CDtk3d_CurvePoint> EvaluateD1(double t) const { return Evaluated(t, 1); }
  std::optional<CDtk3d_CurvePoint> EvaluateD2(double t) const { return Evaluated(t, 2); }
  std::optional<CDtk3d_CurvePoint> EvaluateD3(double t) const { return Evaluated(t, 3); }
  // These give whatever a failed evaluation left.
  Dtk_pnt PointAt(double t, Beyond beyond = {}) const;
  Dtk_dir DerivativeAt(double t, Beyond beyond = {}) const;
  Dtk_pnt StartPoint() const { return PointAt(m_start); }
  Dtk_pnt EndPoint() const { return PointAt(m_end); }
  // From the carrier's values, filled one order further, to the curve's, up to D2. Nothing changes
  // where the tangent vanishes or runs along the offset's direction.
  void ApplyOffset(CDtk3d_CurvePoint& at, int order) const;

  double CurvatureAt(double t) const;  // 0 without a tangent
  struct Frenet {
    Dtk_pnt point;
    Dtk_dir tangent, normal, binormal;
    double curvature = 0;
  };
  std::optional<Frenet> FrenetFrame(double t) const;

  // Size

  // Holds the curve, not always tightly. Not valid for an unbounded curve.
  const CDtk3d_Box& GetBoundingBox() const;
  virtual CDtk3d_Box ComputeBoundingBox() const = 0;
  // Measured along chords that stray by the tolerance at most; kUnbounded for an unbounded curve.
  double GetLength(double tolerance) const;
  void ComputeLength(double tolerance) const;  // anew, for GetLength
  virtual bool IsDegenerate() const;           // it is one point

  // Points from t1 to t2 whose chords stray from the curve by the tolerance at most, in their
  // middles; at inflections, after 200 points, and at cusps, by more. None without two ends, and on
  // a NURBS curve that is one point.
  CDtk3d_Samples Discretize(double t1, double t2, double tolerance, Beyond beyond = {}) const;
  struct Chords {
    double length = 0;
    int count = 0;  // of points; with wantSmallestStep, as many as the smallest step would give
  };
  Chords ChordLength(double t1, double t2, bool wantSmallestStep, double tolerance) const;
  virtual double ArcLength(double t1, double t2, double tolerance) const;  // negative when t1 > t2
  // Backwards for a negative length; past an end at the speed there, or over the seam.
  virtual double ParamAtLength(double t0, double length, double tolerance) const;
  Dtk_pnt GetMidPoint() const;  // of a NURBS curve by length, else by parameter

  // Points onto the curve

  // The foot may lie outside the range. A start value leads to a foot near it; the search ends with
  // the first point that is within the tolerance of the given one.
  virtual CDtk3d_Foot ProjectPoint(const Dtk_pnt& point, std::optional<double> start,
                                   double tolerance) const;
  virtual double ParamOfPoint(const Dtk_pnt& point) const;  // an end when within 1e-7 of it
  double SampleParamOfPoint(const Dtk_pnt& point, double tolerance) const;  // coarse
  // Positive on the left, seen from where the normal points. 0 when no foot is found.
  double SignedDistance(const Dtk_pnt& point, const Dtk_dir& normal) const;
  // At the ends and at nine points between them.
  double MaxDeviation(const CDtk3d_Curve& other, bool sameSense) const;

  // Two functions that are 0 at a foot: (point - P) . D1, and the same of unit vectors, negated.
  static CDtk_NewtonTerms FootPointTerms(const Dtk_pnt& point, const CDtk3d_CurvePoint& at);
  static CDtk_NewtonTerms DirectionTangentTerms(const Dtk_pnt& point, const CDtk3d_CurvePoint& at);
  // The foot of a point, or where the tangent is square to a direction.
  CDtk3d_Foot ProjectPointOrDirection(double start, const Dtk_pnt& target, bool isDirection,
                                      double tolerance) const;
  // Where the tangent runs through a point, or along a direction.
  CDtk3d_Foot TangentPoint(double start, const Dtk_pnt& target, bool isDirection,
                           double tolerance) const;

  // A point on this curve and one on another, by how the line between them meets each. A tangent
  // to one curve only has to be that of this curve.

  enum class Meets { kTangent = 1, kPerpendicular = 2 };
  struct PairConditions {
    Meets first, second;
  };
  struct ParamPair {
    double first = 0, second = 0;
  };
  struct PointPair {
    ParamPair t;
    Dtk_pnt first, second;
    bool found = false;  // also where the curves come within the tolerance of each other
  };
  PointPair SolvePointPair(const CDtk3d_Curve& other, PairConditions conditions,
                           std::optional<ParamPair> start, double tolerance) const;
  ParamPair GuessPointPair(const CDtk3d_Curve& other, PairConditions conditions) const;  // coarse
  ParamPair ParamNearestToLine(const CDtk3d_Line& line) const;                           // coarse

  // Shape and comparison. Hyperbolas and parabolas have none of these shapes.

  std::optional<Dtk_Axis> IsStraight(double tolerance) const;
  std::optional<Dtk_Plane> IsPlanar(double tolerance) const;
  bool IsInPlane(const Dtk_Plane& plane, double tolerance) const;  // tilted by less than 0.001
  std::optional<CDtk3d_CircleData> IsCircle(double tolerance) const;
  // The ends agree within the first tolerance; they and nine inner points also within the second,
  // a quarter of the length, and 1. Closed curves need the same seam.
  CDtk_Coincidence IsCoincident(const CDtk3d_Curve& other, double endTolerance,
                                double midTolerance) const;
  bool IsSameSense(const CDtk3d_Curve& other) const;  // of curves that are known to coincide
  struct Overlap {
    Dtk_Range onThis, onOther;  // both rise
    bool sameSense = true;
  };
  // One common stretch that ends in ends or seams of the curves, checked at nine inner points.
  std::optional<Overlap> GetOverlap(const CDtk3d_Curve& other, double tolerance) const;

  // New curves

  // The curve of the x and y coordinates, for a curve that lies in a plane z = constant.
  virtual std::unique_ptr<CDtk2d_Curve> Make2d() const = 0;
  // The image on a plane, along the direction or else along the normal. Null when that is a point.
  virtual std::unique_ptr<CDtk3d_Curve> Project(
      const CDtk3d_Axis1& plane, const std::optional<Dtk_dir>& direction = {}) const = 0;
  std::vector<std::unique_ptr<CDtk3d_Curve>> ProjectOnPlane(const Dtk_Plane& plane) const override;

  // One curve along this one and then along `next`, which starts where this one ends.
  virtual std::unique_ptr<CDtk3d_Curve> Join(const CDtk3d_Curve& next) const;
  static std::unique_ptr<CDtk3d_Curve> JoinGeneric(const CDtk3d_Curve& first,
                                                   const CDtk3d_Curve& next, bool samplingOnly,
                                                   double tolerance);
  // Longer by these lengths; negative ones shorten.
  virtual std::unique_ptr<CDtk3d_Curve> Extend(double atStart, double atEnd,
                                               const CDtk3d_Extension& how = {}) const;
  // The NURBS form, cut and prolonged to a range of that form's parameters.
  std::unique_ptr<CDtk3d_CNurbs> ExtendAsNurbs(double t1, double t2, Beyond beyond = {}) const;
  // A cubic without offset that has this curve's points and derivatives at its samples.
  std::unique_ptr<CDtk3d_CNurbs> ApproximateNurbs(double tolerance) const;
  // The line or circle that a NURBS curve is, within no more than 1e-5 unless `loose`.
  std::unique_ptr<CDtk3d_Curve> Simplify(double tolerance, bool loose) const;

  // The simplest curve through the points: a line, from eight points on an arc, else a NURBS curve.
  // There is a tangent for each point; one shorter than 0.01 is missing. With `approximate`, a
  // curve that passes more than 15 points within 0.01 will do.
  static std::unique_ptr<CDtk3d_Curve> MakeThroughPoints(std::span<const Dtk_pnt> points,
                                                         std::span<const Dtk_dir> tangents,
                                                         bool allowLine, bool approximate = true);
  // A tangent takes the place of the point next to its end. Long lists become poles: above 70
  // points, and with a tangent above 150.
  static std::unique_ptr<CDtk3d_Curve> MakeThroughPointsWithEndTangents(
      std::span<const Dtk_pnt> points, int maxOrder, bool allowLine,
      const std::optional<Dtk_dir>& startTangent, const std::optional<Dtk_dir>& endTangent);
  // From six points on, those next to the ends aren't looked at. The tolerance on the radius is a
  // part of it.
  static std::unique_ptr<CDtk3d_Circle> MakeCircleThroughPoints(std::span<const Dtk_pnt> points,
                                                                double tolerance);

 protected:
  // Whatever changes shape, range or offset calls this. A class that keeps more drops that, too.
  virtual void DropCaches();

  // The offset's share in the moves: each class calls these beside moving its carrier, whose points
  // and tangents become their images. They drop the caches.
  void ScaleOffset(double factor);
  void RotateOffset(const Dtk_dir& axis, double angle);
  void MirrorOffset(const Dtk_dir& normal);
  void TransformOffset(const CDtk3d_Matrix& matrix);

  bool HasSameOffset(const CDtk3d_Curve& other, double tolerance) const;

  // For a carrier that is straight along the unit direction: of a plane that holds the offset, too.
  Dtk_dir NormalAlongside(const Dtk_dir& direction) const;

  Dtk_dir m_offsetDirection;

 private:
  struct KeptLength {
    double value, tolerance;
  };

  std::optional<CDtk3d_CurvePoint> Evaluated(double t, int order) const;

  mutable std::optional<KeptLength> m_length;
  mutable CDtk3d_Box m_box;
};

// A curve in a plane, mostly in a surface's (u, v): a range of a carrier, perhaps moved sideways.
//
// An offset moves every point to the left of the direction of travel; everything here speaks of
// that curve unless it says "carrier". A pcurve knows its surface's periods: points that differ by
// whole ones are the same, and curves made from it take them over. Curves that are handed back are
// new and the caller's; null is failure.
#pragma once

#include <memory>
#include <optional>
#include <span>

#include "cdtk/base/CDtk2d_Abs.h"
#include "cdtk/base/CDtk2d_Box.h"
#include "cdtk/base/CDtk_CurveState.h"
#include "cdtk/base/CurveValues.h"

class CDtk2d_Line;
class CDtk3d_Curve;

// Summed over a loop that runs counter-clockwise, the terms along x (the integral of -y dx) give
// its area, and those along y (the integral of -x dy) the negative of it.
enum class AreaAxis { kX, kY };

class CDtk2d_Curve : public CDtk2d_Abs, public CDtk_CurveState {
 public:
  using Point = Dtk_2dpnt;
  using Vector = Dtk_2ddir;

  virtual std::unique_ptr<CDtk2d_Curve> Clone() const = 0;
  // Range, period, flags and offset, too. IsSameGeometry asks for carrier, sense and offset only.
  bool IsEqual(const CDtk2d_Abs& other, double tolerance) const override;
  virtual bool IsSameGeometry(const CDtk2d_Curve& other, double tolerance) const;
  void Write(CDtkTools_BrepFile& file, int owners) const override;
  // Of what defines it: 2 for a line, poles, nodes; 0 for a conic.
  virtual int GetPointCount() const { return 0; }

  // Periods, range and offset

  const Dtk_2ddir& Periods() const { return m_periods; }  // 0: none in that direction
  void SetPeriods(const Dtk_2ddir& periods) { m_periods = periods; }

  // Marked as closed, or its ends are whole periods apart on a surface that has some. A line goes
  // by the mark alone, which says that it was given a range without length.
  bool IsClosed() const;
  bool IsMarkedClosed() const { return m_closed; }
  // The part from t1 to t2, or between the feet of two points. On a closed carrier a t2 below t1
  // means the way over the seam; elsewhere the order doesn't matter. The points stay where they
  // are, but may get other parameters. Here, equal ends only mark the curve as closed.
  virtual void SetRange(double t1, double t2);
  virtual void SetLimits(const Dtk_2dpnt& first, const Dtk_2dpnt& last);
  // The same points from the old end to the old start; the range may change.
  virtual void Reverse() = 0;

  // Moves the curve farther to the left. Lines and circles take that into their carriers. False,
  // and the curve as it was, when nothing would be left of it.
  virtual bool Offset(double distance);
  void SetOffset(double distance);

  // About the origin, the periods too. Circles and ellipses need factors of the same size.
  virtual void ScaleAxes(double sx, double sy) = 0;
  // Curves defined by points move their first or last one there, and leave it along the direction.
  // The others stay.
  virtual void SetEndPointAndTangent(const Dtk_2dpnt& point, const Dtk_2ddir& direction,
                                     bool atStart);

  // Evaluation

  // The point and its derivatives up to the order, 0 to 3. With an offset D3 is the carrier's.
  virtual bool Evaluate(CDtk2d_CurvePoint& at, double t, int order, Beyond beyond = {}) const;
  // The same of the carrier.
  virtual bool EvaluateDerivsRaw(CDtk2d_CurvePoint& at, double t, int order,
                                 Beyond beyond = {}) const = 0;
  std::optional<CDtk2d_CurvePoint> EvaluateDerivs(double t, int order) const;
  std::optional<CDtk2d_CurvePoint> EvaluateD1(double t) const { return EvaluateDerivs(t, 1); }
  std::optional<CDtk2d_CurvePoint> EvaluateD2(double t) const { return EvaluateDerivs(t, 2); }
  std::optional<CDtk2d_CurvePoint> EvaluateD3(double t) const { return EvaluateDerivs(t, 3); }
  // These give whatever a failed evaluation left.
  Dtk_2dpnt PointAt(double t, Beyond beyond = {}) const;
  Dtk_2ddir TangentAt(double t, Beyond beyond = {}) const;  // the first derivative
  Dtk_2dpnt StartPoint() const { return PointAt(m_start); }
  Dtk_2dpnt EndPoint() const { return PointAt(m_end); }
  // From the carrier's values, filled one order further, to the curve's, up to D2. Nothing changes
  // where the tangent vanishes.
  void ApplyOffset(CDtk2d_CurvePoint& at, int order) const;

  struct Bend {
    Dtk_2ddir normal;               // to the left, as long as the first derivative
    double curvature = kUnbounded;  // positive to the left; kUnbounded without a tangent
  };
  Bend NormalAt(double t) const;

  // Size

  // Holds the curve, not always tightly. Not valid for an unbounded conic.
  virtual CDtk2d_Box ComputeBoundingBox() const = 0;
  CDtk2d_Box ComputeBoundingBoxBySampling(double tolerance) const;
  // The curve's share in the area of a loop, with coordinates counted from the reference.
  virtual double AreaIntegral(const Dtk_2dpnt& reference, AreaAxis axis) const = 0;
  double GetLength(double tolerance) const;  // kUnbounded for an unbounded curve
  double LengthTo(double t, double tolerance) const;
  virtual double ArcLength(double t1, double t2, double tolerance) const;

  // Points from t1 to t2 whose chords stray by about the tolerance at most, as far as steps of that
  // part of the range allow (mostly cdtk::kSmallestStepPart). None without two ends.
  CDtk2d_Samples Discretize(double t1, double t2, double chordTolerance,
                            double minStepFraction) const;
  // The last step is from half a step to one and a half long.
  CDtk2d_Samples DiscretizeByLength(double t1, double t2, double stepLength, double chordTolerance,
                                    double minStepFraction) const;
  // At equal steps, none when these are below 1e-7. A NURBS polyline gives its corners instead.
  std::vector<Dtk_2dpnt> SamplePoints(double t1, double t2, int count) const;

  // Points onto the curve

  // The foot may lie outside the range.
  virtual CDtk2d_Foot ProjectPoint(const Dtk_2dpnt& point, std::optional<double> start) const;
  virtual double ParamOfPoint(const Dtk_2dpnt& point) const;
  virtual double ApproxParamOfPoint(const Dtk_2dpnt& point) const;  // coarse
  // ParamOfPoint; a curve of nodes also gets a node there, at the hint when that lies inside.
  virtual double InsertPoint(const Dtk_2dpnt& point, const Dtk_2ddir& tangent, double hint);
  static CDtk_NewtonTerms ProjectionNewtonTerms(const Dtk_2dpnt& point,
                                                const CDtk2d_CurvePoint& at);

  // Shape and comparison

  std::optional<Dtk_2dAxis> IsStraight(double tolerance) const;
  // At the ends and at nine points between them; the other may lie whole periods away.
  CDtk_Coincidence IsCoincident(const CDtk2d_Curve& other, double tolerance) const;
  struct IsoLine {
    bool constantU = false;
    double value = 0;         // of the parameter that is constant
    double from = 0, to = 0;  // of the other one
  };
  std::optional<IsoLine> IsIsoLine() const;
  // Whether it is straight and runs where that parameter is a or b, or whole periods from them.
  bool IsOnIsoBoundary(bool constantU, double a, double b) const;

  // New curves

  virtual std::unique_ptr<CDtk3d_Curve> Make3d() const = 0;  // the same curve in the plane z = 0
  // One curve along this one and then along `next`, which starts where this one ends or whole
  // periods from there.
  virtual std::unique_ptr<CDtk2d_Curve> Join(const CDtk2d_Curve& next) const;
  static std::unique_ptr<CDtk2d_Curve> JoinGeneric(const CDtk2d_Curve& first,
                                                   const CDtk2d_Curve& next, bool samplingOnly,
                                                   double tolerance);
  std::unique_ptr<CDtk2d_Line> MakeLineIfStraight(double tolerance) const;
  // A line or a polygon.
  static std::unique_ptr<CDtk2d_Curve> MakeThroughPoints(std::span<const Dtk_2dpnt> points,
                                                         bool allowLine);

 protected:
  // Whatever changes shape, range or offset calls this; for classes that keep something.
  virtual void DropCaches() {}

  // The share of offset and periods in the moves: each class calls these beside moving its carrier.
  // They drop the caches. Unequal factors scale the offset by the size of the first.
  void ScaleOffsetAndPeriods(double factor);
  void ScaleOffsetAndPeriods(double sx, double sy);
  void TransformOffsetAndPeriods(const CDtk2d_Matrix& matrix);

  // Gives the same curve in space this one's count of samples and its offset.
  std::unique_ptr<CDtk3d_Curve> FinishMake3d(std::unique_ptr<CDtk3d_Curve> carrier) const;

  Dtk_2ddir m_periods;

 private:
  // This carrier up to the end of `next`; null unless that runs along it.
  std::unique_ptr<CDtk2d_Curve> ProlongedOver(const CDtk2d_Curve& next) const;
};

// The AreaIntegral of a straight piece.
double ChordAreaIntegral(const Dtk_2dpnt& from, const Dtk_2dpnt& to, const Dtk_2dpnt& reference,
                         AreaAxis axis);

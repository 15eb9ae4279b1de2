// What CDtk3d_CNurbs and CDtk2d_CNurbs have in common: a NURBS shape (see NurbsShape.h), and the
// range, marks and offset of a curve on it.
//
// The range is the knot range, with two exceptions. A periodic curve may start anywhere in it and
// then ends a period later, over the seam. And an open curve may be given a range that reaches
// beyond its knots. Whoever wants poles that run from the start to the end takes ShapeOverRange.
//
// A curve is closed when its end poles meet, and periodic when its knots are, or when it is closed
// and its end legs differ by less than 37 degrees. The period of other curves is 0.
//
// An operation that answers false, or is given numbers that aren't finite, changes nothing.
#pragma once

#include <cmath>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "cdtk/curves/CDtk3d_Curve.h"
#include "cdtk/curves2d/CDtk2d_Curve.h"
#include "cdtk/nurbs/NurbsKnots.h"
#include "cdtk/nurbs/NurbsShape.h"

class NearestPointOnCurve;

template <class Curve>
class CDtk_NurbsCurve : public Curve {
 public:
  using Point = typename Curve::Point;
  using Vector = typename Curve::Vector;
  using NurbsShape = CDtk_NurbsShape<Point>;
  using NurbsData = CDtk_NurbsData<Point>;

  // The carrier

  const NurbsShape& Shape() const { return m_shape; }
  int PoleCount() const { return m_shape.PoleCount(); }
  int Order() const { return m_shape.Order(); }
  bool IsRational() const { return m_shape.IsRational(); }
  // An index outside the poles means the nearest end.
  const Point& GetPole(int index) const { return m_shape.Pole(index); }
  double GetWeight(int index) const { return m_shape.Weight(index); }
  std::span<const double> GetKnots() const { return m_shape.Knots(); }
  double GetStartParameter() const { return m_shape.KnotStart(); }  // of the knot range
  double GetEndParameter() const { return m_shape.KnotEnd(); }
  bool IsParameterInKnotRange(double t) const;  // or less than 1e-7 outside

  // Clamped, with the range as its knot range and the same parameters. Nothing only where that
  // can't be had: a polynomial that runs through infinity, a range without an end.
  std::optional<NurbsShape> ShapeOverRange(Beyond beyond = {}) const;

  // The second opinion on a foot that a search gave, at that distance from the point: unless they
  // are one, a nearer point of the knot range takes its place. With an offset that is looked for
  // from the carrier's foot on, and may be missed.
  CDtk_Foot<Point> NearerFoot(const Point& point, CDtk_Foot<Point> foot, double distance) const;

  // Setting it. The offset stays; the marks follow the poles, and the range follows new knots.

  void SetShape(NurbsShape shape);
  bool Init(NurbsData data);  // false for what CDtk_NurbsShape::Make refuses
  // So many poles at the origin, on uniform knots. False for fewer than the order.
  bool Allocate(int poleCount, int order, CDtk_NurbsForm form = {});
  bool SetKnots(std::span<const double> knots);  // none: uniform ones
  void MakeUniformKnots(bool periodic);          // over [0, 1]
  bool SetPoles(std::span<const Point> poles);
  bool SetWeights(std::span<const double> weights);
  void SetPole(const Point& pole, int index);  // an index outside the poles changes nothing
  void SetWeight(double weight, int index);
  void UpdateState();        // periodic or not, from the closed mark and the poles
  void UpdateSampleCount();  // from the numbers of poles

  // Knots and parameters

  void NormalizeToPoleCount();  // the knot range becomes [0, pole count]
  // Knots that count as one (see GroupKnots) are also made equal in the curve, if it stays sound.
  DistinctKnots GetDistinctKnots(double tolerance);
  // Periodic knots become clamped ones. Points, parameters and marks stay.
  void MakeNonPeriodic();
  // For a chain of Bezier pieces: the same curve over [0, pole count], which the pieces share as
  // they share the control polygon. False for other curves.
  bool ReparametrizeSegmentsByPolygon();

  // Cutting. Afterwards the knot range is the range, where that lay inside it. The points keep
  // their parameters, or over the seam those of the next turn; but a range too short to be cut
  // (1e-5, less on a knot range below 1) leaves a straight curve over [0, 1], without offset.
  // Only a periodic curve is cut over its seam: a closed one with a corner there takes its limits
  // in rising order, like an open one. A caller who wants that way joins the two parts. But points
  // a hundredth of the curve or less beyond the seam are reached in the order that they are given.

  void SetRange(double t1, double t2) override;
  void SetLimits(const Point& first, const Point& last) override;
  // Also puts the poles at the cuts on the given points, unless the curve has an offset. In space
  // so it does with an end that isn't cut. A periodic curve keeps its knot range for a whole turn.
  void Restrict(double t1, const Point& first, double t2, const Point& last);
  // Keeps the poles from one to another of a clamped curve, which passes through them at t1 and t2.
  bool KeepPoleRange(int first, int last, double t1, double t2);

  // Changing it

  void Reverse() override;  // t becomes the sum of the knot range's ends less t, or a period more
  void Translate(const Vector& vector) override;

  void Write(CDtkTools_BrepFile& file, int owners) const override;

 protected:
  static constexpr bool kInSpace = cdtk::kDimension<Point> == 3;

  explicit CDtk_NurbsCurve(NurbsShape shape) { SetShape(std::move(shape)); }

  bool SetShapeIfAny(std::optional<NurbsShape> shape);
  // Other tables for the same points at the same parameters: range and marks stay.
  void SetEquivalentShape(NurbsShape shape);
  // After knots have moved: ends of the range that were ends of the knot range stay so.
  void SetShapeUnderRange(NurbsShape shape);
  void StretchParameters(KnotRange knotRange);
  void SetClosed(bool closed);
  // Of the same curve in the other dimension; with its period, if it has one.
  void TakeRangeOf(const CDtk_CurveState& twin);
  // So that the first and the last pole are the ends of the curve.
  void ClampAtEnds();
  void SetEnd(const Point& point, const Vector& direction, bool atStart);

  // Marks and range stay.
  void MovePoles(const auto& imageOf) {
    NurbsData data = m_shape.Tables();
    for (Point& pole : data.poles) pole = imageOf(pole);
    if (auto moved = NurbsShape::Make(std::move(data))) m_shape = std::move(*moved);
    this->DropCaches();
  }

  template <class Box>
  Box BoxOfPoles() const {
    Box box;
    for (const Point& pole : m_shape.Poles()) box.AddPoint(pole);
    if (this->HasOffset()) box.Enlarge(std::abs(this->m_offset));
    return box;
  }

  NurbsShape m_shape;
  mutable std::shared_ptr<const NearestPointOnCurve> m_nearest;  // goes with the caches

 private:
  // A parameter, and the point that the curve shall have there.
  struct Limit {
    double t = 0;
    Point P;
  };
  struct Limits {
    Limit first, last;
  };

  bool ChangeTables(NurbsData data);
  void UpdateClosure();

  double ParameterLimit(double limit) const { return m_shape.ParameterLimit(limit); }
  Limit LimitAt(double t) const { return {t, this->PointAt(t)}; }
  double PeriodsAbove(double t) const;
  double SnappedToEnds(double t, double tolerance) const;
  bool AreOnePlace(double t1, double t2) const;
  void MakeStraight(const Point& from, const Point& to);
  void KeepWholeTurnFrom(double t);
  void KeepAllPoles(double t1, double t2);
  void PinEndPoles(const Limits& limits);
  Limits InRisingOrder(Limits limits) const;
  Point PoleFor(const Limit& limit) const;
  void Cut(const Limits& limits);
  void SetPart(NurbsShape part, const Limits& limits);
  Limits LimitsOfTwoPoints(const Point& first, const Point& last) const;
  Limits LimitsOfOnePoint(const Point& first, const Point& last) const;
  Limits SettledAtSeam(Limits limits);
  void SetLimitsWithoutRange(const Limits& limits);
};

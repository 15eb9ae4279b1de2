// An interval of a periodic parameter. Both ends lie between 0 and the period; a start beyond the
// end means that it runs through the seam. Parameters may be one period off, not more.
#pragma once

#include "include/tslib/IwExtent.h"

struct IwPeriodicOverlap;

class IwPeriodicExtent1d {
 public:
  IwPeriodicExtent1d() = default;
  explicit IwPeriodicExtent1d(double period) : m_max(period), m_period(period) {}  // full
  // Values out of range are reported, and stored all the same.
  IwPeriodicExtent1d(double start, double end, double period);
  IwStatus Set(double start, double end);

  double GetMin() const { return m_min; }
  double GetMax() const { return m_max; }
  bool IsFull() const { return m_isFull; }
  double GetLength() const;
  double WrapParameter(double t) const;
  double Evaluate(double fraction) const;
  bool Contains(double t) const;
  bool IsBeforeMidpoint(double t) const;
  bool IsAtEnd(double t, double tolerance) const;

  void Normalize();  // the seam is 0 as a start, and the period as an end
  void Shift(double distance);
  void Expand(double distance);
  void Reverse();
  enum class End { kStart, kEnd };
  bool ExtendTo(double t, End end);  // true when t was inside, or the extent has become full

  bool IsContainedIn(const IwPeriodicExtent1d& other) const;
  bool IsDisjoint(const IwPeriodicExtent1d& other) const;
  // Both are an error for disjoint extents.
  IwResult<IwPeriodicOverlap> Intersect(const IwPeriodicExtent1d& other) const;
  IwResult<IwPeriodicExtent1d> Union(const IwPeriodicExtent1d& other) const;

  void Dump() const { IwExtent1d{m_min, m_max}.Dump(); }

 private:
  double Tolerance() const { return IwZeroBeside(m_period); }
  double PeriodTolerance() const { return m_period * kIwZero; }
  bool IsAtSeam(double t) const { return t < Tolerance() || m_period - t < Tolerance(); }
  // Ends that only rounding has put in the wrong order are a point.
  bool RunsThroughSeam() const { return m_max - m_min <= -PeriodTolerance(); }
  bool HasEndsInRange() const;
  bool HasAtItsEnds(const IwPeriodicExtent1d& other) const;
  void Store(double start, double end);
  IwPeriodicExtent1d Piece(double start, double end) const;
  IwResult<IwPeriodicOverlap> IntersectTwice(const IwPeriodicExtent1d& other) const;

  double m_min = 0;
  double m_max = 0;
  double m_period = 0;
  bool m_isFull = true;
};

struct IwPeriodicOverlap {
  enum class Kind { kNone, kOnePiece, kOnePoint, kTwoPoints, kTwoPieces, kPieceAndPoint };

  Kind kind = Kind::kNone;
  IwPeriodicExtent1d first{};
  IwPeriodicExtent1d second{};
};

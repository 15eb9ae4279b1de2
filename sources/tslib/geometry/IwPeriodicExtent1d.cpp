/*
 * Handles ranges on a closed parameter circle, where 0 and the period are the same place and a
 * range may run through that seam. Store sets the ends and the flag for a full turn, and Piece
 * adds Normalize, which settles how an end at the seam is written. Containment is the base for the
 * disjointness test, the intersection and the union, which rule out simpler cases first. Two
 * ranges can meet in two separate pieces, unlike on a line.
 */
#include "sources/tslib/geometry/IwPeriodicExtent1d.h"

using enum IwStatus;
using enum IwPeriodicOverlap::Kind;

IwPeriodicExtent1d::IwPeriodicExtent1d(double start, double end, double period) : m_period(period) {
  Store(start, end);
  if (period < 0) IwReportStatus(kError);
  if (!HasEndsInRange()) IwReportStatus(kError);
}

IwStatus IwPeriodicExtent1d::Set(double start, double end) {
  // The ends are kept even when they are out of range and the answer is an error.
  Store(start, end);
  return HasEndsInRange() ? kSuccess : IwReportStatus(kDegenerate);
}

void IwPeriodicExtent1d::Store(double start, double end) {
  m_min = start;
  m_max = end;
  m_isFull = std::abs(m_period - (end - start)) < Tolerance();
}

bool IwPeriodicExtent1d::HasEndsInRange() const {
  const IwExtent1d range{0, m_period};
  return range.Contains(m_min) && range.Contains(m_max);
}

double IwPeriodicExtent1d::GetLength() const {
  if (m_isFull) return m_period;
  // With a period of 6, the range from 5 through the seam to 1 has the length 1 - 5 + 6 = 2.
  const double length = m_max - m_min + (RunsThroughSeam() ? m_period : 0);
  // Tiny lengths become exactly 0, so callers can recognize a point by comparing with 0.
  return std::abs(length) < PeriodTolerance() ? 0 : length;
}

double IwPeriodicExtent1d::WrapParameter(double t) const {
  if (std::abs(t) < PeriodTolerance()) return 0;
  if (std::abs(t - m_period) < PeriodTolerance()) return m_period;
  // Moves by one period at most: with a period of 6, -1 becomes 5 and 7 becomes 1, but 13 would
  // only become 7.
  return t < 0 ? t + m_period : t > m_period ? t - m_period : t;
}

double IwPeriodicExtent1d::Evaluate(double fraction) const {
  if (GetLength() == 0) return m_min;
  const double t = WrapParameter(m_min + fraction * GetLength());
  // The seam is answered as 0. With a period of 6, halfway from 5 to 1 is such a case.
  return t == m_period ? 0 : t;
}

bool IwPeriodicExtent1d::Contains(double t) const {
  if (m_isFull) return true;
  const auto isBetween = [&](double a, double b) {
    return t > a - Tolerance() && t < b + Tolerance();
  };
  if (RunsThroughSeam()) return isBetween(m_min, m_period) || isBetween(0, m_max);
  if (isBetween(m_min, m_max)) return true;
  // A range that starts at 0 also holds the period, and in the next line one that ends at the
  // period also holds 0.
  if (isBetween(m_period, m_period) && m_min < Tolerance()) return true;
  return std::abs(m_max - m_period) < Tolerance() && t < Tolerance();
}

bool IwPeriodicExtent1d::IsBeforeMidpoint(double t) const {
  return m_isFull || t <= (m_min + m_max - (RunsThroughSeam() ? m_period : 0)) / 2;
}

bool IwPeriodicExtent1d::IsAtEnd(double t, double tolerance) const {
  const auto isAt = [&](double end) {
    // The two values of the seam are a period apart but count as the same end. A full turn has no
    // ends.
    return std::abs(t - end) < std::max(Tolerance(), tolerance) || (IsAtSeam(t) && IsAtSeam(end));
  };
  return !m_isFull && (isAt(m_min) || isAt(m_max));
}

void IwPeriodicExtent1d::Normalize() {
  if (std::abs(m_period - (m_max - m_min)) < Tolerance()) m_isFull = true;
  // Must be known before the ends are rewritten, since that changes the length.
  const bool isPoint = GetLength() == 0;
  if (std::abs(m_min - m_period) < Tolerance()) {
    // A start at the seam is written as 0 and an end there as the period: with 6, the range 6 to 2
    // becomes 0 to 2, and 4 to 0 becomes 4 to 6.
    m_min = 0;
    if (isPoint) m_max = 0;
  }
  // A point at the seam must not become the whole period.
  if (!isPoint && std::abs(m_max) < Tolerance()) m_max = m_period;
}

void IwPeriodicExtent1d::Shift(double distance) {
  if (m_isFull) return;
  *this = Piece(WrapParameter(m_min + distance), WrapParameter(m_max + distance));
}

void IwPeriodicExtent1d::Expand(double distance) {
  // Must be tested before wrapping. With a period of 6, widening 1 to 2 by 3 would wrap to 4 and
  // 5, a short range instead of the full turn.
  if (GetLength() + 2 * distance > m_period - Tolerance()) return Store(0, m_period);
  *this = Piece(WrapParameter(m_min - distance), WrapParameter(m_max + distance));
}

void IwPeriodicExtent1d::Reverse() {
  // Negation turns the direction round, so the ends change places: with a period of 6, 1 to 2
  // becomes 4 to 5.
  if (!m_isFull) *this = Piece(WrapParameter(-m_max), WrapParameter(-m_min));
}

// True means that t was already inside or that the range now covers the full turn; a plain
// extension answers false.
bool IwPeriodicExtent1d::ExtendTo(double t, End end) {
  if (Contains(t)) return true;
  if (end == End::kEnd) {
    Store(m_min, t == 0 ? m_period : t);
  } else {
    Store(t == m_period ? 0 : t, m_max);
  }
  return m_isFull;
}

IwPeriodicExtent1d IwPeriodicExtent1d::Piece(double start, double end) const {
  // Built from the period alone, so the checks and reports of the constructor with ends are
  // bypassed.
  IwPeriodicExtent1d piece(m_period);
  piece.Store(start, end);
  piece.Normalize();
  return piece;
}

bool IwPeriodicExtent1d::HasAtItsEnds(const IwPeriodicExtent1d& other) const {
  return IsAtEnd(other.m_min, kIwZero) && IsAtEnd(other.m_max, kIwZero);
}

bool IwPeriodicExtent1d::IsContainedIn(const IwPeriodicExtent1d& other) const {
  if (m_isFull || other.m_isFull) return other.m_isFull;
  const auto isSame = [&](double a, double b) {
    return IwAreEqual(a, b) || (IsAtSeam(a) && IsAtSeam(b));
  };
  if (isSame(m_min, other.m_min) && isSame(m_max, other.m_max)) return true;
  // Holding both ends is necessary but not enough, as the middle may lie outside.
  if (!other.Contains(m_min) || !other.Contains(m_max)) return false;
  // Together the lengths make one turn, so the ranges may be complements that share both ends.
  // With a period of 6, 2 to 5 and 5 to 2 are such a pair, and only the middle, 3.5, shows it.
  if (std::abs(GetLength() + other.GetLength() - m_period) < 2 * PeriodTolerance()) {
    return other.Contains(Evaluate(0.5));
  }
  // If each holds both ends of the other, they overlap twice. With a period of 6, 4 to 2 isn't
  // inside 1 to 5, though 4 and 2 are.
  return !Contains(other.m_min) || !Contains(other.m_max);
}

bool IwPeriodicExtent1d::IsDisjoint(const IwPeriodicExtent1d& other) const {
  return !m_isFull && !other.Contains(m_min) && !other.Contains(m_max) &&
         !other.IsContainedIn(*this);
}

// Each holds both ends of the other.
IwResult<IwPeriodicOverlap> IwPeriodicExtent1d::IntersectTwice(
    const IwPeriodicExtent1d& other) const {
  if (!other.Contains(m_min) || !other.Contains(m_max)) return {kError};
  const auto piece = [&](double start, double end, bool isPoint) {
    // A point uses its start twice, because ends that differ by rounding in the wrong order could
    // pass for almost a full turn.
    return Piece(start, isPoint ? start : end);
  };
  const bool touchesAtStart = IsAtEnd(other.m_max, kIwZero);
  const bool touchesAtEnd = IsAtEnd(other.m_min, kIwZero);
  const IwPeriodicExtent1d atStart = piece(m_min, other.m_max, touchesAtStart);
  const IwPeriodicExtent1d atEnd = piece(other.m_min, m_max, touchesAtEnd);
  // The piece comes before the point, whichever end touches.
  if (touchesAtStart) return {kSuccess, {kPieceAndPoint, atEnd, atStart}};
  return {kSuccess, {touchesAtEnd ? kPieceAndPoint : kTwoPieces, atStart, atEnd}};
}

IwResult<IwPeriodicOverlap> IwPeriodicExtent1d::Intersect(const IwPeriodicExtent1d& other) const {
  if (IsDisjoint(other)) return {kError};
  if (IsContainedIn(other)) return {kSuccess, {kOnePiece, *this}};
  if (other.IsContainedIn(*this)) return {kSuccess, {kOnePiece, other}};
  // Neither contains the other here, so ranges with common ends are complements and share just
  // those two points.
  if (HasAtItsEnds(other))
    return {kSuccess, {kTwoPoints, Piece(m_min, m_min), Piece(m_max, m_max)}};

  const bool holdsStart = Contains(other.m_min);
  const bool holdsEnd = Contains(other.m_max);
  if (holdsStart && holdsEnd) return IntersectTwice(other);
  // What remains is a plain overlap, where each range holds one end of the other, at opposite
  // sides. Other combinations are refused.
  if (holdsStart == holdsEnd || other.Contains(m_min) != holdsEnd ||
      other.Contains(m_max) != holdsStart) {
    return {kError};
  }
  const IwPeriodicExtent1d piece(holdsStart ? other.m_min : m_min, holdsEnd ? other.m_max : m_max,
                                 m_period);
  // Ranges that meet only at the seam, such as 4 to 6 and 0 to 2 with a period of 6, give the ends
  // 0 and 6. That looks like a full turn but is one point.
  if (piece.m_isFull) return {kSuccess, {kOnePoint, Piece(0, 0)}};
  return {kSuccess, {piece.GetLength() == 0 ? kOnePoint : kOnePiece, piece}};
}

IwResult<IwPeriodicExtent1d> IwPeriodicExtent1d::Union(const IwPeriodicExtent1d& other) const {
  const IwPeriodicExtent1d full(m_period);
  if (IsDisjoint(other)) return {IwReportStatus(kError), *this};
  if (IsContainedIn(other)) return {kSuccess, other};
  if (other.IsContainedIn(*this)) return {kSuccess, *this};
  // Neither lies inside the other, so holding both ends means that the two close the circle.
  if (Contains(other.m_min) && Contains(other.m_max)) return {kSuccess, full};
  if (Contains(other.m_min)) return {kSuccess, {m_min, other.m_max, m_period}};
  return {kSuccess, {other.m_min, m_max, m_period}};
}

/*
 * Compares, folds, projects and transforms points and vectors of a plane whose axes may each have
 * a period. The periodic work is done one coordinate at a time by the helpers at the top, which
 * the methods call with the matching components of point, target and periods. Some helpers step by
 * single periods and others go straight to the nearest turn, so they differ in reach and in what
 * they do at half a period. An axis without a period passes through them unchanged.
 */
#include "cdtk/base/Dtk_2dpnt.h"

#include <ostream>

#include "cdtk/base/CDtk2d_Matrix.h"
#include "cdtk/base/Tolerances.h"
#include "cdtk/surfaces/CDtk3d_Surf.h"
#include "numeric/PeriodicValue.h"

using cdtk::kTolerance;

namespace {

// A value that needs more is not meant to be in the period at all.
constexpr int kMostShifts = 100;

double ShiftedInto(double value, double low, double high, double period) {
  // A range narrower than the period may hold no turn of the value: 0.7 with period 1 and range 0
  // to 0.5 goes down to -0.3 and back up to 0.7. A value within kTolerance outside the range stays
  // where it is.
  if (period <= kTolerance) return value;
  for (int i = 0; i < kMostShifts && value > high + kTolerance; ++i) value -= period;
  for (int i = 0; i < kMostShifts && value < low - kTolerance; ++i) value += period;
  return value;
}

// What is left beyond whole periods, with the value's sign. A hair less than a period is none.
double Rest(double value, double period, double tolerance) {
  if (period <= 0) return value;
  const double rest = std::fmod(value, period);
  return std::abs(rest) > period - tolerance ? 0 : rest;
}

double Shortest(double value, double period, double tolerance) {
  // Up to half a period the value is returned untouched, however small; the tolerance applies to
  // what remainder leaves of longer ones. With period 10, 7 becomes -3, and a hair over 10 becomes
  // 0.
  if (period <= 0 || std::abs(value) <= period / 2) return value;
  const double rest = std::remainder(value, period);
  return std::abs(rest) < tolerance ? 0 : rest;
}

double WithinHalfPeriod(double value, double target, double period) {
  const double rest = Rest(value - target, period, kTolerance);
  // The rest may be almost a whole period, so beyond half of one the turn on the other side is
  // nearer. Value 27, target 10 and period 10 leave 7, which gives 10 + 7 - 10 = 7.
  if (std::abs(rest) <= period / 2 + kTolerance) return target + rest;
  return target + rest - std::copysign(period, rest);
}

// How many times the difference holds the period; none when more than the tolerance is left over.
std::optional<double> WholePeriodsIn(double difference, double period, double tolerance) {
  // Without a period the count is 0, so the difference itself has to be within the tolerance.
  const double periods = period > 0 ? std::round(difference / period) : 0;
  if (std::abs(difference - periods * period) < tolerance) return periods;
  return std::nullopt;
}

}  // namespace

// Points

bool Dtk_2dpnt::IsEqualPerAxis(const Dtk_2dpnt& other, const Dtk_2ddir& tolerances) const {
  return std::abs(x - other.x) < tolerances.x && std::abs(y - other.y) < tolerances.y;
}

bool Dtk_2dpnt::IsEqualPeriodic(const Dtk_2dpnt& other, const Dtk_2ddir& periods,
                                double tolerance) const {
  // The optionals are tested, not their numbers: 0 periods apart is a match too.
  return WholePeriodsIn(x - other.x, periods.x, tolerance) &&
         WholePeriodsIn(y - other.y, periods.y, tolerance);
}

unsigned Dtk_2dpnt::CompareOnSurface(const CDtk3d_Surf* surface, const Dtk_2dpnt& other,
                                     double tolerance) const {
  if (!surface) return kSameParams;
  const Dtk_2ddir periods = surface->GetPeriods();
  const auto inU = WholePeriodsIn(x - other.x, periods.x, tolerance);
  const auto inV = WholePeriodsIn(y - other.y, periods.y, tolerance);
  if (!inU || !inV) return kDifferentPoints;
  unsigned seams = 0;
  if (*inU != 0) seams |= kPeriodsApartInU;
  if (*inV != 0) seams |= kPeriodsApartInV;
  // kSameParams stands alone; it is not combined with the seam bits.
  return seams != 0 ? seams : unsigned{kSameParams};
}

Dtk_2dpnt Dtk_2dpnt::Translated(const Dtk_2ddir& vector) const { return *this + vector; }

Dtk_2dpnt Dtk_2dpnt::Moved(const Dtk_2dpnt& from, const Dtk_2dpnt& to) const {
  return *this + (to - from);
}

Dtk_2dpnt Dtk_2dpnt::Transformed(const CDtk2d_Matrix& matrix) const {
  return x * matrix.GetColumn(0) + y * matrix.GetColumn(1);
}

Dtk_2dpnt Dtk_2dpnt::TransformedByTranspose(const CDtk2d_Matrix& matrix) const {
  return Transformed(matrix.Transposed());
}

Dtk_2dpnt Dtk_2dpnt::TransformAbout(const Dtk_2dpnt& centre, const CDtk2d_Matrix& m) const {
  // The difference is a Dtk_2ddir, so its own Transformed is called and a vector comes back to be
  // added to the centre.
  return centre + (*this - centre).Transformed(m);
}

Dtk_2dpnt Dtk_2dpnt::RotateAbout(const Dtk_2dpnt& centre, double angle) const {
  return TransformAbout(centre, CDtk2d_Matrix::Rotation(angle));
}

Dtk_2dpnt Dtk_2dpnt::ScaleAbout(const Dtk_2dpnt& centre, double factor) const {
  return centre + factor * (*this - centre);
}

Dtk_2dpnt Dtk_2dpnt::ProjectOnLine(const Dtk_2dAxis& line) const {
  // The dot product is a length along the line just for a unit direction: one of length 2 would
  // put the foot four times as far from the line's point.
  return line.point + (*this - line.point).DotProduct(line.direction) * line.direction;
}

double Dtk_2dpnt::SignedDistanceToLine(const Dtk_2dAxis& line) const {
  return line.direction.CrossProduct(*this - line.point);
}

std::optional<Dtk_2dLineEquation> Dtk_2dpnt::GetLineEquation(const Dtk_2dpnt& other,
                                                             double tolerance) const {
  Dtk_2ddir along = other - *this;
  if (along.Normalize() < tolerance) return std::nullopt;
  // (a, b) is the unit direction turned left, so the equation's value at a point is its signed
  // distance. From (0, 1) to (5, 1) it gives 0, 1, -1, that is y - 1 = 0.
  return Dtk_2dLineEquation{-along.y, along.x, along.y * x - along.x * y};
}

Dtk_2dpnt Dtk_2dpnt::ProjectOnLineEquation(const Dtk_2dLineEquation& line, double tolerance) const {
  const double distance = line.a * x + line.b * y + line.c;
  return std::abs(distance) < tolerance ? *this : *this - distance * Dtk_2ddir(line.a, line.b);
}

Dtk_2dpnt Dtk_2dpnt::FoldIntoPeriod(const Dtk_2dpnt& min, const Dtk_2dpnt& max) const {
  return {ShiftedInto(x, min.x, max.x, max.x - min.x), ShiftedInto(y, min.y, max.y, max.y - min.y)};
}

Dtk_2dpnt Dtk_2dpnt::FoldNearPoint(const Dtk_2dpnt& target, const Dtk_2ddir& periods,
                                   double reach) const {
  const Dtk_2dpnt min = target - reach * periods, max = target + reach * periods;
  // Single shifts would take long to the far turns of a thread.
  const auto moveNear = [](double value, double near, double period) {
    // ShiftedInto gives up after kMostShifts steps and could stop short of the window, so a
    // farther value first jumps to the turn nearest the target.
    const bool isFar = period > kTolerance && std::abs(value - near) > kMostShifts * period;
    return isFar ? WithinHalfPeriod(value, near, period) : value;
  };
  return {ShiftedInto(moveNear(x, target.x, periods.x), min.x, max.x, periods.x),
          ShiftedInto(moveNear(y, target.y, periods.y), min.y, max.y, periods.y)};
}

Dtk_2dpnt Dtk_2dpnt::FoldNearLine(const Dtk_2dLineEquation& line, const Dtk_2ddir& periods) const {
  Dtk_2dpnt folded = *this;
  if (periods.x > 0 && std::abs(line.a) > kTolerance) {
    // The line is solved for x at this y; a line almost parallel to the x axis has no such x, and
    // the coordinate stays. For y = x, periods of 10 and the point (12, 3), x becomes 2 and y
    // stays 3. Aiming y at the old x of 12 would give 13, far off the line.
    folded.x = WithinHalfPeriod(x, -(line.b * y + line.c) / line.a, periods.x);
  }
  // From the folded x: a slanted line that the first step has reached must not be left again.
  if (periods.y > 0 && std::abs(line.b) > kTolerance) {
    folded.y = WithinHalfPeriod(y, -(line.a * folded.x + line.c) / line.b, periods.y);
  }
  return folded;
}

std::ostream& operator<<(std::ostream& stream, const Dtk_2dpnt& point) {
  return stream << '(' << point.x << ", " << point.y << ')';
}

// Vectors

double Dtk_2ddir::Normalize() {
  const double length = Norm();
  // Tiny vectors are scaled up as well; a caller to whom that matters compares the returned
  // length, as GetLineEquation does.
  if (length > 0) *this /= length;
  return length;
}

Dtk_2ddir Dtk_2ddir::Normalized() const {
  Dtk_2ddir unit = *this;
  unit.Normalize();
  return unit;
}

Dtk_2ddir Dtk_2ddir::PeriodicShortest(const Dtk_2ddir& periods) const {
  return {Shortest(x, periods.x, kTolerance), Shortest(y, periods.y, kTolerance)};
}

double Dtk_2ddir::PeriodicNorm(const Dtk_2ddir& periods, const Dtk_2ddir& tolerances) const {
  return Dtk_2ddir(Shortest(x, periods.x, tolerances.x), Shortest(y, periods.y, tolerances.y))
      .Norm();
}

double Dtk_2ddir::PeriodicNormalize(const Dtk_2ddir& periods) {
  *this = PeriodicShortest(periods);
  return Normalize();
}

Dtk_2ddir Dtk_2ddir::PeriodicNormalized(const Dtk_2ddir& periods) const {
  return PeriodicShortest(periods).Normalized();
}

Dtk_2ddir Dtk_2ddir::WithoutWholePeriods(const Dtk_2ddir& periods) const {
  return {Rest(x, periods.x, kTolerance), Rest(y, periods.y, kTolerance)};
}

double Dtk_2ddir::Angle(double tolerance) const {
  // The tolerance passed in is an angle, so the test for a missing direction uses the length
  // kTolerance instead.
  return IsNull(kTolerance) ? 0 : PositiveAngle(std::atan2(y, x), tolerance);
}

double Dtk_2ddir::AngleFrom(const Dtk_2ddir& reference, double tolerance) const {
  // Both arguments of atan2 carry the product of the two lengths, so neither vector needs to be a
  // unit vector.
  return PositiveAngle(std::atan2(reference.CrossProduct(*this), DotProduct(reference)), tolerance);
}

Dtk_2ddir Dtk_2ddir::NormalizedDerivative(const Dtk_2ddir& derivative) const {
  const double square = SquareNorm();
  if (square < kTolerance) return *this;
  // The part of the derivative along this vector changes its length alone and is taken out. For
  // (2, 0) and derivative (3, 4), (3, 0) goes and (0, 4) / 2 = (0, 2) is left.
  return (derivative - DotProduct(derivative) / square * *this) / std::sqrt(square);
}

Dtk_2ddir Dtk_2ddir::Transformed(const CDtk2d_Matrix& matrix) const {
  // Without the qualifier this would call itself.
  return Dtk_2ddir(Dtk_2dpnt::Transformed(matrix));
}

Dtk_2ddir Dtk_2ddir::TransformedByTranspose(const CDtk2d_Matrix& matrix) const {
  return Transformed(matrix.Transposed());
}

double Dtk_2ddir::TransformAndNormalize(const CDtk2d_Matrix& matrix) {
  Transform(matrix);
  return Normalize();
}

Dtk_2ddir Dtk_2ddir::TransformedAndNormalized(const CDtk2d_Matrix& matrix) const {
  return Transformed(matrix).Normalized();
}

std::optional<Dtk_2ddir::Solution> Dtk_2ddir::SolveLinear(const Dtk_2ddir& a, const Dtk_2ddir& b,
                                                          const Dtk_2ddir& c) {
  const double determinant = a.CrossProduct(b);
  // Written with a negation so that a NaN determinant also gives no solution.
  if (!(std::abs(determinant) > cdtk::kSingular)) return std::nullopt;
  // Crossing the equation with b removes y, and crossing it with a removes x. For a = (2, 0), b =
  // (0, 4), c = (-6, -8) the determinant is 8, x = 24 / 8 = 3 and y = 16 / 8 = 2.
  return Solution{b.CrossProduct(c) / determinant, c.CrossProduct(a) / determinant, determinant};
}

std::optional<Dtk_2ddir::Solution> Dtk_2ddir::SolveLinear(const CDtk2d_Matrix& rows,
                                                          const Dtk_2ddir& c) {
  return SolveLinear(rows.GetRow(0), rows.GetRow(1), c);
}

#include "numeric/CubicSpline.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>
#include <utility>

#include "numeric/PowerBasis.h"
#include "numeric/Tridiagonal.h"

// Every method finds a slope for each point; the segments are then Hermite's.
namespace {

constexpr double kNullTangent = 1e-10;      // a shorter tangent, or chord, has no direction
constexpr double kTooSmallToDivide = 1e-8;  // a chord's length, or an interval's
constexpr double kAlongChord = 0.9;       // the least product of a unit chord and a tangent to copy
constexpr double kLargestSeamGap = 1e-6;  // between the ends of a closed list
constexpr double kSmoothJunction = 1e-8;  // the difference of two slopes, as a part of their length
constexpr double kRounding = 32 * std::numeric_limits<double>::epsilon();

using Vector = std::vector<double>;
using Numbers = std::span<const double>;

double Dot(Numbers a, Numbers b) { return std::inner_product(a.begin(), a.end(), b.begin(), 0.0); }
double Length(Numbers a) { return std::sqrt(Dot(a, a)); }

void Scale(Vector& vector, double factor) {
  for (double& coordinate : vector) coordinate *= factor;
}

bool AreFinite(Numbers numbers) {
  return std::ranges::all_of(numbers, [](double number) { return std::isfinite(number); });
}

size_t Dimension(const SplineSamples& samples) { return static_cast<size_t>(samples.dimension); }

Numbers Entry(const SplineSamples& samples, Numbers list, size_t i) {
  return list.subspan(i * Dimension(samples), Dimension(samples));
}

double Interval(Numbers parameters, size_t segment) {
  return parameters[segment + 1] - parameters[segment];
}

// The slope of the chord.
double Rate(const SplineSamples& samples, size_t segment, size_t axis) {
  const size_t at = segment * Dimension(samples) + axis;
  return (samples.points[at + Dimension(samples)] - samples.points[at]) /
         Interval(samples.parameters, segment);
}

// ---- Hermite segments

// What the repair of one segment works on.
struct SegmentEnds {
  Vector chord, start, end;
  double interval = 0;
};

Vector TangentFromChord(const SegmentEnds& ends) {
  Vector tangent = ends.chord;
  if (ends.interval > kTooSmallToDivide) Scale(tangent, 1 / ends.interval);
  return tangent;
}

void FillNullTangents(SegmentEnds& ends) {
  const bool startIsNull = Length(ends.start) < kNullTangent;
  const bool endIsNull = Length(ends.end) < kNullTangent;
  if (startIsNull && endIsNull) ends.start = ends.end = TangentFromChord(ends);
  const double chord = Length(ends.chord);
  if (startIsNull == endIsNull || chord <= kNullTangent) return;
  const Vector& known = startIsNull ? ends.end : ends.start;
  const double along = Dot(ends.chord, known) / (chord > kTooSmallToDivide ? chord : 1);
  (startIsNull ? ends.start : ends.end) = along > kAlongChord ? known : TangentFromChord(ends);
}

// Where the middle leg of the Bezier polygon runs against the chord.
void PreventLoop(SegmentEnds& ends) {
  const double outerLegs =
      (Dot(ends.start, ends.chord) + Dot(ends.end, ends.chord)) * ends.interval / 3;
  if (!(outerLegs > Dot(ends.chord, ends.chord))) return;
  const double start = Length(ends.start);
  const double end = Length(ends.end);
  if (std::min(start, end) <= kNullTangent) return;
  Scale(start > end ? ends.start : ends.end, std::min(start, end) / std::max(start, end));
}

CubicSegments WithSlopes(const SplineSamples& samples, Numbers slopes,
                         TangentRepair repair = TangentRepair::kOff) {
  const size_t dimension = Dimension(samples);
  CubicSegments segments{dimension, {samples.parameters.begin(), samples.parameters.end()}, {}};
  segments.cubics.reserve(segments.Count() * dimension);
  SegmentEnds ends{Vector(dimension), Vector(dimension), Vector(dimension)};
  for (size_t i = 0; i < segments.Count(); ++i) {
    const Numbers from = Entry(samples, samples.points, i);
    const Numbers to = Entry(samples, samples.points, i + 1);
    std::ranges::transform(to, from, ends.chord.begin(), std::minus());
    std::ranges::copy(Entry(samples, slopes, i), ends.start.begin());
    std::ranges::copy(Entry(samples, slopes, i + 1), ends.end.begin());
    ends.interval = Interval(samples.parameters, i);
    if (repair == TangentRepair::kOn) {
      FillNullTangents(ends);
      PreventLoop(ends);
    }
    for (size_t k = 0; k < dimension; ++k) {
      segments.cubics.push_back(
          HermiteCubic(from[k], to[k], ends.start[k], ends.end[k], ends.interval));
    }
  }
  return segments;
}

// ---- Slopes for a continuous second derivative

// The equation for the slopes about the point where two segments meet.
TridiagonalRow JunctionRow(Numbers parameters, size_t before, size_t behind) {
  const double back = Interval(parameters, before);
  const double ahead = Interval(parameters, behind);
  return {ahead, 2 * (back + ahead), back};
}

double JunctionSide(const SplineSamples& samples, size_t before, size_t behind, size_t axis) {
  return 3 * (Interval(samples.parameters, behind) * Rate(samples, before, axis) +
              Interval(samples.parameters, before) * Rate(samples, behind, axis));
}

// One equation for each point. Those of the ends say that the slope is 0, until they are replaced.
std::vector<TridiagonalRow> SlopeRows(Numbers parameters) {
  std::vector<TridiagonalRow> rows(parameters.size());
  for (size_t i = 1; i + 1 < rows.size(); ++i) rows[i] = JunctionRow(parameters, i - 1, i);
  return rows;
}

Vector SlopeSides(const SplineSamples& samples) {
  Vector sides(samples.points.size());
  for (size_t i = 1; i + 1 < samples.parameters.size(); ++i) {
    for (size_t k = 0; k < Dimension(samples); ++k) {
      sides[i * Dimension(samples) + k] = JunctionSide(samples, i - 1, i, k);
    }
  }
  return sides;
}

// The slopes are those for level ends, plus the slope at the seam times what a slope of 1 at both
// ends does to the others. The seam's own equation then has a single unknown.
Vector PeriodicSlopes(const SplineSamples& samples) {
  const size_t dimension = Dimension(samples);
  const size_t last = samples.parameters.size() - 1;
  const std::vector<TridiagonalRow> rows = SlopeRows(samples.parameters);
  Vector slopes = solve_tridiagonal(rows, SlopeSides(samples));
  Vector response(last + 1);
  response.front() = response.back() = 1;
  response = solve_tridiagonal(rows, std::move(response));

  const TridiagonalRow seam = JunctionRow(samples.parameters, last - 1, 0);
  const double factor = seam.below * response[last - 1] + seam.diagonal + seam.above * response[1];
  for (size_t k = 0; k < dimension; ++k) {
    const double known =
        seam.below * slopes[(last - 1) * dimension + k] + seam.above * slopes[dimension + k];
    const double atSeam = (JunctionSide(samples, last - 1, 0, k) - known) / factor;
    for (size_t i = 0; i <= last; ++i) slopes[i * dimension + k] += atSeam * response[i];
  }
  return slopes;
}

bool EndsMeet(const SplineSamples& samples) {
  Vector gap(Dimension(samples));
  std::ranges::transform(samples.points.first(gap.size()), samples.points.last(gap.size()),
                         gap.begin(), std::minus());
  return Length(gap) <= kLargestSeamGap;
}

// ---- As a B-spline

double EndSlope(const CubicSegments& segments, size_t segment, size_t axis) {
  return Shifted(segments.At(segment, axis), Interval(segments.breaks, segment))[1];
}

bool StartsWithCorner(const CubicSegments& segments, size_t segment) {
  const double interval = Interval(segments.breaks, segment - 1);
  double jump = 0;
  double length = 0;
  double terms = 0;  // whose rounding is in the slope before the junction
  for (size_t k = 0; k < segments.dimension; ++k) {
    const double behind = segments.At(segment, k)[1];
    const double difference = behind - EndSlope(segments, segment - 1, k);
    const Cubic& before = segments.At(segment - 1, k);
    jump += difference * difference;
    length += behind * behind;
    terms += std::abs(before[1]) + 2 * std::abs(before[2]) * interval;
  }
  return std::sqrt(jump) > kSmoothJunction * std::sqrt(length) + kRounding * terms;
}

}  // namespace

bool AreInOrder(const SplineSamples& samples) {
  const Numbers parameters = samples.parameters;
  return samples.dimension >= 1 && !parameters.empty() &&
         samples.points.size() == parameters.size() * Dimension(samples) && AreFinite(parameters) &&
         std::ranges::adjacent_find(parameters, std::greater_equal()) == parameters.end();
}

bool HasUsualTangents(const SplineSamples& samples) {
  const size_t size = samples.tangents.size();
  return size == samples.points.size() || size == 2 * Dimension(samples) || size == 0;
}

Cubic HermiteCubic(double start, double end, double startSlope, double endSlope, double length) {
  const double rate = (end - start) / length;
  const double startExcess = startSlope - rate;
  const double endExcess = endSlope - rate;
  return {start, startSlope, -(2 * startExcess + endExcess) / length,
          (startExcess + endExcess) / (length * length)};
}

Cubic Shifted(const Cubic& cubic, double shift) {
  const auto [a0, a1, a2, a3] = cubic;
  return {a0 + shift * (a1 + shift * (a2 + shift * a3)), a1 + shift * (2 * a2 + 3 * shift * a3),
          a2 + 3 * shift * a3, a3};
}

std::optional<CubicSegments> HermiteSpline(const SplineSamples& samples, TangentRepair repair) {
  if (!AreInOrder(samples) || samples.tangents.size() != samples.points.size()) return std::nullopt;
  return WithSlopes(samples, samples.tangents, repair);
}

std::optional<CubicSegments> ClampedSpline(const SplineSamples& samples) {
  const size_t dimension = Dimension(samples);
  if (!AreInOrder(samples) || samples.tangents.size() < 2 * dimension) return std::nullopt;
  Vector sides = SlopeSides(samples);
  std::ranges::copy(Entry(samples, samples.tangents, 0), sides.begin());
  std::ranges::copy(Entry(samples, samples.tangents, 1), &sides[sides.size() - dimension]);
  return WithSlopes(samples, solve_tridiagonal(SlopeRows(samples.parameters), std::move(sides)));
}

std::optional<CubicSegments> NaturalSpline(const SplineSamples& samples) {
  if (!AreInOrder(samples)) return std::nullopt;
  const size_t last = samples.parameters.size() - 1;
  if (last == 0) return WithSlopes(samples, {});
  std::vector<TridiagonalRow> rows = SlopeRows(samples.parameters);
  rows.front() = {.diagonal = 2, .above = 1};
  rows.back() = {.below = 1, .diagonal = 2};
  Vector sides = SlopeSides(samples);
  for (size_t k = 0; k < Dimension(samples); ++k) {
    sides[k] = 3 * Rate(samples, 0, k);
    sides[last * Dimension(samples) + k] = 3 * Rate(samples, last - 1, k);
  }
  return WithSlopes(samples, solve_tridiagonal(std::move(rows), std::move(sides)));
}

std::optional<CubicSegments> PeriodicSpline(const SplineSamples& samples) {
  if (!AreInOrder(samples) || !EndsMeet(samples)) return std::nullopt;
  if (samples.parameters.size() == 1) return WithSlopes(samples, {});
  Vector points(samples.points.begin(), samples.points.end());
  std::ranges::copy(Entry(samples, samples.points, 0), &points[points.size() - Dimension(samples)]);
  SplineSamples closed = samples;
  closed.points = points;
  return WithSlopes(closed, PeriodicSlopes(closed));
}

std::optional<CubicSegments> FitCubicSpline(const SplineSamples& samples, TangentRepair repair) {
  if (samples.closed) {
    if (std::optional<CubicSegments> periodic = PeriodicSpline(samples)) return periodic;
  }
  if (!HasUsualTangents(samples)) return std::nullopt;
  if (samples.tangents.size() == samples.points.size()) return HermiteSpline(samples, repair);
  return samples.tangents.empty() ? NaturalSpline(samples) : ClampedSpline(samples);
}

std::vector<double> SlopesAtBreaks(const CubicSegments& segments) {
  Vector slopes;
  if (segments.cubics.empty()) return slopes;
  for (const Cubic& cubic : segments.cubics) slopes.push_back(cubic[1]);
  for (size_t k = 0; k < segments.dimension; ++k) {
    slopes.push_back(EndSlope(segments, segments.Count() - 1, k));
  }
  return slopes;
}

void Widen(CubicSegments& segments, double start, double end) {
  if (segments.cubics.empty()) return;
  if (start < segments.breaks.front()) {
    for (Cubic& cubic : std::span(segments.cubics).first(segments.dimension)) {
      cubic = Shifted(cubic, start - segments.breaks.front());
    }
    segments.breaks.front() = start;
  }
  segments.breaks.back() = std::max(segments.breaks.back(), end);
}

BSpline ToBSpline(const CubicSegments& segments, KeptJunctions kept) {
  BSpline curve{3, static_cast<int>(segments.dimension), {segments.breaks.front()}, {}};
  curve.knots.reserve(3 * segments.Count() + 5);
  curve.points.reserve((3 * segments.Count() + 1) * segments.dimension);
  std::vector<Cubic> bezier(segments.dimension);
  const auto addPoint = [&](size_t i) {
    for (const Cubic& values : bezier) curve.points.push_back(values[i]);
  };
  for (size_t i = 0; i < segments.Count(); ++i) {
    for (size_t k = 0; k < bezier.size(); ++k) {
      bezier[k] = segments.At(i, k);
      PowerToBezier(bezier[k], Interval(segments.breaks, i));
    }
    const bool keepsStart = i == 0 || kept == KeptJunctions::kAll || StartsWithCorner(segments, i);
    curve.knots.insert(curve.knots.end(), keepsStart ? 3 : 2, segments.breaks[i]);
    for (size_t point = keepsStart ? 0 : 1; point < 3; ++point) addPoint(point);
  }
  addPoint(3);
  curve.knots.insert(curve.knots.end(), 4, segments.breaks.back());
  return curve;
}

std::optional<BSpline> CubicThroughPoints(const SplineSamples& samples) {
  const std::optional<CubicSegments> segments = FitCubicSpline(samples, TangentRepair::kOn);
  if (!segments || segments->Count() == 0) return std::nullopt;
  BSpline curve = ToBSpline(
      *segments, HasUsualTangents(samples) ? KeptJunctions::kCorners : KeptJunctions::kAll);
  if (!AreFinite(curve.points)) return std::nullopt;
  // The sum of a polynomial's terms has been rounded, but curves are joined at their ends.
  const size_t last = samples.closed && EndsMeet(samples) ? 0 : segments->Count();
  std::ranges::copy(Entry(samples, samples.points, last),
                    &curve.points[curve.points.size() - Dimension(samples)]);
  return curve;
}

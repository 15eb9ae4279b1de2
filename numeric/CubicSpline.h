#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "numeric/BSpline.h"

// Piecewise cubic curves that pass through given points at given parameters, in any number of
// coordinates. Time and memory grow with the number of points. Most callers want
// CubicThroughPoints, at the end.

struct SplineSamples {
  int dimension = 0;
  std::span<const double> points;      // `dimension` numbers each
  std::span<const double> tangents{};  // derivatives: one a point, the first and the last, or none
  std::span<const double> parameters;  // strictly rising, one a point
  bool closed = false;                 // asks for the periodic spline first
};

// Whether there is a point for each parameter, and these are finite and strictly rising.
bool AreInOrder(const SplineSamples& samples);
bool HasUsualTangents(const SplineSamples& samples);  // one of the three numbers above

// a0 + a1 s + a2 s^2 + a3 s^3
using Cubic = std::array<double, 4>;

// The one that has these values and slopes at s = 0 and s = length.
Cubic HermiteCubic(double start, double end, double startSlope, double endSlope, double length);

// The same polynomial in s - shift.
Cubic Shifted(const Cubic& cubic, double shift);

// Segment i runs from breaks[i] to breaks[i + 1], with s = t - breaks[i].
struct CubicSegments {
  size_t dimension = 0;
  std::vector<double> breaks;
  std::vector<Cubic> cubics;

  size_t Count() const { return breaks.size() - 1; }
  const Cubic& At(size_t segment, size_t axis) const { return cubics[segment * dimension + axis]; }
};

// With kOn a null tangent is taken from the chord or from the segment's other end, and the longer
// tangent of a segment that would turn back is shortened. Each segment decides for itself, so the
// curve may get a corner.
enum class TangentRepair { kOff, kOn };

// The four methods. Nothing comes back unless the samples are in order and have the tangents that
// the method needs. One point gives no segment.

// C1, with a tangent at each point.
std::optional<CubicSegments> HermiteSpline(const SplineSamples& samples, TangentRepair repair);
// C2, with the first two tangents at the ends.
std::optional<CubicSegments> ClampedSpline(const SplineSamples& samples);
// C2, without curvature at the ends.
std::optional<CubicSegments> NaturalSpline(const SplineSamples& samples);
// C2 also across the seam. The last point must repeat the first within 1e-6.
std::optional<CubicSegments> PeriodicSpline(const SplineSamples& samples);

// The periodic spline of closed samples; otherwise, or when that fails, the method that the number
// of tangents asks for.
std::optional<CubicSegments> FitCubicSpline(const SplineSamples& samples, TangentRepair repair);

// The derivative at each break, from the segment that begins there, and at the end.
std::vector<double> SlopesAtBreaks(const CubicSegments& segments);

// Continues the outer polynomials so that start and end are covered. Nothing is cut off.
void Widen(CubicSegments& segments, double start, double end);

// The same curve, of one segment or more, as a clamped B-spline. An inner knot is triple where its
// point is kept as a control point, and double elsewhere.
enum class KeptJunctions { kCorners, kAll };
BSpline ToBSpline(const CubicSegments& segments, KeptJunctions kept);

// FitCubicSpline with repaired tangents, as a B-spline that keeps the corners. (Closed samples may
// have a number of tangents that suits no other method; all junctions are kept then.) Nothing for
// fewer than two points, when no method applies, and when the numbers aren't finite.
std::optional<BSpline> CubicThroughPoints(const SplineSamples& samples);

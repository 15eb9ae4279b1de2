/*
 * Finds the poles of a B-spline through given points by solving one banded linear system. Each row
 * belongs to a point and holds the shares the poles have in the curve at its parameter; the row of
 * a held pole is a row of the identity. The entry functions check the tables with Fit, move the
 * poles next to an end onto its tangent, and let Solve do the rest on coordinates multiplied by
 * their weights. The plane borrows the same solver through points lifted into space.
 */
#include "cdtk/nurbs/fit/PoleInterpolation.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "cdtk/curves/CurveSampling.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/tools/CDtkTools_BSplineBasis.h"
#include "numeric/BandedMatrix.h"

namespace {

using namespace cdtk;

constexpr size_t kMostSolvedPoints = 70, kMostSolvedWithTangents = 150;

// So many points at each end are poles as they are, and need not be passed.
struct HeldPoles {
  size_t atStart = 0, atEnd = 0;
};

// The order is tested first, since the cast further on relies on it being positive. It also means
// at least two points, so that callers may then take the first and the last.
bool Fit(const CDtk_Collocation& where, size_t count) {
  const auto isFinite = [](double t) { return std::isfinite(t); };
  return where.order >= 2 && std::cmp_less_equal(where.order, count) &&
         where.params.size() == count && std::ranges::all_of(where.params, isFinite) &&
         where.knots.size() == count + static_cast<size_t>(where.order) &&
         AreSoundKnots(where.knots, where.order, where.periodic);
}

// Calls visit(point, pole, share) for the poles that have a share in each point. A held pole is its
// own point.
void VisitShares(const CDtk_Collocation& where, HeldPoles held, auto visit) {
  CDtkTools_BSplineBasis basis(where.knots, where.order, where.periodic);
  for (size_t row = 0; row < where.params.size(); ++row) {
    if (row < held.atStart || row + held.atEnd >= where.params.size()) {
      visit(row, row, 1.0);
      continue;
    }
    basis.Compute(std::min(where.params[row], where.knots.back()));
    for (int i = 0; i < where.order; ++i) visit(row, basis.PoleIndex(i), basis.Value(i));
  }
}

std::optional<BandedMatrix> FactoredSystem(const CDtk_Collocation& where, HeldPoles held) {
  // The first pass measures the band, the second fills it. Subtracting the smaller index keeps the
  // unsigned difference from wrapping: row 5 with poles 3 to 6 gives 2 below and 1 above.
  size_t below = 0, above = 0;
  VisitShares(where, held, [&](size_t row, size_t column, double) {
    below = std::max(below, row - std::min(row, column));
    above = std::max(above, column - std::min(row, column));
  });
  BandedMatrix matrix(where.params.size(), below, above);
  VisitShares(where, held,
              [&](size_t row, size_t column, double share) { matrix(row, column) += share; });
  if (!matrix.Factor()) return std::nullopt;
  return matrix;
}

// The poles and weights of the curve that has these points and weights. The held ones stay exact.
std::optional<CDtk_WeightedPoints> Solve(CDtk_WeightedPoints given, const CDtk_Collocation& where,
                                         HeldPoles held) {
  constexpr double kLightestWeight = 1e-5;
  constexpr size_t kColumns = 4;
  const size_t count = given.points.size();
  const std::optional<BandedMatrix> system = FactoredSystem(where, held);
  if (!system) return std::nullopt;
  // Four right-hand sides, row by row: with w times the point and w itself, the rational problem
  // becomes a linear one. Without weights w is 1, and the fourth column isn't read back.
  std::vector<double> sides;
  for (size_t i = 0; i < count; ++i) {
    const double w = given.weights.empty() ? 1 : given.weights[i];
    const Dtk_pnt& point = given.points[i];
    sides.insert(sides.end(), {w * point.x, w * point.y, w * point.z, w});
  }
  system->Solve(sides, kColumns);
  // Held rows are skipped, since multiplying by the weight and dividing again could change their
  // last digits.
  for (size_t i = held.atStart; i + held.atEnd < count; ++i) {
    const double* row = &sides[i * kColumns];
    given.points[i] = {row[0], row[1], row[2]};
    if (given.weights.empty()) continue;
    // Written so that NaN fails too. Dividing by so light a weight would throw the pole far off.
    if (!(std::abs(row[3]) >= kLightestWeight)) return std::nullopt;
    given.points[i] /= given.weights[i] = row[3];
  }
  return given;
}

std::optional<std::vector<Dtk_pnt>> PointsOf(std::optional<CDtk_WeightedPoints> solved) {
  if (!solved) return std::nullopt;
  return std::move(solved->points);
}

// There are weights for all the points or for none: 3 weights for 5 points are dropped, 7 are cut
// to 5.
void DropPartialWeights(CDtk_WeightedPoints& given) {
  given.weights.resize(given.weights.size() < given.points.size() ? 0 : given.points.size());
}

// The curve's weight at each point, from the weights of its poles.
std::vector<double> WeightsAtPoints(const std::vector<double>& ofPoles,
                                    const CDtk_Collocation& where, HeldPoles held) {
  std::vector<double> weights(ofPoles.size());
  if (ofPoles.empty()) return weights;
  VisitShares(where, held, [&](size_t row, size_t pole, double share) {
    weights[row] += share * ofPoles[pole];
  });
  return weights;
}

// The sine is the same for both senses of the tangent, which suits the curve's end, where the
// tangent points away from the inner point. A chord of (2, 1, 0) and a tangent along x have a sine
// of 0.45, and the pole lands (2, 0, 0) from the end.
Dtk_pnt TangentPole(const Dtk_pnt& point, const Dtk_pnt& end, const Dtk_dir& tangent) {
  constexpr double kSteepest = std::numbers::sqrt2 / 2;  // the sine of the angle to the chord
  const Dtk_dir along = tangent.GetNormalized();
  if (along.Norm() == 0 || CrossNorm((point - end).GetNormalized(), along) > kSteepest)
    return point;
  return CDtk_OntoTangent(point, end, along);
}

}  // namespace

Dtk_pnt CDtk_OntoTangent(const Dtk_pnt& point, const Dtk_pnt& end, const Dtk_dir& tangent) {
  const double along = (point - end).DotProduct(tangent);
  if (std::abs(along) >= kTolerance) return end + along * tangent;
  // The foot would fall on the end, and the leg would vanish. A point (0, 3, 0) from the end, with
  // a tangent along x, goes to (3, 0, 0) from it.
  return end + (along < 0 ? -1 : 1) * Distance(point, end) * tangent;
}

std::optional<std::vector<Dtk_pnt>> CDtk_InterpolatePoints3dNoTangent(
    CDtk_WeightedPoints given, const CDtk_Collocation& where) {
  const size_t count = given.points.size();
  if (!Fit(where, count)) return std::nullopt;
  if (count > kMostSolvedPoints || where.order == 2) return std::move(given.points);
  const bool isClosed =
      !where.periodic && Distance(given.points.front(), given.points.back()) < kTolerance;
  // The last row of a closed list is taken out of the system, and its pole later becomes a copy of
  // the first, so that the ends meet exactly and not just within the tolerance.
  const HeldPoles held{.atEnd = isClosed ? 1u : 0u};
  DropPartialWeights(given);
  // Solve takes weights at the points, and these belong to the poles. Solving would only give them
  // back, so the points alone are returned.
  given.weights = WeightsAtPoints(given.weights, where, held);
  std::optional<std::vector<Dtk_pnt>> poles = PointsOf(Solve(std::move(given), where, held));
  if (poles && isClosed) poles->back() = poles->front();
  return poles;
}

std::optional<CDtk_WeightedPoints> CDtk_InterpolatePoints3d(
    CDtk_WeightedPoints given, const CDtk_Collocation& where,
    const CDtk_EndTangents<Dtk_dir>& tangents, CDtk_Shortcut shortcut) {
  std::vector<Dtk_pnt>& points = given.points;
  const size_t count = points.size();
  if (!Fit(where, count)) return std::nullopt;
  DropPartialWeights(given);
  if (tangents.start && count > 2) points[1] = TangentPole(points[1], points[0], *tangents.start);
  if (tangents.end && count > 2)
    points[count - 2] = TangentPole(points[count - 2], points.back(), *tangents.end);

  const HeldPoles held{tangents.start ? 2u : 0u, tangents.end ? 2u : 0u};
  const bool isTooLong =
      shortcut == CDtk_Shortcut::kYes && count > kMostSolvedWithTangents && given.weights.empty();
  // With two tangents and four points all the poles are held, and nothing is left to solve.
  if (isTooLong || where.order == 2 || held.atStart + held.atEnd >= count) return given;
  // A weight of zero would wipe its point out of the right-hand sides.
  std::ranges::replace_if(
      given.weights, [](double weight) { return weight < kTolerance; }, 1.0);
  return Solve(std::move(given), where, held);
}

// --- In the plane ---

auto CDtk2d_CNurbs::SolveInterpolation(const Points& points, const CDtk_Collocation& where)
    -> std::optional<Points> {
  const auto poles = CDtk_InterpolatePoints3dNoTangent({InSpace(points)}, where);
  if (!poles) return std::nullopt;
  return InPlane(*poles);
}

auto CDtk2d_CNurbs::SolveInterpolationWithTangents(Points points, const CDtk_Collocation& where,
                                                   const EndTangents& tangents)
    -> std::optional<Points> {
  const size_t count = points.size();
  if (!Fit(where, count)) return std::nullopt;
  // A tangent that is square to the chord leaves the end in its own sense.
  const auto place = [&](size_t pole, size_t end, const Dtk_2ddir& inwards) {
    const Dtk_2ddir chord = points[pole] - points[end];
    const double along = chord.DotProduct(inwards);
    // Unlike in space, no angle to the chord is too steep here. A tangent of no length leaves the
    // point where it is, though it is still held as a pole.
    if (count > 2 && inwards.Norm() > 0)
      points[pole] = points[end] + (std::abs(along) < kTolerance ? chord.Norm() : along) * inwards;
  };
  if (tangents.start) place(1, 0, tangents.start->Normalized());
  if (tangents.end) place(count - 2, count - 1, -tangents.end->Normalized());
  if (where.order == 2) return points;

  const auto poles =
      Solve({InSpace(points)}, where, {tangents.start ? 2u : 1u, tangents.end ? 2u : 1u});
  if (!poles) return std::nullopt;
  return InPlane(poles->points);
}

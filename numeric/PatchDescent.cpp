/*
 * Finds where a patch is locally nearest to the origin. Each round builds a quadratic from the
 * derivatives at the best place so far, takes its lowest place within the rectangle and evaluates
 * the patch there. After an uphill step the next try is halfway back to the best place. The start
 * has to lie in the rectangle, since it is used as given.
 */
#include "numeric/PatchDescent.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr int kMostEvaluations = 40;
constexpr double kLastStep = 1e-7;  // Newton's error behind it is about its square
constexpr double kRounding = 8 * std::numeric_limits<double>::epsilon();
constexpr double kDamping = 1e-12;  // keeps a step finite where a derivative vanishes

// Half the squared distance about a place, as a convex quadratic.
struct Model {
  PatchPlace place;
  double square;
  std::array<double, 2> gradient;
  std::array<double, 2> bend;
  double twist;

  double Determinant() const { return bend[0] * bend[1] - twist * twist; }
  // The change in half the squared distance, while `square` holds all of it. The twist stands in
  // one bracket only, so that it counts once.
  double Change(const PatchPlace& to) const {
    const double u = to[0] - place[0];
    const double v = to[1] - place[1];
    return u * (gradient[0] + bend[0] * u / 2 + twist * v) + v * (gradient[1] + bend[1] * v / 2);
  }
};

Model ModelAt(const BSplineSurfaceView& patch, const PatchPlace& place) {
  // Entry 3 * i + j is the derivative of order i in u and j in v, with three coordinates each: 27
  // numbers.
  enum Entry : size_t { kS = 0, kSv = 1, kSvv = 2, kSu = 3, kSuv = 4, kSuu = 6 };
  constexpr DerivativeOrders kOrders{.u = 2, .v = 2, .total = 2};
  const SurfacePlace at{place[0], place[1], patch.UCount() - 1, patch.VCount() - 1};
  std::array<double, 27> table;
  if (patch.dimension == 3) {
    Evaluate(patch, at, kOrders, table);
  } else {
    EvaluateRational(patch, at, kOrders, table);
  }
  const auto dot = [&](size_t a, size_t b) {
    return table[3 * a] * table[3 * b] + table[3 * a + 1] * table[3 * b + 1] +
           table[3 * a + 2] * table[3 * b + 2];
  };
  Model model{place,
              dot(kS, kS),
              {dot(kS, kSu), dot(kS, kSv)},
              {dot(kSu, kSu) + dot(kS, kSuu), dot(kSv, kSv) + dot(kS, kSvv)},
              dot(kSu, kSv) + dot(kS, kSuv)};
  if (model.bend[0] > 0 && model.Determinant() > 0) return model;
  // Not in a bowl. Each direction goes by its own curvature, which is right on an edge, or by the
  // tangent plane.
  const std::array flat{dot(kSu, kSu), dot(kSv, kSv)};
  // The smallest normal number keeps the bends above 0 even where both derivatives vanish.
  const double damping = kDamping * (flat[0] + flat[1]) + std::numeric_limits<double>::min();
  for (size_t k = 0; k < 2; ++k)
    model.bend[k] = (model.bend[k] > 0 ? model.bend[k] : flat[k]) + damping;
  model.twist = 0;
  return model;
}

// Where the model is least: inside, or else on one of the four edges.
PatchPlace LowestPlace(const Model& model, const PatchRectangle& part) {
  const auto& [place, square, gradient, bend, twist] = model;
  const PatchPlace free{
      place[0] - (bend[1] * gradient[0] - twist * gradient[1]) / model.Determinant(),
      place[1] - (bend[0] * gradient[1] - twist * gradient[0]) / model.Determinant()};
  if (part.Holds(free)) return free;
  // The model is convex, so with its free minimum outside, the border holds the least value. From
  // (0.5, 0.5) in the unit square, with gradient (-2, 1), bends of 2 and no twist, the free place
  // is (1.5, 0), and the edge u = 1 gives (1, 0).
  PatchPlace lowest = place;
  for (size_t fixed = 0; fixed < 2; ++fixed) {
    const size_t along = 1 - fixed;
    for (const double edge : {part.low[fixed], part.high[fixed]}) {
      const double slope = gradient[along] + twist * (edge - place[fixed]);
      PatchPlace candidate;
      candidate[fixed] = edge;
      candidate[along] =
          std::clamp(place[along] - slope / bend[along], part.low[along], part.high[along]);
      if (model.Change(candidate) < model.Change(lowest)) lowest = candidate;
    }
  }
  return lowest;
}

double StepLength(const PatchPlace& from, const PatchPlace& to) {
  return std::max(std::abs(to[0] - from[0]), std::abs(to[1] - from[1]));
}

}  // namespace

PatchMinimum DescendToOrigin(const BSplineSurfaceView& patch, const PatchRectangle& part,
                             const PatchPlace& start) {
  Model best = ModelAt(patch, start);
  PatchPlace next = LowestPlace(best, part);
  bool isLast = StepLength(start, next) < kLastStep;
  for (int count = 0; count < kMostEvaluations; ++count) {
    const Model tried = ModelAt(patch, next);
    // The margin keeps rounding near the minimum from passing for an uphill step.
    const bool downhill = tried.square <= best.square * (1 + kRounding);
    if (downhill) best = tried;
    // The last short step is evaluated too, and kept only if it went downhill.
    if (isLast) return {best.place, best.square, true};
    next = downhill ? LowestPlace(best, part) : PatchRectangle{best.place, next}.Middle();
    isLast = downhill && StepLength(best.place, next) < kLastStep;
  }
  return {best.place, best.square, false};
}

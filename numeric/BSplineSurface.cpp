/*
 * Evaluates tensor-product surfaces and lends them to the algorithms for curves. Evaluation builds
 * one Basis for each direction from a SurfacePlace, sums the net along v and then along u, and for
 * rational surfaces divides the weight out afterwards. For changes, AsCurve copies the net into a
 * curve whose points are whole rows or columns, and SetFromCurve stores the changed curve again.
 * The net is kept row by row along v, so work in the v direction passes through TransposedGrid on
 * the way out and back.
 */
#include "numeric/BSplineSurface.h"

#include <algorithm>
#include <utility>

#include "numeric/BSplineBasis.h"
#include "numeric/KnotVector.h"
#include "numeric/WeightedSum.h"

namespace {

size_t Size(int count) { return static_cast<size_t>(count); }

std::vector<double> Copy(std::span<const double> numbers) {
  return {numbers.begin(), numbers.end()};
}

// The basis functions of one direction at one parameter, with their derivatives.
class Basis {
 public:
  Basis(std::span<const double> knots, int degree, size_t span, double t, int order)
      : reach(span, Size(degree), knots.size() - Size(degree) - 1),
        size_(Size(degree) + 1),
        room_(Size(order + 1) * size_),
        rows_(room_.Numbers()) {
    BasisDerivatives(knots, degree, span, t, order, rows_);
  }

  std::span<const double> Factors(int order) const {
    return reach.Factors(&rows_[Size(order) * size_]);
  }

  const PointsInReach reach;

 private:
  // Members are initialized in this order, and it matters: size_ gives the length of room_, and
  // rows_ points into room_.
  size_t size_;
  ScratchNumbers room_;
  std::span<double> rows_;
};

// Takes from the weighted derivative (i, j) what the derivatives of the weight have put into it:
// Leibniz's rule, with all lower derivatives already in `results`.
void SubtractLowerTerms(const double* weighted, int dimension, int columns, int i, int j,
                        double* results) {
  const int size = dimension - 1;
  double* derivative = results + (i * columns + j) * size;
  double uBinomial = 1;
  for (int k = 0; k <= i; ++k) {
    double binomial = uBinomial;
    for (int l = 0; l <= j; ++l) {
      // For k = l = 0 the term is the weight times the wanted derivative itself, which the
      // caller's division by the weight resolves.
      if (k + l > 0) {
        const double factor = binomial * weighted[(k * columns + l) * dimension + size];
        // Neither index exceeds the wanted entry's, so this one is within the total as well and
        // already finished.
        const double* lower = results + ((i - k) * columns + j - l) * size;
        for (int axis = 0; axis < size; ++axis) derivative[axis] -= factor * lower[axis];
      }
      // From C(j, l) to C(j, l + 1), times the factor for u. Multiplying before dividing keeps
      // whole numbers: j = 3 gives 1, 3, 3, 1.
      if (l < j) binomial = binomial * (j - l) / (l + 1);
    }
    if (k < i) uBinomial = uBinomial * (i - k) / (k + 1);
  }
}

}  // namespace

// The knots are checked before the points because UCount and VCount subtract degree + 1 from an
// unsigned size, which would wrap round for too few knots.
bool IsValid(const BSplineSurfaceView& surface) {
  return surface.dimension >= 1 && AreValidKnots(surface.uKnots, surface.uDegree) &&
         AreValidKnots(surface.vKnots, surface.vDegree) &&
         surface.points.size() == surface.UCount() * surface.VCount() * Size(surface.dimension);
}

SurfacePlace Locate(const BSplineSurfaceView& surface, double u, double v) {
  return {u, v, FindSpan(surface.uKnots, u), FindSpan(surface.vKnots, v)};
}

SurfacePlace LocateBefore(const BSplineSurfaceView& surface, double u, double v) {
  return {u, v, FindSpanBefore(surface.uKnots, u), FindSpanBefore(surface.vKnots, v)};
}

// For each v order j, every row in reach is first condensed to one point; all u orders then share
// these row sums. With both degrees 3 that is four sums of four points for each j, and one more
// sum of four for each i.
void Evaluate(const BSplineSurfaceView& surface, const SurfacePlace& place,
              const DerivativeOrders& orders, std::span<double> results) {
  const size_t dimension = Size(surface.dimension);
  const size_t rowLength = surface.VCount() * dimension;
  const Basis u(surface.uKnots, surface.uDegree, place.uSpan, place.u, orders.u);
  const Basis v(surface.vKnots, surface.vDegree, place.vSpan, place.v, orders.v);
  // The first point in reach of both bases. With dimension 4, VCount 5 and first indices 2 and 1
  // it starts at 2 * 20 + 1 * 4 = 44.
  const double* corner = &surface.points[u.reach.first * rowLength + v.reach.first * dimension];

  ScratchNumbers room(u.reach.count * dimension);
  const std::span<double> rowSums = room.Numbers();
  for (int j = 0; j <= orders.v; ++j) {
    for (size_t row = 0; row < u.reach.count; ++row) {
      WeightedSum(corner + row * rowLength, v.Factors(j),
                  rowSums.subspan(row * dimension, dimension));
    }
    for (int i = 0; i <= orders.u; ++i) {
      // An empty list of factors makes the sum 0, which is what entries above the total have to
      // be.
      WeightedSum(rowSums.data(), i + j <= orders.total ? u.Factors(i) : std::span<const double>(),
                  results.subspan(Size(i * (orders.v + 1) + j) * dimension, dimension));
    }
  }
}

double EvaluateRational(const BSplineSurfaceView& surface, const SurfacePlace& place,
                        const DerivativeOrders& orders, std::span<double> results) {
  ScratchNumbers room(orders.Count() * Size(surface.dimension));
  const std::span<double> weighted = room.Numbers();
  Evaluate(surface, place, orders, weighted);
  DivideByWeight(weighted, surface.dimension, orders, results);
  // Entry (0, 0) is the point itself, and its last number is the undivided weight.
  return weighted[Size(surface.dimension) - 1];
}

// Works through the entries with rising i and j, as each one needs the finished lower ones. The
// two spans must not overlap, because the weight's derivatives are read again for later entries.
void DivideByWeight(std::span<const double> weighted, int dimension, const DerivativeOrders& orders,
                    std::span<double> results) {
  const int size = dimension - 1;
  const int columns = orders.v + 1;
  const double weight = weighted[Size(size)];
  for (int i = 0; i <= orders.u; ++i) {
    for (int j = 0; j <= orders.v; ++j) {
      const double* from = weighted.data() + (i * columns + j) * dimension;
      double* derivative = results.data() + (i * columns + j) * size;
      const bool wanted = i + j <= orders.total;
      for (int axis = 0; axis < size; ++axis) derivative[axis] = wanted ? from[axis] : 0;
      if (!wanted) continue;
      // For the first derivative by u this leaves A' - w' * S: with w = 2, w' = 1, S = 3 and A' =
      // 10 it is 7, and the division below gives 3.5.
      SubtractLowerTerms(weighted.data(), dimension, columns, i, j, results.data());
      for (int axis = 0; axis < size; ++axis) derivative[axis] /= weight;
    }
  }
}

// A 4 x 5 net of dimension 3 becomes 4 points of 15 numbers along u, which is the stored layout
// already, or 5 points of 12 numbers along v, which needs the transposed one.
BSpline AsCurve(const BSplineSurfaceView& surface, Along direction) {
  if (direction == Along::kU) {
    return {surface.uDegree, surface.dimension * static_cast<int>(surface.VCount()),
            Copy(surface.uKnots), Copy(surface.points)};
  }
  return {surface.vDegree, surface.dimension * static_cast<int>(surface.UCount()),
          Copy(surface.vKnots), TransposedGrid(surface.points, surface.UCount(), surface.VCount())};
}

// The surface must still have the dimension and the other direction's knots that it had in
// AsCurve, since only the given direction is replaced.
void SetFromCurve(BSplineSurface& surface, Along direction, BSpline rows) {
  if (direction == Along::kU) {
    surface.uDegree = rows.degree;
    surface.uKnots = std::move(rows.knots);
    surface.points = std::move(rows.points);
    return;
  }
  surface.vDegree = rows.degree;
  surface.vKnots = std::move(rows.knots);
  // VCount has to be read after the new degree and knots are in place: it then counts the curve's
  // points, for example 7 instead of 5 after two insertions.
  surface.points = TransposedGrid(rows.points, surface.VCount(), surface.UCount());
}

BSplineSurface Transposed(const BSplineSurfaceView& surface) {
  return {surface.vDegree,      surface.uDegree,
          surface.dimension,    Copy(surface.vKnots),
          Copy(surface.uKnots), TransposedGrid(surface.points, surface.UCount(), surface.VCount())};
}

// The points keep their weight if the surface is rational. Where the surface jumps at the fixed
// knot, FindSpan picks the side that begins there.
BSpline IsoCurve(const BSplineSurfaceView& surface, Along direction, double fixed) {
  const size_t dimension = Size(surface.dimension);
  const size_t rowLength = surface.VCount() * dimension;
  if (direction == Along::kV) {
    const Basis u(surface.uKnots, surface.uDegree, FindSpan(surface.uKnots, fixed), fixed, 0);
    std::vector<double> points(rowLength);
    // A whole row of the net counts as one point here, so a single sum gives all the curve's
    // points.
    WeightedSum(&surface.points[u.reach.first * rowLength], u.Factors(0), points);
    return {surface.vDegree, surface.dimension, Copy(surface.vKnots), std::move(points)};
  }
  const Basis v(surface.vKnots, surface.vDegree, FindSpan(surface.vKnots, fixed), fixed, 0);
  std::vector<double> points(surface.UCount() * dimension);
  for (size_t row = 0; row < surface.UCount(); ++row) {
    WeightedSum(&surface.points[row * rowLength + v.reach.first * dimension], v.Factors(0),
                std::span(points).subspan(row * dimension, dimension));
  }
  return {surface.uDegree, surface.dimension, Copy(surface.uKnots), std::move(points)};
}

std::vector<double> TransposedGrid(std::span<const double> points, size_t rows, size_t columns) {
  // Also keeps the division below from meeting a table without rows or columns.
  if (points.empty()) return {};
  const size_t dimension = points.size() / (rows * columns);
  std::vector<double> transposed(points.size());
  for (size_t row = 0; row < rows; ++row) {
    for (size_t column = 0; column < columns; ++column) {
      std::copy_n(&points[(row * columns + column) * dimension], dimension,
                  &transposed[(column * rows + row) * dimension]);
    }
  }
  return transposed;
}

#pragma once

#include <cstddef>
#include <limits>
#include <span>
#include <vector>

#include "numeric/Along.h"
#include "numeric/BSpline.h"

// A tensor-product B-spline in any dimension. Point (i, j), with i along u and j along v, is
// points[(i * VCount + j) * dimension] onwards; a rational surface has the points (w*x, w*y, w*z,
// w). Knots, domain and validity are those of BSpline, in each direction.

// Numbers that are held elsewhere. All questions take this form.
struct BSplineSurfaceView {
  int uDegree = 0;
  int vDegree = 0;
  int dimension = 0;
  std::span<const double> uKnots;
  std::span<const double> vKnots;
  std::span<const double> points;

  size_t UCount() const { return uKnots.size() - static_cast<size_t>(uDegree) - 1; }
  size_t VCount() const { return vKnots.size() - static_cast<size_t>(vDegree) - 1; }
};

struct BSplineSurface {
  int uDegree = 0;
  int vDegree = 0;
  int dimension = 0;
  std::vector<double> uKnots;
  std::vector<double> vKnots;
  std::vector<double> points;

  size_t UCount() const { return View().UCount(); }
  size_t VCount() const { return View().VCount(); }
  BSplineSurfaceView View() const { return {uDegree, vDegree, dimension, uKnots, vKnots, points}; }
  operator BSplineSurfaceView() const { return View(); }
};

bool IsValid(const BSplineSurfaceView& surface);

// Evaluation. Nothing is allocated for usual degrees and orders. Outside the knot range the
// polynomials of the outer spans are continued.

// Which derivatives are wanted: i times by u and j times by v, for i <= u and j <= v. That one is
// entry i * (v + 1) + j of the results. Entries with i + j > total cost no time and are 0.
struct DerivativeOrders {
  int u = 0;
  int v = 0;
  int total = std::numeric_limits<int>::max();

  size_t IndexOf(int i, int j) const { return static_cast<size_t>(i * (v + 1) + j); }
  size_t Count() const { return static_cast<size_t>(u + 1) * static_cast<size_t>(v + 1); }
};

// A pair of parameters, and the knot intervals whose polynomials are evaluated there.
struct SurfacePlace {
  double u = 0;
  double v = 0;
  size_t uSpan = 0;
  size_t vSpan = 0;
};

// On a knot line, the interval that begins there (FindSpan) or that ends there (FindSpanBefore).
SurfacePlace Locate(const BSplineSurfaceView& surface, double u, double v);
SurfacePlace LocateBefore(const BSplineSurfaceView& surface, double u, double v);

// As stored, a rational surface's still with the weight: orders.Count() * dimension numbers.
void Evaluate(const BSplineSurfaceView& surface, const SurfacePlace& place,
              const DerivativeOrders& orders, std::span<double> results);

// The weight divided out: orders.Count() * (dimension - 1) numbers. Answers the weight at the
// place; where that is 0, the results are not finite.
double EvaluateRational(const BSplineSurfaceView& surface, const SurfacePlace& place,
                        const DerivativeOrders& orders, std::span<double> results);

// The quotient rule alone: from the derivatives of (w*x, w*y, ..., w) to those of (x, y, ...).
void DivideByWeight(std::span<const double> weighted, int dimension, const DerivativeOrders& orders,
                    std::span<double> results);

// Changes. Whatever can be done to a curve is done to a surface in one direction by taking whole
// rows of its net as the points of a curve:
//
//   BSpline rows = AsCurve(surface, Along::kV);
//   InsertKnot(rows, v, 2);
//   SetFromCurve(surface, Along::kV, std::move(rows));

BSpline AsCurve(const BSplineSurfaceView& surface, Along direction);
void SetFromCurve(BSplineSurface& surface, Along direction, BSpline rows);

// The same points with u and v exchanged.
BSplineSurface Transposed(const BSplineSurfaceView& surface);

// The curve that runs along the direction while the other parameter is `fixed`.
BSpline IsoCurve(const BSplineSurfaceView& surface, Along direction, double fixed);

// A table of rows x columns points, row by row, with rows and columns exchanged.
std::vector<double> TransposedGrid(std::span<const double> points, size_t rows, size_t columns);

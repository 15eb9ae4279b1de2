// B-spline basis functions and the quotient rule, for code that sums over a net by itself. Knots
// are given in full.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "numeric/BSplineSurface.h"
#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/curves/Dtk_Extension.h"

// The knot interval of u; an inner knot belongs to the one on its left. 0 for fewer than two knots.
size_t Dtk_FindKnotSpan(std::span<const double> knots, double u);

// degree + 1 rows of degree + 1 numbers. Row r holds the functions of degree r, column c the one
// with the index span - degree + c.
std::vector<double> Dtk_ComputeBasisFunctions(std::span<const double> knots, int degree,
                                              size_t span, double u);
// The first derivatives of that table's last row.
std::vector<double> Dtk_ComputeBasisDerivatives(std::span<const double> knots, int degree,
                                                size_t span, double u);

// The functions that aren't zero at u, with their derivatives up to an order. An inner knot belongs
// to the interval on its right. Beyond the knots, Dtk_Extension::kOffset leaves two linear
// functions for the two outermost points, which give the tangent line; else the polynomials go on.
class Dtk_NurbsDerivativeEvaluator {
 public:
  Dtk_NurbsDerivativeEvaluator(std::span<const double> knots, int degree, double u, int order,
                               Dtk_Extension extension = {});

  int GetDegree() const { return m_degree; }  // 1 on a tangent line
  size_t GetSpan() const { return m_span; }
  // Of the functions GetSpan() - GetDegree() to GetSpan(). Zero for an order above the degree.
  std::span<const double> Row(int order) const;
  // The same for the functions of a lower degree, in as many columns: the first ones are zero.
  std::vector<double> Row(int order, int degree) const;

 private:
  int m_degree;
  size_t m_span;
  double m_u;
  std::span<const double> m_knots;  // the caller's
  std::vector<double> m_rows;
};

// A derivative of one function. Beyond the knots it is zero, but for Dtk_Extension::kInner.
double Dtk_BSplineBasisValue(std::span<const double> knots, int degree, size_t index, double u,
                             int order = 0, Dtk_Extension extension = {});

// One derivative of A / W from the tables of those of A and of W, both laid out by `grid`.
// dtkErrorNotYetImplemented above the total order 3, dtkErrorCannotCompute where W is 0.
inline constexpr int kHighestRationalOrder = 3;
Dtk_Result<Dtk_dir> Dtk_RationalDerivative(std::span<const Dtk_dir> numerator,
                                           std::span<const double> weight,
                                           const DerivativeOrders& grid, int uOrder, int vOrder);

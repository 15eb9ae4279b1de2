#include "sources/util/surfaces/SurfaceBasis.h"

#include "numeric/BSplineBasis.h"
#include "numeric/KnotVector.h"

size_t Dtk_FindKnotSpan(std::span<const double> knots, double u) {
  return knots.size() < 2 ? 0 : FindSpanBefore(knots, u);
}

std::vector<double> Dtk_ComputeBasisFunctions(std::span<const double> knots, int degree,
                                              size_t span, double u) {
  const size_t size = static_cast<size_t>(degree) + 1;
  std::vector<double> table(size * size);
  for (size_t row = 0; row < size; ++row)
    BasisValues(knots, static_cast<int>(row), span, u,
                std::span(table).subspan(row * size, size).last(row + 1));
  return table;
}

std::vector<double> Dtk_ComputeBasisDerivatives(std::span<const double> knots, int degree,
                                                size_t span, double u) {
  std::vector<double> rows(2 * (static_cast<size_t>(degree) + 1));
  BasisDerivatives(knots, degree, span, u, 1, rows);
  return {rows.begin() + degree + 1, rows.end()};
}

Dtk_NurbsDerivativeEvaluator::Dtk_NurbsDerivativeEvaluator(std::span<const double> knots,
                                                           int degree, double u, int order,
                                                           Dtk_Extension extension)
    : m_degree(degree), m_span(FindSpan(knots, u)), m_u(u), m_knots(knots) {
  const size_t rows = static_cast<size_t>(order) + 1;
  const bool isBefore = u < knots.front();
  if (extension != Dtk_Extension::kOffset || (!isBefore && u <= knots.back())) {
    m_rows.resize(rows * (static_cast<size_t>(degree) + 1));
    BasisDerivatives(knots, degree, m_span, u, order, m_rows);
    return;
  }
  // On the tangent line the second point from the end lies so far from it.
  const double step = (knots[m_span + 1] - knots[m_span]) / degree;
  const double first = isBefore ? knots.front() : knots.back() - step;
  m_degree = 1;
  m_span = isBefore ? 1 : knots.size() - static_cast<size_t>(degree) - 2;
  m_rows = {1 - (u - first) / step, (u - first) / step, -1 / step, 1 / step};
  m_rows.resize(2 * rows);
}

std::span<const double> Dtk_NurbsDerivativeEvaluator::Row(int order) const {
  const size_t size = static_cast<size_t>(m_degree) + 1;
  return std::span(m_rows).subspan(static_cast<size_t>(order) * size, size);
}

std::vector<double> Dtk_NurbsDerivativeEvaluator::Row(int order, int degree) const {
  if (degree >= m_degree) return {Row(order).begin(), Row(order).end()};
  const size_t size = static_cast<size_t>(degree) + 1;
  std::vector<double> rows((static_cast<size_t>(order) + 1) * size);
  BasisDerivatives(m_knots, degree, m_span, m_u, order, rows);
  std::vector<double> row(static_cast<size_t>(m_degree - degree));
  row.insert(row.end(), rows.end() - degree - 1, rows.end());
  return row;
}

double Dtk_BSplineBasisValue(std::span<const double> knots, int degree, size_t index, double u,
                             int order, Dtk_Extension extension) {
  if ((u < knots.front() || u > knots.back()) && extension != Dtk_Extension::kInner) return 0;
  const Dtk_NurbsDerivativeEvaluator basis(knots, degree, u, order);
  const size_t last = index + static_cast<size_t>(degree);
  return index <= basis.GetSpan() && basis.GetSpan() <= last
             ? basis.Row(order)[last - basis.GetSpan()]
             : 0;
}

Dtk_Result<Dtk_dir> Dtk_RationalDerivative(std::span<const Dtk_dir> numerator,
                                           std::span<const double> weight,
                                           const DerivativeOrders& grid, int uOrder, int vOrder) {
  if (uOrder < 0 || vOrder < 0 || uOrder + vOrder > kHighestRationalOrder)
    return {dtkErrorNotYetImplemented};
  if (weight[0] == 0) return {dtkErrorCannotCompute};
  std::vector<double> weighted;
  for (int i = 0; i <= uOrder; ++i)
    for (int j = 0; j <= vOrder; ++j) {
      const Dtk_dir& entry = numerator[grid.IndexOf(i, j)];
      weighted.insert(weighted.end(), {entry.x, entry.y, entry.z, weight[grid.IndexOf(i, j)]});
    }
  const DerivativeOrders orders{uOrder, vOrder};
  std::vector<double> results(3 * orders.Count());
  DivideByWeight(weighted, 4, orders, results);
  const std::span<const double> last = std::span(results).last(3);
  return {dtkNoError, {last[0], last[1], last[2]}};
}

#include "geom/bridge/surfaces/NetRepair.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <span>
#include <utility>
#include <vector>

#include "cdtk/base/Coordinates.h"
#include "cdtk/base/Tolerances.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"

namespace {

using cdtk::Distance;
using cdtk::kTolerance;

constexpr int kPlain = 3, kWeighted = 4;  // numbers in a pole

// --- Weights ---

// None for a polynomial surface. Only their proportions count, so all of them may be tiny.
std::vector<double> UsableWeights(const Dtk_NurbsSurfaceArrays& arrays) {
  constexpr double kNoWeight = 1e-6;  // beside others of that size
  std::vector<double> weights(arrays.weights.begin(), arrays.weights.end());
  if (std::ranges::all_of(weights, [](double w) { return std::abs(w - 1) <= kTolerance; }))
    return {};
  const double most = std::ranges::max(weights), size = most > 0 ? std::min(most, 1.0) : 1.0;
  std::ranges::replace_if(
      weights, [&](double w) { return std::abs(w) < kNoWeight * size; }, size);
  return weights;
}

void ScaleExtremeWeights(std::vector<double>& weights) {
  constexpr double kLight = 0.01, kHeavy = 100;
  if (weights.empty()) return;
  const auto [least, most] = std::ranges::minmax(weights);
  const double divisor = least > 0 && least < kLight ? least : most > kHeavy ? most : 1;
  for (double& weight : weights) weight /= divisor;
}

BSplineSurface NetOf(const Dtk_NurbsSurface& surface, std::span<const double> weights) {
  const BSplineSurface& given = surface.Spline();
  BSplineSurface net{given.uDegree, given.vDegree, weights.empty() ? kPlain : kWeighted,
                     given.uKnots,  given.vKnots,  {}};
  for (size_t i = 0; const Dtk_pnt& pole : surface.GetPoints()) {
    const double w = weights.empty() ? 1 : weights[i++];
    net.points.insert(net.points.end(), {w * pole.x, w * pole.y, w * pole.z});
    if (!weights.empty()) net.points.push_back(w);
  }
  return net;
}

// --- The net as a sequence of columns, which follow each other along one direction ---

class Columns {
 public:
  Columns(const BSplineSurface& net, Along along)
      : curve(AsCurve(net, along)),
        m_poleSize(static_cast<size_t>(net.dimension)),
        m_places(PointCount(curve)) {
    std::iota(m_places.begin(), m_places.end(), 0);
  }

  size_t Count() const { return m_places.size(); }
  size_t Height() const { return Width() / m_poleSize; }
  Dtk_pnt Pole(size_t column, size_t row) const { return PoleIn(Column(column), row); }

  double RowLength(size_t row) const {
    double length = 0;
    for (size_t i = 1; i < Count(); ++i) length += Distance(Pole(i - 1, row), Pole(i, row));
    return length;
  }

  // The largest distance between two poles of one row.
  double Gap(size_t first, size_t second) const {
    double gap = 0;
    for (size_t row = 0; row < Height(); ++row)
      gap = std::max(gap, Distance(Pole(first, row), Pole(second, row)));
    return gap;
  }

  // So far on the way to the other column; the weights stay.
  void MoveTowards(size_t column, size_t other, double share) {
    for (size_t row = 0; row < Height(); ++row) {
      const Dtk_dir step = Pole(other, row) - Pole(column, row);
      const double weighted = share * WeightIn(Column(column), row);
      for (int axis = 0; axis < kPlain; ++axis)
        curve.points[m_places[column] * Width() + row * m_poleSize + static_cast<size_t>(axis)] +=
            weighted * cdtk::Coordinate(step, axis);
    }
  }

  // A changed weight moves the surface by that share of the size at most. The column that goes only
  // loses its place: whoever removes some calls CloseUp in the end.
  bool RemoveKnot(double knot, double tolerance, double size) {
    const auto staysNear = [&](std::span<const double> before, std::span<const double> after) {
      for (size_t row = 0; row < Height(); ++row) {
        const double byWeight = size * std::abs(WeightIn(after, row) / WeightIn(before, row) - 1);
        if (!(Distance(PoleIn(before, row), PoleIn(after, row)) + byWeight <= tolerance))
          return false;
      }
      return true;
    };
    const Stretch around = StretchAround(knot);
    BSpline piece = Copy(around);
    if (::RemoveKnot(piece, knot, 1, staysNear) != 1) return false;
    for (size_t i = 0; i < PointCount(piece); ++i)
      std::copy_n(&piece.points[i * Width()], Width(),
                  &curve.points[m_places[around.first + i] * Width()]);
    m_places.erase(m_places.begin() + static_cast<ptrdiff_t>(around.end) - 1);
    curve.knots.erase(std::ranges::lower_bound(curve.knots, knot));
    return true;
  }
  void CloseUp() {
    curve.points = Copy({0, Count()}).points;
    std::iota(m_places.begin(), m_places.end(), 0);
  }

  // Of degree 1: the two columns at a double knot become their mean.
  void MergeAtDoubleKnots() {
    BSpline merged{1, curve.dimension, {curve.knots.front()}, {}};
    for (size_t i = 0; i < Count(); ++i) {
      if (i + 2 < Count() && curve.knots[i + 1] == curve.knots[i + 2]) {
        MoveTowards(i + 1, i, 0.5);
        continue;
      }
      merged.knots.push_back(curve.knots[i + 1]);
      merged.points.insert(merged.points.end(), Column(i).begin(), Column(i).end());
    }
    merged.knots.push_back(curve.knots.back());
    curve = std::move(merged);
    m_places.resize(PointCount(curve));
  }

  BSpline curve;

 private:
  struct Stretch {
    size_t first = 0, end = 0;
  };
  // All columns that removing the knot can change, and their neighbours.
  Stretch StretchAround(double knot) const {
    const auto [from, to] = std::ranges::equal_range(curve.knots, knot);
    const size_t first = static_cast<size_t>(from - curve.knots.begin());
    const size_t last = static_cast<size_t>(to - curve.knots.begin());
    const size_t order = static_cast<size_t>(curve.degree) + 1;
    return {first - std::min(first, 2 * order), std::min(last + order, Count())};
  }
  BSpline Copy(Stretch stretch) const {
    const auto knots = curve.knots.begin();
    BSpline copy{curve.degree, curve.dimension, {}, {}};
    copy.knots.assign(knots + static_cast<ptrdiff_t>(stretch.first),
                      knots + static_cast<ptrdiff_t>(stretch.end) + curve.degree + 1);
    copy.points.reserve((stretch.end - stretch.first) * Width());
    for (size_t i = stretch.first; i < stretch.end; ++i)
      copy.points.insert(copy.points.end(), Column(i).begin(), Column(i).end());
    return copy;
  }

  size_t Width() const { return static_cast<size_t>(curve.dimension); }
  std::span<const double> Column(size_t column) const {
    return std::span(curve.points).subspan(m_places[column] * Width(), Width());
  }
  double WeightIn(std::span<const double> column, size_t row) const {
    return m_poleSize == kWeighted ? column[row * m_poleSize + kPlain] : 1;
  }
  Dtk_pnt PoleIn(std::span<const double> column, size_t row) const {
    const std::span<const double> numbers = column.subspan(row * m_poleSize);
    return Dtk_pnt{numbers[0], numbers[1], numbers[2]} / WeightIn(column, row);
  }

  size_t m_poleSize;
  std::vector<size_t> m_places;  // where each column stands among the points
};

// --- Columns that lie on each other ---

// Column i and the one before it are shaped by the knots i + 1 to i + degree - 1, or i for
// degree 1. Whichever inner knot about them can be spared takes one of the two along.
void DropRepeatedColumns(Columns& columns, double tolerance, double size) {
  const size_t degree = static_cast<size_t>(columns.curve.degree);
  const double share = tolerance / static_cast<double>(degree + 1);  // so many removals overlap
  const auto drop = [&](size_t column) {
    const size_t last = std::min(column + degree, columns.Count() - 1);
    for (size_t knot = std::max(column, degree + 1); knot <= last; ++knot)
      if (columns.RemoveKnot(columns.curve.knots[knot], share, size)) return true;
    return false;
  };
  for (size_t i = 1; i < columns.Count();)
    if (columns.Gap(i - 1, i) > tolerance || !drop(i)) ++i;
  columns.CloseUp();
}

// So that the boundary has a tangent across it.
void SpreadBoundaryColumns(Columns& columns, bool atEnd, double tolerance) {
  constexpr double kStepShare = 0.01, kLongestStep = 0.001;
  const auto inwards = [&](size_t i) { return atEnd ? columns.Count() - 1 - i : i; };
  size_t distinct = 1;
  while (distinct < columns.Count() &&
         columns.Gap(inwards(distinct - 1), inwards(distinct)) <= tolerance)
    ++distinct;
  if (distinct == columns.Count()) return;
  const double step = std::min({kStepShare, 1 / static_cast<double>(distinct),
                                kLongestStep / columns.Gap(inwards(0), inwards(distinct))});
  for (size_t i = 1; i < distinct; ++i)
    columns.MoveTowards(inwards(i), inwards(distinct), static_cast<double>(i) * step);
}

void RepairColumns(BSplineSurface& net, Along along) {
  constexpr double kSamePole = 1e-4, kSamePoleShare = 1e-5;  // the second of a row's length
  Columns columns(net, along);
  if (columns.curve.degree == 1) columns.MergeAtDoubleKnots();
  const double size = columns.RowLength(columns.Height() / 2);
  const double tolerance = std::min(kSamePole, kSamePoleShare * size);
  DropRepeatedColumns(columns, tolerance, size);
  for (const bool atEnd : {false, true}) SpreadBoundaryColumns(columns, atEnd, tolerance);
  SetFromCurve(net, along, std::move(columns.curve));
}

// --- Parameters ---

std::vector<double>& KnotsOf(BSplineSurface& net, Along along) {
  return along == Along::kU ? net.uKnots : net.vKnots;
}

double& Component(Dtk_2ddir& pair, Along along) { return along == Along::kU ? pair.x : pair.y; }

// A single span without length gets the knots 0 and 1.
bool OpenCollapsedSpan(std::vector<double>& knots) {
  constexpr double kOneKnot = 1e-8;
  const double first = knots.front(), last = knots.back();
  const auto isEnd = [&](double knot) { return knot == first || knot == last; };
  if (last - first >= kOneKnot || !std::ranges::all_of(knots, isEnd)) return false;
  for (double& knot : knots) knot = knot == first ? 0 : 1;
  return true;
}

// Of the middle row. Between two rows only, that may be a collapsed one.
double Extent(const BSplineSurface& net, Along along) {
  constexpr double kCollapsed = 0.1;
  const Columns columns(net, along);
  const double length = columns.RowLength(columns.Height() / 2);
  return columns.Height() == 2 && length < kCollapsed ? length + columns.RowLength(0) : length;
}

// What the two ranges are multiplied by: they take the surface's size when their speeds are extreme
// or unlike, and else are made 1 long when they are short.
Dtk_2ddir RangeFactors(const Dtk_2ddir& extent, const Dtk_2ddir& range) {
  constexpr double kLongestRange = 1e4, kShortRange = 0.5;
  constexpr double kUnlike = 10, kSlow = 0.01, kFast = 1000;
  const Dtk_2ddir speed(std::clamp(extent.x, 1.0, kLongestRange) / range.x,
                        std::clamp(extent.y, 1.0, kLongestRange) / range.y);
  const auto [slower, faster] = std::minmax(speed.x, speed.y);
  if (slower * kUnlike < faster || slower < kSlow || faster > kFast) return speed;
  return {range.x < kShortRange ? 1 / range.x : 1, range.y < kShortRange ? 1 / range.y : 1};
}

bool RescaleParameters(CDtk_RepairedNet& repaired) {
  constexpr double kNoRange = 1e-15, kLongestNet = 1e15;
  BSplineSurface& net = repaired.net;
  const Dtk_2ddir start(net.uKnots.front(), net.vKnots.front());
  const Dtk_2ddir range = Dtk_2ddir(net.uKnots.back(), net.vKnots.back()) - start;
  if (std::min(range.x, range.y) < kNoRange) return true;
  const Dtk_2ddir extent(Extent(net, Along::kU), Extent(net, Along::kV));
  if (std::max(extent.x, extent.y) > kLongestNet) return false;

  const Dtk_2ddir factors = RangeFactors(extent, range);
  if (factors.x == 1 && factors.y == 1) return true;
  repaired.mapping = {.offset = -start, .scale = factors};
  for (double& knot : net.uKnots) knot = (knot - start.x) * factors.x;
  for (double& knot : net.vKnots) knot = (knot - start.y) * factors.y;
  return true;
}

bool HasUsableNumbers(const BSplineSurface& net) {
  const auto isKnot = [](double knot) { return std::abs(knot) <= kUnbounded; };
  return std::ranges::all_of(net.uKnots, isKnot) && std::ranges::all_of(net.vKnots, isKnot) &&
         std::ranges::all_of(net.points, [](double x) { return std::isfinite(x); });
}

}  // namespace

std::optional<CDtk_RepairedNet> CDtk_RepairNet(const Dtk_NurbsSurface& surface, bool normalise) {
  constexpr double kLeastWeight = -5;
  std::vector<double> weights = UsableWeights(surface.GetArrays());
  const double leastWeight = weights.empty() ? 1 : std::ranges::min(weights);
  if (normalise && leastWeight < kLeastWeight) return std::nullopt;
  ScaleExtremeWeights(weights);

  CDtk_RepairedNet repaired{NetOf(surface, weights)};
  if (!HasUsableNumbers(repaired.net)) return std::nullopt;
  for (const Along along : kBothDirections) {
    if (OpenCollapsedSpan(KnotsOf(repaired.net, along))) {
      Component(repaired.mapping.scale, along) = 0;
      normalise = false;
    }
    RepairColumns(repaired.net, along);
  }
  if (normalise && !RescaleParameters(repaired)) return std::nullopt;
  repaired.mayHaveFoldsCut = normalise && leastWeight > 0;
  return repaired;
}

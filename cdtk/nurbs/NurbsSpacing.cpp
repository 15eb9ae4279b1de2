/*
 * Rebuilds the knot tables of NURBS shapes from the leg lengths of their control polygons, and
 * strips poles that add no length. Two functions write new knots into a copy of the shape's tables
 * and pass it through DropIdlePoles and Make; the third collects the poles worth keeping and then
 * mends the tail of its tables. The given shape stays as it is, and an empty optional is the
 * answer where a rule isn't met.
 */
#include "cdtk/nurbs/NurbsSpacing.h"

#include <algorithm>
#include <utility>

namespace {

template <class Pnt>
std::vector<double> LengthsAlongPolygon(std::span<const Pnt> poles) {
  std::vector<double> lengths{0};
  for (size_t i = 1; i < poles.size(); ++i) {
    lengths.push_back(lengths.back() + (poles[i] - poles[i - 1]).Norm());
  }
  return lengths;
}

}  // namespace

template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> WithPiecesSpacedByPolygon(const CDtk_NurbsShape<Pnt>& shape) {
  constexpr double kSameJunction = 1e-5;
  const size_t order = static_cast<size_t>(shape.Order());
  const size_t count = shape.Poles().size();
  const std::vector<double> lengths = LengthsAlongPolygon(shape.Poles());
  // Two pieces need 2 * order - 1 poles, so 7 at order 4. The negated comparison also turns away a
  // length that is NaN.
  if (order < 3 || count < 2 * order - 1 || !(lengths.back() > 0)) return std::nullopt;

  CDtk_NurbsData<Pnt> data = shape.Tables();
  data.form.uniform = false;
  const std::span<const double> old = shape.Knots();
  const std::span<double> knots = data.knots;
  std::ranges::fill(knots.first(order), 0.0);
  std::ranges::fill(knots.last(order), lengths.back());
  // Inner knots are taken in runs of practically equal values. A run of at least order - 1 marks a
  // junction, whose pole is first - 1: at order 4 with 7 poles, knots 4 to 6 form the run and get
  // the length up to pole 3.
  for (size_t first = order, end = order; first < count; first = end) {
    do ++end;
    while (end < count && old[end] - old[end - 1] <= shape.ParameterLimit(kSameJunction));
    if (end - first < order - 1) return std::nullopt;
    std::ranges::fill(knots.subspan(first, end - first), lengths[first - 1]);
  }
  DropIdlePoles(data);
  const auto spaced = CDtk_NurbsShape<Pnt>::Make(std::move(data));
  return spaced ? spaced->Reparametrized(0, spaced->PoleCount()) : std::nullopt;
}

std::optional<CDtk3d_NurbsShape> WithKnotsAlongPolygon(const CDtk3d_NurbsShape& shape) {
  constexpr double kSameKnot = 1e-8;
  const std::vector<double> lengths = LengthsAlongPolygon(shape.Poles());
  const std::span<const double> old = shape.Knots();
  CDtk3d_NurbsData data = shape.Tables();
  data.form.uniform = false;
  data.knots.front() = 0;
  for (size_t i = 1; i < old.size(); ++i) {
    // The knot at lengths.size() opens the closing run and has to take the whole length, however
    // small its old gap is.
    const bool isNew =
        i == lengths.size() || (i < lengths.size() && old[i] - old[i - 1] >= kSameKnot);
    data.knots[i] = isNew ? lengths[i - 1] : data.knots[i - 1];
  }
  DropIdlePoles(data);
  return CDtk3d_NurbsShape::Make(std::move(data));
}

std::optional<CDtk3d_NurbsShape> WithoutDegenerateSpans(const CDtk3d_NurbsShape& shape,
                                                        DegenerateSpan limits) {
  const size_t order = static_cast<size_t>(shape.Order());
  CDtk3d_NurbsData data{shape.Order(),
                        {shape.FirstPole()},
                        {shape.Weight(0)},
                        std::vector(order, shape.KnotStart()),
                        shape.Form()};
  for (int i = 1; i < shape.PoleCount(); ++i) {
    const double lastKnot = shape.Knot(i + shape.Order() - 1);
    // The distance is taken from the last pole kept, not the last one seen, so a row of tiny moves
    // can't add up unnoticed.
    if (lastKnot - shape.Knot(i) <= limits.knotTolerance &&
        (shape.Pole(i) - data.poles.back()).Norm() <= limits.pointTolerance) {
      continue;
    }
    data.poles.push_back(shape.Pole(i));
    data.weights.push_back(shape.Weight(i));
    data.knots.push_back(lastKnot);
  }
  if (data.poles.size() == shape.Poles().size()) return std::nullopt;

  const bool lowersOrder = data.poles.size() < order;
  const size_t count = std::max<size_t>(data.poles.size(), 2);
  data.poles.resize(count);
  data.weights.resize(count);
  // The last pole may have been skipped above; putting it back keeps the end of the curve exact.
  data.poles.back() = shape.LastPole();
  data.weights.back() = shape.Weight(shape.PoleCount() - 1);
  if (lowersOrder) {
    data.knots.clear();
    data.form.uniform = true;
  } else {
    // The loop leaves one knot too few, 10 for 7 poles of order 4, so the tail is rewritten as
    // `order` copies of the knot at `count`.
    const double end = data.knots[count];
    data.knots.resize(count);
    data.knots.resize(count + order, end);
  }
  return CDtk3d_NurbsShape::Make(std::move(data));
}

template std::optional<CDtk3d_NurbsShape> WithPiecesSpacedByPolygon(const CDtk3d_NurbsShape&);
template std::optional<CDtk2d_NurbsShape> WithPiecesSpacedByPolygon(const CDtk2d_NurbsShape&);

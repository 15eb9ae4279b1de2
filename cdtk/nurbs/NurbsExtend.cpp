#include "cdtk/nurbs/NurbsExtend.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "cdtk/nurbs/NurbsCut.h"
#include "cdtk/nurbs/NurbsJoin.h"

namespace {

template <class Pnt>
using Shape = CDtk_NurbsShape<Pnt>;

template <class Pnt>
std::optional<Shape<Pnt>> ProlongedStraight(const Shape<Pnt>& shape, double end) {
  CDtk_NurbsData<Pnt> data = shape.Clamped().Tables();
  data.form.uniform = false;
  const int degree = shape.Order() - 1;
  const Pnt last = data.poles.back();
  const CDtk_Vector<Pnt> way = shape.Evaluate(shape.KnotEnd(), 1).D1 * (end - shape.KnotEnd());
  for (int i = 1; i <= degree; ++i)
    data.poles.push_back(last + way * (static_cast<double>(i) / degree));
  if (shape.IsRational()) data.weights.resize(data.poles.size(), double{data.weights.back()});
  data.knots.pop_back();
  data.knots.resize(data.poles.size() + static_cast<size_t>(data.order), end);
  return Shape<Pnt>::Make(std::move(data));
}

template <class Pnt>
std::optional<Shape<Pnt>> ProlongedExactly(const Shape<Pnt>& shape, double end) {
  BSpline spline = shape.Spline();
  ExtendEnd(spline, end);
  auto prolonged = Shape<Pnt>::FromSpline(spline, {.interpolated = shape.Form().interpolated});
  if (!prolonged) return std::nullopt;
  const double endWeight = shape.WeightAt(shape.KnotEnd());
  for (int i = prolonged->PoleCount() - shape.Order(); i < prolonged->PoleCount(); ++i) {
    if (prolonged->Weight(i) / endWeight < cdtk::kTolerance) return std::nullopt;
  }
  return prolonged;
}

// Knots near the end first, so that the poles which a polynomial prolongation moves stay near the
// curve.
template <class Pnt>
std::optional<Shape<Pnt>> WithEndAt(const Shape<Pnt>& shape, double end, Beyond beyond) {
  constexpr double kPlaceInLastSpan = 0.8;
  if (beyond == Beyond::kStraight) return ProlongedStraight(shape, end);
  BSpline spline = shape.Spline();
  const double knot =
      std::lerp(spline.knots[PointCount(spline) - 1], shape.KnotEnd(), kPlaceInLastSpan);
  InsertKnot(spline, knot, shape.Order() - 2);
  const auto refined = Shape<Pnt>::FromSpline(spline);
  return refined ? ProlongedExactly(*refined, end) : std::nullopt;
}

template <class Pnt>
std::optional<Shape<Pnt>> WithStartAt(const Shape<Pnt>& shape, double start, Beyond beyond) {
  const double mirrored = Mirrored(start, {shape.KnotStart(), shape.KnotEnd()});
  const auto prolonged = WithEndAt(shape.Reversed(), mirrored, beyond);
  return prolonged ? prolonged->Reversed().Reparametrized(start, shape.KnotEnd()) : std::nullopt;
}

}  // namespace

template <class Pnt>
std::optional<Shape<Pnt>> ProlongedTo(const Shape<Pnt>& shape, double end, Beyond beyond) {
  if (!(end > shape.KnotEnd()) || !std::isfinite(end)) return std::nullopt;
  return beyond == Beyond::kStraight ? ProlongedStraight(shape, end) : ProlongedExactly(shape, end);
}

template <class Pnt>
std::optional<Shape<Pnt>> OverRange(const Shape<Pnt>& shape, KnotRange range, Beyond beyond) {
  const double tolerance = shape.ParameterLimit(cdtk::kTolerance);
  const auto [start, end] = range;
  if (!(start < end) || !std::isfinite(end - start)) return std::nullopt;
  if (start > shape.KnotEnd() - tolerance || end < shape.KnotStart() + tolerance) {
    const auto pointAt = [&](double t) {
      return (beyond == Beyond::kStraight ? EvaluateGoingStraight(shape, t, 0)
                                          : shape.Evaluate(t, 0))
          .P;
    };
    return Shape<Pnt>::Make(
        {.order = 2, .poles = {pointAt(start), pointAt(end)}, .knots = {start, start, end, end}});
  }

  const KnotRange inside{start > shape.KnotStart() + tolerance ? start : shape.KnotStart(),
                         end < shape.KnotEnd() - tolerance ? end : shape.KnotEnd()};
  const bool isCut = inside.start != shape.KnotStart() || inside.end != shape.KnotEnd();
  std::optional<Shape<Pnt>> result = isCut ? CutShape(shape, inside, tolerance) : shape.Clamped();
  if (result && start < inside.start - tolerance) result = WithStartAt(*result, start, beyond);
  if (result && end > inside.end + tolerance) result = WithEndAt(*result, end, beyond);
  return result;
}

template <class Pnt>
std::optional<Shape<Pnt>> OverRangeOfRing(const Shape<Pnt>& ring, KnotRange range) {
  const double tolerance = ring.ParameterLimit(cdtk::kTolerance);
  const double period = ring.KnotLength();
  const double shift = period * std::floor((range.start + tolerance - ring.KnotStart()) / period);
  std::optional<Shape<Pnt>> turns = ring.Clamped();
  if (shift != 0) turns = turns->Reparametrized(ring.KnotStart() + shift, ring.KnotEnd() + shift);
  if (turns && range.end > turns->KnotEnd() + tolerance)
    turns = Chained(*turns, ring, Joint::kAsItIs);
  if (!turns) return std::nullopt;

  auto result = OverRange(*turns, range, Beyond::kStraight);
  if (result && range.end - range.start > period - tolerance) {
    result->SetPole(result->PoleCount() - 1, result->FirstPole());
  }
  return result;
}

template std::optional<CDtk3d_NurbsShape> ProlongedTo(const CDtk3d_NurbsShape&, double, Beyond);
template std::optional<CDtk2d_NurbsShape> ProlongedTo(const CDtk2d_NurbsShape&, double, Beyond);
template std::optional<CDtk3d_NurbsShape> OverRange(const CDtk3d_NurbsShape&, KnotRange, Beyond);
template std::optional<CDtk2d_NurbsShape> OverRange(const CDtk2d_NurbsShape&, KnotRange, Beyond);
template std::optional<CDtk3d_NurbsShape> OverRangeOfRing(const CDtk3d_NurbsShape&, KnotRange);
template std::optional<CDtk2d_NurbsShape> OverRangeOfRing(const CDtk2d_NurbsShape&, KnotRange);

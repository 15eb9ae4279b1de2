#include "cdtk/nurbs/NurbsCut.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// Gives t the multiplicity order - 1 at least, and answers the pole that the curve has there.
int MakeJunction(std::vector<double>& knots, int order, double t) {
  const double tolerance = cdtk::kTolerance * std::min(1.0, knots.back() - knots.front());
  const auto first = std::ranges::lower_bound(knots, t - tolerance);
  const auto end = std::ranges::lower_bound(knots, t + tolerance);
  std::fill(first, end, t);
  const int pole = static_cast<int>(first - knots.begin()) - 1;
  const auto missing = std::max<ptrdiff_t>(order - 1 - (end - first), 0);
  knots.insert(end, static_cast<size_t>(missing), t);
  return std::max(pole, 0);
}

}  // namespace

template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> CutShape(const CDtk_NurbsShape<Pnt>& shape, KnotRange range,
                                             double snapping) {
  BSpline spline = shape.Spline();
  if (range.start > shape.KnotStart())
    SnapKnots(spline.knots, shape.Order(), range.start, snapping);
  if (range.end < shape.KnotEnd()) SnapKnots(spline.knots, shape.Order(), range.end, snapping);
  if (!IsValid(spline)) spline.knots = shape.Spline().knots;
  if (!CutToRange(spline, range.start, range.end)) return std::nullopt;
  return CDtk_NurbsShape<Pnt>::FromSpline(spline, {.interpolated = shape.Form().interpolated});
}

template <class Pnt>
double SnappingOfCuts(const CDtk_NurbsShape<Pnt>& shape, double limit) {
  constexpr double kHardlyLonger = cdtk::kDimension<Pnt> == 3 ? 2 : 1.5;
  constexpr double kLongestSliver = 1e-5;  // the curve moves by nearly as much as is taken out
  const double noSpan = shape.ParameterLimit(cdtk::kTolerance);
  limit = std::min(limit, kLongestSliver * shape.KnotLength() / shape.PolygonLength());
  for (int i = shape.Order(); i <= shape.PoleCount(); ++i) {
    const double span = shape.Knot(i) - shape.Knot(i - 1);
    if (span > noSpan && span < kHardlyLonger * limit) limit = span / 2;
  }
  return limit;
}

template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> PieceOfShape(const CDtk_NurbsShape<Pnt>& shape,
                                                 PoleRange piece) {
  const double tolerance = shape.ParameterLimit(cdtk::kDimension<Pnt> == 3 ? 1e-5 : 1e-6);
  auto& [first, last, range] = piece;
  const int order = shape.Order();
  if (first < 0 || last >= shape.PoleCount() || last - first + 1 < order) return std::nullopt;

  const auto isAt = [&](int knot, double t) { return std::abs(shape.Knot(knot) - t) < tolerance; };
  int atStart = 0;
  while (first + atStart < last && isAt(order + first + atStart, range.start)) ++atStart;
  int atEnd = 0;
  while (atEnd <= last && isAt(last - atEnd, range.end)) ++atEnd;
  if (last - first + 1 >= order + atStart) first += atStart;
  if (last - first + 1 >= order + atEnd) last -= atEnd;

  CDtk_NurbsData<Pnt> data{.order = order, .form = {.interpolated = shape.Form().interpolated}};
  data.knots.assign(static_cast<size_t>(order), range.start);
  for (int i = first; i <= last; ++i) {
    data.poles.push_back(shape.Pole(i));
    data.weights.push_back(shape.Weight(i));
    data.knots.push_back(i + order <= last ? shape.Knot(i + order) : range.end);
  }
  DropIdlePoles(data);
  return CDtk_NurbsShape<Pnt>::Make(std::move(data));
}

template <class Pnt>
bool CloseNearEnds(CDtk_NurbsShape<Pnt>& shape) {
  constexpr double kWidestGap = 1e-4;
  constexpr double kShareOfLength = 0.05;
  constexpr double kNoLength = 1e-8;
  constexpr int kFewestPoles = 4;
  if (shape.PoleCount() < kFewestPoles) return false;
  const double length = shape.PolygonLength();
  const double limit =
      length > kNoLength ? std::min(kShareOfLength * length, kWidestGap) : kWidestGap;
  if ((shape.LastPole() - shape.FirstPole()).Norm() >= limit) return false;
  shape.SetPole(shape.PoleCount() - 1, shape.FirstPole());
  return true;
}

SegmentKnots KnotsForSegment(std::span<const double> knots, int order, KnotRange range) {
  SegmentKnots segment{.knots = {knots.begin(), knots.end()}};
  segment.firstPole = MakeJunction(segment.knots, order, std::max(range.start, knots.front()));
  segment.lastPole = MakeJunction(segment.knots, order, std::min(range.end, knots.back()));
  segment.poleCount = static_cast<int>(segment.knots.size()) - order;
  return segment;
}

template std::optional<CDtk3d_NurbsShape> CutShape(const CDtk3d_NurbsShape&, KnotRange, double);
template std::optional<CDtk2d_NurbsShape> CutShape(const CDtk2d_NurbsShape&, KnotRange, double);
template double SnappingOfCuts(const CDtk3d_NurbsShape&, double);
template double SnappingOfCuts(const CDtk2d_NurbsShape&, double);
template std::optional<CDtk3d_NurbsShape> PieceOfShape(const CDtk3d_NurbsShape&, PoleRange);
template std::optional<CDtk2d_NurbsShape> PieceOfShape(const CDtk2d_NurbsShape&, PoleRange);
template bool CloseNearEnds(CDtk3d_NurbsShape&);
template bool CloseNearEnds(CDtk2d_NurbsShape&);

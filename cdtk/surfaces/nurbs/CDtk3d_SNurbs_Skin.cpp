// The NURBS surface through a family of curves.
#include <algorithm>
#include <numeric>
#include <utility>

#include "cdtk/nurbs/fit/PoleInterpolation.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"
#include "cdtk/tools/CDtkTools_BSplineBasis.h"
#include "numeric/DenseSystem.h"
#include "numeric/Interpolation.h"

using namespace cdtk;

namespace {

using Curves = std::vector<CDtk3d_CNurbs::Ptr>;

// Over their ranges, clamped, on one order and knots that are in proportion.
bool MakeAlike(Curves& curves) {
  // Each curve is replaced by its shape over its range, and one that is missing or has no such
  // shape fails the whole family. This has to come before MakeCompatible, which then works on the
  // trimmed shapes.
  for (auto& curve : curves) {
    auto shape = curve ? curve->ShapeOverRange() : std::nullopt;
    if (!shape) return false;
    curve->SetShape(std::move(*shape));
  }
  return CDtk3d_CNurbs::MakeCompatible(curves, false);
}

// The curves' poles, row after row. The knots in v are missing.
CDtk3d_NetData RowsOf(std::span<const CDtk3d_CNurbs::Ptr> curves) {
  const CDtk3d_NurbsShape& first = curves.front()->Shape();
  CDtk3d_NetData data{.interpolated = true};
  // Order and knots in u are read from the first curve only, which is right once MakeAlike has
  // run.
  data.directions[kU] = {first.PoleCount(), first.Order(), first.Tables().knots, false,
                         first.Form().uniform};
  data.directions[kV].poleCount = static_cast<int>(curves.size());
  // One rational curve is enough to store weights for all, as poles and weights must match in
  // number.
  const bool rational = std::ranges::any_of(curves, &CDtk3d_CNurbs::IsRational);
  for (const auto& curve : curves) {
    for (int i = 0; i < first.PoleCount(); ++i) {
      data.poles.push_back(curve->GetPole(i));
      if (rational) data.weights.push_back(curve->GetWeight(i));
    }
  }
  return data;
}

// Replaces the rows by what `solve` makes of their weighted points.
std::optional<CDtk3d_NurbsNet> Solved(CDtk3d_NetData rows, const auto& solve) {
  // Any sound knots will do to carry the rows.
  const int count = rows.directions[kV].poleCount;
  // Order 2 suits any number of rows from two on. These knots are given up when the solved rows
  // are put in.
  rows.directions[kV] = {count, 2, CDtkTools_MakeUniformKnots(count, 2, false)};
  const auto net = CDtk3d_NurbsNet::Make(std::move(rows));
  const std::optional<BSpline> solved = net ? solve(net->AsRows(kV)) : std::nullopt;
  return solved ? net->WithRows(kV, *solved) : std::nullopt;
}

// --- Open ---

// With a place for each tangent, a third of the way to the next curve.
template <class Value>
std::vector<Value> WithTangentPlaces(const std::vector<Value>& values, const CDtk3d_Skin& skin) {
  const auto third = [](const Value& end, const Value& next) { return end + (next - end) / 3; };
  std::vector<Value> all = values;
  // The end is filled before the start, and the values are read from the untouched input, so
  // neither insertion disturbs the other. Parameters 0, 3, 6 with both tangents become 0, 1, 3, 5,
  // 6.
  if (!skin.endTangents.empty()) all.insert(all.end() - 1, third(values.back(), values.end()[-2]));
  if (!skin.startTangents.empty()) all.insert(all.begin() + 1, third(values[0], values[1]));
  return all;
}

std::optional<CDtk_Collocation> CollocationOf(const CDtk3d_Skin& skin) {
  std::vector<double> params = WithTangentPlaces(skin.params, skin);
  // The order cannot exceed the number of conditions, and each tangent counts as one.
  const int order = std::min(skin.order, static_cast<int>(params.size()));
  if (skin.knots.empty()) return CDtk_AveragedKnots(std::move(params), order, false);

  const std::vector<double>& given = skin.knots;
  const size_t count = skin.params.size(), k = static_cast<size_t>(order);
  // Given knots have to fit the curves alone, without the tangents: one for each curve plus the
  // order.
  if (count < k || given.size() != count + k) return std::nullopt;
  // Each tangent adds a pole and so needs one more knot, placed midway in the first or last span.
  // For order 4 and five curves, {0,0,0,0,1,2,2,2,2} becomes {0,0,0,0,0.5,1,1.5,2,2,2,2}: eleven
  // knots for seven poles.
  std::vector<double> knots = given;
  if (!skin.endTangents.empty())
    knots.insert(knots.end() - order, std::midpoint(given[count - 1], given[count]));
  if (!skin.startTangents.empty())
    knots.insert(knots.begin() + order, std::midpoint(given[k - 1], given[k]));
  return CDtk_Collocation{order, false, std::move(knots), std::move(params)};
}

std::optional<CDtk3d_NurbsNet> ThroughCurves(const CDtk3d_Skin& skin,
                                             const CDtk_Collocation& where) {
  // The matrix depends only on knots and parameters, so one system serves all columns of poles at
  // once.
  const auto system = Interpolation::Create(where.order - 1, where.knots, where.params);
  if (!system) return std::nullopt;
  return Solved(RowsOf(skin.curves), [&](BSpline rows) {
    return std::optional(system->Through(std::move(rows.points), rows.dimension));
  });
}

std::optional<CDtk3d_NurbsNet> AlongTangents(const CDtk3d_Skin& skin,
                                             const CDtk_Collocation& where) {
  CDtk3d_NetData data = RowsOf(skin.curves);
  const size_t columns = static_cast<size_t>(data.directions[kU].poleCount);
  for (const auto* tangents : {&skin.startTangents, &skin.endTangents}) {
    // A tangent belongs to one column of poles, so a list that is not empty needs exactly one for
    // each pole of a curve.
    if (!tangents->empty() && tangents->size() != columns) return std::nullopt;
  }
  const size_t count = where.params.size();
  const bool rational = !data.weights.empty();
  data.directions[kV] = {static_cast<int>(count), where.order, where.knots};
  // Growing the arrays keeps the curves' rows at the front, where the loop still reads them.
  // Column i reads and writes only entries j * columns + i, and it is copied out before the
  // results overwrite it.
  data.poles.resize(columns * count);
  data.weights.resize(rational ? data.poles.size() : 0);
  for (size_t i = 0; i < columns; ++i) {
    CDtk_WeightedPoints column;
    for (size_t j = 0; j < skin.curves.size(); ++j) {
      column.points.push_back(data.poles[j * columns + i]);
      if (rational) column.weights.push_back(data.weights[j * columns + i]);
    }
    // The points and weights get the same extra places as the parameters, to keep all three in
    // step.
    column.points = WithTangentPlaces(column.points, skin);
    if (rational) column.weights = WithTangentPlaces(column.weights, skin);
    const auto tangentOf = [&](const std::vector<Dtk_dir>& tangents) {
      return tangents.empty() ? std::nullopt : std::optional(tangents[i]);
    };
    const auto solved = CDtk_InterpolatePoints3d(
        std::move(column), where, {tangentOf(skin.startTangents), tangentOf(skin.endTangents)},
        CDtk_Shortcut::kNo);
    if (!solved) return std::nullopt;
    for (size_t j = 0; j < count; ++j) {
      data.poles[j * columns + i] = solved->points[j];
      if (rational) data.weights[j * columns + i] = solved->weights[j];
    }
  }
  return CDtk3d_NurbsNet::Make(std::move(data));
}

// --- Closed ---

bool IsRing(const CDtk3d_Skin& skin) {
  const auto areOne = [](const Dtk_pnt& a, const Dtk_pnt& b) { return a.IsEqual(b, kTolerance); };
  // Smooth closing needs more than three curves, and it chooses its own knots, so given ones rule
  // it out.
  if (!skin.closed || !skin.knots.empty() || skin.curves.size() <= 3) return false;
  const CDtk3d_NurbsShape &first = skin.curves.front()->Shape(),
                          &last = skin.curves.back()->Shape();
  // The last curve has to repeat the first, pole by pole on the same basis.
  return first.HasSameBasis(last) && std::ranges::equal(first.Poles(), last.Poles(), areOne);
}

// Periodic knots on the parameters; for an even degree between them, or the system is singular.
std::vector<double> RingKnots(std::span<const double> params, int order) {
  // The last parameter repeats the first one period later, so it is not counted. Parameters 0, 1,
  // 3, 4, 6 with order 4 give the knots {-5,-3,-2,0,1,3,4,6}, where those below 0 are 1, 3 and 4
  // less the period of 6. The order may not exceed the count, or the index would fall below zero.
  const int count = static_cast<int>(params.size()) - 1;
  const double period = params.back() - params.front();
  const auto param = [&](int i) {
    return i < 0 ? params[static_cast<size_t>(i + count)] - period : params[static_cast<size_t>(i)];
  };
  std::vector<double> knots;
  for (int i = 1 - order; i <= count; ++i)
    knots.push_back(order % 2 == 0 ? param(i) : std::midpoint(param(i - 1), param(i)));
  return knots;
}

std::optional<CDtk3d_NurbsNet> RoundCurves(const CDtk3d_Skin& skin) {
  // The closing curve is left out. Its row would repeat the first and make the system singular.
  const size_t count = skin.curves.size() - 1;
  const int order = std::min(skin.order, static_cast<int>(count));
  const std::vector<double> knots = RingKnots(skin.params, order);
  std::vector<double> matrix(count * count);
  CDtkTools_BSplineBasis basis(knots, order, true);
  for (size_t row = 0; row < count; ++row) {
    basis.Compute(skin.params[row]);
    // Each row holds the basis functions at one curve's parameter, so solving yields poles whose
    // surface passes through that curve there. Poles are numbered round the ring, and values that
    // meet on one add up.
    for (int k = 0; k < order; ++k) matrix[row * count + basis.PoleIndex(k)] += basis.Value(k);
  }
  const DenseSystem system(matrix, count);
  if (system.IsSingular()) return std::nullopt;
  const auto solved = Solved(RowsOf(std::span(skin.curves).first(count)), [&](BSpline rows) {
    system.Solve(rows.points, static_cast<size_t>(rows.dimension));
    return std::optional(std::move(rows));
  });
  if (!solved) return std::nullopt;
  CDtk3d_NetData data = solved->Tables();
  // Solved leaves the knots that merely carried the rows, so the periodic ones go in here.
  data.directions[kV] = {static_cast<int>(count), order, knots, true};
  return CDtk3d_NurbsNet::Make(std::move(data));
}

std::optional<CDtk3d_NurbsNet> NetOf(const CDtk3d_Skin& skin) {
  const bool hasTangents = !skin.startTangents.empty() || !skin.endTangents.empty();
  // Tangents at the ends contradict a seamless ring, so a closed family that has them is treated
  // as open.
  if (!hasTangents && IsRing(skin)) return RoundCurves(skin);
  const std::optional<CDtk_Collocation> where = CollocationOf(skin);
  if (!where) return std::nullopt;
  return hasTangents ? AlongTangents(skin, *where) : ThroughCurves(skin, *where);
}

}  // namespace

CDtk3d_SNurbs::Ptr CDtk3d_SNurbs::MakeSkin(CDtk3d_Skin skin) {
  const auto doesNotRise = [](double a, double b) { return !(a < b); };
  // MakeAlike comes last because it changes the curves. The tests before it ensure at least two
  // curves, one parameter for each, and parameters that strictly rise.
  if (skin.curves.size() < 2 || skin.params.size() != skin.curves.size() || skin.order < 2 ||
      std::ranges::adjacent_find(skin.params, doesNotRise) != skin.params.end() ||
      !MakeAlike(skin.curves)) {
    return nullptr;
  }
  std::optional<CDtk3d_NurbsNet> net = NetOf(skin);
  if (!net) return nullptr;
  Ptr surface(new CDtk3d_SNurbs(std::move(*net)));
  surface->ResampleDomain();
  surface->DetectDegenerateBoundaries(kBuiltPointEdge);
  return surface;
}

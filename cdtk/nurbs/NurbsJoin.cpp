#include "cdtk/nurbs/NurbsJoin.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// Between close poles a sharp corner is near their line, too. In a surface's (u, v) a hundredth may
// besides be a long way.
template <class Pnt>
double WidestSmoothing(double betweenNeighbours) {
  // As a part of the way between the neighbours.
  constexpr double kSlightKink = cdtk::kDimension<Pnt> == 3 ? 0.01 : 0.001;
  return std::min(kSlightKink * betweenNeighbours, cdtk::kCoarseTolerance);
}

template <class Pnt>
void AppendWeights(CDtk_NurbsData<Pnt>& data, const CDtk_NurbsShape<Pnt>& first,
                   const CDtk_NurbsShape<Pnt>& second) {
  if (!first.IsRational()) data.weights.assign(first.Poles().size(), second.Weight(0));
  const double factor = data.weights.back() / second.Weight(0);
  for (int i = 1; i < second.PoleCount(); ++i) data.weights.push_back(factor * second.Weight(i));
}

}  // namespace

template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> Chained(const CDtk_NurbsShape<Pnt>& first,
                                            const CDtk_NurbsShape<Pnt>& second, Joint joint) {
  const int order = std::max(first.Order(), second.Order());
  const CDtk_NurbsShape<Pnt> head = first.Raised(order);
  const CDtk_NurbsShape<Pnt> tail = second.Raised(order);

  CDtk_NurbsData<Pnt> data = head.Tables();
  data.form = {};
  data.poles.insert(data.poles.end(), tail.Poles().begin() + 1, tail.Poles().end());
  AppendWeights(data, head, tail);
  data.knots.pop_back();
  for (const double knot : tail.Knots().subspan(static_cast<size_t>(order))) {
    data.knots.push_back(head.KnotEnd() + (knot - tail.KnotStart()));
  }
  if (joint == Joint::kSmoothed) {
    const size_t shared = head.Poles().size() - 1;
    const Pnt &before = data.poles[shared - 1], &behind = data.poles[shared + 1];
    Pnt& pole = data.poles[shared];
    const Pnt smoothed = BetweenNeighbours<Pnt>(data.poles, shared);
    const bool goesOn = (pole - before).DotProduct(behind - pole) > 0;
    if (goesOn && (smoothed - pole).Norm() <= WidestSmoothing<Pnt>((behind - before).Norm()))
      pole = smoothed;
  }
  DropIdlePoles(data);
  return CDtk_NurbsShape<Pnt>::Make(std::move(data));
}

template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> ChainedByLength(const MeasuredShape<Pnt>& first,
                                                    const MeasuredShape<Pnt>& second, Joint joint) {
  constexpr double kNearlyHalf = 0.05;
  const double total = first.length + second.length;
  double share = total > 0 ? first.length / total : 0.5;
  if (std::abs(share - 0.5) < kNearlyHalf) share = 0.5;
  const auto head = first.shape.Reparametrized(0, share);
  const auto tail = second.shape.Reparametrized(share, 1);
  if (!head || !tail) return std::nullopt;
  return Chained(*head, *tail, joint);
}

template std::optional<CDtk3d_NurbsShape> Chained(const CDtk3d_NurbsShape&,
                                                  const CDtk3d_NurbsShape&, Joint);
template std::optional<CDtk2d_NurbsShape> Chained(const CDtk2d_NurbsShape&,
                                                  const CDtk2d_NurbsShape&, Joint);
template std::optional<CDtk3d_NurbsShape> ChainedByLength(const MeasuredShape<Dtk_pnt>&,
                                                          const MeasuredShape<Dtk_pnt>&, Joint);
template std::optional<CDtk2d_NurbsShape> ChainedByLength(const MeasuredShape<Dtk_2dpnt>&,
                                                          const MeasuredShape<Dtk_2dpnt>&, Joint);

#include "cdtk/nurbs/NurbsJoin.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// From so many poles on a curve isn't raised for a join.
constexpr int kTooLongToRaise = 150;

// In a surface's (u, v) a hundredth may be a long way, and a sharp corner be near it.
template <class Pnt>
double WidestSmoothing(double betweenNeighbours) {
  constexpr double kSlightKink = 0.001;  // as a part of the way between the neighbours
  if (cdtk::kDimension<Pnt> == 3) return cdtk::kCoarseTolerance;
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
  for (const auto* shape : {&first, &second}) {
    if (shape->Order() < order && shape->PoleCount() >= kTooLongToRaise) return std::nullopt;
  }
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
    const Pnt smoothed = BetweenNeighbours<Pnt>(data.poles, shared);
    const auto between = data.poles[shared + 1] - data.poles[shared - 1];
    if ((smoothed - data.poles[shared]).Norm() <= WidestSmoothing<Pnt>(between.Norm()))
      data.poles[shared] = smoothed;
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

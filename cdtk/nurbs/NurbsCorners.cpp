#include "cdtk/nurbs/NurbsCorners.h"

#include <utility>

#include "cdtk/nurbs/NurbsSpacing.h"

template <class Pnt>
CornerWalk<Pnt>::CornerWalk(NurbsShape shape)
    : shape_(std::move(shape)), cuts_{{0, shape_.KnotStart()}} {}

template <class Pnt>
std::optional<CornerWalk<Pnt>> CornerWalk<Pnt>::Along(std::optional<NurbsShape> shape) {
  if (!shape) return std::nullopt;
  return CornerWalk(WithPiecesSpacedByPolygon(*shape).value_or(std::move(*shape)));
}

template <class Pnt>
int CornerWalk<Pnt>::MultiplicityAt(int knot) const {
  const double tolerance = shape_.ParameterLimit(kSameKnotAtCorner);
  int end = knot + 1;
  while (end < shape_.PoleCount() && shape_.Knot(end) - shape_.Knot(end - 1) < tolerance) ++end;
  return end - knot;
}

template <class Pnt>
bool CornerWalk<Pnt>::IsInside(int knot) const {
  const double tolerance = shape_.ParameterLimit(kSameKnotAtCorner);
  const double t = shape_.Knot(knot);
  return t - LastCut() >= tolerance && shape_.KnotEnd() - t >= tolerance;
}

template <class Pnt>
void CornerWalk<Pnt>::Smooth(int pole) {
  const Pnt smoothed = BetweenNeighbours(shape_.Poles(), static_cast<size_t>(pole));
  smoothed_ |= cdtk::Distance(smoothed, shape_.Pole(pole)) > cdtk::kTolerance;
  shape_.SetPole(pole, smoothed);
}

template <class Pnt>
auto CornerWalk<Pnt>::Pieces() const -> std::vector<NurbsShape> {
  std::vector<NurbsShape> pieces;
  for (size_t i = 0; i < cuts_.size(); ++i) {
    const Cut from = cuts_[i];
    const Cut to =
        i + 1 < cuts_.size() ? cuts_[i + 1] : Cut{shape_.PoleCount() - 1, shape_.KnotEnd()};
    auto piece = PieceOfShape(shape_, {from.pole, to.pole, {from.t, to.t}});
    if (piece) pieces.push_back(std::move(*piece));
  }
  return pieces;
}

template class CornerWalk<Dtk_pnt>;
template class CornerWalk<Dtk_2dpnt>;

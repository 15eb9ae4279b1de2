#include "cdtk/nurbs/NurbsCorners.h"

#include <utility>

#include "cdtk/nurbs/NurbsSpacing.h"

template <class Pnt>
CornerWalk<Pnt>::CornerWalk(NurbsShape shape)
    : m_shape(std::move(shape)), m_cuts{{0, m_shape.KnotStart()}} {}

template <class Pnt>
std::optional<CornerWalk<Pnt>> CornerWalk<Pnt>::Along(std::optional<NurbsShape> shape) {
  if (!shape) return std::nullopt;
  return CornerWalk(WithPiecesSpacedByPolygon(*shape).value_or(std::move(*shape)));
}

template <class Pnt>
int CornerWalk<Pnt>::MultiplicityAt(int knot) const {
  const double tolerance = m_shape.ParameterLimit(kSameKnotAtCorner);
  int end = knot + 1;
  while (end < m_shape.PoleCount() && m_shape.Knot(end) - m_shape.Knot(end - 1) < tolerance) ++end;
  return end - knot;
}

template <class Pnt>
bool CornerWalk<Pnt>::IsInside(int knot) const {
  const double tolerance = m_shape.ParameterLimit(kSameKnotAtCorner);
  const double t = m_shape.Knot(knot);
  return t - LastCut() >= tolerance && m_shape.KnotEnd() - t >= tolerance;
}

template <class Pnt>
void CornerWalk<Pnt>::Smooth(int pole) {
  const Pnt smoothed = BetweenNeighbours(m_shape.Poles(), static_cast<size_t>(pole));
  m_smoothed |= cdtk::Distance(smoothed, m_shape.Pole(pole)) > cdtk::kTolerance;
  m_shape.SetPole(pole, smoothed);
}

template <class Pnt>
auto CornerWalk<Pnt>::Pieces() const -> std::vector<NurbsShape> {
  std::vector<NurbsShape> pieces;
  for (size_t i = 0; i < m_cuts.size(); ++i) {
    const Cut from = m_cuts[i];
    const Cut to =
        i + 1 < m_cuts.size() ? m_cuts[i + 1] : Cut{m_shape.PoleCount() - 1, m_shape.KnotEnd()};
    auto piece = PieceOfShape(m_shape, {from.pole, to.pole, {from.t, to.t}});
    if (piece) pieces.push_back(std::move(*piece));
  }
  return pieces;
}

template class CornerWalk<Dtk_pnt>;
template class CornerWalk<Dtk_2dpnt>;

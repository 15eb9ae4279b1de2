#include "sources/util/surfaces/Dtk_RevolutionFrame.h"

#include <cmath>

std::optional<Dtk_RevolutionFrame> Dtk_RevolutionFrame::Normalized() const {
  constexpr double kPerpendicular = 1e-6;
  Dtk_RevolutionFrame unit = *this;
  if (!unit.axis.TryNormalize() || !unit.x.TryNormalize()) return std::nullopt;
  if (!(std::abs(unit.axis.DotProduct(unit.x)) <= kPerpendicular)) return std::nullopt;
  if (y == Dtk_dir()) unit.y = unit.axis.CrossProduct(unit.x);
  if (!unit.y.TryNormalize() || !std::isfinite(origin.Norm())) return std::nullopt;
  return unit;
}

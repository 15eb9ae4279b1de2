#include "sources/util/curves/Dtk_IntersectCurve.h"

#include <algorithm>

int Dtk_IntersectCurve::Transform(const Dtk_transfo& transform) {
  m_data.Transform(transform);
  return Dtk_Curve::Transform(transform);
}

void Dtk_IntersectCurve::Reverse() {
  std::ranges::reverse(m_data.chart);
  std::ranges::reverse(m_data.limits);
  SwapTrimEnds();
}

/*
 * Scales, resets and compares the range, period and offset that curves share.
 */
#include "cdtk/base/CDtk_CurveState.h"

void CDtk_CurveState::ScaleRange(double factor) {
  if (m_start > -kUnbounded) m_start *= factor;
  if (m_end < kUnbounded) m_end *= factor;
}

void CDtk_CurveState::MakeWholeTurn() {
  StoreRange({0, cdtk::kTwoPi});
  m_period = cdtk::kTwoPi;
  m_closed = m_periodic = true;
}

// Range and period are measured in the parameter, the offset as a length, hence two tolerances.
// The sample count is left out, since it only steers a search.
bool CDtk_CurveState::HasSameState(const CDtk_CurveState& other, double parameterTolerance,
                                   double offsetTolerance) const {
  return m_closed == other.m_closed && m_periodic == other.m_periodic &&
         std::abs(m_start - other.m_start) <= parameterTolerance &&
         std::abs(m_end - other.m_end) <= parameterTolerance &&
         std::abs(m_period - other.m_period) <= parameterTolerance &&
         std::abs(m_offset - other.m_offset) <= offsetTolerance;
}

// What every curve has, in space and in the plane: the part of its carrier that is in use, and a
// distance by which it runs beside that carrier.
#pragma once

#include <cmath>

#include "cdtk/base/Tolerances.h"

class CDtk_CurveState {
 public:
  // The range rises. Lines, hyperbolas and parabolas may lack an end: it is then +-kUnbounded.
  double Start() const { return m_start; }
  double End() const { return m_end; }
  Dtk_Range Range() const { return {m_start, m_end}; }
  bool HasFiniteRange() const { return m_start > -kUnbounded && m_end < kUnbounded; }
  bool IsBounded() const { return HasFiniteRange(); }

  bool IsPeriodic() const { return m_periodic; }  // the carrier is: also for an arc of a circle
  double Period() const { return m_period; }

  double OffsetDistance() const { return m_offset; }
  bool HasOffset() const { return std::abs(m_offset) > cdtk::kTolerance; }

  // How many pieces a coarse search divides the range into.
  int SampleCount() const { return m_sampleCount; }
  void SetSampleCount(int count) { m_sampleCount = count; }

 protected:
  void StoreRange(const Dtk_Range& range) {
    m_start = range.start;
    m_end = range.end;
  }
  void ScaleRange(double factor);  // above 0; a missing end stays missing
  void MakeWholeTurn();            // closed and periodic over [0, 2 pi]
  bool HasSameState(const CDtk_CurveState& other, double parameterTolerance,
                    double offsetTolerance) const;

  double m_start = -kUnbounded, m_end = kUnbounded;
  double m_period = 0;
  double m_offset = 0;
  bool m_closed = false, m_periodic = false;
  int m_sampleCount = 1;
};

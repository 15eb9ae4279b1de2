// Free splines of a SavedPart, evaluated from their stored numbers alone.
#pragma once

#include "tests/ugw/writer/StoredValues.h"
#include "ugw/om/geometry/Curves.h"

namespace Dtk_Ugw::Stored {

// The point of a stored spline at a parameter from 0 to 1, by de Boor's algorithm.
inline Dtk_pnt PointOf(const UGS::BCURVE& spline, double t) {
  const auto& counts = spline.FindValue<UGS::RM_int_record_area>(0x33560)->value;
  const auto poleCount = static_cast<size_t>(counts[0]), order = static_cast<size_t>(counts[1]);
  const std::vector<double> knots = DoublesOf(spline, 0xC043580);
  std::vector<double> poles = DoublesOf(spline, 0xC1035C0);
  EXPECT_EQ(knots.size(), poleCount + order);
  EXPECT_EQ(poles.size(), 4 * poleCount);

  size_t span = order - 1;
  while (span + 1 < poleCount && knots[span + 1] <= t) ++span;
  for (size_t level = 1; level < order; ++level) {
    for (size_t i = span; i + order > span + level; --i) {
      const double share = (t - knots[i]) / (knots[i + order - level] - knots[i]);
      for (size_t k = 4 * i; k < 4 * i + 4; ++k)
        poles[k] = std::lerp(poles[k - 4], poles[k], share);
    }
  }
  const double* const p = &poles[4 * span];
  return Dtk_pnt{p[0], p[1], p[2]} / p[3];
}

}  // namespace Dtk_Ugw::Stored

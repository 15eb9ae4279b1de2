// What curves and surfaces do alike. A point of these splines is a row of poles, each of
// `poleSize` numbers; a curve's rows hold one pole.
#pragma once

#include <optional>

#include "include/tslib/gw_curve.h"

namespace my_nurbs {

// The numbers of these poles: four each when their weights differ, else three. None when a weight
// is out of range, a coordinate isn't finite, or the weights are neither none nor one for each.
struct StoredPoles {
  int poleSize = 3;
  std::vector<double> numbers;
};
std::optional<StoredPoles> StorePoles(std::span<const gw_vec3> poles,
                                      std::span<const double> weights);

bool HasWeightOutOfRange(std::span<const double> numbers, int poleSize);
// When one is, makes the largest the most that is allowed. False when that doesn't help.
bool BringWeightsIntoRange(std::span<double> numbers, int poleSize);

// The part over an interval of the domain, clamped; none for any other interval.
std::optional<BSpline> ClampedPart(const BSpline& spline, IwExtent1d interval);

// With inner knots at most `degree` times and end knots once more; none when it has a gap.
std::optional<BSpline> Connected(const BSpline& spline, int poleSize);

}  // namespace my_nurbs

// The parameters that the trims of a curve stand for.
#pragma once

#include "geom/records/curves/CurvePoint.h"

namespace records {

// An empty one is missing.
struct trim_pair {
  trimming_select start{}, end{};
};
trim_pair trims_at(double start, double end);
trim_pair trims_along_basis(const trimmed_curve& curve);  // exchanged for a clear sense flag

// Which one counts when a trim has both a point and a parameter.
enum class trim_reading { first_slot, parameter };

// Rising angles. Missing trims are 0 and 2 pi, and equal ones give a full turn. None without a
// placement.
std::optional<Dtk_Range> arc_range(const circle& curve, const trim_pair& trims,
                                   trim_reading reading);
std::optional<Dtk_Range> arc_range(const ellipse& curve, const trim_pair& trims,
                                   trim_reading reading);
bool is_full_turn(const Dtk_Range& angles);
// In the order of the trims. None unless both are there and differ.
std::optional<Dtk_Range> arc_range(const hyperbola& curve, const trim_pair& trims,
                                   trim_reading reading);
std::optional<Dtk_Range> arc_range(const parabola& curve, const trim_pair& trims,
                                   trim_reading reading);

// The rising range on a B-spline that has the basis's parameters. Missing trims are its ends.
Dtk_Range trim_range_on(const nurbs_curve& form, const trim_pair& trims);

}  // namespace records

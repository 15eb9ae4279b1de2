#pragma once

#include <algorithm>
#include <cmath>

// The angle of a cosine that rounding may have carried just beyond 1 or -1.
inline double Dtk_ClampedAcos(double cosine) { return std::acos(std::clamp(cosine, -1.0, 1.0)); }

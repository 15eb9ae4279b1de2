// The colour of an id in the session's table, in other forms. Status 1 as for dtk_GetColorById.
#pragma once

#include <array>

#include "sources/util/BaseTypes/values/Dtk_RGB.h"

Dtk_Result<std::array<int, 3>> dtk_GetColorRGBInTable(int id);
// From 0 to 100: red, green, blue, and for the first alpha.
Dtk_Result<std::array<double, 4>> dtk_GetColorPercentInTable(int id);
Dtk_Result<std::array<double, 3>> dtk_GetColorPercentRGBInTable(int id);

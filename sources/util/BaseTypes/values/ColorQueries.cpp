#include "sources/util/BaseTypes/values/ColorQueries.h"

Dtk_Result<std::array<int, 3>> dtk_GetColorRGBInTable(int id) {
  const Dtk_Result<Dtk_RGB> color = dtk_GetColorById(id);
  if (!color) return {color.status};
  return {dtkNoError, {color->red, color->green, color->blue}};
}

Dtk_Result<std::array<double, 4>> dtk_GetColorPercentInTable(int id) {
  constexpr double kOnePercent = 2.55;
  const Dtk_Result<Dtk_RGB> color = dtk_GetColorById(id);
  if (!color) return {color.status};
  return {dtkNoError,
          {color->red / kOnePercent, color->green / kOnePercent, color->blue / kOnePercent,
           color->alpha / kOnePercent}};
}

Dtk_Result<std::array<double, 3>> dtk_GetColorPercentRGBInTable(int id) {
  const auto [status, all] = dtk_GetColorPercentInTable(id);
  return {status, {all[0], all[1], all[2]}};
}

/*
 * Sorts one metadata entry of the host into the part's preferences: the category decides whether
 * it belongs here, the title which field it sets.
 */
#include "ugw/writer/part/ModelingPreferences.h"

#include <optional>

#include "sources/util/BaseTypes/text/NumberText.h"

namespace {

std::optional<int32_t> FindDensityUnits(const Dtk_string& text) {
  if (text == "lb/in3") return 1;
  if (text == "lb/ft3") return 2;
  if (text == "g/m3") return 3;
  if (text == "kg/m3") return 4;
  return std::nullopt;
}

}  // namespace

bool DtkUgw_ReadModelingPreferences(Dtk_Ugw::ModelingPreferences& preferences,
                                    const Dtk_MetaData& entry) {
  if (entry.GetCategory() != "Modeling Preferences") return false;

  const Dtk_string& title = entry.GetTitle();
  const double number = dtk_ParseReal(entry.GetValue().ToUtf8()).value_or(0);
  if (title == "Distance Tolerance") {
    preferences.distanceTolerance = number;
  } else if (title == "Angle Tolerance") {
    preferences.angleTolerance = number;
  } else if (title == "Density") {
    preferences.density = number;
  } else if (title == "Density Units") {
    // The value is text here, so the number above goes unused. With code 4 in place, "lb/in3"
    // turns it into 1, while "g/cm3" isn't known and leaves 4.
    preferences.densityUnits =
        FindDensityUnits(entry.GetValue()).value_or(preferences.densityUnits);
  }
  return true;
}

#include "ugw/writer/part/ModelingPreferences.h"

#include <gtest/gtest.h>

#include "tests/ugw/writer/SampleContent.h"

namespace {

TEST(ModelingPreferences, AnEntryChangesWhatItNamesAndNothingElse) {
  constexpr const char* kOwn = "Modeling Preferences";
  const struct {
    const char *category, *title, *value;
    Dtk_Ugw::ModelingPreferences expected;
  } cases[] = {
      {kOwn, "Distance Tolerance", "0.025", {0.025, 0.5, 7830.64, 4}},
      {kOwn, "Distance Tolerance", "fine", {0, 0.5, 7830.64, 4}},
      {kOwn, "Angle Tolerance", " 2.5 deg", {0.001, 2.5, 7830.64, 4}},
      {kOwn, "Density", "2.7e3", {0.001, 0.5, 2700, 4}},
      {kOwn, "Density Units", "lb/in3", {0.001, 0.5, 7830.64, 1}},
      {kOwn, "Density Units", "lb/ft3", {0.001, 0.5, 7830.64, 2}},
      {kOwn, "Density Units", "g/m3", {0.001, 0.5, 7830.64, 3}},
      {kOwn, "Density Units", "t/m3", {}},
      {kOwn, "Colour", "3", {}},
      {"modeling preferences", "Density", "1", {}},
  };
  for (const auto& [category, title, value, expected] : cases) {
    SCOPED_TRACE(std::string(title) + " " + value);
    const Dtk_MetaDataPtr entry = Sample::MetaData(title, value, category);
    Dtk_Ugw::ModelingPreferences preferences;
    EXPECT_EQ(DtkUgw_ReadModelingPreferences(preferences, *entry), category == kOwn);
    EXPECT_EQ(preferences.distanceTolerance, expected.distanceTolerance);
    EXPECT_EQ(preferences.angleTolerance, expected.angleTolerance);
    EXPECT_EQ(preferences.density, expected.density);
    EXPECT_EQ(preferences.densityUnits, expected.densityUnits);
  }
}

}  // namespace

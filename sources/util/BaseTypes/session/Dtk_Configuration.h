// The settings of readers, writers and converters. Settings.def lists them with their defaults.
#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"

// Members carry the names of the keys in a configuration file.
struct Dtk_Configuration {
#define DTK_SETTING(section, key, member, type, value) type member = value;
#include "sources/util/BaseTypes/session/Settings.def"
#undef DTK_SETTING

  bool healing = false;               // the switch; HEALING holds the flags
  Dtk_tab<int32_t> identifierFilter;  // a value passes when the list is empty or holds it
  Dtk_tab<Dtk_string> searchFolders, fontFolders;
  Dtk_tab<std::pair<std::string, std::string>> developerSettings;  // "[DEV]"

  int CurveLimit3d() const;   // COURBE_LIM_3D, translated
  bool HasRgbColors() const;  // RGB_COLOR is 2
};

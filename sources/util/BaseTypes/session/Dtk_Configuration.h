// The settings of readers, writers and converters. Settings.def lists them with their defaults.
#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

// Members carry the names of the keys in a configuration file. Those with names of their own have
// no key. -1 mostly means that nobody has decided.
struct Dtk_Configuration {
#define DTK_SETTING(section, key, member, type, value) type member = value;
#include "sources/util/BaseTypes/session/Settings.def"
#undef DTK_SETTING

  bool healing = false;               // the switch; HEALING holds the flags
  Dtk_tab<int32_t> identifierFilter;  // a value passes when the list is empty or holds it
  Dtk_tab<Dtk_string> searchFolders;
  Dtk_tab<Dtk_string> fontFolders;                                 // FONT_SEARCH_FOLDER
  Dtk_tab<std::pair<std::string, std::string>> developerSettings;  // "[DEV]"

  bool exactFillets = true;        // points on fillet surfaces come from the rolling ball
  int planeEnlargement = 10;       // percent
  int generatedGeometryLayer = 0;  // of curves that close gaps in chains
  int stringFormat = 0;            // of names in transmit data
  int offsetRepairSteps = 0;       // not 0: faces on offsets are repaired for transmit data
  bool switchA = true;             // see Dtk_API::IsConfigSwitchAClear
  bool switchB = true, switchC = false, switchD = false;  // C is the file search's
  bool invertedSwitch = false;
  int release = 141;

  int CurveLimit3d() const;   // COURBE_LIM_3D with 1 and 2 exchanged; 0 for an unknown value
  bool HasRgbColors() const;  // RGB_COLOR is 2
  int Release() const { return release == 150 ? 150 : 141; }  // the two that are known
  void SetInvertedSwitch(bool value) { invertedSwitch = !value; }

  bool operator==(const Dtk_Configuration&) const = default;
};

// A geometric set that becomes a group of the part.
#pragma once

#include <set>

#include "framework/Components.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/Dtk_Info.h"

namespace ZEK {

class CollectedModel;

struct NXDTKGroup {
  NXDTKGroup(const CollectedModel& model, const IGeometricSet& set);

  Dtk_string name;
  Dtk_string path;   // names from the outermost set to this one, each with a backslash behind it
  Dtk_InfoPtr info;  // carries visibility, layer and the path as "NXGROUPS"
  std::set<UTF8String> members;
  std::set<UTF8String> subsets;
};

}  // namespace ZEK

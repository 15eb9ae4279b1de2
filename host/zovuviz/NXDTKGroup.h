// A geometric set that becomes a group of the part.
#pragma once

#include <set>

#include "framework/Components.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/entities/Dtk_Info.h"

namespace ZEK {

class CollectedModel;

// One without name is no group of its own: what it holds belongs to the group around it.
struct NXDTKGroup {
  NXDTKGroup(const CollectedModel& model, const IGeometricSet& set);

  bool IsEmpty() const { return members.empty() && subsets.empty(); }

  // Names it from the outermost set on, and hides what is in a hidden one. Members are seen exactly
  // when their set is. Groups within follow.
  void Propagate(CollectedModel& model);

  Dtk_string name;   // without backslashes
  Dtk_string path;   // names from the outermost set to this one, each with a backslash behind it
  Dtk_InfoPtr info;  // carries visibility, layer and the path as "NXGROUPS"
  std::set<UTF8String> members;
  std::set<UTF8String> subsets;  // those with groups

 private:
  void SetPath(const Dtk_string& outerPath);
};

}  // namespace ZEK

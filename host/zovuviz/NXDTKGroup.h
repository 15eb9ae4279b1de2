// A geometric set that becomes a group of the part.
#pragma once

#include <set>

#include "framework/Components.h"
#include "host/common/GroupPaths.h"

namespace ZEK {

class CollectedModel;

struct NXDTKGroup : GroupPath {
  NXDTKGroup(const CollectedModel& model, const IGeometricSet& set);

  bool IsEmpty() const { return members.empty() && subsets.empty(); }

  // Names it from the outermost set on, and hides what is in a hidden one. Members are seen exactly
  // when their set is. Groups within follow.
  void Propagate(CollectedModel& model);

  std::set<UTF8String> members;
  std::set<UTF8String> subsets;  // those with groups
};

}  // namespace ZEK

#include "host/common/GroupPaths.h"

namespace ZEK {
namespace {

constexpr const char* kGroupsKey = "NXGROUPS";

}  // namespace

GroupPath::GroupPath(const Dtk_string& givenName) : name(givenName) {
  name.replace(u'\\', u'_');
  SetOuterPath("");
}

void GroupPath::SetOuterPath(const Dtk_string& outerPath) {
  path = name.IsEmpty() ? outerPath : outerPath + name + "\\";
  info->AddAttribute(kGroupsKey, path);
}

void GroupMemberships::Add(NXDTKGeometryProxy& member, const Dtk_string& path) {
  Dtk_string& paths = paths_[&member];
  if (!paths.IsEmpty()) paths += "\\\\";
  paths += path;
}

void GroupMemberships::Apply() const {
  for (const auto& [member, paths] : paths_) member->Info().AddAttribute(kGroupsKey, paths);
}

}  // namespace ZEK

// How the writer learns of groups: each, and each of its members, carries the group's path.
#pragma once

#include <unordered_map>

#include "host/common/NXDTKGeometryProxy.h"

namespace ZEK {

// A group without name is none of its own: what it holds belongs to the group around it.
struct GroupPath {
  explicit GroupPath(const Dtk_string& givenName);
  void SetOuterPath(const Dtk_string& outerPath);

  Dtk_string name;  // without backslashes
  Dtk_string path;  // names from the outermost group to this one, each with a backslash behind it
  Dtk_InfoPtr info = Dtk_Info::Create();  // carries visibility, layer and the path as "NXGROUPS"
};

class GroupMemberships {
 public:
  void Add(NXDTKGeometryProxy& member, const Dtk_string& path);
  void Apply() const;  // to the members' attributes

 private:
  std::unordered_map<NXDTKGeometryProxy*, Dtk_string> paths_;
};

}  // namespace ZEK

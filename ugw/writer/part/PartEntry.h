// A part as the other parts of a session know it: its name, and the components that it is made of.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/Handles.h"

namespace Dtk_Ugw {

struct PartEntry;

struct PartInstance {
  const PartEntry* part;
  Dtk_transfo placement;   // in the parent
  Dtk_InfoPtr attributes;  // may be null
};

struct PartEntry {
  static constexpr int32_t kFirstInstanceTag = 0x10000000, kFirstComponentTag = 0x20000000;
  static constexpr int32_t kConfigurationTag = 0x30000000;

  Dtk_string name;       // also that of its file, without the extension
  Dtk_string givenName;  // by the host; null for the root
  std::string identity;  // for the file's header

  std::vector<PartInstance> instances;  // as they were opened
  // By these tags the files of other parts name objects of this one's.
  int32_t configurationTag = -1;                     // -1 until there is an instance
  std::vector<int32_t> instanceTags, componentTags;  // one of each for every instance

  void AddInstance(const PartEntry& part, const Dtk_transfo& placement,
                   const Dtk_InfoPtr& attributes);
  void AddTags(int32_t componentTag, int32_t instanceTag);  // of one instance
};

}  // namespace Dtk_Ugw

/*
 * Records which parts a part is made of and gives each instance its pair of tags. Only a pointer
 * to the part is kept, so its entry must stay where it is.
 */
#include "ugw/writer/part/PartEntry.h"

namespace Dtk_Ugw {

void PartEntry::AddInstance(const PartEntry& part, const Dtk_transfo& placement,
                            const Dtk_InfoPtr& attributes) {
  // Taken before the tags grow: the third instance gets 0x20000002 and 0x10000002.
  const auto ordinal = static_cast<int32_t>(instanceTags.size());
  instances.push_back({&part, placement, attributes});
  AddTags(kFirstComponentTag + ordinal, kFirstInstanceTag + ordinal);
}

void PartEntry::AddTags(int32_t componentTag, int32_t instanceTag) {
  componentTags.push_back(componentTag);
  instanceTags.push_back(instanceTag);
  configurationTag = kConfigurationTag;
}

}  // namespace Dtk_Ugw

// The parts of a session, and the components that each is made of.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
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

// Entries live as long as the registry and stay where they are. Only the host's thread gets here.
class PartRegistry {
 public:
  // An entry with name and identity for the next part, to be registered once its file stands. The
  // root keeps the name of its file. A component's name is cleaned and, when another part has it
  // without regard to case, gets "_2", "_3" and so on.
  PartEntry NewRoot(const Dtk_string& fileName) const;
  PartEntry NewComponent(const Dtk_string& givenName) const;
  PartEntry& Register(std::unique_ptr<PartEntry> entry);

  PartEntry* Find(const Dtk_string& givenName) const;  // null for a name that is new

 private:
  struct LessWithoutCase {
    bool operator()(const Dtk_string& a, const Dtk_string& b) const { return a.icmp(b) < 0; }
  };

  PartEntry NewEntry(const Dtk_string& name, const Dtk_string& givenName) const;

  std::map<Dtk_string, std::unique_ptr<PartEntry>> m_entries;  // by given name
  std::set<Dtk_string, LessWithoutCase> m_names;
};

}  // namespace Dtk_Ugw

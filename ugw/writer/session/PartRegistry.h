// The parts of a session, by their names.
#pragma once

#include <map>
#include <memory>
#include <set>

#include "ugw/writer/part/PartEntry.h"

namespace Dtk_Ugw {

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

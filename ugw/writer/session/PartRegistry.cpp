/*
 * Hands out entries with names and identities, and owns them once they are registered. An entry
 * has to be registered before the next is made, since both the free name and the identity come
 * from what is registered so far.
 */
#include "ugw/writer/session/PartRegistry.h"

#include <cassert>

#include "ugw/writer/session/SanitizePartName.h"

namespace Dtk_Ugw {

PartEntry PartRegistry::NewRoot(const Dtk_string& fileName) const {
  return NewEntry(fileName, Dtk_string());
}

PartEntry PartRegistry::NewComponent(const Dtk_string& givenName) const {
  const Dtk_string cleaned = DtkUgw_SanitizePartName(givenName);
  Dtk_string name = cleaned;
  // The number goes behind the cleaned name, not the last try: with "bolt" and "bolt_2" taken, the
  // result is "bolt_3" and not "bolt_2_3".
  for (int64_t number = 2; m_names.contains(name); ++number) {
    name = cleaned + "_" + Dtk_string::FromInteger(number);
  }
  return NewEntry(name, givenName);
}

PartEntry PartRegistry::NewEntry(const Dtk_string& name, const Dtk_string& givenName) const {
  constexpr const char* kIdentityPrefix = "vasteli.GenuineInt.1429263878.0.448.";

  PartEntry entry;
  entry.name = name;
  entry.givenName = givenName;
  entry.identity = kIdentityPrefix + std::to_string(m_entries.size());
  return entry;
}

PartEntry& PartRegistry::Register(std::unique_ptr<PartEntry> entry) {
  assert(!Find(entry->givenName) && !m_names.contains(entry->name));
  // Taken before the pointer is moved into the map; the entry itself doesn't move.
  PartEntry& registered = *entry;
  m_names.insert(registered.name);
  m_entries.emplace(registered.givenName, std::move(entry));
  return registered;
}

PartEntry* PartRegistry::Find(const Dtk_string& givenName) const {
  const auto found = m_entries.find(givenName);
  return found == m_entries.end() ? nullptr : found->second.get();
}

}  // namespace Dtk_Ugw

// What the tables of a document's colours and layers have in common: entries with a name and an id.
#pragma once

#include <cstdint>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

// Positions behind the last entry answer dtkErrorOutOfRange, entries without a name
// dtkErrorNullPointer.
class NamedEntries {
 public:
  void Add(uint32_t id, const Dtk_string& name) { m_entries.PushBack({id, name}); }
  size_t Count() const { return m_entries.Count(); }

  Dtk_Result<uint32_t> GetId(size_t position) const;
  Dtk_Result<Dtk_string> GetName(size_t position) const;
  Dtk_Result<Dtk_string> GetNameById(uint32_t id) const;  // of the first one with this id
  int SetId(size_t position, uint32_t id);
  int SetName(size_t position, const Dtk_string& name);

  // An unknown position takes the default away; without one the value is -1.
  int SetDefault(size_t position);
  void ClearDefault() { m_default = -1; }
  Dtk_Result<int64_t> GetDefault() const;

 private:
  struct Entry {
    uint32_t id;
    Dtk_string name;
  };

  Dtk_tab<Entry> m_entries;
  int64_t m_default = -1;
};

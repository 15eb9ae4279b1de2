/*
 * Reads and changes entries by position, and remembers one position as the default. Positions are
 * compared with Count() before an entry is touched, and a lookup by id is turned into a position
 * first.
 */
#include "sources/util/entities/NamedEntries.h"

#include <algorithm>

Dtk_Result<uint32_t> NamedEntries::GetId(size_t position) const {
  if (position >= Count()) return {dtkErrorOutOfRange};
  return {dtkNoError, m_entries[position].id};
}

Dtk_Result<Dtk_string> NamedEntries::GetName(size_t position) const {
  if (position >= Count()) return {dtkErrorOutOfRange};
  const Dtk_string& name = m_entries[position].name;
  // A missing name is still returned, as an empty text beside the error.
  return {name.IsEmpty() ? dtkErrorNullPointer : dtkNoError, name};
}

Dtk_Result<Dtk_string> NamedEntries::GetNameById(uint32_t id) const {
  const auto found = std::find_if(m_entries.begin(), m_entries.end(),
                                  [&](const Entry& entry) { return entry.id == id; });
  // Without a match the position equals Count(), so GetName answers dtkErrorOutOfRange and no
  // separate test is needed.
  return GetName(static_cast<size_t>(found - m_entries.begin()));
}

int NamedEntries::SetId(size_t position, uint32_t id) {
  if (position >= Count()) return dtkErrorOutOfRange;
  m_entries[position].id = id;
  return dtkNoError;
}

int NamedEntries::SetName(size_t position, const Dtk_string& name) {
  if (position >= Count()) return dtkErrorOutOfRange;
  m_entries[position].name = name;
  return dtkNoError;
}

int NamedEntries::SetDefault(size_t position) {
  const bool isKnown = position < Count();
  // With 3 entries, position 2 is stored and position 3 stores -1.
  m_default = isKnown ? static_cast<int64_t>(position) : -1;
  return isKnown ? dtkNoError : dtkErrorOutOfRange;
}

Dtk_Result<int64_t> NamedEntries::GetDefault() const {
  return {m_default < 0 ? dtkErrorOutOfRange : dtkNoError, m_default};
}

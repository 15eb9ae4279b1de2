/*
 * Keeps colours in a list of entries, in the order in which they came, with two maps that lead
 * from an id and from a colour to a position in that list. FindOrAdd looks the colour up and, when
 * it is new, takes an id from FreeId and hands both to Add; Set writes under an id that the caller
 * chooses. Entries are not removed one by one, so the positions in the maps stay right until the
 * whole table is cleared.
 */
#include "sources/util/BaseTypes/values/Dtk_ColorTable.h"

#include <limits>

int Dtk_ColorTable::FindOrAdd(const Dtk_RGB& color) {
  const int known = FindId(color);
  if (known != kNoColorId) return known;
  const int id = FreeId();
  Add(id, color);
  return id;
}

int Dtk_ColorTable::FindId(const Dtk_RGB& color) const {
  const auto found = m_positionOfColor.find(color);
  return found == m_positionOfColor.end() ? kNoColorId : m_entries[found->second].id;
}

void Dtk_ColorTable::Set(int id, const Dtk_RGB& color) {
  const auto found = m_positionOfId.find(id);
  if (found == m_positionOfId.end()) return Add(id, color);
  // The entry keeps its position, so the order that GetEntry shows does not change.
  m_entries[found->second] = {.id = id, .color = color};
  m_positionOfColor[color] = found->second;
}

Dtk_Result<Dtk_RGB> Dtk_ColorTable::GetColor(int id) const {
  const Entry* entry = FindEntry(id);
  if (!entry) return {dtkErrorCannotCompute};
  return {dtkNoError, entry->color};
}

Dtk_Result<int> Dtk_ColorTable::GetExtraValue(int id) const {
  const Entry* entry = FindEntry(id);
  if (!entry) return {dtkErrorCannotCompute, kNoColorId};
  return {dtkNoError, entry->extraValue};
}

int Dtk_ColorTable::SetExtraValue(int id, int value) {
  const auto found = m_positionOfId.find(id);
  if (found == m_positionOfId.end()) return dtkErrorCannotCompute;
  m_entries[found->second].extraValue = value;
  return dtkNoError;
}

void Dtk_ColorTable::ResetExtraValues() {
  for (Entry& entry : m_entries) entry.extraValue = kNoColorId;
}

Dtk_Result<Dtk_ColorTable::Entry> Dtk_ColorTable::GetEntry(size_t position) const {
  if (position >= Count()) return {dtkErrorOutOfRange};
  return {dtkNoError, m_entries[position]};
}

const Dtk_ColorTable::Entry* Dtk_ColorTable::FindEntry(int id) const {
  const auto found = m_positionOfId.find(id);
  return found == m_positionOfId.end() ? nullptr : &m_entries[found->second];
}

// Starts at the id added last and goes up past those in use, from the largest int on to 1. After
// Set(10, ...) has added an entry, the next new colour gets 11.
int Dtk_ColorTable::FreeId() const {
  int id = m_lastNewId;
  while (m_positionOfId.contains(id)) id = id == std::numeric_limits<int>::max() ? 1 : id + 1;
  return id;
}

void Dtk_ColorTable::Add(int id, const Dtk_RGB& color) {
  // Count() is the position that the new entry is about to take, so this must come before
  // PushBack. A colour that already stands under another id is from now on found under this one.
  m_positionOfId[id] = m_positionOfColor[color] = Count();
  m_entries.PushBack({.id = id, .color = color});
  m_lastNewId = id;
}

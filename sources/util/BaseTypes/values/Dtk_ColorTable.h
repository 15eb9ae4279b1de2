// The session's colours. Entities store a small id; this table says which colour it is.
#pragma once

#include <cstddef>
#include <unordered_map>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/Dtk_map.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"

// The id of a colour is the same for the whole session; a fresh table gives out 1, 2, 3, ... Each
// id carries one further number, kNoColorId until somebody sets it.
class Dtk_ColorTable {
 public:
  struct Entry {
    int id = kNoColorId;
    Dtk_RGB color;
    int extraValue = kNoColorId;
  };

  int FindOrAdd(const Dtk_RGB& color);
  int FindId(const Dtk_RGB& color) const;  // kNoColorId for an unknown colour

  // The extra value of a known id starts anew. The colour that it had is still found under the id.
  void Set(int id, const Dtk_RGB& color);

  // dtkErrorCannotCompute for an unknown id; the extra value then reads as kNoColorId.
  Dtk_Result<Dtk_RGB> GetColor(int id) const;
  Dtk_Result<int> GetExtraValue(int id) const;
  int SetExtraValue(int id, int value);
  void ResetExtraValues();

  // Entries in the order in which they came; dtkErrorOutOfRange behind the last one.
  size_t Count() const { return m_entries.Count(); }
  Dtk_Result<Entry> GetEntry(size_t position) const;

  void Clear() { *this = Dtk_ColorTable(); }

 private:
  const Entry* FindEntry(int id) const;
  int FreeId() const;
  void Add(int id, const Dtk_RGB& color);

  Dtk_tab<Entry> m_entries;
  std::unordered_map<int, size_t> m_positionOfId;
  Dtk_map<Dtk_RGB, size_t> m_positionOfColor;
  int m_lastNewId = 1;  // the search for a free id starts here
};

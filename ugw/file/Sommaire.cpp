/*
 * Runs the table of contents through one function for both directions; the format and the version
 * decide how wide the places are.
 */
#include "ugw/file/Sommaire.h"

#include <algorithm>

#include "ugw/file/WideNumber.h"

namespace Dtk_Ugw {
namespace {

// The last number of an entry. Nobody knows what it means.
int32_t LastNumber(const Sommaire::Entry& entry) {
  switch (entry.type) {
    case BlocType::kEmpty:
      return 8;
    case BlocType::kParasolid:
    case BlocType::kOtherParasolid:
      // An entry with ugid 3 gets 4 * 3 + 2 = 14.
      return static_cast<int32_t>(4 * entry.ugid + 2);
    default:
      return 0;
  }
}

}  // namespace

void Sommaire::Serialize(Flux& f) {
  constexpr size_t kSmallestEntry = 16;

  int32_t version = f.format() == 45 ? 1 : 2;
  f(version);
  const size_t count = f.Count(entries.size(), kSmallestEntry);
  uint32_t nextID = 1;
  // One above the highest ugid, or 1 for an empty table. When reading, the number from the file
  // isn't kept.
  for (const Entry& entry : entries) nextID = std::max(nextID, entry.ugid + 1);
  f(nextID);
  entries.resize(count);
  for (Entry& entry : entries) SerializeEntry(f, entry, version == 2 || f.format() > 54);
}

void Sommaire::SerializeEntry(Flux& f, Entry& entry, bool isWide) {
  // Made anew from type and ugid for writing; what is read into it is dropped.
  int32_t lastNumber = LastNumber(entry);
  f(entry.ugid, entry.type, WideNumber{entry.place, isWide}, lastNumber);
}

}  // namespace Dtk_Ugw

/*
 * Fills, stores and reads the two forms of hash set. Both take their slots and counts from one
 * helper, which puts the objects in front and leaves the rest empty; the older form then adds
 * function names and a hash for each slot.
 */
#include "ugw/om/collections/Sets.h"

#include <bit>

namespace Dtk_Ugw::UGS::OM {
namespace {

template <class T>
void FillSlots(T& set, const std::vector<ShaPtr<StorableObject>>& objects) {
  set.slots.assign(objects.begin(), objects.end());
  set.slots.resize(CountSlots(objects.size()));
  set.slotCount = static_cast<int32_t>(set.slots.size());
  set.count = set.usedSlots = static_cast<int32_t>(objects.size());
}

}  // namespace

// The one added before rounding up keeps a slot free: 15 objects get 16 slots, 16 get 32.
size_t CountSlots(size_t objects) { return std::max<size_t>(std::bit_ceil(objects + 1), 16); }

HashSet::HashSet(ShaPtr<StorableObject> object) {
  Fill({std::move(object)});
  // The second slot exists, as there are never fewer than 16.
  std::swap(slots[0], slots[1]);
}

void HashSet::Fill(const std::vector<ShaPtr<StorableObject>>& objects) {
  FillSlots(*this, objects);
}

void HashSet::Serialize(Flux& f) {
  Set::Serialize(f);
  f(slots, usedSlots, slotCount);
}

void OldHashSet::Fill(const std::vector<ShaPtr<StorableObject>>& partReferences) {
  constexpr int32_t kHash = 1691485082;  // of every reference
  constexpr const char* kFunctions[] = {
      "OCC_part_reference_key_compare", "OCC_part_reference_obj_compare",
      "OCC_part_reference_hash_key", "OCC_part_reference_obj_hash"};

  for (size_t i = 0; i < functions.size(); ++i) functions[i].bytes = kFunctions[i];
  FillSlots(*this, partReferences);
  // A, B, C becomes B, A, C. The hashes need no such swap, since all references share one. A
  // single reference stays in the first slot.
  if (partReferences.size() > 1) std::swap(slots[0], slots[1]);
  hashes.assign(partReferences.size(), kHash);
  hashes.resize(slots.size());
}

void OldHashSet::Serialize(Flux& f) {
  Set::Serialize(f);
  f(functions, hashes, slots, usedSlots, slotCount);
}

ShaPtr<StorableObject> HashSet::GetFirst() const {
  for (const auto& slot : slots)
    if (slot.GetTarget()) return slot.GetTarget();
  return nullptr;
}

size_t OldHashSet::SetHashes(int32_t value) {
  for (int32_t& hash : hashes)
    if (hash > 0) hash = value;
  return hashes.size();
}

}  // namespace Dtk_Ugw::UGS::OM

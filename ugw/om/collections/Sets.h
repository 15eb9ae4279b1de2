// Sets of a block's objects, stored as the hash tables that other readers expect. This system fills
// them in order, from the first slot on, and never looks anything up.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/Tables.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw::UGS::OM {

// The slots of a table for so many objects: a power of two with at least one slot free, 16 at
// least.
size_t CountSlots(size_t objects);

struct Set : Named<"UGS::OM::Set", TaggedObject> {
  int32_t count = 1;  // of the objects

  void Serialize(Flux& f) override { f(count); }
};

struct HashSet : Named<"UGS::OM::HashSet", Set> {
  HashSet() = default;
  explicit HashSet(ShaPtr<StorableObject> object);  // in the second slot

  JLTab<StrongLink<StorableObject>> slots;  // some are empty
  int32_t usedSlots = 0, slotCount = 0;

  void Fill(const std::vector<ShaPtr<StorableObject>>& objects);
  ShaPtr<StorableObject> GetFirst() const;  // null when all slots are empty

  void Serialize(Flux& f) override;
};

// The older form. It names the functions that compare and hash its objects, and keeps their hashes.
struct OldHashSet : Named<"UGS::OM::OldHashSet", Set> {
  // Compare a key, compare an object, hash a key, hash an object.
  FixedSizeTab<PrefixedString<int16_t>, 4> functions;
  JLTab<int32_t> hashes;                    // one for each slot
  JLTab<StrongLink<StorableObject>> slots;  // some are empty
  int32_t usedSlots = 0, slotCount = 0;

  // Makes it the set of an assembly's part references, that of the assembly itself first.
  void Fill(const std::vector<ShaPtr<StorableObject>>& partReferences);
  size_t SetHashes(int32_t value);  // of the slots that have one; answers the number of slots

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(slots); }
};

}  // namespace Dtk_Ugw::UGS::OM

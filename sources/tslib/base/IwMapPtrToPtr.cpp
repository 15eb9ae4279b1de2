/*
 * Hashes addresses into a fixed table of chains, which is allocated at the first Slot and given
 * back when the last pair goes. Since the table never grows, pairs stay where they are until
 * removed. Walking needs no iterator state: Next finds its place again from the previous key.
 */
#include "sources/tslib/base/IwMapPtrToPtr.h"

namespace {

constexpr size_t kBuckets = 4096;
constexpr int kAlignmentBits = 4;  // the same in all addresses of blocks

// Address 0x10010 becomes 0x1001, or 4097, and lands in bucket 1. Addresses 65536 apart share a
// bucket.
size_t BucketOf(const void* key) { return (IwLow32(key) >> kAlignmentBits) % kBuckets; }

}  // namespace

// The reference holds until its key is removed or the map is cleared. A new key counts at once,
// even if its value stays null.
void*& IwMapPtrToPtr::Slot(const void* key) {
  m_buckets.resize(kBuckets);
  auto& chain = m_buckets[BucketOf(key)];
  const auto found = std::ranges::find(chain, key, &Pair::key);
  if (found != chain.end()) return found->value;
  chain.push_front({key, nullptr});
  ++m_count;
  return chain.front().value;
}

// Tells a missing key from one stored with null, which Find can't.
std::optional<void*> IwMapPtrToPtr::FindValue(const void* key) const {
  if (m_buckets.empty()) return std::nullopt;
  const auto& chain = m_buckets[BucketOf(key)];
  const auto found = std::ranges::find(chain, key, &Pair::key);
  if (found == chain.end()) return std::nullopt;
  return found->value;
}

bool IwMapPtrToPtr::Remove(const void* key) {
  const auto hasKey = [&](const Pair& pair) { return pair.key == key; };
  if (m_buckets.empty() || m_buckets[BucketOf(key)].remove_if(hasKey) == 0) return false;
  if (--m_count == 0) Clear();
  return true;
}

void IwMapPtrToPtr::Clear() {
  // Swapping with an empty vector frees the table, where clear() would keep its capacity.
  decltype(m_buckets)(m_buckets.get_allocator()).swap(m_buckets);
  m_count = 0;
}

std::optional<IwMapPtrToPtr::Pair> IwMapPtrToPtr::Next(const std::optional<Pair>& previous) const {
  size_t bucket = 0;
  if (previous) {
    bucket = BucketOf(previous->key);
    const auto& chain = m_buckets[bucket++];
    // The previous key must still be in the map, so take the next pair before removing one.
    const auto next = std::next(std::ranges::find(chain, previous->key, &Pair::key));
    if (next != chain.end()) return *next;
  }
  for (; bucket < m_buckets.size(); ++bucket) {
    if (!m_buckets[bucket].empty()) return m_buckets[bucket].front();
  }
  return std::nullopt;
}

std::vector<IwMapPtrToPtr::Pair> IwMapPtrToPtr::CollectPairs() const {
  std::vector<Pair> pairs;
  for (std::optional<Pair> pair = Next(); pair; pair = Next(pair)) pairs.push_back(*pair);
  return pairs;
}

IwTA<const void*> IwMapPtrToPtr::CollectKeys() const {
  IwTA<const void*> keys;
  for (const Pair& pair : CollectPairs()) keys.Add(pair.key);
  return keys;
}

IwTA<void*> IwMapPtrToPtr::CollectValues() const {
  IwTA<void*> values;
  for (const Pair& pair : CollectPairs()) values.Add(pair.value);
  return values;
}

void IwMapPtrToPtr::Dump() const {
  IwDumpFormatted("IwMapPtrToPtr with %zu elements  ", m_count);
  IwObject::Dump();
  for (const auto& [key, value] : CollectPairs()) {
    IwDumpFormatted("\t[0x%x] = 0x%x\n", IwLow32(key), IwLow32(value));
  }
}

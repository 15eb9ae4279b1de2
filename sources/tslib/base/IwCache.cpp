/*
 * Keeps derived objects in a list ordered by age, with a map from the key's address to the list
 * entry, so that lookups needn't walk the list. Each entry also holds its own list position, which
 * lets it be erased straight from the map's answer. The free functions reach the right cache
 * through the key's context; IwCacheGet makes what is missing. Add and Flush respect locks by way
 * of Release, while shrinking and destruction delete at once.
 */
#include "sources/tslib/base/IwCache.h"

#include "sources/tslib/base/IwCacheMgr.h"

// An object may own curves, whose end flushes their own entries: it always leaves the cache before
// it is deleted.

namespace {

constexpr size_t kEndangeredPlaces = 4;  // at the end of a full cache

IwGlobalCache* GlobalCacheOf(const IwObject& key) {
  return key.GetContext() ? key.GetContext()->GetGlobalCache() : nullptr;
}

IwCache* CacheOf(IwCacheType type, const IwObject& key) {
  const IwGlobalCache* global = GlobalCacheOf(key);
  return global ? global->GetCache(type) : nullptr;
}

// Get, Add and Take report a key without a cache; Find and Flush use CacheOf and stay silent.
IwCache* CacheOrReport(IwCacheType type, const IwObject& key) {
  IwCache* cache = CacheOf(type, key);
  if (!cache) IwReportStatus(IwStatus::kError);
  return cache;
}

}  // namespace

void IwCacheObj::Lock(IwCacheObj* object) {
  if (object) ++object->m_locks;
}

void IwCacheObj::Unlock(IwCacheObj* object) {
  if (object && --object->m_locks == 0 && object->m_deletePending) delete object;
}

void IwCacheObj::Release(std::unique_ptr<IwCacheObj> object) {
  // Only a locked object is let go of here, for Unlock to delete; otherwise the parameter deletes
  // it on return.
  if (object && object->m_locks > 0) object.release()->m_deletePending = true;
}

IwCache::IwCache(IwContext* context)
    : IwObject(context),
      m_maxSizes(context),
      m_entries(IwMemoryOf(context)),
      m_entryOfKey(context) {
  m_maxSizes.Add(0);
}

IwCache::~IwCache() { DeleteBeyond(0); }

IwCache::Entry* IwCache::EntryOf(const IwObject& key) const {
  return static_cast<Entry*>(m_entryOfKey.Find(&key));
}

// The entry is dead after the erase, so its object and key are used first. The caller decides how
// the object ends.
std::unique_ptr<IwCacheObj> IwCache::Remove(Entry& entry) {
  std::unique_ptr<IwCacheObj> object = std::move(entry.object);
  m_entryOfKey.Remove(entry.key);
  m_entries.erase(entry.place);
  return object;
}

// The size is read afresh each time, since deleting one object may flush further entries. The
// result of Remove is dropped, which deletes the object whatever its locks.
void IwCache::DeleteBeyond(size_t size) {
  while (m_entries.size() > size) Remove(m_entries.back());
}

void IwCache::Add(const IwObject& key, std::unique_ptr<IwCacheObj> object) {
  // A key has at most one entry, so an older object goes first.
  Flush(key);
  // Both allocations come first, so that an interrupt leaves list and map in step.
  std::pmr::list<Entry> added(1, m_entries.get_allocator());
  added.front() = {&key, std::move(object), added.begin()};
  m_entryOfKey.Slot(&key) = &added.front();
  // Splicing relinks the node without moving it, so the map's pointer and the entry's place stay
  // valid. It needs equal allocators, hence the one handed to the temporary list.
  m_entries.splice(m_entries.begin(), added);
  while (m_entries.size() > GetMaxSize()) IwCacheObj::Release(Remove(m_entries.back()));
}

IwCacheObj* IwCache::Find(const IwObject& key) const {
  const Entry* entry = EntryOf(key);
  return entry ? entry->object.get() : nullptr;
}

std::optional<size_t> IwCache::IndexOf(const IwObject& key) const {
  const Entry* entry = EntryOf(key);
  if (!entry) return std::nullopt;
  return std::distance<std::pmr::list<Entry>::const_iterator>(m_entries.begin(), entry->place);
}

// The position must be below GetSize(); it isn't checked.
std::unique_ptr<IwCacheObj> IwCache::RemoveAt(size_t position) {
  return Remove(*std::next(m_entries.begin(), static_cast<ptrdiff_t>(position)));
}

std::unique_ptr<IwCacheObj> IwCache::Take(const IwObject& key) {
  Entry* entry = EntryOf(key);
  return entry ? Remove(*entry) : nullptr;
}

void IwCache::Flush(const IwObject& key) { IwCacheObj::Release(Take(key)); }

void IwCache::Touch(const IwObject& key) {
  auto entry = m_entries.end();
  // With a limit of 100, a full cache has its places 100 down to 97 searched, one with 98 entries
  // its last two, and one with 96 none. Entries further forward stay put, which spares the work on
  // most hits. Adding to the count, rather than subtracting from the limit, avoids wrapping below
  // zero for small limits.
  for (size_t count = m_entries.size(); count > 0 && count + kEndangeredPlaces > GetMaxSize();
       --count) {
    if ((--entry)->key == &key) return m_entries.splice(m_entries.begin(), m_entries, entry);
  }
}

// A lower size still pushes an entry, a repeat of the current limit, so that every push has its
// pop.
void IwCache::PushMaxSize(std::uint32_t size) { m_maxSizes.Add(std::max(GetMaxSize(), size)); }

bool IwCache::PopMaxSize() {
  m_maxSizes.RemoveLast();
  // After the last pop the limit is the 0 at the bottom, which empties the cache.
  DeleteBeyond(GetMaxSize());
  return m_maxSizes.size() > 1;
}

void IwCache::Dump() const {
  IwTA<const IwObject*> keys(GetContext());
  IwTA<const IwCacheObj*> objects(GetContext());
  for (const Entry& entry : m_entries) {
    keys.Add(entry.key);
    objects.Add(entry.object.get());
  }
  IwDumpLine("     Dumping IwCache - MaxSizeStack\n");
  m_maxSizes.Dump();
  IwDumpLine("     Dumping m_sBaseObjs\n");
  keys.Dump();
  IwDumpLine("     Dumping m_sCacheObjs\n");
  objects.Dump();
}

IwCacheObj* IwCacheGet(IwCacheType type, const IwObject& key) {
  IwCache* cache = CacheOrReport(type, key);
  if (!cache) return nullptr;
  if (IwCacheObj* current = cache->Find(key)) {
    cache->Touch(key);
    return current;
  }
  auto made = GlobalCacheOf(key)->GetManager()->CreateCacheObject(type, key);
  // Nothing is stored on failure, so the next call tries again.
  if (!made || !made.value) return nullptr;
  IwCacheObj* object = made.value.get();
  cache->Add(key, std::move(made.value));
  return object;
}

IwCacheObj* IwCacheFind(IwCacheType type, const IwObject& key) {
  const IwCache* cache = CacheOf(type, key);
  return cache ? cache->Find(key) : nullptr;
}

void IwCacheAdd(IwCacheType type, const IwObject& key, std::unique_ptr<IwCacheObj> object) {
  if (IwCache* cache = CacheOrReport(type, key)) cache->Add(key, std::move(object));
}

void IwCacheFlush(IwCacheType type, const IwObject& key) {
  if (IwCache* cache = CacheOf(type, key)) cache->Flush(key);
}

std::unique_ptr<IwCacheObj> IwCacheTake(IwCacheType type, const IwObject& key) {
  IwCache* cache = CacheOrReport(type, key);
  return cache ? cache->Take(key) : nullptr;
}

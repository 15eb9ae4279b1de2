// What the kernel derives from an object and keeps for it: one bounded cache for each type of key,
// in the key's context. An object from a cache lasts until the next change of that cache, or for
// as long as it is locked.
#pragma once

#include <list>
#include <optional>

#include "include/tslib/IwTA.h"
#include "sources/tslib/base/IwMapPtrToPtr.h"

enum class IwCacheType : std::uint32_t { kCurve, kSurface, kTrimmedSurface, kBrep };

class IwCacheObj : public IwObject {
 public:
  explicit IwCacheObj(IwContext* context = nullptr) : IwObject(context) {}

  static void Lock(IwCacheObj* object);    // null is ignored
  static void Unlock(IwCacheObj* object);  // likewise
  // Deletes the object, at once or at its last unlock.
  static void Release(std::unique_ptr<IwCacheObj> object);

 private:
  std::uint32_t m_locks = 0;
  bool m_deletePending = false;
};

// Keeps a cache object, which may be null, alive.
template <class T>
class IwCacheLock {
 public:
  explicit IwCacheLock(T* object = nullptr) : m_object(object) { IwCacheObj::Lock(m_object); }
  IwCacheLock(IwCacheLock&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
  IwCacheLock& operator=(IwCacheLock other) noexcept {
    std::swap(m_object, other.m_object);
    return *this;
  }
  ~IwCacheLock() { IwCacheObj::Unlock(m_object); }

  explicit operator bool() const { return m_object != nullptr; }
  T& operator*() const { return *m_object; }
  T* operator->() const { return m_object; }

 private:
  T* m_object;
};

// The newest entry stands first, and the last one goes when there are too many.
class IwCache : public IwObject {
 public:
  explicit IwCache(IwContext* context);
  ~IwCache() override;  // deletes its objects, locked or not

  void Add(const IwObject& key, std::unique_ptr<IwCacheObj> object);
  IwCacheObj* Find(const IwObject& key) const;
  std::optional<size_t> IndexOf(const IwObject& key) const;
  std::unique_ptr<IwCacheObj> RemoveAt(size_t position);
  std::unique_ptr<IwCacheObj> Take(const IwObject& key);
  void Flush(const IwObject& key);
  void Touch(const IwObject& key);  // moves an entry to the front when it is about to go
  size_t GetSize() const { return m_entries.size(); }

  // The limit is the top of a stack that begins with 0; a new one is never lower.
  std::uint32_t GetMaxSize() const { return m_maxSizes.GetLast(); }
  void PushMaxSize(std::uint32_t size);
  bool PopMaxSize();  // deletes what is too much then, locked or not; false after the last

  void Dump() const override;

 private:
  struct Entry {
    const IwObject* key;
    std::unique_ptr<IwCacheObj> object;
    std::pmr::list<Entry>::iterator place;
  };
  Entry* EntryOf(const IwObject& key) const;
  void DeleteBeyond(size_t size);
  std::unique_ptr<IwCacheObj> Remove(Entry& entry);

  IwTA<std::uint32_t> m_maxSizes;
  std::pmr::list<Entry> m_entries;
  IwMapPtrToPtr m_entryOfKey;
};

// The key's object, made when it is missing. Null when none can be made, and, with a report, for a
// key without a context.
IwCacheObj* IwCacheGet(IwCacheType type, const IwObject& key);
IwCacheObj* IwCacheFind(IwCacheType type, const IwObject& key);
void IwCacheAdd(IwCacheType type, const IwObject& key, std::unique_ptr<IwCacheObj> object);
void IwCacheFlush(IwCacheType type, const IwObject& key);
std::unique_ptr<IwCacheObj> IwCacheTake(IwCacheType type, const IwObject& key);

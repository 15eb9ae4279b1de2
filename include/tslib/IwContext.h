// The context in which kernel objects live. It owns their memory pool, if there is one, and the
// cache of what is derived from them. Its objects have to end before it does.
#pragma once

#include <cstdint>
#include <memory>

#include "include/tslib/IwObject.h"

class IwGlobalCache;
class IwMemPool;

// How many objects each cache holds at most.
struct IwCacheSizes {
  std::uint32_t curves = 0;
  std::uint32_t surfaces = 0;
  std::uint32_t trimmedSurfaces = 0;
  std::uint32_t breps = 0;
};

class IwContext {
 public:
  // Sizes are raised to 100 for curves and to 20 for the others.
  explicit IwContext(const IwCacheSizes& sizes = {});
  IwContext(std::unique_ptr<IwMemPool> pool, const IwCacheSizes& sizes);
  virtual ~IwContext();
  IwContext(const IwContext&) = delete;
  IwContext& operator=(const IwContext&) = delete;

  IwMemPool* GetMemPool() const { return m_pool.get(); }  // null: the C heap
  IwGlobalCache* GetGlobalCache() const { return m_globalCache; }

  // While set, events and copies end at the first attribute of this context.
  bool StopsNotifications() const { return m_stopsNotifications; }
  void SetStopsNotifications(bool stops) { m_stopsNotifications = stops; }

  void Dump() const;

  static void* operator new(std::size_t size);
  static void operator delete(void* block);

 private:
  friend class IwGlobalCache;  // enters itself while it is built, and leaves when it has ended

  std::unique_ptr<IwMemPool> m_pool;
  IwGlobalCache* m_globalCache = nullptr;
  std::unique_ptr<IwGlobalCache> m_ownedCache;
  bool m_stopsNotifications = false;
};

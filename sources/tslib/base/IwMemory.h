// Where the kernel's memory comes from: a pool's private heap, or the C heap for a null pool. A
// block goes back to the pool that it came from. No function here answers null: exhausted memory
// and an interrupt both throw std::bad_alloc.
#pragma once

#include <memory_resource>
#include <optional>
#include <span>

#include "sources/tslib/base/IwMapPtrToPtr.h"

class IwMemPool;

void* IwAlloc(size_t count, size_t size, IwMemPool* pool);  // zeros; polls for an interrupt
void* IwMalloc(size_t size, IwMemPool* pool);
void* IwRealloc(void* block, size_t size, IwMemPool* pool);
void IwFree(void* block, IwMemPool* pool);

// Finds leaks. Between start and stop each block gets a serial number; those that are watched are
// printed when they are handed out.
struct IwLiveBlock {
  const void* block = nullptr;
  std::uint32_t serial = 0;
};
void IwMemTrackStart(IwMemPool* pool, std::span<const std::uint32_t> watchedSerials = {});
std::vector<IwLiveBlock> IwMemTrackStop(IwMemPool* pool);  // the blocks that are left
void IwMemTrackAlloc(const void* block, IwMemPool* pool);
void IwMemTrackFree(const void* block, IwMemPool* pool);

struct IwMemTracker {
  bool isOn = true;
  std::uint32_t serial = 1;
  std::vector<std::uint32_t> watched;
  std::optional<IwMapPtrToPtr> live;  // each block's serial, between start and stop
};

// IwAlloc and IwFree, for containers.
class IwMemoryResource : public std::pmr::memory_resource {
 public:
  constexpr explicit IwMemoryResource(IwMemPool* pool) : m_pool(pool) {}

 private:
  void* do_allocate(size_t bytes, size_t) override { return IwAlloc(bytes, 1, m_pool); }
  void do_deallocate(void* block, size_t, size_t) override { IwFree(block, m_pool); }
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

  IwMemPool* m_pool;
};

// Its end frees all blocks of its private heap.
class IwMemPool {
 public:
  explicit IwMemPool(bool usesCHeap) {
    if (!usesCHeap) m_heap.emplace();
  }
  IwMemPool(const IwMemPool&) = delete;
  IwMemPool& operator=(const IwMemPool&) = delete;

  std::pmr::memory_resource* GetHeap() { return m_heap ? &*m_heap : nullptr; }
  std::pmr::memory_resource* GetResource() { return &m_resource; }
  IwMemTracker& GetTracker() { return m_tracker; }

 private:
  std::optional<std::pmr::unsynchronized_pool_resource> m_heap;
  IwMemoryResource m_resource{this};
  IwMemTracker m_tracker;
};

inline std::unique_ptr<IwMemPool> IwMemPoolCreate(bool usesCHeap = false) {
  return std::make_unique<IwMemPool>(usesCHeap);
}

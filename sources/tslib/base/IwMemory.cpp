/*
 * Hands out blocks from the C heap or from a pool's private heap and takes them back, choosing by
 * the pool on each call. A private heap wants a block's size back, so its blocks carry a header in
 * front, and callers hold the address behind it. Allocating and freeing also tell the pool's
 * tracker, which keeps records only between start and stop.
 */
#include "sources/tslib/base/IwMemory.h"

#include <cstdlib>
#include <cstring>

#include "include/tslib/IwContext.h"

namespace {

// Stands in front of each block of a private heap, which wants the size back.
struct alignas(std::max_align_t) SizeHeader {
  size_t bytes;
};

// In whole headers: the heap aligns a block only as far as its size is aligned.
size_t WithHeader(size_t bytes) {
  // With 16-byte headers, 20 bytes become (20 + 31) / 16 * 16 = 48: one header and 32 for the
  // block.
  return (bytes + 2 * sizeof(SizeHeader) - 1) / sizeof(SizeHeader) * sizeof(SizeHeader);
}

IwInterruptPoll allocations;

std::pmr::memory_resource* HeapOf(IwMemPool* pool) { return pool ? pool->GetHeap() : nullptr; }

// Objects with static storage free their blocks at the program's end, so these two never end.
IwMemTracker& TrackerOf(IwMemPool* pool) {
  // Shared by all calls with a null pool; a pool on the C heap still has its own tracker.
  static IwMemTracker* const ofCHeap = new IwMemTracker;
  return pool ? pool->GetTracker() : *ofCHeap;
}

std::pmr::memory_resource* CHeapResource() {
  static IwMemoryResource* const resource = new IwMemoryResource(nullptr);
  return resource;
}

// Zeros, or null.
void* TakeBlock(size_t count, size_t size, IwMemPool* pool) {
  size_t bytes = 0;
  // A wrapped product would pass as a small block. The limit also keeps WithHeader's sum from
  // overflowing.
  if (__builtin_mul_overflow(count, size, &bytes) || bytes > PTRDIFF_MAX) return nullptr;
  std::pmr::memory_resource* heap = HeapOf(pool);
  // calloc may answer null for 0 bytes, which callers would take for exhausted memory.
  if (!heap) return std::calloc(std::max<size_t>(bytes, 1), 1);
  try {
    SizeHeader* header = new (heap->allocate(WithHeader(bytes))) SizeHeader{bytes};
    return std::memset(header + 1, 0, bytes);
  } catch (const std::bad_alloc&) {
    return nullptr;
  }
}

void* TrackedOrReported(void* block, IwMemPool* pool) {
  if (!block) {
    IwReportStatus(IwStatus::kNoMemory);
    throw std::bad_alloc();
  }
  IwMemTrackAlloc(block, pool);
  return block;
}

std::uint32_t SerialOf(const void* value) { return IwLow32(value); }

}  // namespace

void* IwAlloc(size_t count, size_t size, IwMemPool* pool) {
  // Polls before a block exists, so an interrupt that throws here leaks nothing.
  allocations.Count(count, pool);
  void* block = TakeBlock(count, size, pool);
  if (!block) throw std::bad_alloc();
  IwMemTrackAlloc(block, pool);
  return block;
}

void* IwMalloc(size_t size, IwMemPool* pool) {
  return TrackedOrReported(TakeBlock(size, 1, pool), pool);
}

void* IwRealloc(void* block, size_t size, IwMemPool* pool) {
  if (!block) return IwMalloc(size, pool);
  if (!HeapOf(pool)) {
    // realloc may answer the same address, which IwMemTrackAlloc would report as already live if
    // it were still recorded. The resized block gets a new serial.
    IwMemTrackFree(block, pool);
    return TrackedOrReported(std::realloc(block, std::max<size_t>(size, 1)), pool);
  }
  void* resized = IwMalloc(size, pool);
  // Growing from 16 to 40 bytes copies 16, and the rest keeps TakeBlock's zeros.
  std::memcpy(resized, block, std::min(size, (static_cast<SizeHeader*>(block) - 1)->bytes));
  IwFree(block, pool);
  return resized;
}

void IwFree(void* block, IwMemPool* pool) {
  if (!block) return;
  IwMemTrackFree(block, pool);
  std::pmr::memory_resource* heap = HeapOf(pool);
  if (!heap) return std::free(block);
  SizeHeader* header = static_cast<SizeHeader*>(block) - 1;
  heap->deallocate(header, WithHeader(header->bytes));
}

std::pmr::memory_resource* IwMemoryOf(const IwContext* context) {
  IwMemPool* pool = context ? context->GetMemPool() : nullptr;
  return pool ? pool->GetResource() : CHeapResource();
}

void IwMemTrackStart(IwMemPool* pool, std::span<const std::uint32_t> watchedSerials) {
  IwMemTracker& tracker = TrackerOf(pool);
  if (!tracker.isOn) return;
  tracker.watched.assign(watchedSerials.begin(), watchedSerials.end());
  // The map's own storage comes from plain new, not through IwAlloc, which would call back into
  // this tracker.
  tracker.live.emplace(*std::pmr::new_delete_resource());
}

void IwMemTrackAlloc(const void* block, IwMemPool* pool) {
  IwMemTracker& tracker = TrackerOf(pool);
  if (!tracker.isOn || !tracker.live) return;
  // Raised before use, so the first block is 2; a new start doesn't reset it.
  ++tracker.serial;
  if (std::ranges::count(tracker.watched, tracker.serial) > 0) {
    IwPrintLong(static_cast<std::int32_t>(tracker.serial));
  }
  if (const std::optional<void*> earlier = tracker.live->FindValue(block)) {
    if (pool) IwDumpFormatted("sTestNumbers[?] = %u;\n", SerialOf(*earlier));
    IwReportStatus(IwStatus::kError);
  }
  tracker.live->Slot(block) = reinterpret_cast<void*>(std::uintptr_t{tracker.serial});
}

void IwMemTrackFree(const void* block, IwMemPool* pool) {
  IwMemTracker& tracker = TrackerOf(pool);
  if (tracker.isOn && tracker.live) tracker.live->Remove(block);
}

std::vector<IwLiveBlock> IwMemTrackStop(IwMemPool* pool) {
  IwMemTracker& tracker = TrackerOf(pool);
  std::vector<IwLiveBlock> left;
  if (!tracker.isOn || !tracker.live) return left;
  for (const auto& [block, serial] : tracker.live->CollectPairs()) {
    left.push_back({block, SerialOf(serial)});
  }
  tracker.live.reset();
  tracker.watched.clear();
  return left;
}

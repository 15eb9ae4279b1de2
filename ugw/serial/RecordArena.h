// Memory for records that are made together and will go together.
#pragma once

#include <cstddef>
#include <vector>

namespace Dtk_Ugw {

// While an arena stands, the records that its thread makes, and their tables, lie side by side in a
// few large chunks; without one, each is a block of the heap. Either way a record may outlive the
// arena and go on any thread: a chunk is given back when its last record is gone.
//
// The heap is slow at what saving asks of it. A large body has millions of small records that are
// walked through in the order of their making, and the thread that writes a part frees what another
// one allocated, under the lock that the other one needs for the next part.
class RecordArena {
 public:
  static constexpr size_t kAlignment = alignof(void*);

  RecordArena();  // stands in for the thread's arena before it, until its own end
  ~RecordArena();
  RecordArena(const RecordArena&) = delete;
  RecordArena& operator=(const RecordArena&) = delete;

  static void* Allocate(size_t size);
  static void Free(void* record, size_t size);

 private:
  struct Chunk;

  std::byte* Take(size_t size);
  void BeginChunk();
  void LeaveChunk();

  RecordArena* const m_outer;
  Chunk* m_chunk = nullptr;
  size_t m_used = 0, m_size = 0;  // bytes of that chunk
  size_t m_records = 0;           // made in it
};

template <class T>
struct RecordAllocator {
  using value_type = T;

  RecordAllocator() = default;
  template <class U>
  RecordAllocator(const RecordAllocator<U>&) {}

  T* allocate(size_t count) {
    static_assert(alignof(T) <= RecordArena::kAlignment);
    return static_cast<T*>(RecordArena::Allocate(count * sizeof(T)));
  }
  void deallocate(T* items, size_t count) { RecordArena::Free(items, count * sizeof(T)); }
  bool operator==(const RecordAllocator&) const = default;
};

// A table in a record.
template <class T>
using RecordVector = std::vector<T, RecordAllocator<T>>;

}  // namespace Dtk_Ugw

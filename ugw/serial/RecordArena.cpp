#include "ugw/serial/RecordArena.h"

#include <algorithm>
#include <atomic>
#include <limits>
#include <new>
#include <utility>

#include "sources/util/BaseTypes/LargePages.h"

#if __has_include(<sanitizer/asan_interface.h>)
#include <sanitizer/asan_interface.h>
#else
#define ASAN_POISON_MEMORY_REGION(address, size)
#define ASAN_UNPOISON_MEMORY_REGION(address, size)
#endif

namespace Dtk_Ugw {
namespace {

// Each chunk is twice as large as the one before: a small part stays small.
constexpr size_t kFirstChunk = 8 << 10, kLargestChunk = 32 << 20;  // bytes

// What is larger stays out of the chunks: a table that grows would leave all its earlier sizes
// there.
constexpr size_t kLargestRecord = 1 << 10;  // bytes

constinit thread_local RecordArena* g_arena = nullptr;

}  // namespace

// The beginning of a chunk. In front of each record stands the address of its chunk, or null.
struct RecordArena::Chunk {
  // The arena doesn't count each record here. It holds more shares than there can be records, and
  // gives back those that are left when it moves on.
  static constexpr size_t kAllShares = std::numeric_limits<size_t>::max();

  void GiveBack(size_t count) {
    if (shares.fetch_sub(count, std::memory_order_acq_rel) != count) return;
    ASAN_UNPOISON_MEMORY_REGION(this, size);
    dtk_FreeInLargePages(this, size);
  }

  const size_t size;
  std::atomic<size_t> shares = kAllShares;
};

RecordArena::RecordArena() : m_outer(std::exchange(g_arena, this)) {}

RecordArena::~RecordArena() {
  LeaveChunk();
  g_arena = m_outer;
}

// The address sanitizer is told that of a chunk only the living records may be touched, so it finds
// what it would find on the heap. The addresses in front of them are the gaps that it needs.
[[gnu::no_sanitize_address]] void* RecordArena::Allocate(size_t size) {
  if (size > kLargestRecord) return dtk_AllocateInLargePages(size);
  RecordArena* const arena = g_arena;
  const size_t whole = sizeof(Chunk*) + (size + kAlignment - 1) / kAlignment * kAlignment;
  void* const place = arena ? arena->Take(whole) : ::operator new(whole);
  Chunk** const front = new (place) Chunk*(arena ? arena->m_chunk : nullptr);
  ASAN_UNPOISON_MEMORY_REGION(front + 1, size);
  return front + 1;
}

[[gnu::no_sanitize_address]] void RecordArena::Free(void* record, size_t size) {
  if (size > kLargestRecord) return dtk_FreeInLargePages(record, size);
  Chunk** const front = static_cast<Chunk**>(record) - 1;
  if (!*front) return ::operator delete(front);
  ASAN_POISON_MEMORY_REGION(record, size);
  (*front)->GiveBack(1);
}

std::byte* RecordArena::Take(size_t size) {
  if (size > m_size - m_used) BeginChunk();
  ++m_records;
  return reinterpret_cast<std::byte*>(m_chunk) + std::exchange(m_used, m_used + size);
}

void RecordArena::BeginChunk() {
  const size_t size = std::clamp(2 * m_size, kFirstChunk, kLargestChunk);
  void* const memory = dtk_AllocateInLargePages(size);
  LeaveChunk();
  m_chunk = new (memory) Chunk{size};
  ASAN_POISON_MEMORY_REGION(m_chunk + 1, size - sizeof(Chunk));
  m_size = size;
  m_used = sizeof(Chunk);
  m_records = 0;
}

void RecordArena::LeaveChunk() {
  if (m_chunk) m_chunk->GiveBack(Chunk::kAllShares - m_records);
}

}  // namespace Dtk_Ugw

#include "sources/util/BaseTypes/GrowingBytes.h"

#include <algorithm>
#include <utility>

#include "sources/util/BaseTypes/LargePages.h"

void Dtk_GrowingBytes::Reserve(size_t size) {
  if (size <= m_ready.capacity()) return;
  std::vector<std::byte> larger;
  larger.reserve(size);
  dtk_PreferLargePages(larger.data(), size);
  larger.assign(m_ready.begin(), m_ready.end());
  m_ready = std::move(larger);
}

// Each move touches new pages, so the steps are large, until addresses might run short.
void Dtk_GrowingBytes::MakeRoom(size_t count) {
  constexpr size_t kLeast = 256, kHuge = 64 << 20;  // bytes
  constexpr size_t kAhead = 16 << 10;  // bytes; they are still in the cache when they are used

  const size_t needed = m_size + count;
  if (needed > m_ready.capacity()) Reserve(std::max(kLeast, (needed < kHuge ? 8 : 2) * needed));
  m_ready.resize(std::min(needed + kAhead, m_ready.capacity()));
}

std::vector<std::byte> Dtk_GrowingBytes::Take() {
  m_ready.resize(std::exchange(m_size, 0));
  return std::exchange(m_ready, {});
}

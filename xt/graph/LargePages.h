// Memory for bodies of many megabytes.
#pragma once

#include <sys/mman.h>

#include <cstddef>
#include <cstdint>
#include <vector>

// Reserves room in an empty array, in large pages where the system has them. Without them a third
// of the time for a body of 100 MB goes into page faults.
inline void ReserveInLargePages(std::vector<std::byte>& bytes, size_t size) {
  constexpr uintptr_t kPage = 2 << 20;
  bytes.reserve(size);
  const auto begin = reinterpret_cast<uintptr_t>(bytes.data());
  const uintptr_t firstPage = (begin + kPage - 1) / kPage * kPage;
  const uintptr_t end = (begin + size) / kPage * kPage;
  if (firstPage < end) {
    madvise(reinterpret_cast<void*>(firstPage), end - firstPage, MADV_HUGEPAGE);
  }
}

// Memory for data of many megabytes. In ordinary pages, a third of the time for a body of 100 MB
// goes into page faults.
#pragma once

#include <cstddef>
#include <vector>

// Asks the system to serve a block of the heap in large pages, as far as they fit into it and the
// system has them.
void dtk_PreferLargePages(void* block, size_t size);

// As operator new and delete. A block that can fill large pages comes from the system and goes back
// to it at once: the heap would keep it, and finds little use for holes of that size.
void* dtk_AllocateInLargePages(size_t size);
void dtk_FreeInLargePages(void* block, size_t size);

template <class T>
struct Dtk_LargePageAllocator {
  using value_type = T;

  Dtk_LargePageAllocator() = default;
  template <class U>
  Dtk_LargePageAllocator(const Dtk_LargePageAllocator<U>&) {}

  T* allocate(size_t count) { return static_cast<T*>(dtk_AllocateInLargePages(count * sizeof(T))); }
  void deallocate(T* items, size_t count) { dtk_FreeInLargePages(items, count * sizeof(T)); }
  bool operator==(const Dtk_LargePageAllocator&) const = default;
};

// For a table with an item for each face, node or record.
template <class T>
using Dtk_LargeVector = std::vector<T, Dtk_LargePageAllocator<T>>;

#include "tests/MemoryRequests.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstdlib>
#include <new>

size_t largestMemoryRequest = 0;

void* operator new(size_t size) {
  largestMemoryRequest = std::max(largestMemoryRequest, size);
  if (void* memory = std::malloc(size)) return memory;
  throw std::bad_alloc();
}
void* operator new(size_t size, const std::nothrow_t&) noexcept {
  largestMemoryRequest = std::max(largestMemoryRequest, size);
  return std::malloc(std::max<size_t>(size, 1));
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }

extern "C" decltype(mmap) __real_mmap;
extern "C" void* __wrap_mmap(void* address, size_t size, int rights, int flags, int file,
                             off_t place) {
  largestMemoryRequest = std::max(largestMemoryRequest, size);
  return __real_mmap(address, size, rights, flags, file, place);
}

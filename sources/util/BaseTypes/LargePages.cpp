#include "sources/util/BaseTypes/LargePages.h"

#include <sys/mman.h>

#include <memory>
#include <new>

namespace {

constexpr size_t kLargePage = 2 << 20;  // bytes

// The system lets a mapping of whole large pages begin with one.
size_t MappedSize(size_t size) { return (size + kLargePage - 1) / kLargePage * kLargePage; }

}  // namespace

void dtk_PreferLargePages(void* block, size_t size) {
  if (!std::align(kLargePage, kLargePage, block, size)) return;
  madvise(block, size / kLargePage * kLargePage, MADV_HUGEPAGE);  // only advice: may fail
}

void* dtk_AllocateInLargePages(size_t size) {
  if (size < kLargePage) return ::operator new(size);
  const size_t mapped = MappedSize(size);
  void* const block =
      mmap(nullptr, mapped, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (block == MAP_FAILED) throw std::bad_alloc();
  dtk_PreferLargePages(block, mapped);  // the last one too: its part could be 500 ordinary ones
  return block;
}

void dtk_FreeInLargePages(void* block, size_t size) {
  if (size < kLargePage) return ::operator delete(block);
  munmap(block, MappedSize(size));
}

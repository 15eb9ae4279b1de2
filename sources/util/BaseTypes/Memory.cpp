/*
 * Sends all requests to the C heap, so a block from one of these functions can go to the others.
 */
#include "sources/util/BaseTypes/Memory.h"

#include <cstdio>
#include <cstdlib>

void* st_malloc(size_t size) { return st_calloc(1, size); }

void* st_calloc(size_t count, size_t size) {
  return count == 0 || size == 0 ? nullptr : std::calloc(count, size);
}

void* st_realloc(void* block, size_t size) {
  if (!block) return st_malloc(size);
  // Handled here because C libraries differ in what realloc does with a size of 0.
  if (size == 0) {
    st_free(block);
    return nullptr;
  }
  void* const resized = std::realloc(block, size);
  if (!resized) std::fputs("> st_realloc : impossible d'allouer de la memoire\n", stderr);
  return resized;
}

int st_free(void* block) {
  std::free(block);
  return 0;
}

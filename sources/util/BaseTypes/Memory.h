// Raw memory for records in the style of C. All blocks lie on the C heap.
#pragma once

#include <cstddef>

// Fresh blocks are zero. Null for a size of 0 and when memory runs out.
void* st_malloc(size_t size);
void* st_calloc(size_t count, size_t size);

// Takes a null block as st_malloc does; a size of 0 frees the block. Bytes behind the old size are
// not cleared. When memory runs out the answer is null and the caller keeps the old block.
void* st_realloc(void* block, size_t size);

int st_free(void* block);  // 0, also for null

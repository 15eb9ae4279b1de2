#pragma once

#include <cstddef>

// The most memory that `new` or `mmap` was asked for at once since this was set to 0. Link with
// --wrap=mmap.
extern size_t largestMemoryRequest;

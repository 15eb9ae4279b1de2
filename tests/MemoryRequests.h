#pragma once

#include <cstddef>

// The most memory that `new` was asked for at once since this was set to 0.
extern size_t largestMemoryRequest;

// A colour as one number.
#pragma once

#include <cstdint>

#include "sources/util/Handles.h"

// red + 256 green + 65536 blue. 0 for null, for a set without a colour, and for black.
uint32_t Dtk_GetPackedColor(const Dtk_InfoPtr& info);

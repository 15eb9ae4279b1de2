#pragma once

#include "sources/util/BaseTypes/text/Dtk_string.h"

// A name without what file names can't hold. Parts whose names are cleaned to one get two files.
[[gnu::visibility("default")]] Dtk_string DtkUgw_SanitizePartName(const Dtk_string& name);

// The names of the formats by their codes in option tables. These codes are not the indices of
// InputFormats.h.
#pragma once

#include "sources/util/BaseTypes/text/Dtk_string.h"

Dtk_string dtk_FormatCodeName(int code);  // "UNIGRAPHICS" for 17, "UnknownFormat" without a name
Dtk_string dtk_BooleanText(bool flag);    // "1" or "0"

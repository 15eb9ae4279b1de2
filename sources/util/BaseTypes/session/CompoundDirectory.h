// The directory of a compound document, the container that several CAD formats share.
#pragma once

#include <string_view>

#include "sources/util/BaseTypes/text/Dtk_string.h"

inline constexpr std::string_view kCompoundSignature = "\xD0\xCF\x11\xE0";  // its first bytes

// Whether a storage or stream has this name. False for files of other kinds.
bool dtk_CompoundDocumentHolds(const Dtk_string& file, std::u16string_view name);

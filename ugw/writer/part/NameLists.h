// Lists of names in attributes, such as those of an entity's groups: a backslash ends each name.
#pragma once

#include <vector>

#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/Handles.h"

namespace Dtk_Ugw {

// The pieces in front of the separators, empty ones too. What follows the last one is no piece.
std::vector<Dtk_string> SplitOnSeparator(char16_t separator, const Dtk_string& text);

// Empty without attribute set, without this key, and for a value that is no text.
Dtk_string GetTextAttribute(const Dtk_InfoPtr& info, const Dtk_string& key);

inline std::vector<Dtk_string> GetNameList(const Dtk_InfoPtr& info, const Dtk_string& key) {
  return SplitOnSeparator(u'\\', GetTextAttribute(info, key));
}

}  // namespace Dtk_Ugw

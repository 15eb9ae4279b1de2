/*
 * Reads names out of text attributes, whose missing values turn into empty texts and so into empty
 * lists.
 */
#include "ugw/writer/part/NameLists.h"

#include "sources/util/entities/Dtk_Info.h"

namespace Dtk_Ugw {

std::vector<Dtk_string> SplitOnSeparator(char16_t separator, const Dtk_string& text) {
  std::vector<Dtk_string> pieces;
  std::u16string_view rest = text.Units();
  // The rest shrinks past each separator found: "a\b\c" gives "a" and "b", and "c" is dropped.
  for (size_t end; (end = rest.find(separator)) != rest.npos; rest.remove_prefix(end + 1)) {
    pieces.emplace_back(rest.substr(0, end));
  }
  return pieces;
}

Dtk_string GetTextAttribute(const Dtk_InfoPtr& info, const Dtk_string& key) {
  const Dtk_Val* const value = info ? info->GetAttributePtr(key) : nullptr;
  return value ? value->GetString().value_or(Dtk_string()) : Dtk_string();
}

}  // namespace Dtk_Ugw

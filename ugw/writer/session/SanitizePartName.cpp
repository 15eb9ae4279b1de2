/*
 * Replaces letters one for one, so the length stays: "a/é.1" becomes "a_e_1".
 */
#include "ugw/writer/session/SanitizePartName.h"

#include <string_view>

namespace {

constexpr std::u16string_view kUnfit = u"\\/:*?\"<>|.";
constexpr std::u16string_view kAccented = u"àâèéêëîïôöûç";
// Matches kAccented place by place, so both need the same length: "é" is at 3, and so is its "e".
constexpr std::u16string_view kPlain = u"aaeeeeiioouc";

char16_t Clean(char16_t letter) {
  if (kUnfit.find(letter) != kUnfit.npos) return u'_';
  const size_t accented = kAccented.find(letter);
  return accented == kAccented.npos ? letter : kPlain[accented];
}

}  // namespace

Dtk_string DtkUgw_SanitizePartName(const Dtk_string& name) {
  Dtk_string cleaned = name;
  for (int32_t i = 0; i < cleaned.Length(); ++i) cleaned[i] = Clean(cleaned[i]);
  return cleaned;
}

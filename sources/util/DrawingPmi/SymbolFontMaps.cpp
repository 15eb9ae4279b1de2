/*
 * Turns a letter of a symbol font into its Unicode character by searching that font's list of
 * pairs.
 */
#include "sources/util/DrawingPmi/SymbolFontMaps.h"

#include <string_view>

namespace {

// A font is a list of letters, each followed by its character.
constexpr std::u16string_view kFont1001 = u"a∠b⎅c▱d⌓e◯f∥g⌭h↗i⌯j⌖k⌒l⊥mⓂn⌀o◯pⓅq℄r⌾sⓈ";
constexpr std::u16string_view kFont1002 =
    u"#±$°b÷c≤d≥e△f⎷g⨯h≡i≠j∫k⊃l∪m∩n≈o∑p↑q↓r→s←tϕuθvγwψxωyλzα{δ|μ}π~‾";
constexpr std::u16string_view kFont1003 =
    u"FⒻTⓉUⓊ^⌢`±a∠b⊥c▱d⌓e◯f∥g⌭h↗i⌯j⌖k⌒lⓁmⓂn⌀o□pⓅq℄r⌾sⓈt⌰u─v⌴w⌵x↧y⌲z⌳~°";

// Looks at even places only, so a character is never taken for a letter. Letter and character must
// each be one UTF-16 unit, or all later pairs shift.
char16_t Translate(std::u16string_view font, char16_t letter) {
  for (size_t i = 0; i < font.size(); i += 2)
    if (font[i] == letter) return font[i + 1];
  return letter;
}

}  // namespace

char16_t dtk_SymbolFontChar1001(unsigned char letter) { return Translate(kFont1001, letter); }
char16_t dtk_SymbolFontChar1002(unsigned char letter) { return Translate(kFont1002, letter); }
char16_t dtk_SymbolFontChar1003(unsigned char letter) { return Translate(kFont1003, letter); }

/*
 * Stores a text behind a kind byte: 0 for null, the caller's kind for characters and, when
 * reading, kind + 2 for an index into the block's strings.
 */
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw {

void NullableText::Serialize(Flux& f, int8_t kind) {
  const int8_t byReference = static_cast<int8_t>(kind + 2);

  int8_t stored = text.empty() && isNull ? 0 : kind;
  f(stored);
  if (f.IsReading()) *this = NullableText();
  if (stored == 0) return;

  isNull = false;
  if (f.IsReading() && stored == byReference) {
    int32_t index = 0;
    f(index);
    text = f.block().ChainString(index);
    return;
  }
  // The count includes a closing zero byte: "Empty" goes out as 6 bytes, and the last line cuts
  // the text back to 5.
  text.resize(f.Count(text.size() + 1, 1));
  f.Items(std::span(text));
  text.resize(std::min(text.find('\0'), text.size()));
}

}  // namespace Dtk_Ugw

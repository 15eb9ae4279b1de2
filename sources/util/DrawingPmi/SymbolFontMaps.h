// The letters of the three symbol fonts of annotation texts, as Unicode characters. Others come
// back as they are.
#pragma once

char16_t dtk_SymbolFontChar1001(unsigned char letter);
char16_t dtk_SymbolFontChar1002(unsigned char letter);
char16_t dtk_SymbolFontChar1003(unsigned char letter);

// How a text looks.
#pragma once

#include <cstdint>
#include <numbers>

#include "sources/util/BaseTypes/text/Dtk_string.h"

struct Dtk_Font {
  Dtk_string name = u"";
  uint32_t number = 0;  // these two are the host's
  int64_t key = 0;
};

// Lengths in the units of the model.
struct Dtk_TextStyle {
  enum FontStyle : unsigned { StyleRegular, StyleBold, StyleItalic, StyleBoldItalic };
  enum Attribute : uint8_t {
    AttributeUnderline = 1,
    AttributeStrikethrough = 2,
    AttributeOverline = 4,
    AttributeSuperscript = 8,
    AttributeSubscript = 16,
  };
  enum Justification : unsigned {
    JustificationLeft,
    JustificationCenter,
    JustificationRight,
    JustificationNotSet,
  };

  Dtk_Font font;
  FontStyle font_style = StyleRegular;
  uint8_t attributes = 0;  // of Attribute
  Justification justification = JustificationNotSet;
  double char_height = 3.5;
  double char_spacing = 0;
  double char_width = 2.1;
  double line_spacing = 0;
  double slant = std::numbers::pi / 2;
  double ratio = 1;
  double extra = 0;  // the host's
};

/*
 * Packs visibility, font, width and two more bits into one flags word and unpacks them again.
 * Serialize encodes in either direction, lets the stream replace the word when it reads, and
 * decodes it then. Formats below 50 have a shorter word behind color and layer, which keeps less,
 * so fonts and widths can change on the way through it.
 */
#include "ugw/om/base/RM_displayable_entity.h"

#include <array>
#include <cmath>

namespace Dtk_Ugw::UGS {
namespace {

constexpr int kLongFlags = 50;  // the first format with a flags word of 32 bits

// Bits of both flags words.
constexpr uint32_t kHidden = 1 << 2, kFlagBit5 = 1 << 5, kFlagBit6 = 1 << 6;
constexpr int kFontShift = 10;

// The long word holds the width, the short one a class of widths.
constexpr int kWidthShift = 15, kWidthClassShift = 8;
constexpr uint32_t kAlwaysSet = 1 << 22;
enum WidthClass : uint32_t { kNormal, kThick, kThin };
// The fourth entry serves the value 3, which two bits can hold but WidthClass lacks.
constexpr std::array<uint32_t, 4> kWidthOfClass = {10, 12, 8, 10};

WidthClass WidthClassOf(uint32_t width) {
  if (width == 0 || width == 10) return kNormal;
  return width < 10 ? kThin : kThick;
}

}  // namespace

void RM_displayable_entity::Serialize(Flux& f) {
  RM_entity::Serialize(f);
  uint32_t flags = EncodeFlags(f.format());
  if (f.format() < kLongFlags) {
    uint16_t shortFlags = static_cast<uint16_t>(flags);
    f(color, layer, shortFlags);
    flags = shortFlags;
  } else {
    f(flags, color, layer);
  }
  if (f.IsReading()) DecodeFlags(f.format(), flags);
}

uint32_t RM_displayable_entity::EncodeFlags(int format) const {
  const uint32_t flags =
      (isShown ? 0 : kHidden) | (flagBit5 ? kFlagBit5 : 0) | (flagBit6 ? kFlagBit6 : 0);
  if (format >= kLongFlags) {
    // Font 1 and width 10, with the other attributes at their defaults, give 0x450400. Neither is
    // masked, so a font above 31 or a width above 15 would run into the bits next to it.
    return flags | lineFont << kFontShift | lineWidth << kWidthShift | kAlwaysSet;
  }
  const uint32_t shortFont = lineFont > 7 ? 1 : lineFont;
  return flags | shortFont << kFontShift | WidthClassOf(lineWidth) << kWidthClassShift;
}

void RM_displayable_entity::DecodeFlags(int format, uint32_t flags) {
  isShown = !(flags & kHidden);
  flagBit5 = flags & kFlagBit5;
  flagBit6 = flags & kFlagBit6;
  if (format >= kLongFlags) {
    lineFont = flags >> kFontShift & 0x1F;
    lineWidth = flags >> kWidthShift & 0xF;
  } else {
    lineFont = flags >> kFontShift & 7;
    // A width of 13 was stored as thick and comes back as 12; 0 comes back as 10.
    lineWidth = kWidthOfClass[flags >> kWidthClassShift & 3];
  }
}

uint32_t RM_displayable_entity::GetWidthIndex(double millimetres) {
  constexpr std::array<double, 14> kWidths = {0,    0,    0,   0,   0,   0.13, 0.18,
                                              0.25, 0.35, 0.5, 0.7, 1.0, 1.4,  2.0};
  if (millimetres <= 0) return 0;
  uint32_t nearest = 10;
  double smallest = 9999.9;
  for (uint32_t i = 0; i < kWidths.size(); ++i) {
    const double distance = std::abs(kWidths[i] - millimetres);
    // Strictly less, so the first of equal widths stays: 0.05 gives index 0, and 1 to 4 are not
    // returned.
    if (distance < smallest) {
      smallest = distance;
      nearest = i;
    }
  }
  return nearest;
}

}  // namespace Dtk_Ugw::UGS

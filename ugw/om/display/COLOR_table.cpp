/*
 * Finds, reads and changes the colours of a part's palette, and stores the fixed sketch colours.
 * The palette keeps components from 0 to 1, while callers use 0 to 255, so they are scaled on the
 * way in and out. A search runs over a flat copy of the palette and remembers its answers; both
 * are dropped when a palette colour changes.
 */
#include "ugw/om/display/COLOR_table.h"

#include <limits>

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {
namespace {

constexpr int32_t kColorNumbers = 0x10040;  // a record area
constexpr double kFull = 255;               // a component of 1 in the palette

}  // namespace

uint16_t COLOR_table::FindNearestColor(const Dtk_RGB& color) {
  // One lookup either finds the earlier answer or makes room for a new one, which the search then
  // fills in.
  const auto [found, isNew] = m_found.try_emplace(color);
  if (isNew) found->second = SearchNearestColor(color);
  return found->second;
}

void COLOR_table::PrepareForSearch() {
  const auto palette = FindValue<RM_complex_record_area>(CLRDEF::kRecordCode);
  // A list that is already filled is kept, so calling this again costs little.
  if (!palette || !m_shades.empty()) return;
  m_shades.reserve(palette->value.size());
  for (size_t i = 1; i < palette->value.size(); ++i) {
    const auto entry = DynamicCast<CLRDEF>(palette->value[i].GetObject());
    if (!entry) continue;
    const Tab<double>& rgb = entry->doubles;
    // The palette index is kept with the shade, because skipped entries make positions in the two
    // lists differ.
    m_shades.push_back({kFull * rgb[0], kFull * rgb[1], kFull * rgb[2], static_cast<uint16_t>(i)});
  }
}

// In steps of a component, where colours that are as near give the very same distance.
uint16_t COLOR_table::SearchNearestColor(const Dtk_RGB& color) {
  PrepareForSearch();
  // The answer when there is no palette or no colour in it.
  uint16_t nearest = 1;
  double smallest = std::numeric_limits<double>::max();
  for (const Shade& shade : m_shades) {
    const double red = color.red - shade.red, green = color.green - shade.green;
    const double blue = color.blue - shade.blue;
    // The square root isn't needed to compare: from 250, 10, 0 to 255, 0, 0 it is 25 + 100 + 0 =
    // 125.
    const double distance = red * red + green * green + blue * blue;
    if (distance < smallest) {
      smallest = distance;
      nearest = shade.index;
    }
  }
  return nearest;
}

ShaPtr<CLRDEF> COLOR_table::GetEntry(size_t index) const {
  const auto palette = FindValue<RM_complex_record_area>(CLRDEF::kRecordCode);
  if (!palette || index >= palette->value.size()) return nullptr;
  return DynamicCast<CLRDEF>(palette->value[index].GetObject());
}

std::optional<COLOR_table::NamedColor> COLOR_table::GetColor(size_t index) const {
  const auto entry = GetEntry(index);
  if (!entry) return std::nullopt;
  // The cast drops the fraction: 0.5 gives 127.5 and so 127.
  const auto component = [&](size_t i) { return static_cast<int32_t>(kFull * entry->doubles[i]); };
  return NamedColor{{component(0), component(1), component(2)}, entry->strings3[0].text};
}

bool COLOR_table::SetPaletteColor(size_t index, const Dtk_RGB& color, const Dtk_string& name) {
  const auto entry = GetEntry(index);
  if (!entry) return false;
  entry->doubles = {color.red / kFull, color.green / kFull, color.blue / kFull};
  entry->strings3[0] = name.ToUtf8();
  // Both hold results of the old palette, and a search would go on answering from them.
  m_shades.clear();
  m_found.clear();
  return true;
}

void COLOR_table::SetColorNumbers(JLTab<int32_t> indices) {
  // An area that exists gets the new indices, so that no second one is added under the same
  // number.
  if (const auto area = FindValue<RM_int_record_area>(kColorNumbers)) {
    area->value = std::move(indices);
  } else {
    GetOptPointerValue().AddIntRecordArea(kColorNumbers, std::move(indices));
  }
}

void RM_sketch_color_prefs::Serialize(Flux& f) {
  constexpr int32_t kColors45[] = {144, 212, 78, 146, 105, 105, 141, 78, 175, 96, 60, 198};
  constexpr int32_t kColors49[] = {100, 134, 186, 181, 191, 191, 112, 155, 139, 104, 124, 60, 160};
  // The two formats differ in the count as well, 12 against 13; in other formats nothing is
  // stored.
  if (f.format() == 45) {
    for (int32_t color : kColors45) f(constant(color));
  } else if (f.format() == 49) {
    for (int32_t color : kColors49) f(constant(color));
  }
}

}  // namespace Dtk_Ugw::UGS

// The table of units that a part of format 45 carries. That of format 60 is empty.
#include <charconv>

#include "ugw/om/material/Units.h"
#include "ugw/writer/seed/SeedPart_Blocks.h"
#include "ugw/writer/seed/data/units-45.txt.h"

namespace Dtk_Ugw::Seed {
namespace {

using namespace UGS;

// The text is a copy of the view, so the caller's stays where it was. from_chars leaves a number
// untouched if the word has none, so when a line has too few words the rest keep their initial
// values.
template <class T>
void ReadNumbers(std::string_view text, std::span<T> numbers) {
  for (T& number : numbers) {
    const std::string_view word = TakeUntil(text, ' ');
    std::from_chars(word.data(), word.data() + word.size(), number);
  }
}

// Its place in the table stands behind the powers.
ShaPtr<UNIT_measure> MakeMeasure(std::string_view line, size_t place) {
  auto measure = MakeShared<UNIT_measure>();
  measure->name = TakeUntil(line, '|');
  ReadNumbers<int32_t>(line, measure->numbers);
  // ReadNumbers goes over the last element too, so the place must be set after it.
  measure->numbers.back() = static_cast<int32_t>(place);
  return measure;
}

ShaPtr<UNIT_type> MakeUnit(std::string_view line, const UNIT_measure& measure) {
  auto unit = MakeShared<UNIT_type>();
  for (size_t i = 0; i < unit->texts.size(); ++i) {
    const std::string_view text = TakeUntil(line, '|');
    unit->texts[i] = text;
    unit->utf8Texts[i] = text;
  }
  ReadNumbers<double>(line, unit->factors);
  // Ties the unit to its measure by the place that MakeMeasure stored last.
  unit->number = measure.numbers.back();
  return unit;
}

}  // namespace

ShaPtr<OM::StorableObject> MakeMeasures45() {
  constexpr std::string_view kIndent = "  ";

  auto table = MakeShared<UNIT_measures_table>();
  ShaPtr<UNIT_measure> measure;
  for (std::string_view text = embedded::units_45; !text.empty();) {
    const std::string_view line = TakeUntil(text, '\n');
    if (line.empty() || line.starts_with('#')) continue;
    if (line.starts_with(kIndent)) {
      // An indented line is a unit of the nearest measure above it, so the data must have a
      // measure before its first unit.
      measure->types.push_back(MakeUnit(line.substr(kIndent.size()), *measure));
    } else {
      // The size before the insertion is the place: 0 for the first measure, 1 for the next.
      measure = MakeMeasure(line, table->measures.size());
      table->measures.push_back(measure);
    }
  }
  return table;
}

}  // namespace Dtk_Ugw::Seed

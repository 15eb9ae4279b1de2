// The colours of a part.
#pragma once

#include <map>
#include <optional>

#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"
#include "ugw/om/base/RM_entity.h"

namespace Dtk_Ugw::UGS {

// The palette: records name a colour by its index here. The colours are the CLRDEF records among
// the table's record areas.
struct COLOR_table : Named<"UGS::COLOR_table", RM_entity> {
  // Never 0, which isn't for objects. Of two colours that are as near, the first. Alpha and index
  // don't matter.
  uint16_t FindNearestColor(const Dtk_RGB& color);

  struct NamedColor {
    Dtk_RGB color;
    Dtk_string name;
  };
  std::optional<NamedColor> GetColor(size_t index) const;  // nothing where the palette has none

  // False, and nothing changes, where the palette has no colour.
  bool SetPaletteColor(size_t index, const Dtk_RGB& color, const Dtk_string& name);

  // The preferred colours: for each colour number an index into the palette.
  void SetColorNumbers(JLTab<int32_t> indices);

  void PrepareForSearch();  // does ahead of time what the first search would do

 private:
  struct Shade {  // components from 0 to 255
    double red, green, blue;
    uint16_t index;
  };

  ShaPtr<CLRDEF> GetEntry(size_t index) const;  // or null
  uint16_t SearchNearestColor(const Dtk_RGB& color);

  RecordVector<Shade> m_shades;  // the colours that objects can have, side by side
  std::map<Dtk_RGB, uint16_t> m_found;
};

// The colours of sketches. They are always the same, and other formats keep them elsewhere.
struct RM_sketch_color_prefs : Named<"UGS::RM_sketch_color_prefs", OM::TaggedObject> {
  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS

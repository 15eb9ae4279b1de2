// The fonts of a part.
#pragma once

#include <memory>

#include "ugw/om/base/SmallBases.h"
#include "ugw/serial/RawData.h"

namespace Dtk_Ugw::UGS {

struct UGFONT_entry : Named<"UGS::UGFONT_entry", OM::SubObject> {
  explicit UGFONT_entry(std::string_view name = "") : name(name) {}

  UgString<4> name;
  int32_t number = 1;

  void Serialize(Flux& f) override { f(name, number); }
};

struct UGFONT_table : Named<"UGS::UGFONT_table", RM_entity> {
  JLTab<SubBloc<UGFONT_entry>> entries;  // in format 45 the fonts are among the record areas

  void Serialize(Flux& f) override;
};

// The fonts of lines.
struct UGFONT_table_parameter : Named<"UGS::UGFONT_table_parameter", ES_base_parameter> {
  struct LineFonts {
    FixedSizeTab<double, 1320> values;
    UgString<4> text;
    FixedSizeTab<UgString<4>, 22> texts;
    UnreadData<10644> rest;

    void Serialize(Flux& f) { f(values, text, texts, rest); }
  };

  // From format 60 on. They are large, so a record has them only when it has read them whole;
  // without them it is written with zeros.
  std::unique_ptr<LineFonts> lineFonts;

  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS

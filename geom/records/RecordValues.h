// Headers, texts and other plain parts of records under the names by which callers know them. All
// are values: a copy is `=`, and a release gives the value up.
#pragma once

#include "geom/records/AnnotationRecords.h"

namespace records {

// Headers

inline void init_entity_header(entity_header& header) { header = {}; }
inline void release_entity_header(entity_header& header) {
  header.style.reset();
  header.extra.reset();
}
inline entity_style new_entity_style() { return {}; }
inline entity_extra new_entity_extra() { return {}; }
inline trimming_select new_trimming_select() { return {}; }

// The destination keeps its style's text where the source's has none. Of the extra values only
// those of their stated kind are copied.
void copy_entity_header(entity_header& destination, const entity_header& source);
void copy_entity_style(entity_style& destination, const entity_style& source);
void copy_entity_extra(entity_extra& destination, const entity_extra& source);
void copy_color_and_layer(entity_header& destination, const entity_header& source);
// Name, colour, layer and thickness, for a destination without a name.
void inherit_name_and_display(entity_header& destination, const entity_header& source);

// Copies

inline constexpr auto copy_value = [](const auto& source) { return source; };
inline constexpr auto copy_label = copy_value, copy_text_alignment = copy_value,
                      copy_presentable_text = copy_value, copy_char_string = copy_value,
                      copy_wide_text = copy_value, copy_trimming_select = copy_value,
                      copy_roughness_text_entry = copy_value, copy_roughness_polyline = copy_value,
                      copy_roughness_polyline_attributes = copy_value;
inline std::string copy_text(const std::string& source) { return source; }

// Releases

inline constexpr auto fre_value = []<class T>(T& value) { value = T(); };
inline constexpr auto fre_block = fre_value, fre_single_block_record = fre_value,
                      fre_one_block_sub_record = fre_value, release_aggregate_record = fre_value,
                      fre_style_record = fre_value, drop_style_record = fre_value,
                      fre_entity_extra = fre_value, release_trimming_value = fre_value,
                      fre_polyhedral_face = fre_value, fre_roughness_text_entry = fre_value,
                      fre_roughness_polyline = fre_value,
                      fre_roughness_polyline_attributes = fre_value;

}  // namespace records

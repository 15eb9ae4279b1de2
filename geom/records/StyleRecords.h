// Records of appearance: colours, fonts, and the styles of curves, areas, symbols and texts.
#pragma once

#include <numbers>

#include "geom/records/PointRecords.h"

namespace records {

// A plain base, not a record: it adds the name and nothing else to the kinds and selects that list
// it.
struct named {
  std::string name;
};

// Predefined items

struct pre_defined_terminator_symbol final : of_kind<pre_defined_terminator_symbol>, named {
  int symbol_code = 0;
};
struct pre_defined_point_marker_symbol final : of_kind<pre_defined_point_marker_symbol>, named {};
struct pre_defined_dimension_symbol final : of_kind<pre_defined_dimension_symbol>, named {};
struct pre_defined_geometrical_tolerance_symbol final
    : of_kind<pre_defined_geometrical_tolerance_symbol>,
      named {};
struct draughting_pre_defined_colour final : of_kind<draughting_pre_defined_colour>, named {};
struct draughting_pre_defined_curve_font final : of_kind<draughting_pre_defined_curve_font>,
                                                 named {};
struct draughting_pre_defined_text_font final : of_kind<draughting_pre_defined_text_font>, named {};
// These selects have a name of their own beside whatever their member carries. The two are
// separate strings, so writing one leaves the other as it was.
struct pre_defined_curve_font final : select_of<pre_defined_curve_font>, named {};
struct pre_defined_text_font final : select_of<pre_defined_text_font>, named {};
struct pre_defined_symbol final : select_of<pre_defined_symbol>, named {};
struct pre_defined_colour final : select_of<pre_defined_colour>, named {};
struct pre_defined_item final : select_of<pre_defined_item>, named {};

// Colours

struct colour_rgb final : of_kind<colour_rgb> {
  // Components run from 0 to 1, so a new colour is white.
  double red = 1, green = 1, blue = 1;
};
struct colour_specification final : select_of<colour_specification>, named {};
struct colour final : select_of<colour>, named {};

// Symbols

struct defined_symbol_select final : select_of<defined_symbol_select> {};
// Scales of 1 leave the symbol at its defined size.
struct symbol_target final : of_kind<symbol_target> {
  owned<axis2_placement> placement;
  double x_scale = 1, y_scale = 1;
};
// Joins what is drawn, the definition, with where and how large, the target. One definition can
// thus appear at several targets.
struct defined_symbol final : of_kind<defined_symbol> {
  owned<defined_symbol_select> definition;
  owned<symbol_target> target;
};
struct symbol_colour final : of_kind<symbol_colour> {
  owned<colour> colour_of_symbol;
};
// A symbol's colour lies several steps down: symbol_style holds this select, whose member can be a
// symbol_colour, which holds a colour, itself a select.
struct symbol_style_select final : select_of<symbol_style_select> {};
struct symbol_style final : of_kind<symbol_style>, named {
  owned<symbol_style_select> style_of_symbol;
};

// Curves

struct curve_style_font_pattern final : of_kind<curve_style_font_pattern> {
  double visible_segment_length = 1;
  double invisible_segment_length = 0;
};
// The patterns follow one another in list order and then repeat. Lengths of 3 and 1 followed by 1
// and 1 give a long dash, a gap, a short dash and a gap, with a period of 6.
struct curve_style_font final : of_kind<curve_style_font>, named {
  list_of<curve_style_font_pattern> pattern_list;
};
struct curve_style_font_select final : select_of<curve_style_font_select> {};
struct curve_font_or_scaled_curve_style_font_select final
    : select_of<curve_font_or_scaled_curve_style_font_select>,
      named {};
struct curve_style final : of_kind<curve_style>, named {
  owned<curve_font_or_scaled_curve_style_font_select> curve_font;
  double curve_width = 1;
  owned<colour> curve_colour;
};

// Areas

struct one_direction_repeat_factor final : of_kind<one_direction_repeat_factor> {
  vector_value repeat_factor;
};
// Doesn't derive from one_direction_repeat_factor although it repeats its field, so code written
// for one type doesn't accept the other.
struct two_direction_repeat_factor final : of_kind<two_direction_repeat_factor> {
  vector_value repeat_factor, second_repeat_factor;
};
struct fill_area_style_hatching final : of_kind<fill_area_style_hatching> {
  owned<curve_style> hatch_line_appearance;
  owned<one_direction_repeat_factor> start_of_next_hatch_line;
  Dtk_pnt point_of_reference_hatch_line;
  Dtk_pnt pattern_start;
  // In radians: a new hatching slopes at 45 degrees.
  double hatch_line_angle = std::numbers::pi / 4;
};
struct fill_area_style_tile_symbol_with_style final
    : of_kind<fill_area_style_tile_symbol_with_style> {
  owned<annotation_symbol_occurrence> symbol;
};
struct fill_area_style_tile_shape_select final : select_of<fill_area_style_tile_shape_select> {};
struct fill_area_style_tiles final : of_kind<fill_area_style_tiles> {
  owned<two_direction_repeat_factor> tiling_pattern;
  list_of<fill_area_style_tile_shape_select> tiles;
  // Starts at 0, not at 1 as the scales of symbol_target do.
  double tiling_scale = 0;
};
struct fill_area_style_colour final : of_kind<fill_area_style_colour>, named {
  owned<colour> fill_colour;
};
struct fill_style_select final : select_of<fill_style_select> {};
// A list, so one area can combine several styles, such as a colour with a hatching over it.
struct fill_area_style final : of_kind<fill_area_style>, named {
  list_of<fill_style_select> fill_styles;
};

// Texts

struct font_select final : select_of<font_select> {};
struct text_style_for_defined_font final : of_kind<text_style_for_defined_font> {
  owned<colour> text_colour;
};
struct character_style_select final : select_of<character_style_select> {};

// Brings the name along through its base, so the three text styles below share both fields.
struct text_style_fields : named {
  owned<character_style_select> character_appearance;
};
// Not a record, yet it has a header of its own, which code that handles headers has to visit
// separately. Since both angles turn with the text, a turn that adds 0.5 to one adds 0.5 to the
// other and their difference stays the same.
struct text_box {
  entity_header header;
  double height = 0, width = 0;
  std::array<double, 2> shape{};   // no move changes these
  std::array<double, 2> angles{};  // both turn with the text
  double x = 0, y = 0;
};
struct text_style final : select_of<text_style>, text_style_fields {};
struct text_style_with_mirror final : of_kind<text_style_with_mirror>, text_style_fields {
  owned<axis2_placement> mirror_placement;
};
struct text_style_with_box_characteristics final : of_kind<text_style_with_box_characteristics>,
                                                   text_style_fields {
  text_box box;
};

// What an annotation carries

struct presentation_style_select final : select_of<presentation_style_select> {};
// The outermost link between an annotation and its looks: each entry is a select whose member
// leads on to the style itself.
struct presentation_style_assignment final : of_kind<presentation_style_assignment> {
  list_of<presentation_style_select> styles;
};

}  // namespace records

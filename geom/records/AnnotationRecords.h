// Records of draughting: curves and terminators of annotations, dimensions, texts, symbols, views
// and drawings.
#pragma once

#include "geom/records/SetRecords.h"
#include "geom/records/StyleRecords.h"

namespace records {

// Occurrences

struct styled_item {
  list_of<presentation_style_assignment> styles;
  owned<representation_item> item;
};
struct terminator_fields : styled_item {
  owned<annotation_curve_occurrence> annotated_curve;
};
struct leader_curve final : of_kind<leader_curve>, styled_item {};
struct projection_curve final : of_kind<projection_curve>, styled_item {};
struct dimension_curve final : of_kind<dimension_curve>, styled_item {};
struct annotation_text_occurrence final : of_kind<annotation_text_occurrence>, styled_item {};
struct annotation_subfigure_occurrence final : of_kind<annotation_subfigure_occurrence>,
                                               styled_item {};
struct leader_terminator final : of_kind<leader_terminator>, terminator_fields {};
struct dimension_curve_terminator final : of_kind<dimension_curve_terminator>, terminator_fields {
  int role = 0;
};
struct terminator_symbol final : select_of<terminator_symbol>, terminator_fields {};
struct annotation_fill_area final : of_kind<annotation_fill_area> {
  list_of<curve_entity> boundaries;
};
struct annotation_fill_area_occurrence final : of_kind<annotation_fill_area_occurrence>,
                                               styled_item {
  Dtk_pnt fill_style_target;
};
struct annotation_curve_occurrence final : select_of<annotation_curve_occurrence>, styled_item {};
struct annotation_symbol_occurrence final : select_of<annotation_symbol_occurrence>, styled_item {};
struct annotation_occurrence final : select_of<annotation_occurrence>, styled_item {};

// Callouts. The first of a dimension's contents is its text; any may be missing.

struct draughting_callout_element final : select_of<draughting_callout_element> {};
struct callout_fields {
  list_of<draughting_callout_element> contents;
};
struct angular_dimension final : of_kind<angular_dimension>, callout_fields {};
struct curve_dimension final : of_kind<curve_dimension>, callout_fields {};
struct linear_dimension final : of_kind<linear_dimension>, callout_fields {};
struct ordinate_dimension final : of_kind<ordinate_dimension>, callout_fields {};
struct diameter_dimension final : of_kind<diameter_dimension>, callout_fields {
  Dtk_pnt centre;
};
struct radius_dimension final : of_kind<radius_dimension>, callout_fields {
  Dtk_pnt centre;
};
struct projection_directed_callout final : select_of<projection_directed_callout>,
                                           callout_fields {};
struct dimension_curve_directed_callout final : select_of<dimension_curve_directed_callout>,
                                                callout_fields {};
struct draughting_callout final : select_of<draughting_callout>, callout_fields {};

template <class Dimension>
struct associative {
  owned<Dimension> dimension = std::make_shared<Dimension>();
  std::array<owned<geometric_set_select>, 2> associated_geometry;
};
struct associative_angular_dimension final : of_kind<associative_angular_dimension>,
                                             associative<angular_dimension> {};
struct associative_diameter_dimension final : of_kind<associative_diameter_dimension>,
                                              associative<diameter_dimension> {};
struct associative_linear_dimension final : of_kind<associative_linear_dimension>,
                                            associative<linear_dimension> {};
struct associative_radius_dimension final : of_kind<associative_radius_dimension>,
                                            associative<radius_dimension> {};
struct associative_ordinate_dimension final : of_kind<associative_ordinate_dimension>,
                                              associative<ordinate_dimension> {};

// Texts

struct text_literal final : of_kind<text_literal> {
  std::string alignment;
  owned<axis2_placement> placement;
  std::string literal;
  int path = 0;
  owned<font_select> font;
};
struct text_or_character final : select_of<text_or_character> {};
struct composite_text final : of_kind<composite_text> {
  list_of<text_or_character> collected_text;
  bool has_curve = false;
  owned<curve_entity> curve;
};

struct twin_text {
  std::string narrow;
  std::u16string wide;
};
struct text final : of_kind<text, record> {
  int justification = 13;
  std::array<twin_text, 2> texts;
  std::array<double, 5> lengths{};
  double angle = 0;
  double slant = 0;
  Dtk_dir writing_direction;
};

struct roughness_text_entry {
  twin_text words;
  double size = 0;
  Dtk_pnt position;
};
struct roughness_polyline {
  std::vector<Dtk_pnt> points;
  Dtk_pnt anchor;
};
struct annotation_roughness final : of_kind<annotation_roughness> {
  text text_style;
  double angle = 0;
  Dtk_pnt position;
  std::vector<roughness_text_entry> entries;
  std::vector<roughness_polyline> polylines;
};

// Symbols and drawings

struct symbol final : of_kind<symbol> {
  owned<composite_text> text;
  list_of<leader_terminator> terminators;
  list_of<geometric_set_select> geometries;
};
struct drawing_replica final : select_of<drawing_replica> {
  owned<operator_3d> transformation;
};
struct camera final : of_kind<camera> {
  std::array<Dtk_pnt, 3> points{};
  std::array<Dtk_dir, 2> directions{};
  std::array<owned<plane>, 6> planes;
  int projection = 1;
};
struct view final : of_kind<view> {
  std::array<owned<plane>, 6> planes;
  double scale = 1;
  std::array<owned<operator_3d>, 2> transformations;
  list_of<geometric_set_select> elements;
  owned<camera> view_camera;
};

struct placed_view {
  owned<view> content;
  Dtk_pnt location;
};
struct drawing final : of_kind<drawing> {
  std::vector<placed_view> views;
  list_of<geometric_set_select> elements;
};

}  // namespace records

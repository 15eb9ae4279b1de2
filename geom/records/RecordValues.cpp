/*
 * Copies headers and their optional parts where plain assignment would lose or carry over too
 * much.
 */
#include "geom/records/RecordValues.h"

namespace records {

void copy_entity_style(entity_style& destination, const entity_style& source) {
  // Taken before the assignment below, which overwrites the destination's own text.
  std::optional<std::string> tag = source.text ? source.text : destination.text;
  destination = source;
  destination.text = std::move(tag);
}

void copy_entity_extra(entity_extra& destination, const entity_extra& source) {
  destination = source;
  // With kind 1 only the integers stay, with kind 2 only the reals, and with another kind neither.
  if (source.value_kind != entity_extra::kIntegers) destination.values4.clear();
  if (source.value_kind != entity_extra::kReals) destination.values8.clear();
}

void copy_entity_header(entity_header& destination, const entity_header& source) {
  entity_header copy = source;
  // The destination's style goes in first so that its text can survive the merge. A source without
  // a style removes the destination's.
  if (source.style && destination.style)
    copy_entity_style(copy.style.emplace(*destination.style), *source.style);
  if (source.extra) copy_entity_extra(*copy.extra, *source.extra);
  destination = std::move(copy);
}

void copy_color_and_layer(entity_header& destination, const entity_header& source) {
  destination.color_id = source.color_id;
  destination.layer = source.layer;
}

void inherit_name_and_display(entity_header& destination, const entity_header& source) {
  // A destination with a name keeps its colour, layer and thickness too.
  if (!destination.name.empty()) return;
  copy_color_and_layer(destination, source);
  destination.curve_thickness = source.curve_thickness;
  destination.name = source.name;
}

}  // namespace records

/*
 * Builds a reduced copy of a leader terminator from new records, so that it shares no geometry
 * with the source. fixed_form_of first checks the kinds of the symbol and the leader, then has
 * RebuiltSymbol remake the symbol and StyleAfter make the leader's style. If a check fails, there
 * is no result at all rather than a partial one.
 */
#include "geom/records/LeaderTerminator.h"

#include "geom/records/RecordsByKind.h"

namespace records {

namespace {

constexpr size_t kSymbolNameLength = 4;

std::shared_ptr<defined_symbol> RebuiltSymbol(const defined_symbol& source) {
  const auto* definition = member_as<pre_defined_terminator_symbol>(source.definition);
  if (!definition || !source.target) return nullptr;
  const auto* place = member_as<axis2_placement_2d>(source.target->placement);
  if (!place) return nullptr;

  auto arrow = new_pre_defined_terminator_symbol();
  arrow->name = dtk_CutUtf8(definition->name, kSymbolNameLength);
  arrow->symbol_code = definition->symbol_code;
  auto newPlace = new_axis2_placement_2d();
  // Only the location is taken over. The direction stays as the new placement has it, whatever the
  // source's was.
  newPlace->location = place->location;

  auto made = new_defined_symbol();
  made->definition = holding<defined_symbol_select>(arrow);
  made->target = new_symbol_target();
  made->target->placement = holding<axis2_placement>(newPlace);
  made->target->x_scale = source.target->x_scale;
  made->target->y_scale = source.target->y_scale;
  return made;
}

// Colour and line type travel as decimal text in the name fields, so a color_id of 3 becomes the
// name "3". The thickness stays a number.
std::shared_ptr<presentation_style_assignment> StyleAfter(const entity_header& header) {
  auto style = new_curve_style();
  style->curve_colour = new_colour();
  style->curve_colour->name = std::to_string(header.color_id);
  style->curve_font = new_curve_font_or_scaled_curve_style_font_select();
  style->curve_font->name = std::to_string(header.curve_line_type);
  style->curve_width = header.curve_thickness;
  auto assignment = new_presentation_style_assignment();
  assignment->styles.emplace_back(holding<presentation_style_select>(style));
  return assignment;
}

}  // namespace

std::optional<leader_terminator> fixed_form_of(const leader_terminator& source) {
  const auto* arrow = member_as<defined_symbol>(source.item);
  const auto* leader = member_as<leader_curve>(source.annotated_curve);
  if (!arrow || !leader) return std::nullopt;
  if (!member_as<polyline>(leader->item) && !member_as<trimmed_curve>(leader->item))
    return std::nullopt;
  auto newArrow = RebuiltSymbol(*arrow);
  if (!newArrow) return std::nullopt;

  auto newLeader = new_leader_curve();
  // The style comes from the terminator's header, not from the leader's own header or styles,
  // which are dropped.
  newLeader->styles.emplace_back(StyleAfter(source.header));
  // Cloned, so later changes to the source's curve don't reach the copy. The kind check above has
  // already shown that the item has a member.
  newLeader->item = holding<representation_item>(leader->item->member()->clone());

  leader_terminator made;
  made.header = source.header;
  made.item = holding<representation_item>(newArrow);
  made.annotated_curve = holding<annotation_curve_occurrence>(newLeader);
  return made;
}

}  // namespace records

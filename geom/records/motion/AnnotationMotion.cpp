// Moves of annotations. Texts and arrow heads keep their directions: a text holds the angle by
// which it was turned instead.
#include "geom/records/motion/Pass.h"

namespace records {

namespace {

// About z, from the direction to its image.
double TurnOf(const pass& p, Dtk_dir writing) {
  constexpr double kNoTurn = 1e-12;  // radians
  if (!writing.TryNormalize()) writing = {1, 0, 0};
  return AngleAroundAxis({.from = writing, .to = p.turned(writing), .axis = {0, 0, 1}}, kNoTurn);
}

// True the first time.
bool MoveHeader(pass& p, const std::shared_ptr<record>& holder, entity& member) {
  if (!p.meets_first(holder)) return false;
  p.move_header(member);
  return true;
}

// Answers the placement's reference direction.
template <class Placement>
std::optional<Dtk_dir> MoveLocationOf(pass& p, axis2_placement& position, bool isFirstTime) {
  Placement* const member = position.as<Placement>();
  if (!member) return std::nullopt;
  if (isFirstTime && MoveHeader(p, position.held().holder(), *member)) p.place(member->location);
  return member->ref_direction;
}

Dtk_dir MoveLocation(pass& p, owned<axis2_placement>& position, bool isFirstTime = true) {
  if (!position) return {};
  isFirstTime = isFirstTime && MoveHeader(p, position.holder(), *position);
  if (const auto flat = MoveLocationOf<axis2_placement_2d>(p, *position, isFirstTime)) return *flat;
  return MoveLocationOf<axis2_placement_3d>(p, *position, isFirstTime).value_or(Dtk_dir());
}

// That of the first style, unless it was moved for another text.
text_box* UnmovedBox(pass& p, styled_item& r) {
  if (r.styles.empty() || !r.styles[0] || !p.meets_first(r.styles[0].holder())) return nullptr;
  list_of<presentation_style_select>& styles = r.styles[0]->styles;
  if (styles.empty() || !styles[0] || !p.meets_first(styles[0].holder())) return nullptr;
  auto* const style = styles[0]->as<text_style_with_box_characteristics>();
  return style && p.meets_first(styles[0]->held().holder()) ? &style->box : nullptr;
}

void MoveInPlane(const pass& p, double& x, double& y) {
  const Dtk_pnt moved = p.image({x, y, 0});
  x = moved.x;
  y = moved.y;
}

}  // namespace

void move_whole(pass& p, symbol_target& r) {
  p.grow(r.x_scale, r.y_scale);
  MoveLocation(p, r.placement);
}

void move_whole(pass& p, annotation_text_occurrence& r) {
  auto* const literal = member_as<text_literal>(r.item);
  if (!literal) return p.move_members(r);

  const bool isFirstTime =
      MoveHeader(p, r.item.holder(), *r.item) && MoveHeader(p, r.item->held().holder(), *literal);
  const double angle = TurnOf(p, MoveLocation(p, literal->placement, isFirstTime));
  if (text_box* box = UnmovedBox(p, r)) {
    MoveInPlane(p, box->x, box->y);
    for (double& boxAngle : box->angles) boxAngle += angle;
    p.grow(box->height, box->width);
  }
}

void move_whole(pass& p, composite_text& r) {
  if (r.has_curve) p.move(r.curve);
  for (const owned<text_or_character>& part : r.collected_text) p.move(part);
}

void move_fields(pass& p, annotation_roughness& r) {
  const double angle = TurnOf(p, r.text_style.writing_direction);
  p.place(r.position);
  r.angle += angle;
  r.text_style.angle += angle;
  for (double& length : r.text_style.lengths) p.grow(length);
  for (roughness_text_entry& entry : r.entries) {
    p.grow(entry.size);
    entry.position *= p.growth();
  }
  for (roughness_polyline& stroke : r.polylines) {
    for (Dtk_pnt& corner : stroke.points) corner = p.image({corner.x, corner.y, 0});
    MoveInPlane(p, stroke.anchor.x, stroke.anchor.y);
  }
}

void move_fields(pass& p, annotation_fill_area_occurrence& r) { p.place(r.fill_style_target); }
void move_fields(pass& p, diameter_dimension& r) { p.place(r.centre); }
void move_fields(pass& p, radius_dimension& r) { p.place(r.centre); }

void move_whole(pass& p, drawing_replica& r) {
  const bool keepsOperator = p.mode() == transform_mode::directions_only;
  if (keepsOperator && r.as<symbol>()) {
    if (r.transformation) {
      r.transformation = std::make_shared<operator_3d>(
          pass(p.op(), transform_mode::forward).after(*r.transformation));
    }
    return;
  }
  if (!keepsOperator && r.transformation && r.member()) {
    run_pass(*r.transformation, *r.member());
    r.transformation = nullptr;
  }
  p.move_members(r);
}

}  // namespace records

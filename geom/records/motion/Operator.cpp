#include "geom/records/motion/Operator.h"

#include "geom/records/Placement.h"

namespace records {

namespace {

constexpr double kSmallestScale = 1e-8;
constexpr int kReversedAxis = 1;  // as a view_id

Dtk_dir AxisOf(const axis2_placement_3d& position, const entity_header& header) {
  return header.view_id == kReversedAxis ? -position.axis : position.axis;
}

Dtk_dir Unit(Dtk_dir d) {
  d.TryNormalize();
  return d;
}

}  // namespace

double effective_scale(const operator_3d& op) {
  return std::abs(op.scale) < kSmallestScale ? 1 : op.scale;
}

Dtk_dir transform_dtk_dir(const operator_3d& op, const Dtk_dir& d, transform_mode mode) {
  if (mode == transform_mode::forward || mode == transform_mode::forward_then_scaled)
    return d.x * op.axis1 + d.y * op.axis2 + d.z * op.axis3;
  return {d.DotProduct(op.axis1), d.DotProduct(op.axis2), d.DotProduct(op.axis3)};
}

Dtk_pnt transform_point_coordinates(const operator_3d& op, const Dtk_pnt& p, transform_mode mode) {
  const double s = effective_scale(op);
  switch (mode) {
    case transform_mode::forward:
      return op.local_origin + s * transform_dtk_dir(op, Dtk_dir(p));
    case transform_mode::forward_then_scaled:
      return s * Dtk_dir(op.local_origin + transform_dtk_dir(op, Dtk_dir(p)));
    case transform_mode::inverse:
    case transform_mode::inverse_then_scaled:
      return s * transform_dtk_dir(op, p - op.local_origin, mode);
    default:
      return p;
  }
}

void transform_header_data(const operator_3d& op, entity_header& header, transform_mode mode) {
  if (auto& extra = header.extra; extra && extra->value_kind == entity_extra::kReals &&
                                  extra->values8.size() == 4 && extra->text == "#UgArc") {
    std::vector<double>& arc = extra->values8;
    const Dtk_pnt centre = transform_point_coordinates(op, {arc[0], arc[1], arc[2]}, mode);
    arc = {centre.x, centre.y, centre.z, arc[3] * std::abs(effective_scale(op))};
  }
  if (auto& style = header.style; style && style->position.x != entity_style::kUnset)
    style->position = transform_point_coordinates(op, style->position, mode);
}

Dtk_transfo operator_to_transfo(const operator_3d& op) {
  return {op.axis1, op.axis2, op.axis3, op.local_origin, op.scale};
}

std::optional<Dtk_transfo> transformation_select_to_transfo(
    const cartesian_transformation_operator& holder) {
  const std::optional<operator_3d> op = as_operator_3d(holder);
  return op ? std::optional(operator_to_transfo(*op)) : std::nullopt;
}

operator_3d transfo_to_operator(const Dtk_transfo& transfo) {
  operator_3d op;
  op.axis1 = transfo.GetXdir();
  op.axis2 = transfo.GetYdir();
  op.axis3 = transfo.GetZdir();
  op.local_origin = transfo.GetOrigin();
  op.scale = transfo.GetScale();
  return op;
}

std::optional<operator_3d> as_operator_3d(const cartesian_transformation_operator& holder) {
  if (const auto* op = holder.as<operator_3d>()) return *op;
  const auto* flat = holder.as<cartesian_transformation_operator_2d>();
  if (!flat) return std::nullopt;
  operator_3d op =
      transfo_to_operator({flat->axis1, flat->axis2, {0, 0, 1}, flat->local_origin, flat->scale});
  op.header = flat->header;
  return op;
}

scale_and_rigid split_transfo_scale(const Dtk_transfo& transfo) {
  const double scale = transfo.GetScale() * transfo.GetXdir().Norm();
  scale_and_rigid parts;
  parts.scaling.SetScale(scale);
  parts.rigid = {Unit(transfo.GetXdir()), Unit(transfo.GetYdir()), Unit(transfo.GetZdir()),
                 scale == 0 ? transfo.GetOrigin() : transfo.GetOrigin() / scale};
  return parts;
}

operator_3d placement_to_transformation(const axis2_placement_3d& position) {
  const auto [x, y, z] = build_axes(3, AxisOf(position, position.header), position.ref_direction);
  return transfo_to_operator({x, y, z, position.location, position.scale});
}

std::optional<operator_3d> placement_to_rotation(const axis2_placement& position) {
  const auto* flat = position.as<axis2_placement_2d>();
  const auto* wide = position.as<axis2_placement_3d>();
  if (!flat && !wide) return std::nullopt;
  const auto [x, y, z] = flat ? build_axes(2, std::nullopt, flat->ref_direction)
                              : build_axes(3, AxisOf(*wide, position.header), wide->ref_direction);
  return transfo_to_operator({{x.x, y.x, z.x}, {x.y, y.y, z.y}, {x.z, y.z, z.z}, {}});
}

}  // namespace records

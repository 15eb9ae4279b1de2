#include "geom/records/surfaces/SweptToBSpline.h"

#include "geom/records/RecordBuilders.h"
#include "geom/records/curves/BSplineUtilities.h"
#include "geom/records/curves/ParameterRange.h"
#include "geom/records/model/RecordToCurve.h"
#include "geom/records/motion/RecordMotion.h"
#include "geom/records/surfaces/SurfaceEdits.h"
#include "sources/util/surfaces/Dtk_ConicalSurface.h"
#include "sources/util/surfaces/Dtk_CylindricalSurface.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_RuledSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"

namespace records {
namespace {

constexpr double kQuarterTurn = std::numbers::pi / 2;

Dtk_CurvePtr InModel(const owned<curve_entity>& curve) {
  return curve ? dtk_CurveFromRecord(*curve) : nullptr;
}

// The model may have moved an arc's angles by whole turns; the record's own are wanted.
Dtk_Range TrimOf(const Dtk_Curve& curve, const curve_entity& source) {
  constexpr double kSameAngle = 1e-8;
  const Dtk_Range range = Dtk_Range{curve.GetParamMin(), curve.GetParamMax()}.Rising();
  const auto* trimmed = source.as<trimmed_curve>();
  if (!trimmed ||
      !(member_as<circle>(trimmed->basis_curve) || member_as<ellipse>(trimmed->basis_curve)))
    return range;
  const double shift = trimmed->trim_1.parameter().value_or(range.start) - range.start;
  const bool isWholeTurns = std::abs(std::remainder(shift, kFullTurn.end)) < kSameAngle;
  return isWholeTurns && trimmed->sense_agreement
             ? Dtk_Range{range.start + shift, range.end + shift}
             : range;
}

nurbs_surface_ptr FormOver(const Dtk_SurfacePtr& surface, const Dtk_Range& u, const Dtk_Range& v) {
  if (!surface) return nullptr;
  const Dtk_Domain box = box_of(u.Rising(), v.Rising());
  if (!(box.uMin < box.uMax && box.vMin < box.vMax) || surface->TrimByDomain(box) != dtkNoError)
    return nullptr;
  const Dtk_NurbsSurfacePtr form = surface->ToNurbs();
  const nurbs_surface_ptr whole = form ? to_record(form->Spline()) : nullptr;
  return whole ? restrict_b_spline_surface(*whole, box) : nullptr;
}

nurbs_surface_ptr StripOver(const Dtk_SurfacePtr& surface, const Dtk_Range& own,
                            const std::optional<Dtk_Domain>& domain) {
  return domain ? FormOver(surface, u_range(*domain), v_range(*domain))
                : FormOver(surface, own, {0, 1});
}

Dtk_RevolutionFrame FrameOf(const axis2_placement_3d& position) {
  const axes frame = build_axes(3, position.axis, position.ref_direction);
  return {position.location, frame.z, frame.x};
}

surface_of_revolution Revolution(std::shared_ptr<record> profile, const Dtk_pnt& location,
                                 const Dtk_dir& axis) {
  surface_of_revolution surface;
  surface.swept_curve = holding<curve_entity>(std::move(profile));
  surface.axis_position = std::make_shared<axis1_placement>();
  surface.axis_position->location = location;
  surface.axis_position->axis = axis;
  return surface;
}

std::shared_ptr<circle> Meridian(const axis2_placement_3d& position, double fromAxis,
                                 double radius) {
  const placed_frame frame = frame_of(position);
  return new_circle_with_placement({frame.point_at(fromAxis, 0), frame.x, frame.y.GetNormalized()},
                                   radius);
}

}  // namespace

nurbs_surface_ptr revolution_surface_to_b_spline_in_domain(
    const surface_of_revolution& surface, const Dtk_Range& angles,
    const std::optional<Dtk_Domain>& domain) {
  const Dtk_CurvePtr profile = InModel(surface.swept_curve);
  if (!profile || !surface.axis_position) return nullptr;
  const Dtk_dir axis = surface.axis_position->axis.GetNormalized();
  const Dtk_RevolutionFrame frame{surface.axis_position->location, axis, axis.AnyPerpendicular()};
  return FormOver(Dtk_StandardRevolutionSurface::Create(profile, frame),
                  domain ? v_range(*domain) : TrimOf(*profile, *surface.swept_curve), angles);
}

surface_of_revolution sphere_to_revolution(const spherical_surface& sphere) {
  if (!sphere.position) return {};
  auto half = std::make_shared<trimmed_curve>();
  half->basis_curve = holding<curve_entity>(Meridian(*sphere.position, 0, sphere.radius));
  half->trim_1.slots[0] = -kQuarterTurn;
  half->trim_2.slots[0] = kQuarterTurn;
  return Revolution(half, sphere.position->location, sphere.position->axis);
}

surface_of_revolution toroidal_surface_to_revolution(const toroidal_surface& torus) {
  if (!torus.position) return {};
  return Revolution(Meridian(*torus.position, torus.major_radius, torus.minor_radius),
                    torus.position->location, torus.position->axis);
}

nurbs_surface_ptr toroidal_surface_to_b_spline(const toroidal_surface& torus,
                                               const Dtk_Domain& domain) {
  return revolution_surface_to_b_spline_in_domain(toroidal_surface_to_revolution(torus),
                                                  u_range(domain), domain);
}

nurbs_surface_ptr cone_to_b_spline_in_domain(const conical_surface& cone,
                                             const Dtk_Domain& domain) {
  if (!cone.position) return nullptr;
  // The model's cone counts along its side.
  const Dtk_Range heights = u_range(domain).Rising();
  const double rise = std::cos(cone.semi_angle);
  const nurbs_surface_ptr form =
      FormOver(Dtk_ConicalSurface::Create(FrameOf(*cone.position), {cone.radius, cone.semi_angle}),
               v_range(domain), {heights.start / rise, heights.end / rise});
  if (!form || rise <= 0) return nullptr;
  transpose_b_spline_surface_copy(*form);
  MapKnots(form->u_knots, heights.start, heights.end);
  return form;
}

nurbs_surface_ptr cylinder_to_b_spline_in_domain(const cylindrical_surface& cylinder,
                                                 const Dtk_Domain& domain) {
  if (!cylinder.position) return nullptr;
  const nurbs_surface_ptr form =
      FormOver(Dtk_CylindricalSurface::Create(FrameOf(*cylinder.position), cylinder.radius),
               v_range(domain), u_range(domain));
  if (form) MapKnots(form->u_knots, 0, 1);
  return form;
}

nurbs_surface_ptr extrusion_surface_to_b_spline_in_domain(
    const surface_of_linear_extrusion& surface, const std::optional<Dtk_Domain>& domain) {
  const Dtk_dir way =
      surface.extrusion_axis.magnitude * surface.extrusion_axis.orientation.GetNormalized();
  const Dtk_CurvePtr curve = InModel(surface.swept_curve);
  return curve ? StripOver(Dtk_LinearExtrusionSurface::Create(curve, way),
                           TrimOf(*curve, *surface.swept_curve), domain)
               : nullptr;
}

nurbs_surface_ptr ruled_surface_to_b_spline(const ruled_surface& surface,
                                            const std::optional<Dtk_Domain>& domain) {
  const Dtk_SurfacePtr ruled =
      Dtk_RuledSurface::Create(InModel(surface.curves[0]), InModel(surface.curves[1]));
  return ruled ? StripOver(ruled, u_range(ruled->GetDomain()), domain) : nullptr;
}

nurbs_surface_ptr straight_pipe_segment_to_b_spline(const nurbs_curve& spine, circle& section) {
  const std::shared_ptr<line> straight = b_spline_as_line(spine);
  const std::optional<placed_frame> frame = frame_of(section);
  if (!straight || !frame) return nullptr;
  const Dtk_pnt start = straight->start_point, end = line_end_point(*straight);
  const Dtk_dir outwards = section.radius * frame->x, axis = frame->z.GetNormalized();
  const nurbs_surface_ptr form = revolution_surface_to_b_spline(
      Revolution(new_line_from_points(start + outwards, end + outwards), frame->origin, axis),
      kFullTurn);
  if (!form) return nullptr;
  const auto shift = new_identity_transformation();
  shift->local_origin = (end - start).Norm() * axis;
  transform_circle(*shift, section);
  return form;
}

}  // namespace records

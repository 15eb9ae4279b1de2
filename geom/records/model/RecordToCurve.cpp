/*
 * Builds model curves from curve records. The record's kind picks a maker; kinds without one are
 * converted to a B-spline within a tolerance. A trimmed curve makes its basis by the same path, so
 * trims can be nested, then cuts it if the model counts parameters as the record does, and
 * otherwise converts the record with its trims. The header goes on last, over what a basis has
 * brought with it.
 */
#include "geom/records/model/RecordToCurve.h"

#include <algorithm>
#include <numbers>

#include "geom/records/BSplineData.h"
#include "geom/records/RecordsByKind.h"
#include "geom/records/conversion/CurveToBSpline.h"
#include "geom/records/conversion/ParametricToBSpline.h"
#include "geom/records/curves/CurvePoint.h"
#include "geom/records/curves/PointParameter.h"
#include "geom/records/model/RecordUtilities.h"
#include "sources/util/BaseTypes/text/NumberText.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_ParametricCurve.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/entities/Dtk_Info.h"

using namespace records;

namespace {

// dtk_ApplyRecordHeader doesn't write this line type, whereas dtk_CurveFromRecord writes every
// type.
constexpr int kSolidLine = 1;

// Headers

void ApplyIdentity(Dtk_Info& attributes, const entity_header& header) {
  // The part of the header that dtk_ParametricCurveFromRecord applies by itself; thickness and
  // line type aren't in it.
  attributes.SetColorId(header.color_id);
  attributes.SetId(header.id);
  attributes.SetLayer(header.layer);
  attributes.SetBlankedStatus(header.blanked_status);
}

Dtk_CurvePtr WithHeader(Dtk_CurvePtr curve, const entity& source) {
  if (curve) dtk_ApplyRecordHeader(*curve, source.header);
  return curve;
}

Dtk_CurvePtr WithHeaderAndForm(Dtk_CurvePtr curve, const entity& source) {
  // Only lines and circles come this way. A form flag of 0 adds no attribute.
  if (curve && source.header.form_flag != 0)
    curve->EditInfo().AddAttribute("#filledarrow", source.header.form_flag);
  return WithHeader(std::move(curve), source);
}

// Shapes

Dtk_CurvePtr EllipseOn(const conic_fields& conic, double a, double b) {
  // A flat placement lies in a plane with normal z; one in space brings its own axis.
  Dtk_ConicPlacement frame;
  if (const auto* flat = member_as<axis2_placement_2d>(conic.position))
    frame = {flat->location, {0, 0, 1}, flat->ref_direction};
  if (const auto* wide = member_as<axis2_placement_3d>(conic.position))
    frame = {wide->location, wide->axis, wide->ref_direction};
  // Normal and x direction must span a plane. With (0, 0, 1) and (0, 0, 2) the cross product is
  // zero, and there is no ellipse.
  if (!frame.normal.CrossProduct(frame.xDirection).TryNormalize()) return nullptr;
  return Dtk_Ellipse::Create(frame, a, b);
}

// A record is a curve over its domain only; the model's would run over all its knots.
Dtk_CurvePtr NurbsOf(const record& source) {
  std::optional<BSpline> spline = to_clamped_spline(source);
  return spline ? Dtk_NurbsCurve::Create(std::move(*spline)) : nullptr;
}

Dtk_CurvePtr ByConversion(const curve_entity& curve) {
  const auto converted = convert_curve_to_b_spline_tol(curve);
  return converted ? NurbsOf(*converted) : nullptr;
}

Dtk_CurvePtr ByKind(const curve_entity& curve) {
  if (const auto* r = curve.as<line>()) return dtk_LineFromRecord(*r);
  if (const auto* r = curve.as<polyline>()) return dtk_PolylineFromRecord(*r);
  if (const auto* r = curve.as<circle>()) return dtk_CircleFromRecord(*r);
  if (const auto* r = curve.as<ellipse>()) return dtk_EllipseFromRecord(*r);
  if (const auto* r = curve.as<trimmed_curve>()) return dtk_TrimmedCurveFromRecord(*r);
  if (const auto* r = curve.as<parametric_curve>()) return dtk_ParametricCurveFromRecord(*r);
  if (curve.as<b_spline_curve_block>()) return NurbsOf(*curve.member());
  // A select that holds nothing gives null; what is left has no maker of its own.
  return curve.member() ? ByConversion(curve) : nullptr;
}

// Trims

// A line's trims count from its start, wherever its `pnt` lies.
std::optional<double> ParameterOf(const trimmed_curve& trimmed, const trimming_select& trim) {
  const std::optional<double> t = trim_parameter(trimmed, trim);
  const auto* straight = member_as<line>(trimmed.basis_curve);
  if (!t || !straight || trim.parameter()) return t;
  // Moves the parameter of a point so that the line's start is 0: with the start at 2, a point at
  // 5 gives 3. A trim given as a number has already been returned unchanged.
  return *t - line_point_parameter(*straight, straight->start_point).value;
}

bool ReachesBeyondLine(const trimmed_curve& trimmed) {
  const auto isBeyond = [&](const trimming_select& trim) {
    // A trim without a parameter counts as 0, so as not beyond the line. From 0 to 1 the line runs
    // between its two points.
    const double t = ParameterOf(trimmed, trim).value_or(0);
    return t < 0 || t > 1;
  };
  return member_as<line>(trimmed.basis_curve) &&
         (isBeyond(trimmed.trim_1) || isBeyond(trimmed.trim_2));
}

// Whether the model's curve has the parameters in which the record's trims count.
bool KeepsParameters(const curve_entity& basis) {
  // A trimmed basis keeps them only if it runs with its own basis and that one keeps them too. A
  // line drawn out beyond its points doesn't: CutTo makes a new line for it, which starts
  // somewhere else.
  if (const auto* inner = basis.as<trimmed_curve>())
    return inner->sense_agreement && inner->basis_curve && !ReachesBeyondLine(*inner) &&
           KeepsParameters(*inner->basis_curve);
  return is_among(basis.member_kind(), {code::line,
                                        code::polyline,
                                        code::circle,
                                        code::ellipse,
                                        {code::uniform_curve, code::b_spline_curve},
                                        code::parametric_curve});
}

// With the basis, from the first to the second.
Dtk_Range RisingRange(const Dtk_Curve& curve, double t1, double t2, bool agrees) {
  constexpr double kTurn = 2 * std::numbers::pi, kSameAngle = 1e-8;
  // Other curves don't wrap round, so putting the two in order is enough.
  if (!curve.IsOfType(Dtk_Ellipse::kTypeId)) return {std::min(t1, t2), std::max(t1, t2)};
  const auto withinTurn = [](double angle) { return angle - kTurn * std::floor(angle / kTurn); };
  // Angles wrap round, so the order can't be had by sorting. From 270 to 90 degrees with the
  // basis, the start is 270 and the sweep 180, which gives 270 to 450; against it the range is 90
  // to 270.
  const double start = withinTurn(agrees ? t1 : t2);
  const double sweep = withinTurn(agrees ? t2 - t1 : t1 - t2);
  // Equal angles mean a full turn, not an empty arc.
  return {start, start + (sweep < kSameAngle ? kTurn : sweep)};
}

// Null when nothing is left. A line goes on beyond its two points.
Dtk_CurvePtr CutTo(Dtk_CurvePtr curve, const curve_entity& basis, const Dtk_Range& range) {
  if (const auto* straight = basis.as<line>(); straight && (range.start < 0 || range.end > 1)) {
    const Dtk_dir step = line_end_point(*straight) - straight->start_point;
    // Ends are reckoned from the record's start: on a line from x = 0 to x = 10, a range of -0.5
    // to 2 gives -5 to 20. The new curve needs the old one's attributes copied over.
    const Dtk_CurvePtr longer = Dtk_Polyline::Create(straight->start_point + range.start * step,
                                                     straight->start_point + range.end * step);
    longer->CopyInfo(*curve);
    return longer;
  }
  return curve->TrimByParameters(range.start, range.end) == dtkNoError ? curve : nullptr;
}

Dtk_CurvePtr TrimmedBasis(const trimmed_curve& trimmed) {
  const curve_entity& basis = *trimmed.basis_curve;
  // May come back here when the basis is itself trimmed.
  Dtk_CurvePtr curve = dtk_CurveFromRecord(basis);
  if (!curve) return nullptr;
  const std::optional<double> t1 = ParameterOf(trimmed, trimmed.trim_1);
  const std::optional<double> t2 = ParameterOf(trimmed, trimmed.trim_2);
  const std::optional<Dtk_pnt> p1 = trimmed.trim_1.point(), p2 = trimmed.trim_2.point();
  const bool agrees = trimmed.sense_agreement;
  // A trim point whose parameter can't be found is handed to the curve as a point, and no cut by
  // parameters follows.
  if ((p1 && !t1) || (p2 && !t2)) {
    // Start and end are given in the direction of the basis, so the two points change places when
    // the senses differ. A missing one is replaced by the curve's own end.
    const Dtk_pnt start = (agrees ? p1 : p2).value_or(curve->StartPoint());
    curve->SetTrimmingPoints(start, (agrees ? p2 : p1).value_or(curve->EndPoint()));
    return curve;
  }
  // Trims that hold neither a point nor a parameter leave the curve whole.
  if (!t1 && !t2) return curve;
  const Dtk_Range range = RisingRange(*curve, t1.value_or(curve->GetParamMin()),
                                      t2.value_or(curve->GetParamMax()), agrees);
  return CutTo(std::move(curve), basis, range);
}

// Polynomial curves can't be reversed, only trimmed against their direction.
void TurnRound(Dtk_Curve& curve) {
  if (curve.IsOfType(Dtk_ParametricCurve::kTypeId))
    curve.TrimByParameters(curve.GetParamMax(), curve.GetParamMin());
  else
    curve.Reverse();
}

}  // namespace

void dtk_ApplyRecordStyleThickness(Dtk_Info& attributes, const entity_header& header) {
  constexpr double kMicrometresPerMillimetre = 1000;
  if (!header.style || !header.style->text) return;
  const std::string_view tag = *header.style->text;
  if (tag.starts_with(kMillimetreThicknessTag)) {
    if (const auto millimetres = dtk_ParseReal(tag.substr(kMillimetreThicknessTag.size())))
      attributes.SetCurveThicknessInMM(*millimetres);
  } else if (tag.starts_with("CATIAV4")) {
    attributes.SetCurveThicknessInMM(header.curve_thickness / kMicrometresPerMillimetre);
    // Clears the value that dtk_ApplyRecordHeader has set just before, so only the one in
    // millimetres remains.
    attributes.SetCurveThickness(0);
  }
}

void dtk_ApplyRecordHeader(Dtk_Entity& target, const entity_header& header) {
  Dtk_Info& attributes = target.EditInfo();
  ApplyIdentity(attributes, header);
  attributes.SetCurveThickness(header.curve_thickness);
  if (header.curve_line_type != kSolidLine)
    attributes.SetCurveLineType(static_cast<uint32_t>(header.curve_line_type));
  // Must follow SetCurveThickness, which would otherwise bring back a thickness that this call
  // clears.
  dtk_ApplyRecordStyleThickness(attributes, header);
}

Dtk_CurvePtr dtk_CurveFromRecord(const curve_entity& curve) {
  Dtk_CurvePtr made = WithHeader(ByKind(curve), curve);
  // Needed for solid lines, which the header step skips: a solid trimmed curve on a dashed basis
  // would otherwise keep the dashes it got from the basis.
  if (made) made->EditInfo().SetCurveLineType(static_cast<uint32_t>(curve.header.curve_line_type));
  return made;
}

Dtk_CurvePtr dtk_LineFromRecord(const line& source) {
  return WithHeaderAndForm(Dtk_Polyline::Create(source.start_point, line_end_point(source)),
                           source);
}

Dtk_CurvePtr dtk_PolylineFromRecord(const polyline& source) {
  return WithHeader(Dtk_Polyline::Create(Dtk_tab<Dtk_pnt>(source.points)), source);
}

Dtk_CurvePtr dtk_CircleFromRecord(const circle& source) {
  return WithHeaderAndForm(EllipseOn(source, source.radius, source.radius), source);
}

Dtk_CurvePtr dtk_EllipseFromRecord(const ellipse& source) {
  return WithHeader(EllipseOn(source, source.semi_axis_1, source.semi_axis_2), source);
}

Dtk_CurvePtr dtk_NurbsCurveFromRecord(const rational_b_spline_curve_with_knots& curve) {
  return WithHeader(NurbsOf(curve), curve);
}

Dtk_CurvePtr dtk_TrimmedCurveFromRecord(const trimmed_curve& trimmed) {
  if (!trimmed.basis_curve) return nullptr;
  // The conversion gets a copy of the record, trims included, because it needs a select that holds
  // the curve.
  Dtk_CurvePtr curve = KeepsParameters(*trimmed.basis_curve)
                           ? TrimmedBasis(trimmed)
                           : ByConversion(*holding<curve_entity>(trimmed.clone()));
  // TrimmedBasis cuts in the direction of the basis, so the sense is applied only after the cut.
  if (curve && !trimmed.sense_agreement) TurnRound(*curve);
  return WithHeader(std::move(curve), trimmed);
}

Dtk_CurvePtr dtk_ParametricCurveFromRecord(const parametric_curve& curve) {
  const Dtk_ParametricCurvePtr made = Dtk_ParametricCurve::Create(
      {.coefficients = order_of(curve), .segments = curve.segments.size()});
  if (!made) return nullptr;

  Dtk_tab<double> bounds;
  for (size_t i = 0; i < curve.segments.size(); ++i) {
    const parametric_segment& segment = curve.segments[i];
    const std::array coordinates{&segment.x, &segment.y, &segment.z};
    // A segment with fewer coefficients than the curve's order leaves the higher ones as Create
    // made them.
    for (size_t axis = 0; axis < coordinates.size(); ++axis)
      for (size_t k = 0; k < coordinates[axis]->size(); ++k)
        made->SetCoefficient(i, axis, k, (*coordinates[axis])[k]);
    bounds.PushBack(segment.t_start);
  }
  // The starts of all segments and the end of the last make one bound more than there are
  // segments: 0 to 1 and 1 to 3 give 0, 1, 3. Ends of earlier segments aren't read.
  bounds.PushBack(curve.segments.back().t_end);
  if (made->SetParameters(bounds) != dtkNoError) return nullptr;
  // Limits that are equal or fall leave the curve on all its segments.
  if (curve.t_start < curve.t_end) made->TrimByParameters(curve.t_start, curve.t_end);
  ApplyIdentity(made->EditInfo(), curve.header);
  return made;
}

/*
 * Defines the data layout of the definitions that geometry records carry. Every Serialize starts
 * with its base class, so in the SO_parms family the links and the numbers after them come before
 * anything a derived class adds. The format decides which fixed numbers stand between the members,
 * and in some classes which members are passed.
 */
#include "ugw/om/geometry/GeometryParms.h"

#include "ugw/om/geometry/Datums.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void SO_parms::Serialize(Flux& f) {
  SubObject::Serialize(f);
  f(links, constant<int32_t>(-1));
  // The number 95 is in every format but moves: last as int8_t in format 45, first as int8_t in
  // 49, last as int32_t in the rest.
  if (f.format() == 45) {
    f(constant<int32_t>(0), constant<int16_t>(0), constant<int16_t>(1), constant<int8_t>(95));
  } else if (f.format() == 49) {
    f(constant<int8_t>(95), constant<int32_t>(1), constants<int8_t>(0, 3), constant<int32_t>(1));
  } else {
    f(SubBloc<SubObject>(), constant<int16_t>(-1), constant<int32_t>(0), constant<int32_t>(95));
  }
}

CSYSTEM_xform_parms::CSYSTEM_xform_parms(ShaPtr<XFORM> transform)
    : transform(std::move(transform)) {}

void CSYSTEM_xform_parms::Serialize(Flux& f) {
  CSYSTEM_parms::Serialize(f);
  if (f.format() != 45) f(constant<int16_t>(4), constant<int16_t>(0));
  f(transform);
}

void DIRR_plane_parms::Serialize(Flux& f) {
  DIRR_parms::Serialize(f);
  if (f.format() != 45) f(numbers);
  f(plane, flag);
}

void DPLANE_CONSTRAINT_parms::Serialize(Flux& f) {
  DPLANE_parms::Serialize(f);
  f(constraints, flag);
}

void XformPlaneXaxisPointParms::Serialize(Flux& f) {
  XformPlaneAxisPointParms::Serialize(f);
  if (f.format() == 60) f(constants<int8_t>(0, 65));
}

void SCALAR_exp_parms::Serialize(Flux& f) {
  SCALAR_parms::Serialize(f);
  // Format 45 has the expression alone; the others put 28 zeros before it and one int32_t zero
  // behind.
  if (f.format() == 45) return f(expression);
  f(constants<int8_t>(0, 28), expression, constant<int32_t>(0));
}

void POINT_extract_parms::Serialize(Flux& f) {
  POINT_parms::Serialize(f);
  f(constant<int32_t>(1));
  // From format 50 on the 1 stands twice.
  if (f.format() >= 50) f(constant<int32_t>(1));
  f(point, constant<int32_t>(-1));
}

void POINT_csys_3_scalars_parms::Serialize(Flux& f) {
  POINT_parms::Serialize(f);
  f(number, coordinates, system);
}

void POINT_offset_parms::Serialize(Flux& f) {
  POINT_parms::Serialize(f);
  f(number, objects);
}

void POINT_on_surface_parms::Serialize(Flux& f) {
  POINT_parms::Serialize(f);
  f(constant<int32_t>(1), values, objects, rest);
}

void POINT_three_scalars_parms::Serialize(Flux& f) {
  POINT_parms::Serialize(f);
  // Format 45 has three links behind a 1, the others five links and no leading number, so the two
  // tables are not interchangeable.
  if (f.format() == 45) {
    f(constant<int32_t>(1), scalars);
  } else {
    f(otherScalars);
  }
}

void CONSTRAINT::Serialize(Flux& f) {
  SubObject::Serialize(f);
  f(kind, firstNumber, object, numbers, rest);
}

void PLANE_DATA::Serialize(Flux& f) {
  SubObject::Serialize(f);
  f(kind, plane, number);
}

void CONSTR_PARMS::Serialize(Flux& f) {
  SubObject::Serialize(f);
  f(objects, number);
}

void CURVE_ABC_parms::Serialize(Flux& f) {
  CurveParms::Serialize(f);
  f(first, second, start, end, number, definition, constraints, plane);
}

void BCURVE_general_parms::Serialize(Flux& f) {
  BCURVE_parms::Serialize(f);
  if (f.format() == 45) return f(first, second, numbers, points, rest);

  // Here 112 zeros separate second from numbers, and an empty table and 46 zeros take the place of
  // rest.
  f(constant<int32_t>(4), first, second, constants<int8_t>(0, 112), numbers, points);
  f(JLTab<double>(), constants<int8_t>(0, 46));
}

}  // namespace Dtk_Ugw::UGS

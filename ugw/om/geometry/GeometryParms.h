// How geometry was made: the definitions that records of points, axes, planes, transforms and
// curves carry. New records have none; those of a part that was read keep theirs.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/RawData.h"
#include "ugw/serial/SubBloc.h"

namespace Dtk_Ugw::UGS {

// Links need only the names here. Datums.h declares definition classes in the same way, so neither
// header has to include the other.
struct CSYSTEM;
struct POINT;
struct SCALAR;
struct XFORM;

// The common start of geometry definitions. Classes below that have no Serialize of their own,
// such as CSYSTEM_parms, inherit this layout unchanged.
struct SO_parms : Named<"UGS::SO_parms", OM::SubObject> {
  JLTab<StrongLink<OM::StorableObject>> links;

  void Serialize(Flux& f) override;
};

// --- Coordinate systems, directions, planes, transforms, scalars ---

struct CSYSTEM_parms : Named<"UGS::CSYSTEM_parms", SO_parms> {};

struct CSYSTEM_xform_parms : Named<"UGS::CSYSTEM_xform_parms", CSYSTEM_parms> {
  CSYSTEM_xform_parms() = default;
  explicit CSYSTEM_xform_parms(ShaPtr<XFORM> transform);

  StrongLink<XFORM> transform;

  void Serialize(Flux& f) override;
};

struct DIRR_parms : Named<"UGS::DIRR_parms", SO_parms> {};

struct DIRR_plane_parms : Named<"UGS::DIRR_plane_parms", DIRR_parms> {
  FixedSizeTab<int16_t, 2> numbers;  // not in format 45
  StrongLink<OM::StorableObject> plane;
  // Passed last, in every format; it starts at -1 where the flag of DPLANE_CONSTRAINT_parms starts
  // at 0.
  int8_t flag = -1;

  void Serialize(Flux& f) override;
};

struct DPLANE_parms : Named<"UGS::DPLANE_parms", SO_parms> {};

struct DPLANE_CONSTRAINT_parms : Named<"UGS::DPLANE_CONSTRAINT_parms", DPLANE_parms> {
  // Elements may be of different sub-object classes; the constraints of CURVE_ABC_parms are typed
  // as CONSTRAINT instead.
  JLTab<SubBloc<OM::SubObject>> constraints;
  int8_t flag = 0;

  void Serialize(Flux& f) override;
};

struct XFORM_parms : Named<"UGS::XFORM_parms", SO_parms> {};

struct XformPlaneAxisPointParms : Named<"UGS::XformPlaneAxisPointParms", XFORM_parms> {};

// Has no members; it overrides Serialize only for the 65 zeros that format 60 adds at the end.
struct XformPlaneXaxisPointParms
    : Named<"UGS::XformPlaneXaxisPointParms", XformPlaneAxisPointParms> {
  void Serialize(Flux& f) override;
};

struct SCALAR_parms : Named<"UGS::SCALAR_parms", SO_parms> {};

// The value of an expression.
struct SCALAR_exp_parms : Named<"UGS::SCALAR_exp_parms", SCALAR_parms> {
  StrongLink<OM::StorableObject> expression;

  void Serialize(Flux& f) override;
};

// --- Points ---

struct POINT_parms : Named<"UGS::POINT_parms", SO_parms> {};

struct POINT_extract_parms : Named<"UGS::POINT_extract_parms", POINT_parms> {
  StrongLink<POINT> point;

  void Serialize(Flux& f) override;
};

struct POINT_csys_3_scalars_parms : Named<"UGS::POINT_csys_3_scalars_parms", POINT_parms> {
  int32_t number = 0;
  // Links to SCALAR records, not numbers: a coordinate changes through its record.
  FixedSizeTab<StrongLink<SCALAR>, 3> coordinates;
  StrongLink<CSYSTEM> system;

  void Serialize(Flux& f) override;
};

struct POINT_offset_parms : Named<"UGS::POINT_offset_parms", POINT_parms> {
  int32_t number = 0;
  FixedSizeTab<StrongLink<OM::StorableObject>, 2> objects;

  void Serialize(Flux& f) override;
};

struct POINT_on_surface_parms : Named<"UGS::POINT_on_surface_parms", POINT_parms> {
  FixedSizeTab<double, 6> values;
  FixedSizeTab<StrongLink<OM::StorableObject>, 3> objects;
  // Must stay behind the objects: it takes up the end of the data, without which the next item
  // would be read from the wrong place.
  UnreadData<3> rest;

  void Serialize(Flux& f) override;
};

struct POINT_three_scalars_parms : Named<"UGS::POINT_three_scalars_parms", POINT_parms> {
  // One pass uses only this table or the next, by format; the other is left as it was.
  FixedSizeTab<StrongLink<SCALAR>, 3> scalars;       // in format 45
  FixedSizeTab<StrongLink<SCALAR>, 5> otherScalars;  // in the others

  void Serialize(Flux& f) override;
};

// --- Curves ---

struct CONSTRAINT : Named<"UGS::CONSTRAINT", OM::SubObject> {
  int8_t kind = 0;
  int32_t firstNumber = 0;
  StrongLink<OM::StorableObject> object;
  FixedSizeTab<int32_t, 3> numbers;
  UnreadData<6> rest;

  void Serialize(Flux& f) override;
};

// Its layout is the same in every format, as Serialize does not ask for it.
struct PLANE_DATA : Named<"UGS::PLANE_DATA", OM::SubObject> {
  int8_t kind = 0;
  StrongLink<OM::StorableObject> plane;
  int32_t number = 0;

  void Serialize(Flux& f) override;
};

// The two derived classes below add no members, so they share this Serialize and differ only in
// their class name.
struct CONSTR_PARMS : Named<"UGS::CONSTR_PARMS", OM::SubObject> {
  JLTab<StrongLink<OM::StorableObject>> objects;
  int32_t number = 0;

  void Serialize(Flux& f) override;
};

// Coincidence, and tangency.
struct CONSTR_COIN_PARMS : Named<"UGS::CONSTR_COIN_PARMS", CONSTR_PARMS> {};
struct CONSTR_TGT_PARMS : Named<"UGS::CONSTR_TGT_PARMS", CONSTR_PARMS> {};

namespace WireFrame {

struct CurveParms : Named<"UGS::WireFrame::CurveParms", SO_parms> {};

}  // namespace WireFrame

// Of lines, arcs and ellipses.
struct CURVE_ABC_parms : Named<"UGS::CURVE_ABC_parms", WireFrame::CurveParms> {
  // Serialize passes the members in the order they are declared, but names them itself; moving one
  // here alone does not change the data.
  int32_t first = 0, second = -1;
  double start = 0, end = 0;
  int16_t number = 0;
  SubBloc<OM::SubObject> definition;
  JLTab<SubBloc<CONSTRAINT>> constraints;
  SubBloc<PLANE_DATA> plane;

  void Serialize(Flux& f) override;
};

struct BCURVE_parms : Named<"UGS::BCURVE_parms", WireFrame::CurveParms> {};

struct BCURVE_general_parms : Named<"UGS::BCURVE_general_parms", BCURVE_parms> {
  int32_t first = 0, second = 0;
  JLTab<int16_t> numbers;
  JLTab<StrongLink<POINT>> points;
  // Other formats do not pass it: they have fixed zeros and an empty table there, so it stays at
  // its default.
  UnreadData<18> rest;  // in format 45

  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS

/*
 * Builds points, orientations, transforms, axes and planes from geometry and passes them through a
 * Flux. POINT, SCALAR, XFORM and MATRIX keep their numbers in members; CSYSTEM, DAXIS and DPLANE
 * put theirs in record areas, and the first and last of these link to a MATRIX for their
 * orientation. Constructors that take geometry finish by setting the record flags.
 */
#include "ugw/om/geometry/Datums.h"

#include "ugw/om/geometry/GeometryParms.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {
namespace {

void Append(JLTab<double>& numbers, const Dtk_pnt& p) {
  numbers.insert(numbers.end(), {p.x, p.y, p.z});
}

void InitRecord(RM_entity& record, int16_t flags) {
  record.SetRecordFlags(0, flags, 0);
  record.versionMin = record.versionMax = 1;
}

}  // namespace

MATRIX::MATRIX(const Dtk_transfo& orientation) {
  const Dtk_dir &x = orientation.GetXdir(), &y = orientation.GetYdir();
  axes = {x.x, x.y, x.z, y.x, y.y, y.z};
  SetRecordFlags(0, 2, 6);
}

// Z is computed as X cross Y, as only X and Y are kept: X = 1, 0, 0 and Y = 0, 1, 0 give Z = 0, 0,
// 1. A left-handed placement therefore does not come back as it went in.
Dtk_transfo MATRIX::GetTransfo() const {
  const Dtk_dir x(axes[0], axes[1], axes[2]), y(axes[3], axes[4], axes[5]);
  return {x, y, x.CrossProduct(y), {}};
}

void MATRIX::Serialize(Flux& f) {
  RM_entity::Serialize(f);
  f(axes);
}

POINT::POINT(const Dtk_pnt& position) : coordinates(position.x, position.y, position.z) {
  InitRecord(*this, 3);
}

void POINT::Serialize(Flux& f) {
  SO::Serialize(f);
  f(coordinates, definition);
  if (f.format() >= 50) f(constant<int8_t>(1), constant<int8_t>(0));
}

SCALAR::SCALAR(double value) : value(value) { InitRecord(*this, 2); }

void SCALAR::Serialize(Flux& f) {
  SO::Serialize(f);
  // Format 45 has the value before the definition, the others behind it.
  if (f.format() == 45) return f(value, definition, firstBytes, otherBytes);
  f(definition, constant<int8_t>(0), value, constant<int32_t>(-1), constant<int32_t>(0));
}

XFORM::XFORM(const Dtk_transfo& placement) {
  const Dtk_dir &x = placement.GetXdir(), &y = placement.GetYdir();
  const Dtk_pnt& origin = placement.GetOrigin();
  values = {origin.x, origin.y, origin.z, x.x, x.y, x.z, y.x, y.y, y.z, 1};
  InitRecord(*this, 2);
}

void XFORM::Serialize(Flux& f) {
  SO::Serialize(f);
  f(values, definition, flag);
}

CSYSTEM::CSYSTEM(ShaPtr<MATRIX> orientation, const Dtk_pnt& origin) : size(2), flag(1) {
  GetOptPointerValue().AddLinkRecord(kOrientationArea, std::move(orientation));
  GetOptPointerValue().AddDoubleRecordArea(kPointsArea, {origin.x, origin.y, origin.z});
  InitRecord(*this, 3);
}

void CSYSTEM::Serialize(Flux& f) {
  SO::Serialize(f);
  f(size, definition);
  if (f.format() != 45) f(flag);
}

DAXIS::DAXIS(const Dtk_Axis& axis, int32_t number)
    : sizes(2, 0, 0), definition(-1), number(number) {
  // Numbers 1 to 3 set both flags to 1; 0 or anything else leaves them 0.
  flagA = flagB = number >= 1 && number <= 3;
  soValue = 2;
  JLTab<double> ends;
  Append(ends, axis.point);
  // The second end is the point moved by the direction: 1, 2, 3 with 0, 0, 1 gives 1, 2, 4.
  Append(ends, axis.point + axis.direction);
  GetOptPointerValue().AddDoubleRecordArea(kPointsArea, std::move(ends));
  InitRecord(*this, 3);
}

void DAXIS::Serialize(Flux& f) {
  SO::Serialize(f);
  f(sizes, definition, number);
  if (f.format() == 45) f(constant<int8_t>(0));
  f(flagA, flagB);
  if (f.format() != 45) f(constant<int8_t>(0));
}

void DIRR::Serialize(Flux& f) {
  SO::Serialize(f);
  f(values, definition);
}

DPLANE::DPLANE(const Dtk_pnt& origin, ShaPtr<MATRIX> orientation, double halfSize, Use use) {
  if (use == Use::kOfAxisSystem) {
    size = 2;
    flagA = flagB = 1;
  }
  const double s = halfSize;
  SetGeometry(origin, std::move(orientation), {{{-s, -s}, {s, -s}, {s, s}, {-s, s}}});
}

DPLANE::DPLANE(const Dtk_pnt& origin, ShaPtr<MATRIX> orientation, const Dtk_Domain& domain) {
  const auto& [uMin, uMax, vMin, vMax] = domain;
  // Starts at another corner than the square does, but both go round counterclockwise seen from
  // the tip of the normal.
  SetGeometry(origin, std::move(orientation),
              {{{uMin, vMax}, {uMin, vMin}, {uMax, vMin}, {uMax, vMax}}});
}

void DPLANE::SetGeometry(const Dtk_pnt& origin, ShaPtr<MATRIX> orientation,
                         const Corners& corners) {
  // The frame must be taken before the orientation is moved into the link record below, after
  // which the pointer can no longer be used. The orientation must not be null.
  const Dtk_transfo frame = orientation->GetTransfo();
  JLTab<double> points;
  // Origin, normal and four corners make 18 numbers; with origin 0, 0, 10, standard axes and half
  // size 5 the first corner is -5, -5, 10.
  Append(points, origin);
  Append(points, frame.GetZdir());
  for (const auto& [u, v] : corners) {
    Append(points, origin + u * frame.GetXdir() + v * frame.GetYdir());
  }
  GetOptPointerValue().AddLinkRecord(kOrientationArea, std::move(orientation));
  GetOptPointerValue().AddDoubleRecordArea(kPointsArea, std::move(points));
  InitRecord(*this, 3);
}

void DPLANE::Serialize(Flux& f) {
  SO::Serialize(f);
  f(size, definition);
  if (f.format() == 60) f(constant<int32_t>(0));
  f(flagA, flagB);
}

}  // namespace Dtk_Ugw::UGS

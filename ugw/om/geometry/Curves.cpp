/*
 * Builds wire curves from their shapes and passes them through a Flux. Lines and arcs keep their
 * geometry in members, while ellipses and splines put it in record areas, which their own
 * Serialize methods do not name. The order of items in each Serialize is the data layout, with the
 * base class part first.
 */
#include "ugw/om/geometry/Curves.h"

#include <cmath>

#include "ugw/om/geometry/GeometryParms.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {
namespace {

constexpr int32_t kEllipseNumbers = 0x10040;
constexpr int32_t kSplineCounts = 0x33560, kKnots = 0xC043580, kPoles = 0xC1035C0;

}  // namespace

WireFrame::Line::Line(const Dtk_pnt& start, const Dtk_pnt& end)
    : number(-1), ends(start.x, start.y, start.z, end.x, end.y, end.z) {
  SetRecordFlags(0, 3, 0);
  versionMin = versionMax = 1;
}

void WireFrame::Line::Serialize(Flux& f) {
  Curve::Serialize(f);
  f(number, ends, definition);
}

// The minor radius is not looked at, so a shape with unequal radii would become a circular arc.
ARC::ARC(const Shape& shape, ShaPtr<MATRIX> orientation)
    : number(-1),
      values(shape.centre.x, shape.centre.y, shape.centre.z, shape.majorRadius, shape.angles.start,
             shape.angles.end),
      orientation(std::move(orientation)) {
  SetRecordFlags(0, 3, 0);
  versionMin = versionMax = 1;
}

void ARC::Serialize(Flux& f) {
  CONIC::Serialize(f);
  f(number, values, orientation, definition);
}

ELLIPSE::ELLIPSE(const Shape& shape, ShaPtr<MATRIX> orientation) : number(-1) {
  const auto& [centre, a, b, angles] = shape;
  // Thirteen numbers: both angles, centre z, the two end points in x and y, then centre, radii, 0
  // and 1. With centre 0, radii 2 and 1 and angles 0 and pi/2, the end points are 2, 0 and 0, 1.
  JLTab<double> values = {angles.start, angles.end, centre.z};
  for (double angle : {angles.start, angles.end}) {
    values.push_back(centre.x + a * std::cos(angle));
    values.push_back(centre.y + b * std::sin(angle));
  }
  values.insert(values.end(), {centre.x, centre.y, a, b, 0, 1});

  GetOptPointerValue().AddLinkRecord(kOrientationArea, std::move(orientation));
  GetOptPointerValue().AddIntRecordArea(kEllipseNumbers, {2, 20});
  GetOptPointerValue().AddDoubleRecordArea(kPointsArea, std::move(values));
  SetRecordFlags(2, 3, 0);
}

void ELLIPSE::Serialize(Flux& f) {
  CONIC::Serialize(f);
  f(number, definition);
}

BCURVE::BCURVE(const Shape& shape, int format) {
  JLTab<double> knots(shape.knots.begin(), shape.knots.end());
  const double first = knots.front(), length = knots.back() - first;
  // Knots are scaled to run from 0 to 1: 2, 2, 4, 6, 6 becomes 0, 0, 0.5, 1, 1. Equal first and
  // last knots would divide by zero.
  for (double& knot : knots) knot = (knot - first) / length;

  // Poles take four numbers each, so 20 numbers at degree 3 give the counts 5, 4, 4.
  const int32_t poleCount = static_cast<int32_t>(shape.poles.size() / 4);
  auto& values = GetOptPointerValue();
  values.AddIntRecordArea(kSplineCounts, {poleCount, shape.degree + 1, 4});
  values.AddDoubleRecordArea(kKnots, std::move(knots));
  values.AddDoubleRecordArea(kPoles, JLTab<double>(shape.poles.begin(), shape.poles.end()));
  // Only format 45 gets this attribute, so a curve is built for one format.
  if (format == 45) {
    const auto attribute = MakeShared<CAATTR>();
    attribute->doubles = {0, 100, 0, 0, 0, 1};
    attribute->ints = {50, 0, 0};
    values.AddComplexRecord(attribute);
  }
  SetRecordFlags(0, 259, 0);
  versionMin = versionMax = 1;
}

void BCURVE::Serialize(Flux& f) {
  Curve::Serialize(f);
  f(constant<int32_t>(-1), definition, constant<int32_t>(0), constant<int8_t>(0));
  if (f.format() == 60) f(constants<int8_t>(0, 2));
}

}  // namespace Dtk_Ugw::UGS

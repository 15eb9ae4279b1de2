// Points, datums and wire curves: what their constructors make of geometry, and their fields.
#include <gmock/gmock.h>

#include <numbers>

#include "tests/ugw/om/RecordFields.h"
#include "ugw/om/geometry/Curves.h"
#include "ugw/om/geometry/GeometryParms.h"

namespace Dtk_Ugw::UGS {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::Pointwise;
using GeometryRecords = RecordFields;

// Doubles.
const std::string k0 = "00*8 ", k1 = "00*6 F0 3F ", k2 = "00*7 40 ", k3 = "00*6 08 40 ",
                  k4 = "00*6 10 40 ", k5 = "00*6 14 40 ", k6 = "00*6 18 40 ";

// X along Y, Y along Z.
const Dtk_transfo kTurned({0, 1, 0}, {0, 0, 1}, {1, 0, 0}, {1, 2, 3});

// Checks what points, datums and wire curves make of the geometry given to their constructors.
// Part of the result lies in fields of the record and part in areas among its optional values, so
// the tests compare the bytes of the fields and fetch the areas through Points and Orientation.
// Both helpers return something empty, no doubles or a null pointer, when the entity has no such
// area, and the comparison after them then fails without a crash. The turned transform has axes
// that differ from each other, so a swapped axis shows.
JLTab<double> Points(const RM_entity& record) {
  const auto area = record.FindValue<RM_double_record_area>(kPointsArea);
  return area ? area->value : JLTab<double>();
}

ShaPtr<Serializable> Orientation(const RM_entity& record) {
  const auto area = record.FindValue<RM_one_link_record_area>(kOrientationArea);
  return area ? area->value.Target() : nullptr;
}

TEST_F(GeometryRecords, Orientation) {
  MATRIX matrix(kTurned);
  // Only the X and Y axes are written. Z follows as their cross product: (0, 1, 0) and (0, 0, 1)
  // give (1, 0, 0). The location (1, 2, 3) is dropped, so the transform that comes back has its
  // origin at zero.
  ExpectFields(matrix, k0 + k1 + k0 + k0 + k0 + k1, k0 + k1 + k0 + k0 + k0 + k1);
  EXPECT_EQ(matrix.GetTransfo(), Dtk_transfo({0, 1, 0}, {0, 0, 1}, {1, 0, 0}, {}));
}

TEST_F(GeometryRecords, PointsScalarsAndTransforms) {
  POINT point({1, 2, 3});
  ExpectFields(point, k1 + k2 + k3 + "FF FF", k1 + k2 + k3 + "FF FF 01 00");

  SCALAR scalar(5);
  // Format 45 starts with the value, while format 60 puts it behind the mark FF FF and a zero
  // byte.
  ExpectFields(scalar, k5 + "FF FF FF*4 00*5", "FF FF 00 " + k5 + "FF*4 00*4");

  XFORM transform(kTurned);
  const std::string placement = k1 + k2 + k3 + k0 + k1 + k0 + k0 + k0 + k1 + k1 + "FF FF 00";
  ExpectFields(transform, placement, placement);

  // A definition stands in a record with the number of its class.
  block.ClassIndex("UGS::POINT");
  point.definition = MakeShared<POINT_extract_parms>();
  ExpectFields(point, k1 + k2 + k3 + "01 00 00 FF*4 00*6 01 00 5F 01 00 00 00 FF*8",
               k1 + k2 + k3 + "01 00 00 FF*8 00*4 5F 00 00 00 01 00 00 00 01 00 00 00 FF*8 01 00");
  CSYSTEM_xform_parms placed(Add<XFORM>());
  ExpectFields(placed, "00*4", "04 00*7");
}

TEST_F(GeometryRecords, DefinitionOfADirection) {
  Add();
  DIRR_plane_parms definition;
  // Written in format 60 only, as two bytes each, in front of the link to the plane.
  definition.numbers = {2, 3};
  definition.plane = Add();
  definition.flag = 4;
  ExpectFields(definition, "01 00*3 04", "02 00 03 00 01 00*3 04");
}

TEST_F(GeometryRecords, CoordinateSystem) {
  const auto matrix = Add<MATRIX>();
  CSYSTEM system(matrix, {1, 2, 3});
  ExpectFields(system, k2 + "FF FF", k2 + "FF FF 01");
  EXPECT_EQ(Orientation(system), matrix);
  // The location is kept in the area of points and the axes are reached through the link to the
  // matrix. The record's own fields hold neither.
  EXPECT_THAT(Points(system), ElementsAre(1, 2, 3));
}

TEST_F(GeometryRecords, DatumAxis) {
  const Dtk_Axis line{{1, 2, 3}, {4, 0, 0}};
  // The direction (4, 0, 0) isn't made a unit vector. The area holds the point and the point plus
  // the direction, (5, 2, 3), and the fields hold half the direction, (2, 0, 0).
  DAXIS ofSystem(line, 3), free(line, 0);
  ExpectFields(ofSystem, k2 + k0 + k0 + "FF FF 03 00 00 00 00 01 01",
               k2 + k0 + k0 + "FF FF 03 00 00 00 01 01 00");
  EXPECT_THAT(Points(free), ElementsAre(1, 2, 3, 5, 2, 3));
  EXPECT_EQ(free.flagA, 0);
  // Setting one flag alone shows the places: format 45 writes a zero byte, flagA and flagB, format
  // 60 writes flagA, flagB and the zero byte.
  free.flagB = 1;
  ExpectFields(free, k2 + k0 + k0 + "FF FF 00*4 00 00 01", k2 + k0 + k0 + "FF FF 00*4 00 01 00");
}

TEST_F(GeometryRecords, DatumPlane) {
  const auto matrix = MakeShared<MATRIX>(kTurned);
  // The 10 is half a side. Around (1, 2, 3) in the YZ plane the corners run from -8 to 12 in Y and
  // from -7 to 13 in Z. The area has the origin and the normal in front of them.
  DPLANE square({1, 2, 3}, matrix, 10, DPLANE::Use::kOfAxisSystem);
  ExpectFields(square, k2 + "FF FF 01 01", k2 + "FF FF 00*4 01 01");
  EXPECT_EQ(Orientation(square), matrix);
  EXPECT_THAT(Points(square),
              ElementsAre(1, 2, 3, 1, 0, 0, 1, -8, -7, 1, 12, -7, 1, 12, 13, 1, -8, 13));

  // The domain is measured from the origin along the plane's own axes: 10 to 20 becomes 12 to 22
  // in Y and 30 to 40 becomes 33 to 43 in Z. The corners turn the same way as those of the square
  // but start at the low Y and the high Z.
  DPLANE bounded({1, 2, 3}, matrix, Dtk_Domain{10, 20, 30, 40});
  bounded.flagB = 1;
  ExpectFields(bounded, k1 + "FF FF 00 01", k1 + "FF FF 00*4 00 01");
  EXPECT_THAT(Points(bounded),
              ElementsAre(1, 2, 3, 1, 0, 0, 1, 12, 43, 1, 12, 33, 1, 22, 33, 1, 22, 43));
}

TEST_F(GeometryRecords, LinesAndArcs) {
  WireFrame::Line line({1, 2, 3}, {4, 5, 6});
  const std::string numbers = "FF*4 " + k1 + k2 + k3 + k4 + k5 + k6;
  ExpectFields(line, numbers + "FF FF", numbers + "FF FF");

  Add();
  // Centre, radius and angles are chosen as 1 to 6, so the arc has the same six numbers as the
  // line and differs only by the link to its matrix, object 1.
  ARC arc({.centre = {1, 2, 3}, .majorRadius = 4, .angles = {5, 6}}, Add<MATRIX>());
  ExpectFields(arc, numbers + "01 00 00 00 FF FF", numbers + "01 00 00 00 FF FF");
}

TEST_F(GeometryRecords, Ellipse) {
  const auto matrix = Add<MATRIX>();
  const double right = std::numbers::pi / 2;
  ELLIPSE ellipse({{1, 2, 3}, 5, 4, {0, right}}, matrix);
  ExpectFields(ellipse, "FF*4 FF FF", "FF*4 FF FF");
  EXPECT_EQ(Orientation(ellipse), matrix);
  // Two angles, the height 3, the start (6, 2), the end (1, 6), the centre (1, 2) and the radii 5
  // and 4 come first. The start is 1 + 5 in X and the end 2 + 4 in Y. The comparison has a
  // tolerance because half of pi is rounded and its cosine isn't exactly zero.
  EXPECT_THAT(Points(ellipse), Pointwise(testing::DoubleNear(1e-15),
                                         {0., right, 3., 6., 2., 1., 6., 1., 2., 5., 4., 0., 1.}));
  EXPECT_THAT(ellipse.FindValue<RM_int_record_area>(0x10040)->value, ElementsAre(2, 20));
}

TEST_F(GeometryRecords, BSpline) {
  const std::vector<double> poles = {0, 0, 0, 1, 2, 0, 0, 2, 3, 3, 0, 1};
  for (int format : {45, 60}) {
    BCURVE curve({.degree = 2, .knots = {2, 2, 2, 6, 6, 6}, .poles = poles}, format);
    ExpectFields(curve, "FF*4 FF FF 00*5", "FF*4 FF FF 00*7");
    // The order, which is the degree plus one, then the number of poles and the number of doubles
    // in each. 12 doubles in groups of 4 are 3 poles, and 3 + 3 matches the six knots.
    EXPECT_THAT(curve.FindValue<RM_int_record_area>(0x33560)->value, ElementsAre(3, 3, 4));
    // The knots are brought to the range from 0 to 1: 2 becomes 0 and 6 becomes 1. The poles are
    // kept as given.
    EXPECT_THAT(curve.FindValue<RM_double_record_area>(0xC043580)->value,
                ElementsAre(0, 0, 0, 1, 1, 1));
    EXPECT_THAT(curve.FindValue<RM_double_record_area>(0xC1035C0)->value, ElementsAreArray(poles));
    // The attribute record is added for format 45 only, which is why the constructor needs to know
    // the format.
    EXPECT_EQ(curve.FindValue(CAATTR::kRecordCode) != nullptr, format == 45);
  }
}

TEST_F(GeometryRecords, FlagsAndVersions) {
  const auto matrix = MakeShared<MATRIX>(kTurned);
  const CONIC::Shape arc;
  const struct {
    ShaPtr<RM_entity> record;
    int s1, flags, counter, version;
  } rows[] = {
      {matrix, 0, 2, 6, 2},
      {MakeShared<POINT>(Dtk_pnt()), 0, 3, 0, 1},
      {MakeShared<SCALAR>(1), 0, 2, 0, 1},
      {MakeShared<XFORM>(kTurned), 0, 2, 0, 1},
      {MakeShared<CSYSTEM>(matrix, Dtk_pnt()), 0, 3, 0, 1},
      {MakeShared<DAXIS>(Dtk_Axis(), 1), 0, 3, 0, 1},
      {MakeShared<DPLANE>(Dtk_pnt(), matrix, Dtk_Domain()), 0, 3, 0, 1},
      {MakeShared<WireFrame::Line>(Dtk_pnt(), Dtk_pnt()), 0, 3, 0, 1},
      {MakeShared<ARC>(arc, matrix), 0, 3, 0, 1},
      {MakeShared<ELLIPSE>(arc, matrix), 2, 3, 0, 2},
      {MakeShared<BCURVE>(BCURVE::Shape{1, {0, 0, 1, 1}, {}}, 60), 0, 259, 0, 1},
  };
  for (const auto& [record, s1, flags, counter, version] : rows) {
    // The outer parentheses keep the macro from splitting its argument at the commas inside the
    // braces.
    EXPECT_THAT((std::vector<int>{record->rmeS1, record->rmeFlags, record->cptLect,
                                  record->versionMin, record->versionMax}),
                ElementsAre(s1, flags, counter, version, version))
        << record->GetClassName();
  }
}

}  // namespace
}  // namespace Dtk_Ugw::UGS

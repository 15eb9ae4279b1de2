// Wire curves, in part units.
#pragma once

#include "ugw/om/geometry/Datums.h"

namespace Dtk_Ugw::UGS {

struct CURVE_ABC_parms;

namespace WireFrame {

struct Curve : Named<"UGS::WireFrame::Curve", SO> {};

struct Line : Named<"UGS::WireFrame::Line", Curve> {
  Line() = default;
  Line(const Dtk_pnt& start, const Dtk_pnt& end);

  int32_t number = 0;
  FixedSizeTab<double, 6> ends;
  SubBloc<CURVE_ABC_parms> definition;

  void Serialize(Flux& f) override;
};

}  // namespace WireFrame

struct CONIC : Named<"UGS::CONIC", WireFrame::Curve> {
  // A part of a circle or ellipse, in the frame of its orientation: its axes lie along X and Y.
  struct Shape {
    Dtk_pnt centre;
    double majorRadius = 0, minorRadius = 0;
    Dtk_Range angles;
  };
};

struct ARC : Named<"UGS::ARC", CONIC> {
  ARC() = default;
  ARC(const Shape& shape, ShaPtr<MATRIX> orientation);  // of the major radius

  int32_t number = 0;
  FixedSizeTab<double, 6> values;  // centre, radius, angles
  StrongLink<MATRIX> orientation;
  SubBloc<CURVE_ABC_parms> definition;

  void Serialize(Flux& f) override;
};

// Its geometry is among its record areas.
struct ELLIPSE : Named<"UGS::ELLIPSE", CONIC> {
  ELLIPSE() = default;
  ELLIPSE(const Shape& shape, ShaPtr<MATRIX> orientation);

  int32_t number = 0;
  SubBloc<CURVE_ABC_parms> definition;

  void Serialize(Flux& f) override;
};

// A B-spline. Its geometry is among its record areas.
struct BCURVE : Named<"UGS::BCURVE", WireFrame::Curve> {
  struct Shape {
    int32_t degree = 0;
    std::vector<double> knots;  // one for each repetition; the last is greater than the first
    std::vector<double> poles;  // w x, w y, w z, w; all w are 1 for a polynomial curve
  };

  BCURVE() = default;
  BCURVE(const Shape& shape, int format);

  SubBloc<OM::SubObject> definition;

  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS

// How the parameter of a converted profile or rail follows from that of its source. A line then
// runs in lengths, a curve that was trimmed against its direction backwards, and an arc that became
// a NURBS curve over another range. The change is exact at the ends of the range; between them only
// the points of such an arc slide along it.
#pragma once

#include "cdtk/surfaces/CDtk_ParamMapping.h"
#include "numeric/Along.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"

class CDtk3d_Curve;
class Dtk_Curve;

// The offset is added first, as in a surface's mapping.
struct CurveParameterChange {
  double offset = 0, scale = 1;

  double operator()(double t) const { return scale * (t + offset); }
  double ToSource(double t) const { return t / scale - offset; }

  CurveParameterChange Then(const CurveParameterChange& next) const {
    return {offset + next.offset / scale, scale * next.scale};
  }
  CurveParameterChange Shifted(double by) const { return Then({.offset = by}); }

  // The mapping of a swept surface, whose v is the curve's parameter, from a source that has that
  // parameter in this direction. The other one is only scaled.
  CDtk_ParamMapping IntoV(Along inSource, double uScale = 1) const {
    return {.swap = inSource == Along::kU, .offset = {0, offset}, .scale = {uScale, scale}};
  }

  // Start to start and end to end. No change when a range lacks an end or a length.
  static CurveParameterChange Between(const Dtk_Range& from, const Dtk_Range& to);
  // For two curves that run through the same points from the same start to the same end.
  static CurveParameterChange Of(const Dtk_Curve& source, const CDtk3d_Curve& converted);
};

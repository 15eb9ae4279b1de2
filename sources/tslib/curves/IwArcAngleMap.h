// Between the parameter of a circular arc of rational quadratic Bezier spans and its angle in
// degrees. The conversions are for a valid map.
#pragma once

#include "include/tslib/IwBSplineCurve.h"

class IwArcAngleMap {
 public:
  struct Mapped {
    double value = 0;
    bool isExact = true;  // only in a span whose end weights are equal
  };

  // An error for a curve of another build. Success with an invalid map for one that is no arc, or
  // doesn't start on the placement's X axis.
  IwStatus Build(const IwBSplineCurve& curve, const IwAxis2Placement& placement);
  bool IsValid() const { return !m_angles.empty(); }

  IwResult<Mapped> AngleToParameter(double degrees) const;
  IwResult<Mapped> ParameterToAngle(double t) const;

 private:
  std::vector<double> m_knots;
  std::vector<double> m_angles;   // at each knot
  std::vector<bool> m_evenSpans;  // the end weights are equal
};

// Within one span with the weights 1, cos(half its sweep), 1. Angles are in radians.
double IwArcSpanAngleToFraction(IwExtent1d angles, double angle);
double IwArcSpanFractionToAngle(IwExtent1d knots, IwExtent1d angles, double t);

// Lines and conics in space meet where one passes the other's plane, or else in their common plane.
// For the intersector only.
#pragma once

#include "cdtk/intersect/CDtkIntCv_CurveCurve.h"

class CDtk3d_Hyperbola;

namespace cdtk::in_space {

struct Rules {
  double tolerance;
  bool unbounded;
};

// None for a pair without a closed form.
std::optional<CDtkIntCv_CurveCurve::Outcome> IntersectInClosedForm(const CDtk3d_Curve& curve1,
                                                                   const CDtk3d_Curve& curve2,
                                                                   const Rules& rules);
// Two hyperbolas without offsets, which that leaves to the search.
CDtkIntCv_CurveCurve::Outcome IntersectHyperbolaHyperbola(const CDtk3d_Hyperbola& a,
                                                          const CDtk3d_Hyperbola& b,
                                                          const Rules& rules);

}  // namespace cdtk::in_space

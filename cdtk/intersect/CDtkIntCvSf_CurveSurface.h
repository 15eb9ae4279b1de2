// One point where a curve crosses or touches a surface, near start values on both. The constructors
// do all the work; nothing is changed, or needed afterwards. The point may lie outside the ranges.
#pragma once

#include "cdtk/base/Dtk_2dpnt.h"
#include "cdtk/base/Tolerances.h"

class CDtk2d_Curve;
class CDtk3d_Curve;
class CDtk3d_Surf;

class CDtkIntCvSf_CurveSurface {
 public:
  CDtkIntCvSf_CurveSurface(const CDtk3d_Curve& curve, const CDtk3d_Surf& target,
                           const Dtk_2dpnt& startUV, double startParam, double tolerance);
  // The curve is the pcurve's image on the carrier.
  CDtkIntCvSf_CurveSurface(const CDtk2d_Curve& pcurve, const CDtk3d_Surf& carrier,
                           const CDtk3d_Surf& target, const Dtk_2dpnt& startUV, double startParam,
                           double tolerance);

  // Within the tolerance; where the curve only grazes the surface, within a hundred times as much.
  bool Found() const { return m_outcome.found; }
  // Without a point these tell the nearest approach that was seen, or else the start values.
  double Distance() const { return m_outcome.distance; }
  double Param() const { return m_outcome.t; }
  const Dtk_2dpnt& UV() const { return m_outcome.uv; }  // on the target

  struct Outcome {
    Dtk_2dpnt uv;
    double t = 0;
    double distance = kUnbounded;
    bool found = false;
  };

 private:
  Outcome m_outcome;
};

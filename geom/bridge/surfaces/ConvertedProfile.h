// The profile of a swept surface of the model, taken into the geometry library.
#pragma once

#include <memory>

#include "geom/bridge/curves/DtkToCDtk_Curve.h"
#include "geom/bridge/surfaces/CurveParameterChange.h"

class Dtk_TurnedSurface;

struct ConvertedProfile {
  static ConvertedProfile Of(const Dtk_CurvePtr& source);
  static ConvertedProfile OfWhole(const Dtk_CurvePtr& source);  // a NURBS curve without its trim

  void BoundLine();  // one without ends gets two that are far away
  // A circle or ellipse that touches the axis becomes a whole one from there to there: a surface
  // has its poles at the ends of its range. False for any other profile.
  bool StartWhereItTouches(const Dtk_TurnedSurface& source);
  // A surface that moves the ends of a whole circle onto its axis counts the angle anew from there.
  CurveParameterChange ChangeInto(const CDtk3d_Curve& held) const;

  std::unique_ptr<CDtk3d_Curve> curve;  // null when it doesn't convert
  CurveParameterChange change;          // whoever changes the curve's parameters keeps it up
};

// To a surface whose u is the angle, right-handed about the source's axis, and whose v has changed
// so from the profile's parameter.
CDtk_ParamMapping MappingOfTurn(const Dtk_TurnedSurface& source,
                                const CurveParameterChange& change);

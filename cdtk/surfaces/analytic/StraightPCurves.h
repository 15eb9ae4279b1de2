// The pcurves of the lines and circles that run along a parameter of a cylinder, cone or sphere.
#pragma once

#include <memory>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/surfaces/analytic/CDtk3d_PlacedSurf.h"

// The (u, v) of a bounded curve's two ends, on their way to being a line along u or v.
struct PCurveEnds {
  PCurveEnds(const CDtk3d_PlacedSurf& surface, const CDtk3d_Curve& curve);

  // Both get this value of the parameter, or the mean of theirs.
  void Level(Along along, double value);
  void Level(Along along);
  // When they are more than half a period apart, the larger one goes down by a period.
  void MeetAcrossSeam(Along along);
  // The end comes to lie ahead of the start in the sense of the circle; one period ahead when that
  // is closed.
  void FollowCircle(Along along, const CDtk3d_Circle& circle);
  void LiftEndAboveZero(Along along, double tolerance);  // both, by a period

  // Whether they still stand for the curve's ends.
  bool AreOnCurve(double tolerance) const;
  std::unique_ptr<CDtk2d_Line> MakeLine() const;  // with the surface's periods

  Dtk_2dpnt start, end;

 private:
  const CDtk3d_PlacedSurf& m_surface;
  const CDtk3d_Curve& m_curve;
};

// The curve, if it is a circle about the surface's axis.
const CDtk3d_Circle* AsParallelOf(const CDtk3d_PlacedSurf& surface, const CDtk3d_Curve& curve,
                                  double tolerance);

// Planes, cylinders, cones, spheres and tori in disguise: what IsPlanar, IsCylindrical, IsConical
// and IsSphericalOrToroidal of CDtk3d_Surf answer.
//
// The answer includes the surface's offset. 5 x 5 points of the surface's ranges lie within twice
// the tolerance of it, and of a NURBS surface one more for each pole. Axes next to the world's are
// snapped to these where that stays so. Frames are right-handed. Only a plane's Z says on which
// side the surface's normal is.
#pragma once

#include "cdtk/base/CDtk3d_Axis.h"

struct CDtk3d_Recognized {
  // On a cylinder's axis; at a cone's apex, with Z into the cone; at the centre of the others.
  CDtk3d_Axis3 frame;
  double radius = 0;  // of a cylinder, a sphere, or a torus's tube
  // 0 for a sphere. Negative when the tube crosses the axis and the surface is its far part.
  double majorRadius = 0;
  double halfAngle = 0;  // of a cone
  double phase = 0;      // of a torus: from X to where its tube starts, about Y
};

// Axes within the angle of the world's become these, and an origin within the distance of the plane
// through the world's origin that is square to Z moves into it.
CDtk3d_Axis3 CDtkTools_SnapFrameToAxes(CDtk3d_Axis3 frame, double angleTolerance,
                                       double distanceTolerance);

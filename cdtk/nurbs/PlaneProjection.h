// Points carried onto a plane along a wall that leans. The curves are CDtk3d_CNurbs's business.
#pragma once

#include <optional>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

// The point of a curve, with its tangent, on the plane normal . P + constant = 0. It goes along the
// unit normal, turned by the angle about the tangent's part in the plane. The tangent that comes
// back lies in the plane and has the sense of the given one. Nothing when that way doesn't meet the
// plane.
std::optional<Dtk_Axis> CDtkTools_ProjectPointTilted(const Dtk_Axis& tangent, const Dtk_dir& normal,
                                                     double constant, double angle);

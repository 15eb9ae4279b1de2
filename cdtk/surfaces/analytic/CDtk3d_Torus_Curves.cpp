// Curves on a torus, and its outline.
#include <cmath>
#include <utility>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/surfaces/analytic/CDtk3d_Torus.h"

using namespace cdtk;

std::unique_ptr<CDtk3d_Curve> CDtk3d_Torus::IsoCurve(Along fixed, double value, double from,
                                                     double to) const {
  if (fixed == kU) return Parallel(kU, value, from, to);
  // The meridian is centred on the tube's centre at this v, which lies m_major away from the
  // torus's centre.
  return Meridian(Centre() + m_major * SpokesAt(value).outwards, value, from, to);
}

CDtk3d_Torus::Curves CDtk3d_Torus::Outline(const Dtk_Plane& plane, bool keepRange,
                                           double tolerance) const {
  const double tube = std::abs(TubeRadius());
  const Dtk_dir& axis = m_position.Z;
  Curves outline;
  // The sine of the tilt is multiplied by the tube's radius to compare a length with the
  // tolerance. The second case does the same with the cosine.
  if (CrossNorm(plane.normal, axis) * tube < tolerance) {
    for (const double radius : {m_major + tube, m_major - tube}) {
      // When the tube just touches the axis, the inner circle shrinks to a point and is left out.
      if (std::abs(radius) <= tolerance) continue;
      const double halfTurn = radius < 0 ? kPi : 0;
      const Dtk_Range angles{Range(kV).min + halfTurn, Range(kV).max + halfTurn};
      outline.push_back(
          OutlineCircle(plane, radius, keepRange ? std::optional(angles) : std::nullopt));
    }
  } else if (std::abs(plane.normal.DotProduct(axis)) * tube < tolerance) {
    const Dtk_pnt middle = Centre().ProjectOnPlane(plane).point;
    const Dtk_dir aside = axis.CrossProduct(plane.normal), toTube = m_major * aside;
    // The lines join the two circles at their lowest and highest points. If R is 0 their ends
    // coincide, so a missing line has to be allowed for. This view ignores keepRange.
    for (const Dtk_pnt& level : {middle - tube * axis, middle + tube * axis}) {
      if (auto line = CDtk3d_Line::Through(level - toTube, level + toTube))
        outline.push_back(std::move(line));
    }
    for (const Dtk_pnt& centre : {middle + toTube, middle - toTube})
      outline.push_back(std::make_unique<CDtk3d_Circle>(tube, centre, aside, axis));
  }
  return outline;
}

// Curves on a cone, and its outline.
#include <cmath>

#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cone.h"
#include "cdtk/surfaces/analytic/StraightPCurves.h"

using namespace cdtk;

namespace {

// Inverts both ends of the line and joins them by a straight line in (u, v). Null means that the
// ends don't fit one generator within the precision, and ProjectCurve then takes the generic way.
std::unique_ptr<CDtk2d_Line> GeneratorPCurve(const CDtk3d_Cone& cone, const CDtk3d_Curve& line,
                                             double precision) {
  PCurveEnds ends(cone, line);
  // Every u gives the same point at the apex, so the u inverted there tells nothing about the
  // line. The other end's u stands in for it.
  if (Distance(line.StartPoint(), cone.GetApex()) < precision) {
    ends.start.x = ends.end.x;
  } else if (Distance(line.EndPoint(), cone.GetApex()) < precision) {
    ends.end.x = ends.start.x;
  }
  ends.MeetAcrossSeam(kU);
  if (std::abs(ends.end.x - ends.start.x) >= precision) return nullptr;
  ends.Level(kU);
  return ends.AreOnCurve(precision) ? ends.MakeLine() : nullptr;
}

std::unique_ptr<CDtk2d_Line> ParallelPCurve(const CDtk3d_Cone& cone, const CDtk3d_Circle& circle,
                                            double precision) {
  PCurveEnds ends(cone, circle);
  ends.FollowCircle(kU, circle);
  // A closed circle leaves here, so the lift and the check below apply to arcs alone.
  if (circle.IsClosed()) return CDtk2d_Line::Through(ends.start, ends.end);
  ends.Level(kV);
  ends.LiftEndAboveZero(kU, precision);
  return ends.AreOnCurve(precision) ? ends.MakeLine() : nullptr;
}

}  // namespace

std::unique_ptr<CDtk3d_Curve> CDtk3d_Cone::IsoCurve(Along fixed, double value, double from,
                                                    double to) const {
  constexpr double kLeastRadius = 1e-6;
  if (fixed == kU) return StraightIsoCurve(kU, value, from, to);
  // Close to the apex the circle shrinks to a point: with a radius below kLeastRadius the result
  // is null.
  return Parallel(kV, value, from, to, kLeastRadius);
}

std::unique_ptr<CDtk2d_Curve> CDtk3d_Cone::ProjectCurve(const CDtk3d_Curve& curve, double tolerance,
                                                        double precision) const {
  std::unique_ptr<CDtk2d_Curve> line;
  if (curve.Kind() == CDtk3d_Kind::kLine && curve.IsBounded()) {
    line = GeneratorPCurve(*this, curve, precision);
  } else if (const CDtk3d_Circle* circle = AsParallelOf(*this, curve, precision)) {
    line = ParallelPCurve(*this, *circle, precision);
  }
  return line ? std::move(line) : ProjectCurveGeneric(curve, tolerance, precision);
}

CDtk3d_Cone::Curves CDtk3d_Cone::Outline(const Dtk_Plane& plane, bool, double tolerance) const {
  Curves outline;
  // Only an axis that lies in the plane gets an outline. The dot product is the sine of its tilt:
  // with a Reach of 100 and a tolerance of 0.01, a value of 0.0001 or more leaves the list empty.
  if (std::abs(plane.normal.DotProduct(m_position.Z)) * Reach(tolerance) >= tolerance)
    return outline;
  for (const double angle : {-m_halfAngle, m_halfAngle}) {
    outline.push_back(std::make_unique<CDtk3d_Line>(GetApex().ProjectOnPlane(plane).point,
                                                    m_position.Z.Rotate(plane.normal, angle)));
  }
  return outline;
}

/*
 * Turns a curve that runs along a parameter into a straight segment in (u, v) by correcting its
 * two end points, without sampling it. The constructor inverts the ends, and the callers then
 * level the fixed parameter, unwrap the other, and check the result before MakeLine. PCurveEnds
 * refers to the surface and the curve, so both have to outlive it.
 */
#include "cdtk/surfaces/analytic/StraightPCurves.h"

#include <cmath>

using namespace cdtk;

PCurveEnds::PCurveEnds(const CDtk3d_PlacedSurf& surface, const CDtk3d_Curve& curve)
    : start(surface.ParamOfPoint(curve.StartPoint())),
      end(surface.ParamOfPoint(curve.EndPoint())),
      m_surface(surface),
      m_curve(curve) {}

void PCurveEnds::Level(Along along, double value) {
  Coordinate(start, along) = Coordinate(end, along) = value;
}

void PCurveEnds::Level(Along along) {
  Level(along, (Coordinate(start, along) + Coordinate(end, along)) / 2);
}

void PCurveEnds::MeetAcrossSeam(Along along) {
  const double period = m_surface.Range(along).period;
  double &from = Coordinate(start, along), &to = Coordinate(end, along);
  // With the period 2 pi, ends at 0.1 and 6.2 become 0.1 and -0.08.
  if (std::abs(to - from) > period / 2) (from > to ? from : to) -= period;
}

void PCurveEnds::FollowCircle(Along along, const CDtk3d_Circle& circle) {
  const double period = m_surface.Range(along).period;
  const bool rises = circle.Position().Z.DotProduct(m_surface.Position().Z) >= 0;
  // A closed circle's ends may have been inverted to opposite sides of the seam. Making them equal
  // first leaves them exactly one period apart below.
  if (circle.IsClosed()) end = start;
  double &lower = Coordinate(rises ? start : end, along),
         &upper = Coordinate(rises ? end : start, along);
  if (circle.IsClosed()) {
    upper += period;
  } else if (lower > upper) {
    // A rising arc from 6 to 0.5 crosses the seam, and its start becomes -0.28.
    lower -= period;
  }
}

void PCurveEnds::LiftEndAboveZero(Along along, double tolerance) {
  if (Coordinate(end, along) >= tolerance) return;
  for (Dtk_2dpnt* uv : {&start, &end}) Coordinate(*uv, along) += m_surface.Range(along).period;
}

bool PCurveEnds::AreOnCurve(double tolerance) const {
  // Levelling and shifting have changed the parameters, so the points are evaluated afresh and
  // compared in space.
  return Distance(m_surface.PointAt(start), m_curve.StartPoint()) < tolerance &&
         Distance(m_surface.PointAt(end), m_curve.EndPoint()) < tolerance;
}

std::unique_ptr<CDtk2d_Line> PCurveEnds::MakeLine() const {
  auto line = CDtk2d_Line::Through(start, end);
  if (line) line->SetPeriods(m_surface.GetPeriods());
  return line;
}

const CDtk3d_Circle* AsParallelOf(const CDtk3d_PlacedSurf& surface, const CDtk3d_Curve& curve,
                                  double tolerance) {
  const auto* circle = curve.As<CDtk3d_Circle>();
  const bool isParallel =
      circle && circle->IsAxisAlong(surface.Position().Z, tolerance) &&
      Distance(circle->Centre(), circle->Centre().ProjectOnLine(surface.Axis())) < tolerance;
  return isParallel ? circle : nullptr;
}

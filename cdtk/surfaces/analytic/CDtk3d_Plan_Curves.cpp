// Curves between space and a plane's (u, v).
#include <algorithm>
#include <cmath>
#include <utility>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves/CurveSampling.h"
#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Hermite.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/curves2d/CDtk2d_Polygon.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/nurbs/fit/ApproximatePoints.h"
#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"

using namespace cdtk;

namespace {

using Points = std::span<const Dtk_2dpnt>;

// --- Into the plane ---

bool IsNear(const CDtk3d_Plan& plane, const Dtk_pnt& point) {
  constexpr double kFarFromPlane = 2;
  return std::abs(point.ProjectOnPlane(plane.AsPlane()).distance) < kFarFromPlane;
}

// A bounded line is projected by its ends, which keeps its extent. Otherwise, or when no segment
// can be made from the two images, the line is rebuilt from its point at 0 and its direction, and
// here the distance to the plane counts.
std::unique_ptr<CDtk2d_Curve> ProjectLine(const CDtk3d_Plan& plane, const CDtk3d_Line& line,
                                          double precision) {
  // Such a line would shrink to a point.
  if (line.IsParallelToAxis(plane.Axis(), precision)) return nullptr;
  if (line.IsBounded()) {
    if (auto segment = CDtk2d_Line::Through(plane.ParamOfPoint(line.StartPoint()),
                                            plane.ParamOfPoint(line.EndPoint())))
      return segment;
  }
  const Dtk_pnt origin = line.PointAt(0);
  if (!IsNear(plane, origin)) return nullptr;
  // The part of the direction along the normal is dropped: (0.6, 0, 0.8) in the plane's frame is
  // passed on as (0.6, 0).
  return std::make_unique<CDtk2d_Line>(plane.ParamOfPoint(origin),
                                       Dtk_2ddir(line.Direction().DotProduct(plane.Position().X),
                                                 line.Direction().DotProduct(plane.Position().Y)));
}

// Needs a circle whose axis runs along the plane's normal, since the image is again built as a
// circle. The sense is taken as seen from the tip of the plane's Z, so opposed axes give a
// clockwise image.
std::unique_ptr<CDtk2d_Curve> ProjectParallelCircle(const CDtk3d_Plan& plane,
                                                    const CDtk3d_Circle& circle) {
  auto image = std::make_unique<CDtk2d_Circle>(CDtk2d_Circle::Arc{
      .centre = plane.ParamOfPoint(circle.Centre()),
      .start = plane.ParamOfPoint(circle.StartPoint()),
      .end = plane.ParamOfPoint(circle.EndPoint()),
      .counterClockwise = circle.Position().Z.DotProduct(plane.Position().Z) > 0});
  // The ends of an open arc can project so close together that the image counts as closed. The
  // length of the original range then restores the arc.
  if (image->IsClosed() && !circle.IsClosed())
    image->SetRange(image->Start(), image->Start() + circle.Range().Length());
  return image;
}

// Null for an offset that leaves the plane.
std::unique_ptr<CDtk2d_Curve> ProjectAsNurbs(const CDtk3d_Plan& plane, const CDtk3d_Curve& curve) {
  const CDtk3d_CNurbs::Ptr nurbs = CDtk3d_CNurbs::FromCurve(curve);
  if (!nurbs) return nullptr;
  // Tested by the cross product, so an offset direction opposite to the normal is accepted too.
  if (nurbs->HasOffset() && CrossNorm(nurbs->OffsetDirection(), plane.Position().Z) > kTolerance)
    return nullptr;
  const auto [origin, axes] = plane.GetPlacement();
  // The inverse of Placed: first the origin is taken away, then the transposed axes, which undo
  // the rotation, turn the curve. After that x and y are u and v, and z is the height above the
  // plane.
  nurbs->Move(origin, {});
  nurbs->Transform(axes.Transposed());
  return nurbs->Make2d();
}

// --- Into space ---

// From the plane z = 0.
CDtk3d_CNurbs::Ptr Placed(const CDtk3d_Plan& plane, CDtk3d_CNurbs::Ptr curve) {
  const auto [origin, axes] = plane.GetPlacement();
  // Turn first, then move; the other way round the origin would be rotated as well. A point (2, 1,
  // 0) becomes 2 X + Y and then gets the origin added.
  curve->Transform(axes);
  curve->Move({}, origin);
  return curve;
}

CDtk3d_CNurbs::Ptr NurbsInSpace(const CDtk3d_Plan& plane, const CDtk2d_CNurbs* pcurve) {
  // Lets callers hand on the result of a conversion without testing it first.
  if (!pcurve) return nullptr;
  auto curve = std::make_unique<CDtk3d_CNurbs>();
  curve->InitFrom2d(*pcurve);
  return Placed(plane, std::move(curve));
}

std::unique_ptr<CDtk3d_Curve> LineInSpace(const CDtk3d_Plan& plane, const CDtk2d_Line& line) {
  const Dtk_2ddir& way = line.Direction();
  auto image = std::make_unique<CDtk3d_Line>(
      plane.PointAt(line.PointAt(0)), way.x * plane.Position().X + way.y * plane.Position().Y);
  // X and Y are perpendicular unit vectors, so the direction keeps its length and the 2D range can
  // be taken over unchanged.
  image->SetRange(line.Start(), line.End());
  return image;
}

std::unique_ptr<CDtk3d_Curve> ArcInSpace(const CDtk3d_Plan& plane, const CDtk2d_Circle::Arc& arc) {
  const Dtk_dir& normal = plane.Position().Z;
  // The normal carries the sense of the arc: a clockwise one is described as counterclockwise
  // about -Z.
  return std::make_unique<CDtk3d_Circle>(
      CDtk3d_Circle::Arc{plane.PointAt(arc.centre), plane.PointAt(arc.start),
                         plane.PointAt(arc.end), arc.counterClockwise ? normal : -normal});
}

// --- The shape of a list of points ---

std::vector<Dtk_2dpnt> NodesOf(const CDtk2d_Curve& pcurve) {
  constexpr int kFewestHermiteNodes = 5;
  const CDtk2d_NodeCurve* curve = pcurve.As<CDtk2d_Polygon>();
  // A Hermite curve with fewer nodes yields an empty list, which makes MakeCurveFromPointList
  // return null and leaves the curve to the direct conversion in Make3dCurve.
  if (!curve && pcurve.GetPointCount() >= kFewestHermiteNodes) curve = pcurve.As<CDtk2d_Hermite>();
  std::vector<Dtk_2dpnt> points;
  if (!curve) return points;
  for (const CDtk2d_NodeCurve::Node& node : curve->Nodes()) points.push_back(node.point);
  return points;
}

// In the sense of the turn, without a step back, and not past the start.
bool GoesRoundOnce(Points points, const Dtk_2dpnt& centre, double turn) {
  double swept = 0;
  for (size_t i = 1; i < points.size(); ++i) {
    const Dtk_2ddir from = points[i - 1] - centre, to = points[i] - centre;
    // The signed angle lies within half a turn either way, so a step of 200 degrees reads as -160
    // and is refused as a step back.
    const double angle = std::atan2(from.CrossProduct(to), from.DotProduct(to));
    const double step = turn < 0 ? -angle : angle;
    if (step < -kTolerance) return false;
    swept += step;
  }
  // Four quarter steps back to the start pass; a fifth makes 450 degrees and fails.
  return swept <= kTwoPi + kTolerance;
}

// The circle through the first point and the two others, if all points lie on it.
std::optional<CDtk2d_Circle::Arc> ArcThrough(Points points, const Dtk_2dpnt& middle,
                                             const Dtk_2dpnt& last) {
  constexpr size_t kFewestPoints = 8;
  constexpr double kTooFlat = 100;  // radii for each length of the chord
  if (points.size() < kFewestPoints) return std::nullopt;
  const Dtk_2ddir a = middle - points[0], b = last - points[0];
  const double turn = a.CrossProduct(b);
  // The centre of the circle through three points, relative to the first. The caller has ruled out
  // three in line, so turn isn't zero. For (0,0), (1,1) and (2,0), turn is -2, the centre is
  // (1,0), the radius 1 and the arc clockwise.
  const Dtk_2ddir toCentre = (b.SquareNorm() * a - a.SquareNorm() * b).Normal() / (2 * turn);
  const Dtk_2dpnt centre = points[0] + toCentre;
  const double radius = toCentre.Norm();
  const auto isOnCircle = [&](const Dtk_2dpnt& point) {
    return std::abs(Distance(point, centre) - radius) <= kTolerance;
  };
  if (radius > kTooFlat * a.Norm() || !std::ranges::all_of(points, isOnCircle) ||
      !GoesRoundOnce(points, centre, turn)) {
    return std::nullopt;
  }
  // The ends come from the whole list, so a closed one starts and ends in the same place, unlike
  // the three points used for the centre.
  return CDtk2d_Circle::Arc{centre, points.front(), points.back(), turn > 0};
}

// Of three points or more.
std::unique_ptr<CDtk3d_Curve> LineOrArcThrough(const CDtk3d_Plan& plane, Points points) {
  const bool isClosed = Distance(points.front(), points.back()) < kTolerance;
  // In a closed list the last node repeats the first and gives no direction, so the one before it
  // is used: of 9 nodes, numbers 7 and 3 are tested, counted from 0. A closed list of three makes
  // middle the first point and ends in null below.
  const size_t last = points.size() - (isClosed ? 2 : 1);
  const Dtk_2dpnt& middle = points[last / 2];
  Dtk_2ddir setOut = middle - points[0];
  const Dtk_2ddir onward = points[last] - middle;
  // With setOut at unit length, the products below measure distances from the line and along it.
  if (setOut.Normalize() < kTolerance || onward.Norm() < kTolerance) return nullptr;
  if (CrossNorm(setOut, onward) >= kTolerance) {
    const auto arc = ArcThrough(points, middle, points[last]);
    return arc ? ArcInSpace(plane, *arc) : nullptr;
  }
  const auto isOnLine = [&](const Dtk_2dpnt& point) {
    return CrossNorm(setOut, point - points[0]) <= kTolerance;
  };
  // A line between the end points would lose any doubling back, so nodes at 0, 2, 1, 3 are left to
  // the fit.
  const auto runsBack = [&](const Dtk_2dpnt& point, const Dtk_2dpnt& next) {
    return setOut.DotProduct(next - point) < -kTolerance;
  };
  if (!std::ranges::all_of(points, isOnLine) ||
      std::ranges::adjacent_find(points, runsBack) != points.end()) {
    return nullptr;
  }
  return CDtk3d_Line::Through(plane.PointAt(points.front()), plane.PointAt(points.back()));
}

// In the plane z = 0.
CDtk3d_CNurbs::Ptr Approximate(Points points) {
  constexpr double kClosingGap = 1e-4, kLargestError = 0.02;
  std::vector<Dtk_pnt> flat = InSpace(std::vector(points.begin(), points.end()));
  // A tiny gap is closed by moving both ends to their midpoint, so that the fit gets a closed
  // list. Needs at least one point.
  if (Distance(flat.front(), flat.back()) < kClosingGap)
    flat.front() = flat.back() = Midpoint(flat.front(), flat.back());
  CDtk_Approximation fit = CDtk_ApproximatePoints(flat);
  return fit.maxError <= kLargestError ? std::move(fit.curve) : nullptr;
}

}  // namespace

std::unique_ptr<CDtk2d_Curve> CDtk3d_Plan::ProjectCurve(const CDtk3d_Curve& curve, double tolerance,
                                                        double precision) const {
  // The order matters: a line's answer is final even when null, while a circle that is tilted or
  // too far away goes on to the NURBS conversion. The generic projection is the last resort.
  if (const auto* line = curve.As<CDtk3d_Line>()) return ProjectLine(*this, *line, precision);
  const auto* circle = curve.As<CDtk3d_Circle>();
  if (circle && circle->IsAxisAlong(m_position.Z, precision) && IsNear(*this, circle->Centre()))
    return ProjectParallelCircle(*this, *circle);

  std::unique_ptr<CDtk2d_Curve> image = ProjectAsNurbs(*this, curve);
  if (!image) return ProjectCurveGeneric(curve, tolerance, precision);
  if (curve.Kind() == CDtk3d_Kind::kCNurbs) {
    const auto samples = std::ssize(curve.Discretize(curve.Start(), curve.End(), tolerance).points);
    // The image gets at least as many samples as the curve has chords at this tolerance; 9 points
    // make 8. The count is raised, not lowered.
    image->SetSampleCount(std::max(image->SampleCount(), static_cast<int>(samples) - 1));
  }
  return image;
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_Plan::Make3dCurve(const CDtk2d_Curve& pcurve, double) const {
  if (const auto* line = pcurve.As<CDtk2d_Line>()) return LineInSpace(*this, *line);
  if (const auto* circle = pcurve.As<CDtk2d_Circle>()) {
    const CDtk2d_Axis2& frame = circle->Position();
    // A left-handed frame runs clockwise, which the sign of the cross product tells.
    return ArcInSpace(*this, {circle->Centre(), circle->StartPoint(), circle->EndPoint(),
                              frame.X.CrossProduct(frame.Y) >= 0});
  }
  if (const auto* nurbs = pcurve.As<CDtk2d_CNurbs>()) return NurbsInSpace(*this, nurbs);
  if (auto throughNodes = MakeCurveFromPointList(pcurve)) return throughNodes;
  const auto* hermite = pcurve.As<CDtk2d_Hermite>();
  // The converted curve lives until the end of this statement, so NurbsInSpace must not keep the
  // pointer.
  return hermite ? NurbsInSpace(*this, CDtk2d_CNurbs::FromHermite(*hermite).get()) : nullptr;
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_Plan::MakeCurveFromPointList(
    const CDtk2d_Curve& pcurve) const {
  const std::vector<Dtk_2dpnt> points = NodesOf(pcurve);
  if (points.size() < 2) return nullptr;
  if (points.size() == 2) return CDtk3d_Line::Through(PointAt(points[0]), PointAt(points[1]));
  if (auto simple = LineOrArcThrough(*this, points)) return simple;
  return FitNurbsThroughPoints(points);
}

CDtk3d_CNurbs::Ptr CDtk3d_Plan::FitNurbsThroughPoints(Points points) const {
  constexpr size_t kFewestToApproximate = 6, kTooManyToPass = 50;
  constexpr int kCubic = 4;
  // Fewer than six points go straight to interpolation, as do 6 to 49 whose approximation misses
  // the limit. With poles, the curve needn't pass through the inner points.
  if (points.size() >= kFewestToApproximate) {
    if (auto fit = Approximate(points)) return Placed(*this, std::move(fit));
  }
  const std::vector list(points.begin(), points.end());
  const CDtk2d_CNurbs::Ptr pcurve = points.size() < kTooManyToPass
                                        ? CDtk2d_CNurbs::Interpolate(list, kCubic)
                                        : CDtk2d_CNurbs::FromPoles(kCubic, list);
  return NurbsInSpace(*this, pcurve.get());
}

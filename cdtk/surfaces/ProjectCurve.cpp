#include "cdtk/surfaces/ProjectCurve.h"

#include <algorithm>

#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"

namespace cdtk::projection {

Foot Task::FootOf(const Dtk_pnt& point, std::optional<Dtk_2dpnt> start) const {
  const auto [at, accepted] = surface.InvertPoint(point, start, kTolerance, 0);
  return {at.uv, at.P, Distance(at.P, point), accepted};
}

double Task::LargestDistance() const {
  constexpr double kNoOffset = 1e-8, kOnFreeForm = 1, kElsewhere = 10;
  const bool bare = std::abs(surface.OffsetDistance()) < kNoOffset;
  return bare && !surface.IsAnalytic() ? kOnFreeForm : kElsewhere;
}

Dtk_2dpnt Task::Settled(const Dtk_2dpnt& uv, double snap) const {
  return surface.SnapUVToRangeEnds(surface.FoldSurfPointIntoBounds(uv, kTolerance), snap);
}

CDtk3d_Samples Task::EvenSamples(int intervals) const {
  CDtk3d_Samples samples;
  for (int i = 0; i <= intervals; ++i) {
    samples.params.push_back(std::lerp(curve.Start(), curve.End(), 1.0 * i / intervals));
    samples.points.push_back(curve.PointAt(samples.params.back()));
  }
  return samples;
}

bool Task::IsRuledOrNurbs() const {
  return surface.Kind() == CDtk3d_Kind::kSRuled || surface.Kind() == CDtk3d_Kind::kSNurbs;
}

std::unique_ptr<CDtk2d_Curve> LineBetweenExtremes(std::span<const Dtk_2dpnt> points, Along along,
                                                  double margin) {
  if (points.size() == 2) return CDtk2d_Line::Through(points[0], points[1]);
  size_t least = 0, most = 0;
  for (size_t i = 1; i < points.size(); ++i) {
    const double value = Coordinate(points[i], along);
    if (value < Coordinate(points[least], along) - margin)
      least = i;
    else if (value > Coordinate(points[most], along) + margin)
      most = i;
  }
  return CDtk2d_Line::Through(points[std::min(least, most)], points[std::max(least, most)]);
}

}  // namespace cdtk::projection

using namespace cdtk::projection;

namespace {

// The inner knots at which the derivative jumps.
std::vector<double> CornersOf(const CDtk3d_Curve& curve) {
  constexpr double kBeside = 1e-9, kJump = 0.01;  // of the range; of the derivative
  std::vector<double> corners;
  const auto* nurbs = curve.As<CDtk3d_CNurbs>();
  if (!nurbs) return corners;
  const double step = kBeside * curve.Range().Length();
  for (const double knot : ToDistinctKnots(nurbs->GetKnots()).values) {
    if (knot - step <= curve.Start() || knot + step >= curve.End()) continue;
    const Dtk_dir before = curve.DerivativeAt(knot - step),
                  behind = curve.DerivativeAt(knot + step);
    if ((behind - before).Norm() > kJump * before.Norm()) corners.push_back(knot);
  }
  return corners;
}

// For a cubic with the curve's parameters: at the corners, and halfway between the nodes.
double LargestMiss(const Task& task, const CDtk2d_Curve& cubic, const Nodes& nodes,
                   std::vector<double> places) {
  for (size_t i = 1; i < nodes.size(); ++i) places.push_back((nodes[i - 1].t + nodes[i].t) / 2);
  double largest = 0;
  for (const double t : places) {
    const Dtk_2dpnt uv = cubic.PointAt(t);
    const Foot foot = task.FootOf(task.curve.PointAt(t), uv);
    largest = std::max(largest, cdtk::Distance(task.surface.PointAt(uv), foot.point));
  }
  return largest;
}

// With one heading at each node a cubic cuts corners, and swings out beside them.
std::unique_ptr<CDtk2d_Curve> WithCorners(const Task& task, const Nodes& nodes,
                                          std::unique_ptr<CDtk2d_Curve> pcurve) {
  if (!pcurve || pcurve->Kind() != CDtk2d_Kind::kCNurbs) return pcurve;
  const std::vector<double> corners = CornersOf(task.curve);
  const double miss = corners.empty() ? 0 : LargestMiss(task, *pcurve, nodes, corners);
  if (miss <= task.tolerance) return pcurve;
  auto second = BuildLegByLeg(task, corners, pcurve->StartPoint());
  return std::move(second && LargestMiss(task, *second, nodes, corners) < miss ? second : pcurve);
}

}  // namespace

std::unique_ptr<CDtk2d_Curve> CDtk3d_Surf::ProjectCurve(const CDtk3d_Curve& curve, double tolerance,
                                                        double precision) const {
  return ProjectCurveGeneric(curve, tolerance, precision);
}

std::unique_ptr<CDtk2d_Curve> CDtk3d_Surf::ProjectCurveGeneric(const CDtk3d_Curve& curve,
                                                               double tolerance,
                                                               double precision) const {
  if (auto pcurve = ProjectCurveByMarching(curve, tolerance, precision)) return pcurve;
  if (HasDegenerateBoundary() || !curve.HasFiniteRange()) return nullptr;
  return PolygonOfFeet({*this, curve, tolerance, precision});
}

std::unique_ptr<CDtk2d_Curve> CDtk3d_Surf::ProjectCurveByMarching(const CDtk3d_Curve& curve,
                                                                  double tolerance,
                                                                  double precision) const {
  constexpr double kCoarsestPrecision = 1e-4;
  if (!curve.HasFiniteRange()) return nullptr;
  const Task task{*this, curve, tolerance, std::min(precision, kCoarsestPrecision)};
  const Nodes marched = March(task);
  if (marched.size() < 2) return nullptr;
  const Nodes nodes = Refined(task, marched);
  return WithCorners(task, nodes, BuildPCurve(task, nodes));
}

// Exact lines in place of pcurves that nearly run along u or v.
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/surfaces/CDtk3d_Surf.h"

using cdtk::Coordinate;
using cdtk::Distance;

namespace {

// The parameter that a straight pcurve keeps nearly constant.
std::optional<Along> ConstantParameter(const CDtk2d_Curve& pcurve, double straightness) {
  constexpr double kSteepestSlope = 0.001;
  const auto line = pcurve.IsBounded() ? pcurve.IsStraight(straightness) : std::nullopt;
  for (const Along along : kBothDirections) {
    if (line && std::abs(Coordinate(line->direction, along)) <= kSteepestSlope) return along;
  }
  return std::nullopt;
}

std::unique_ptr<CDtk2d_Line> LineWithSameImage(const CDtk3d_Surf& surface,
                                               const CDtk2d_Curve& pcurve, const Dtk_2dpnt& from,
                                               const Dtk_2dpnt& to, double tolerance) {
  constexpr int kSteps = 49;
  auto line = CDtk2d_Line::Through(from, to);
  for (int step = 0; line && step <= kSteps; ++step) {
    const Dtk_2dpnt uv =
        pcurve.PointAt(std::lerp(pcurve.Start(), pcurve.End(), 1.0 * step / kSteps));
    const Dtk_2dpnt foot = line->PointAt(line->ParamOfPoint(uv));
    if (Distance(surface.PointAt(uv), surface.PointAt(foot)) > tolerance) return nullptr;
  }
  return line;
}

Dtk_2dpnt OnSeams(const CDtk3d_Surf& surface, Dtk_2dpnt uv, double tolerance) {
  constexpr double kNearSeam = 0.001;
  const Dtk_pnt point = surface.PointAt(uv);
  for (const Along along : kBothDirections) {
    const CDtk3d_ParamRange& range = surface.Range(along);
    if (!range.HasSeam()) continue;
    for (const double bound : {range.boundMin, range.boundMax}) {
      if (std::abs(Coordinate(uv, along) - bound) >= kNearSeam) continue;
      const Dtk_2dpnt moved = cdtk::Uv(along, bound, Coordinate(uv, Across(along)));
      if (Distance(surface.PointAt(moved), point) <= tolerance) uv = moved;
    }
  }
  return uv;
}

}  // namespace

std::unique_ptr<CDtk2d_Line> CDtk3d_Surf::MakeIsoLinePCurve(const CDtk2d_Curve& pcurve,
                                                            double tolerance) const {
  constexpr double kStraightness = 1e-4;
  const auto constant = ConstantParameter(pcurve, kStraightness);
  if (!constant) return nullptr;
  Dtk_2dpnt from = pcurve.StartPoint(), to = pcurve.EndPoint();
  double &first = Coordinate(from, *constant), &last = Coordinate(to, *constant);
  first = last = (first + last) / 2;
  return LineWithSameImage(*this, pcurve, from, to, tolerance);
}

std::unique_ptr<CDtk2d_Line> CDtk3d_Surf::MakeIsoLinePCurveAtSeam(const CDtk2d_Curve& pcurve,
                                                                  double tolerance) const {
  constexpr double kStraightness = 0.001;
  if (!ConstantParameter(pcurve, kStraightness)) return nullptr;
  return LineWithSameImage(*this, pcurve, OnSeams(*this, pcurve.StartPoint(), tolerance),
                           OnSeams(*this, pcurve.EndPoint(), tolerance), tolerance);
}

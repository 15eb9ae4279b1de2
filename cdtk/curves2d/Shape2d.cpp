// Whether a curve in the plane is straight, and whether it runs along a line of constant u or v.
#include <algorithm>
#include <cmath>

#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"

namespace {

using cdtk::kTolerance;

constexpr double kStraightEnough = 1e-4;  // how far the poles of a line may lie beside it, at most

}  // namespace

std::optional<Dtk_2dAxis> CDtk2d_Curve::IsStraight(double tolerance) const {
  if (const auto* line = As<CDtk2d_Line>()) return Dtk_2dAxis{PointAt(0), line->Direction()};
  const auto* nurbs = As<CDtk2d_CNurbs>();
  return nurbs ? nurbs->IsStraight(tolerance) : std::nullopt;
}

std::unique_ptr<CDtk2d_Line> CDtk2d_Curve::MakeLineIfStraight(double tolerance) const {
  if (!As<CDtk2d_CNurbs>() || !IsStraight(std::clamp(tolerance, kTolerance, kStraightEnough)))
    return nullptr;
  std::unique_ptr<CDtk2d_Line> line = CDtk2d_Line::Through(StartPoint(), EndPoint());
  if (line) line->SetPeriods(m_periods);
  return line;
}

std::optional<CDtk2d_Curve::IsoLine> CDtk2d_Curve::IsIsoLine() const {
  if (!As<CDtk2d_Line>() || !IsBounded()) return std::nullopt;
  const Dtk_2dpnt from = StartPoint(), to = EndPoint();
  if (std::abs(from.x - to.x) < kTolerance) return IsoLine{true, from.x, from.y, to.y};
  if (std::abs(from.y - to.y) < kTolerance) return IsoLine{false, from.y, from.x, to.x};
  return std::nullopt;
}

bool CDtk2d_Curve::IsOnIsoBoundary(bool constantU, double a, double b) const {
  const int axis = constantU ? 0 : 1;
  const std::optional<Dtk_2dAxis> line = IsStraight(kStraightEnough);
  if (!line || std::abs(cdtk::Coordinate(line->direction, axis)) > kTolerance) return false;
  const double period = cdtk::Coordinate(m_periods, axis);
  const auto runsAt = [&](double value) {
    const double apart = cdtk::Coordinate(line->point, axis) - value;
    return std::abs(period > 0 ? std::remainder(apart, period) : apart) < kTolerance;
  };
  return runsAt(a) || runsAt(b);
}

// Edits of single poles, and of the poles near an end.
#include "sources/tslib/curves/CurveSupport.h"
#include "sources/tslib/curves/HermiteSpans.h"

using enum IwStatus;

namespace {

// Positions count inward from the chosen end, so the edits below serve both ends with the same
// loops. With five poles, position 1 is index 1 from the start and index 3 from the other end. The
// position must be below the pole count, or the unsigned subtraction wraps round.
size_t IndexFrom(const gw_curve& record, IwEnd end, size_t position) {
  return end == IwEnd::kStart ? position : PointCount(record) - 1 - position;
}

// How much of a move each pole of the run takes: all, or less the farther along the polygon it is.
std::vector<double> SharesOf(const gw_curve& record, const IwPoleRun& run, size_t offset) {
  // An offset past the last pole is cut to the pole count. That leaves no shares, so the caller's
  // loop moves nothing.
  const size_t there = PointCount(record) - std::min(offset, PointCount(record));
  // A count of zero means all poles from the offset on; a larger count than there are poles is cut
  // down.
  std::vector<double> shares(run.count == 0 ? there : std::min(run.count, there));
  const auto pole = [&](size_t k) { return record.Point(IndexFrom(record, run.end, offset + k)); };
  double length = 0;
  // Until the next loop, each share holds the length along the polygon from the first pole of the
  // run. Legs of 2 and 6 give 0, 2 and 8, which become the ratios 0, 0.25 and 1.
  for (size_t k = 1; k < shares.size(); ++k) shares[k] = length += pole(k).DistanceTo(pole(k - 1));
  for (double& share : shares) {
    // When all poles of the run coincide the length is zero, and they move as one instead of
    // dividing by it.
    share = run.fallsOff && length > 0 ? IwBlendWeight(share / length, IwBlendKind::kCosine) : 1;
  }
  return shares;
}

// From the end pole into the curve.
IwLine3d EndLeg(const gw_curve& record, IwEnd end) {
  // Needs at least two poles, since it reads positions 0 and 1.
  return IwSegment{record.Point(IndexFrom(record, end, 0)), record.Point(IndexFrom(record, end, 1))}
      .Line();
}

// The turn about the leg's start that gives it the direction.
IwTurn TurnOnto(const IwLine3d& leg, const IwVector3d& direction) {
  IwVector3d axis = leg.direction.CrossProduct(direction);
  // The arc tangent of sine and cosine parts needs no unit vectors and stays accurate near 0 and
  // 180 degrees, where an arc cosine would not.
  const double angle = std::atan2(axis.Length(), leg.direction.Dot(direction));
  if (axis.IsZero()) {
    // Parallel vectors give no axis. If they already point the same way, or one of them is zero,
    // no turn is needed or possible; only opposite ones go on to a half turn.
    if (leg.direction.IsZero() || direction.IsZero() || angle < kIwPi / 2) return {};
    axis = (*IwMakeOrthonormalFrame(leg.direction, IwVector3d{0, 0, 1}))[1];  // keeps the plane
  }
  return {{leg.point, axis}, IwDegrees(angle)};
}

}  // namespace

IwStatus IwBSplineCurve::SetControlPoint(IwPoleLayout layout, size_t index, const IwPole& pole) {
  if (!AllowsPoleEdits() || index >= GetControlPointCount()) return kError;
  // The record holds coordinates already multiplied by the weight. In the layout with a separate
  // weight, the point (2, 0, 0) with weight 3 is therefore stored as (6, 0, 0) and 3; in the other
  // layouts the point goes in as given.
  const IwVector3d p = pole.point * (layout == IwPoleLayout::kCartesianAndWeight ? pole.weight : 1);
  const double weight = layout == IwPoleLayout::kCartesian ? 1 : pole.weight;
  Change([&] {
    gw_curve& record = OwnRecord();
    // A planar record takes no z and a polynomial one no weight, so whatever the caller passed for
    // them is dropped here.
    record.SetPole(index,
                   {p.x, p.y, record.planar ? GW_NO_Z : p.z, IsRational() ? weight : GW_NO_WEIGHT});
  });
  return kSuccess;
}

IwStatus IwBSplineCurve::SetEndControlPoint(const IwVector3d& point, IwEnd end,
                                            std::optional<double> weight) {
  // A weight can be set only where the curve already has weights; this edit does not make a
  // polynomial curve rational.
  if (!AllowsPoleEdits() || (weight && !IsRational())) return kError;
  const size_t index = IndexFrom(*GetCurveData(), end, 0);
  // With a weight given, the point counts as multiplied by it already. Without one, the point is a
  // plain position and the pole keeps its present weight.
  if (weight) return SetControlPoint(IwPoleLayout::kWeighted, index, {point, *weight});
  return SetControlPoint(IwPoleLayout::kCartesianAndWeight, index,
                         {point, GetCurveData()->Weight(index)});
}

IwStatus IwBSplineCurve::MoveEndControlPoints(const IwPoleRun& run, size_t offset,
                                              const IwVector3d& shift, const IwTurn& turn) {
  if (!AllowsPoleEdits()) return kError;
  // Worked out before any pole moves, because the shares depend on distances between the poles as
  // they were.
  const std::vector<double> shares = SharesOf(*GetCurveData(), run, offset);
  Change([&] {
    gw_curve& record = OwnRecord();
    for (size_t k = 0; k < shares.size(); ++k) {
      const size_t i = IndexFrom(record, run.end, offset + k);
      // The angle is scaled, not the resulting movement, so a pole with half a share turns through
      // half the angle on its own circle about the axis.
      const auto motion = IwMotionOf({turn.axis, shares[k] * turn.degrees});
      const IwVector3d turned =
          motion ? motion->MapPointToGlobal(record.Point(i)) : record.Point(i);
      // The turn comes first and the shift after it, so the axis is meant in the position before
      // the move.
      record.SetPoint(i, turned + shares[k] * shift);
    }
  });
  return kSuccess;
}

IwStatus IwBSplineCurve::OffsetControlPointsFromAxis(double distance, const IwLine3d& axis) {
  if (!AllowsPoleEdits()) return kError;
  if (axis.direction.IsZero()) return kDegenerate;
  const IwVector3d along = *axis.direction.Unitized();
  Change([&] {
    gw_curve& record = OwnRecord();
    for (size_t i = 0; i < PointCount(record); ++i) {
      // A pole at (3, 4, 7) with the z axis and distance 5 has (3, 4, 0) as its outward part and
      // goes to (6, 8, 7). A pole on the axis has no outward direction and stays.
      const IwVector3d outward = IwPerpendicularComponent(record.Point(i) - axis.point, along);
      if (!outward.IsZero()) record.SetPoint(i, record.Point(i) + distance * *outward.Unitized());
    }
  });
  return kSuccess;
}

IwStatus IwBSplineCurve::ShapeEnd(IwEndShape shape, const IwPoleRun& run,
                                  const std::optional<IwVector3d>& target,
                                  std::span<const IwVector3d> vectors, double lengthFactor) {
  using enum IwEndShape;
  const bool turns = shape == kPerpendicular || shape == kDirection || shape == kTangent;
  if (!AllowsPoleEdits() || (turns && vectors.empty())) return kError;
  // Read afresh at each call, because every move below changes the leg.
  const auto leg = [&] { return EndLeg(*GetCurveData(), run.end); };
  if (target) MoveEndControlPoints(run, 0, *target - leg().point);
  // Relies on the derivative shapes standing next to each other in the enumeration.
  if (shape >= kFirstDerivative && shape <= kThirdDerivative) return IwUnsupportedOperation();
  if (!turns) return kSuccess;

  const IwVector3d& given = vectors.front();
  // The double product is the part of the leg at right angles to the given vector, so the leg
  // stays on its side: given (0, 0, 1) and leg (1, 0, 1), it is (1, 0, 0). For the other shapes
  // the given vector points out of the curve, hence the minus.
  const IwVector3d inward =
      shape == kPerpendicular ? given.CrossProduct(leg().direction).CrossProduct(given) : -given;
  // Starting at position 1 keeps the end pole, which is also the centre of the turn, where it is.
  MoveEndControlPoints(run, 1, {}, TurnOnto(leg(), inward));
  const IwVector3d turned = leg().direction;
  if (shape != kTangent || turned.IsZero()) return kSuccess;
  // The end derivative of a cubic Bézier span is three times its first leg, hence the third: a
  // vector of length 6 with factor 1 asks for a leg of 2. The shift is the difference between the
  // wanted leg and the present one.
  return MoveEndControlPoints(run, 1,
                              *turned.Unitized() * (given.Length() * lengthFactor / 3) - turned);
}

// Two lines in a plane.
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/intersect/plane/Routines.h"

namespace cdtk::in_plane {
namespace {

Dtk_2dpnt ReferencePoint(const CDtk2d_Line& line) {
  return line.IsBounded() ? line.PointAt(line.Range().Middle()) : line.Origin();
}

Outcome IntersectUnbounded(const CDtk2d_Line& a, const CDtk2d_Line& b, double tolerance) {
  const Dtk_2dLineEquation e = a.GetLineEquation(), f = b.GetLineEquation();
  const double determinant = e.a * f.b - f.a * e.b;
  if (std::abs(determinant) >= kTolerance) {
    const Dtk_2dpnt point = Dtk_2dpnt{e.b * f.c - f.b * e.c, f.a * e.c - e.a * f.c} / determinant;
    return OutcomeOf({HitOf({point, a.ParamOfPoint(point)}, {point, b.ParamOfPoint(point)})});
  }
  const double apart = std::abs(b.SignedDistance(a.PointAt(0)));
  return {.status = apart < tolerance ? Status::kOneCarrier : Status::kParallel, .residual = apart};
}

// A short segment's ends have to stay apart.
double ToleranceFor(const CDtk2d_Line& line, double tolerance) {
  constexpr double kLargestShare = 0.1;
  return std::min(tolerance, kLargestShare * line.Range().Length());
}

// A line, with the signed distances of its ends from the other line; kUnbounded without ends.
struct Segment : CurveEnds {
  Segment(const CDtk2d_Line& line, const CDtk2d_Line& other, double reach)
      : CurveEnds(line, reach),
        atStart(line.IsBounded() ? other.SignedDistance(start.point) : kUnbounded),
        atEnd(line.IsBounded() ? other.SignedDistance(end.point) : kUnbounded) {}

  bool LiesOnOther() const { return std::max(std::abs(atStart), std::abs(atEnd)) < tolerance; }
  bool StaysOnOneSide() const {
    return curve.IsBounded() && std::min(std::abs(atStart), std::abs(atEnd)) > tolerance &&
           atStart * atEnd > 0;
  }
  std::optional<Spot> ContactWithOther() const {
    if (std::abs(atStart) < tolerance) return start;
    if (std::abs(atEnd) < tolerance) return end;
    if (!(atStart * atEnd < 0)) return std::nullopt;
    const double t = std::lerp(start.t, end.t, atStart / (atStart - atEnd));
    return Spot{curve.PointAt(t), t};
  }

  double atStart, atEnd;
};

Hits Crossing(const Segment& a, const Segment& b) {
  if (const auto onA = a.ContactWithOther()) {
    if (const auto onB = b.Locate(onA->point)) return {HitAtFirst(*onA, *onB)};
  } else if (const auto onB = b.ContactWithOther()) {
    if (const auto spot = a.Locate(onB->point)) return {HitAtFirst(*onB, *spot).Swapped()};
  }
  return {};
}

}  // namespace

CDtk2d_Line LineNextTo(const CDtk2d_Line& line, const Dtk_2dpnt& target, const Dtk_2ddir& periods) {
  return MovedNextTo(line, ReferencePoint(line), target, periods);
}

Outcome IntersectLineLine(const CurvePair& pair, const CDtk2d_Line& a, const CDtk2d_Line& b) {
  const CDtk2d_Line moved = LineNextTo(b, ReferencePoint(a), a.Periods());
  if (!a.IsBounded() && !b.IsBounded()) return IntersectUnbounded(a, moved, pair.tolerance);

  Segment first(a, moved, ToleranceFor(a, pair.tolerance));
  const Segment second(moved, a, ToleranceFor(b, first.tolerance));
  if (first.StaysOnOneSide() || second.StaysOnOneSide()) return {};
  const bool collinear = (a.IsBounded() ? first : second).LiesOnOther();
  first.tolerance = second.tolerance;

  if (collinear) return {Status::kDone, OverlapEnds(first, second)};
  Hits shared = SharedEnds(first, second);
  return OutcomeOf(shared.empty() ? Crossing(first, second) : std::move(shared));
}

}  // namespace cdtk::in_plane

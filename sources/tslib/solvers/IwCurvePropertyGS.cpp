/*
 * Searches one curve for the places where a property is zero or takes its best value. The walk
 * down the curve's tree drops nodes whose boxes cannot hold an answer and, for angles and axis
 * distances, compares the children to choose the more promising one. A leaf is then searched on
 * its span: as a whole range in the plane, at its sharp ends, from seeds by local solving, and by
 * changes of sign for rates and angles. Record passes what is found to the base class, whose bound
 * the walk tests against. LeastAnglePlane serves both the walk and the leaves.
 */
#include "sources/tslib/solvers/IwCurvePropertyGS.h"

#include "sources/tslib/solvers/FunctionObjects.h"
#include "sources/tslib/solvers/Refinements.h"

namespace {

using enum IwProperty;

constexpr double kLeastGain = 1e-6;         // in the squared angle, for which a box is searched
constexpr double kUnevenFraction = 0.4567;  // of a span: no symmetry puts it into a plane
constexpr int kQuarters = 4;

// Bit k of a corner's number picks the maximum or minimum on axis k: corner 5, binary 101, takes
// the maximum in x and z and the minimum in y.
std::array<IwVector3d, 8> CornersOf(const IwExtent3d& box) {
  std::array<IwVector3d, 8> corners;
  for (size_t i = 0; i < corners.size(); ++i) {
    for (size_t axis = 0; axis < 3; ++axis) {
      corners[i][axis] = (i >> axis & 1 ? box.max : box.min)[axis];
    }
  }
  return corners;
}

// The squared distance is compared, so a point counts as near within the square root of kIwZero,
// not within kIwZero itself.
bool IsNearAxis(const IwReference& axis, const IwVector3d& point) {
  return IwRadialVector(axis, point).LengthSquared() < kIwZero;
}

// The plane through the axis in which an angle is least: all of it, or one half.
class LeastAnglePlane {
 public:
  explicit LeastAnglePlane(const IwPropertyQuestion& question)
      : m_origin(question.reference.point) {
    // With the axis along z and its side along x, kLeastElevation gives the whole plane x = 0.
    // kLeastAngle gives the half y = 0, x >= 0, where the angle is 0, and kLeastSignedAngle the
    // half y = 0, x <= 0, where the angle jumps between pi and -pi.
    const IwReference& axis = question.reference;
    const IwVector3d zero = IwAcrossAxis(axis.side, axis.direction);
    const bool isWhole = question.property == kLeastElevation;
    m_normal = isWhole ? zero : axis.direction.CrossProduct(zero);
    // For the whole plane m_half keeps its default, which has to be the zero vector for IsInHalf
    // to accept both halves.
    if (!isWhole) m_half = question.property == kLeastAngle ? zero : -zero;
    if (question.property == kLeastSignedAngle) m_angle = -kIwPi;
  }

  double SideOf(const IwVector3d& point) const { return (point - m_origin).Dot(m_normal); }
  bool IsInHalf(const IwVector3d& point) const { return (point - m_origin).Dot(m_half) >= 0; }
  double Angle() const { return m_angle; }

  // This may keep a box for nothing but loses none that meets the half plane: a box is convex, so
  // if no corner lies in the half, no point of it does.
  bool MayCut(const std::array<IwVector3d, 8>& corners) const {
    IwExtent1d sides;
    for (const IwVector3d& corner : corners) sides.AddValue(SideOf(corner));
    return sides.Contains(0) &&
           std::ranges::any_of(corners, [&](const IwVector3d& corner) { return IsInHalf(corner); });
  }

 private:
  IwVector3d m_origin, m_normal, m_half;
  double m_angle = 0;
};

// The zeros that show as a change of sign between the quarter points of the range.
template <class Function>
IwFew<double, kQuarters> ChangesOfSign(const Function& function, IwExtent1d range) {
  // A quarter adds at most one zero, so the fixed capacity suffices. Two zeros within one quarter
  // leave the sign as it was and go unseen. An unknown value at a quarter point drops the quarters
  // beside it.
  IwFew<double, kQuarters> changes;
  double start = range.min;
  std::optional<double> before = function(start);
  for (int quarter = 1; quarter <= kQuarters; ++quarter) {
    const double end = range.Evaluate(static_cast<double>(quarter) / kQuarters);
    const std::optional<double> after = function(end);
    // Zero counts as not negative, so a zero on a quarter point is not reported twice: the values
    // -1, 0, 2 give one change and 1, 0, 2 give none.
    if (before && after && (*before < 0) != (*after < 0)) {
      // IwBisect is handed the negative end first, whichever way the function runs.
      changes.Add(*before < 0 ? IwBisect(function, start, end) : IwBisect(function, end, start));
    }
    start = end;
    before = after;
  }
  return changes;
}

// A tangent in the cone can be perpendicular only if the cone's own direction is within
// cone->degrees of 90. With a cone of 20 degrees, a direction at 75 is kept, as 15 <= 20, and one
// at 60 is dropped. Without a usable cone nothing can be ruled out.
bool MayTurnPerpendicular(const IwTreeNode& node, const IwVector3d& direction) {
  const std::optional<IwTangentCone> cone = IwConeOf(node);
  if (!cone || cone->Direction().IsZero() || direction.IsZero()) return true;
  return std::abs(IwDegrees(*cone->Direction().AngleBetween(direction)) - 90) <= cone->degrees;
}

// Both products carry the same factor of lengths, so neither vector need have unit length. The
// absolute value lets a tangent that runs against the direction count as parallel. The tolerance
// is taken in radians.
IwResult<bool> RunsAlong(const IwCurve& curve, double t, const IwPropertyQuestion& question) {
  const IwResult<IwCurveSample> sample = curve.EvaluateSample(t);
  if (!sample) return {sample.status};
  // The arc cosine of a product would be blind below 1e-8.
  const IwVector3d& direction = question.reference.direction;
  return {.value = std::atan2(sample->derivative.CrossProduct(direction).Length(),
                              std::abs(sample->derivative.Dot(direction))) <= question.tolerance};
}

}  // namespace

std::optional<double> IwMeasureAboutAxis(const IwPropertyQuestion& question,
                                         const IwVector3d& point) {
  const IwReference& axis = question.reference;
  const IwVector3d radial = IwRadialVector(axis, point);
  // Zero is a proper distance, so distances leave before the test that refuses points on the axis.
  if (!IwIsAngleProperty(question.property)) return radial.Length();
  if (radial.IsZero()) return std::nullopt;
  const IwVector3d unit = IwUnit(radial);
  if (question.property == kLeastElevation) return IwASin(std::abs(unit.Dot(axis.side)));
  const IwResult<double> angle = IwSignedAngle(axis.direction, axis.side, unit);
  if (!angle) return std::nullopt;
  // kLeastAngle counts from 0 up to a full turn, so a negative angle is raised by one: -pi/2
  // becomes 3 pi/2.
  return question.property == kLeastAngle && *angle < 0 ? *angle + 2 * kIwPi : *angle;
}

// HeightOf and the test for kDistanceFromAxis dereference m_property.value unchecked, so they
// depend on a question without it being turned down beforehand.
bool IwCurvePropertyGS::IsQuestionComplete() const {
  return IwCurvePropertyEFO::CanAnswer(m_property);
}

// The walk.

double IwCurvePropertyGS::HeightOf(const IwVector3d& point) const {
  // With direction z and value -5 the plane is z = 5, and a point at z = 7 has height 2. Heights
  // are true distances if the direction has unit length.
  return m_property.reference.direction.Dot(point) + *m_property.value;
}

// The heights of the corners must reach to within the tolerance of 0 from both sides: at tolerance
// 0.01, heights from 0.005 to 3 pass and from 0.02 to 3 do not. A leaf must also pass with the box
// computed from its span.
bool IwCurvePropertyGS::MayMeetPlane(const IwTreeNode& node) const {
  const auto straddles = [&](const std::array<IwVector3d, 8>& corners) {
    IwExtent1d heights;
    for (const IwVector3d& corner : corners) heights.AddValue(HeightOf(corner));
    return heights.min <= GetTolerance() && heights.max >= -GetTolerance();
  };
  const IwCurveSpan* span = IwSpanOf(node);
  return straddles(CornersOf(node.box)) &&
         (!span || straddles(IwCurveCache::ComputeSpanBox(*span).GetCorners()));
}

// Away from the plane where the angle is least, the least angle in a box is at a corner, so
// corners suffice unless the plane may cut the box. A corner close to the axis has no dependable
// angle and keeps the box.
bool IwCurvePropertyGS::MayHoldLesserAngle(const std::array<IwVector3d, 8>& corners) const {
  const auto isPromising = [&](const IwVector3d& corner) {
    if (IsNearAxis(m_property.reference, corner)) return true;
    const std::optional<double> angle = IwMeasureAboutAxis(m_property, corner);
    return !angle || GetBound() > IwSignedSquare(*angle) + kLeastGain;
  };
  return LeastAnglePlane(m_property).MayCut(corners) || std::ranges::any_of(corners, isPromising);
}

bool IwCurvePropertyGS::IsSolutionPossible(const IwNodeGroup& group) const {
  const IwTreeNode& node = *group[0];
  // The box lies within reach of its midpoint, so its points are between radius - reach and radius
  // + reach from the axis. With radius 10 and reach 2, kNearestToAxis drops the box once the bound
  // is below 64.
  const double reach = node.box.GetSize().Length() / 2 + GetTolerance();
  const double radius = IwRadialVector(m_property.reference, node.box.GetMid()).Length();
  switch (m_property.property) {
    case kTangentPerpendicular:
      return MayTurnPerpendicular(node, m_property.reference.direction);
    case kPlaneCrossing:
      return MayMeetPlane(node);
    case kLeastElevation:
    case kLeastSignedAngle:
    case kLeastAngle:
      return MayHoldLesserAngle(CornersOf(node.box));
    case kNearestToAxis:
      // The difference is negative where the box may reach over the axis. A plain square would
      // make -4 into 16 and could drop the box that holds the nearest point.
      return IwSignedSquare(radius - reach) <= GetBound();
    case kFarthestFromAxis:
      return IwSignedSquare(radius + reach) >= GetBound();
    case kDistanceFromAxis:
      return std::abs(radius - *m_property.value) <= reach;
    default:
      return true;
  }
}

IwResult<IwGlobalSolver::Split> IwCurvePropertyGS::ChooseSplit(const IwNodeGroup& group) const {
  const IwProperty property = m_property.property;
  if (!IwIsAngleProperty(property) && !IwIsAxisDistanceProperty(property)) {
    return IwGlobalSolver::ChooseSplit(group);
  }
  const auto first = IwMeasureAboutAxis(m_property, group[0]->first->box.GetMid());
  const auto second = IwMeasureAboutAxis(m_property, group[0]->second->box.GetMid());
  if (!first || !second) return {};
  // The flag is set when the second child has the better midpoint: the farther one for
  // kFarthestFromAxis, otherwise the one with the smaller measure. An early good value tightens
  // the bound.
  return {.value = {0, property == kFarthestFromAxis ? *second > *first : *first > *second}};
}

// The leaves.

IwResult<IwGlobalSolver::Leaves> IwCurvePropertyGS::LocalSolve(const IwNodeGroup& group) {
  const IwCurveSpan* span = IwSpanOf(*group[0]);
  if (!span) return {IwStatus::kNoObject};
  const Leaf leaf{{*span, m_interval}, group};
  const IwProperty property = m_property.property;
  if (!leaf.TakesPart()) return {};
  // The hull has corners of its own, so it can rule out a leaf whose node box passed the same
  // test.
  if (IwIsAngleProperty(property) && !MayHoldLesserAngle(leaf.Hull().GetCorners())) return {};
  // In such a span every point is a zero, so a search from seeds would add arbitrary points to the
  // range.
  if (property == kPlaneCrossing && RecordIfInPlane(leaf)) return {};

  RecordSharpEnds(leaf);
  if (const IwStatus status = SearchFromSeeds(leaf); IwFailed(status)) return {status};
  if (IwIsRateProperty(property)) RecordRateExtremes(leaf);
  if (IwIsAngleProperty(property)) {
    RecordTurningPoints(leaf);
    RecordCrossingsOfLeastAngle(leaf);
  }
  return {};
}

// Ordering zeros by parameter puts the furthest one last, where RecordIfInPlane looks for a range
// to prolong.
void IwCurvePropertyGS::Record(const Leaf& leaf, const IwSolution& solution) {
  IwGlobalSolver::Record(solution, leaf.group,
                         GetMode() == IwSolveMode::kZeros
                             ? IwSolutionOrder::kByFirstParameter
                             : IwSolutionOrder::kByValueThenParameters);
}

// A span that follows one in the plane prolongs its range. Behind a smooth joint a short span that
// only touches the plane would pass too, so there it has to lie in the plane exactly.
bool IwCurvePropertyGS::RecordIfInPlane(const Leaf& leaf) {
  const auto [start, end] = leaf.Ends();
  const IwSolutionArray& found = GetSolutions();
  const bool prolongs = !found.empty() && found.GetLast().IsRange() &&
                        IwAreEqual(found.GetLast().end.parameters[0], start.t);
  const double rounding = IwZeroBeside(start.point.LargestCoordinate());
  const double reach = leaf.Joints().StartIsSharp() || prolongs
                           ? GetTolerance()
                           : std::min(GetTolerance(), rounding);
  // A span with point symmetry, such as an S, can meet the plane at both ends and exactly halfway.
  // On the range 0 to 10 this tests 4.567 instead of 5.
  const IwVector3d between = *leaf.Curve().EvaluatePoint(leaf.Range().Evaluate(kUnevenFraction));
  for (const IwVector3d& point : {start.point, end.point, between}) {
    if (std::abs(HeightOf(point)) >= reach) return false;
  }
  const double height = prolongs ? found.GetLast().end.value : std::abs(HeightOf(start.point));
  Record(leaf, IwSolution::Between(IwSolution::At(start.t, height), IwSolution::At(end.t, height)));
  return true;
}

// The value can be best at a corner without the smooth condition of the local search holding
// there, so sharp ends are measured directly. Rates are left to RecordRateExtremes.
void IwCurvePropertyGS::RecordSharpEnds(const Leaf& leaf) {
  const IwProperty property = m_property.property;
  for (const auto& [t, point] : leaf.SharpEnds()) {
    std::optional<double> value;
    if (property == kPlaneCrossing && std::abs(HeightOf(point)) < GetTolerance()) {
      value = std::abs(HeightOf(point));
    } else if (IwIsAngleProperty(property) || IwIsAxisDistanceProperty(property)) {
      value = IwMeasureAboutAxis(m_property, point);
    }
    if (value) Record(leaf, IwSolution::At(t, *value));
  }
}

std::vector<double> IwCurvePropertyGS::SeedsOn(const Leaf& leaf) const {
  const IwExtent1d range = leaf.Range();
  if (IwIsAngleProperty(m_property.property) || m_property.property == kTangentParallel) {
    return {range.GetMid()};
  }
  if (m_property.property != kPlaneCrossing) {
    // On a range from 0 to 4 the seeds are 2, 0, 4, 1 and 3. Angles do with the middle alone
    // because LocalSolve adds their turning points and crossings afterwards.
    return {range.GetMid(), range.min, range.max, range.Evaluate(0.25), range.Evaluate(0.75)};
  }
  std::vector<double> seeds = IwPlaneCrossingSeeds(*IwSpanOf(*leaf.group[0]), *m_property.value,
                                                   m_property.reference.direction);
  for (double& seed : seeds) seed = range.Clamp(seed);  // they are those of the uncut span
  return seeds;
}

IwStatus IwCurvePropertyGS::SearchFromSeeds(const Leaf& leaf) {
  std::vector<double> seeds = SeedsOn(leaf);
  const size_t firstSeeds = seeds.size();
  // The list grows within the loop, hence the index. Only the first seeds may add a twin, so the
  // list at most doubles and the loop ends.
  for (size_t i = 0; i < seeds.size(); ++i) {
    const IwLocalSolution found =
        leaf.Curve().LocalPropertySolve(leaf.Range(), m_property, seeds[i]);
    // A local search that fails counts as finding nothing, whereas a failure in the checks below
    // ends the leaf with its status.
    if (!found || !*found) continue;
    const double t = (*found)->start.parameters[0];
    if (m_property.property == kTangentParallel) {
      const IwResult<bool> isParallel = RunsAlong(leaf.Curve(), t, m_property);
      if (!isParallel) return isParallel.status;
      if (!*isParallel) continue;
    } else if (m_property.property == kPlaneCrossing && i < firstSeeds) {
      const auto twin =
          IwRefinePerpendicularCrossing(leaf.Part(), m_property.reference.direction, t);
      if (!twin) return twin.status;
      if (*twin) seeds.push_back(**twin);
    }
    Record(leaf, **found);
  }
  return IwStatus::kSuccess;
}

// Speed and curvature may jump or have a corner at any knot, so every end of a span towards which
// the value falls is a candidate.
void IwCurvePropertyGS::RecordRateExtremes(const Leaf& leaf) {
  IwCurvePropertyEFO function(leaf.Curve(), m_property);
  const auto slope = [&](double t) {
    const IwResult<IwFunctionValue> f = function.Evaluate(t);
    return f ? std::optional(f->derivative) : std::nullopt;
  };
  const auto record = [&](double t) {
    if (const auto f = function.Evaluate(t)) Record(leaf, IwSolution::At(t, f->value));
  };
  const IwExtent1d range = leaf.Range();
  for (double t : ChangesOfSign(slope, range)) record(t);
  // A slope that is not negative at the start means the value does not fall into the span, so the
  // start may be least; the end mirrors this. An unknown slope counts as 0 and passes both tests.
  if (leaf.Joints().StartIsSharp() || slope(range.min).value_or(0) >= 0) record(range.min);
  if (leaf.Joints().EndIsSharp() || slope(range.max).value_or(0) <= 0) record(range.max);
}

// A span that passes close by the axis may turn back twice, and the one search finds one of them.
void IwCurvePropertyGS::RecordTurningPoints(const Leaf& leaf) {
  // The function's value is zero where the angle turns back and is not the angle itself, so the
  // angle is measured anew at each zero.
  IwCurvePropertyEFO function(leaf.Curve(), m_property);
  const auto turn = [&](double t) {
    const IwResult<IwFunctionValue> f = function.Evaluate(t);
    return f ? std::optional(f->value) : std::nullopt;
  };
  for (double t : ChangesOfSign(turn, leaf.Range())) {
    const auto angle = IwMeasureAboutAxis(m_property, *leaf.Curve().EvaluatePoint(t));
    if (angle) Record(leaf, IwSolution::At(t, *angle));
  }
}

void IwCurvePropertyGS::RecordCrossingsOfLeastAngle(const Leaf& leaf) {
  // At its least the angle need not turn back: kLeastAngle can fall from 0.1 through 0 and go on
  // just below 2 pi. The search for turning points misses that, so the crossing itself is sought.
  const LeastAnglePlane plane(m_property);
  const auto side = [&](double t) {
    const IwResult<IwVector3d> point = leaf.Curve().EvaluatePoint(t);
    return point ? std::optional(plane.SideOf(*point)) : std::nullopt;
  };
  for (double t : ChangesOfSign(side, leaf.Range())) {
    const IwVector3d point = *leaf.Curve().EvaluatePoint(t);
    // The side also changes sign in the other half, where kLeastAngle would be pi, and such
    // crossings do not count.
    if (plane.IsInHalf(point) && !IsNearAxis(m_property.reference, point)) {
      // The plane's own angle is recorded, since measuring the bisected point could give nearly a
      // full turn if it fell just across the jump.
      Record(leaf, IwSolution::At(t, plane.Angle()));
    }
  }
}

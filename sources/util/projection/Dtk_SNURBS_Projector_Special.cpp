// Shapes and targets for which the usual grids give no good start.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "numeric/ClampedAcos.h"
#include "sources/util/projection/Dtk_PointProjCurve2.h"
#include "sources/util/projection/Dtk_SNURBS_Projector.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"

namespace Dtk_GeometricalTools {
namespace {

using namespace ProjectionFlag;
using std::numbers::pi;

// The direction that is open and has several times as many points as the other.
std::optional<Along> LongDirection(const Dtk_NurbsSurface& net) {
  // With 30 points by 8 an ordinary net is long, as 3 * 8 < 30, but a polynomial tube isn't, as 5
  // * 8 > 30. The two directions can't both pass, so their order doesn't matter.
  constexpr size_t kRatio = 3, kRatioOfPolynomialTube = 5;
  const bool isPolynomialTube = (net.IsUClosed() || net.IsVClosed()) && !net.IsRational();
  const size_t ratio = isPolynomialTube ? kRatioOfPolynomialTube : kRatio;
  for (const Along along : kBothDirections)
    if (ratio * net.GetNumPoints(Across(along)) < net.GetNumPoints(along) && !net.IsClosed(along))
      return along;
  return std::nullopt;
}

// How far the first row turns; nothing unless it always turns the same way about its own course.
std::optional<double> WindingAngle(const Dtk_NurbsSurface& net, Along along) {
  constexpr double kNoLeg = 1e-5, kNoSquaredTurn = 1e-5, kAgainstCourse = -0.001;
  const auto point = [&](size_t k) {
    return along == Along::kU ? net.GetPoint(k, 0) : net.GetPoint(0, k);
  };
  const size_t count = net.GetNumPoints(along);
  Dtk_dir course = point(count - 1) - point(0), lastTurn;
  double angle = 0;
  for (size_t k = 2; k < count; ++k) {
    Dtk_dir before = point(k - 1) - point(k - 2), after = point(k) - point(k - 1);
    if (before.Normalize() < kNoLeg || after.Normalize() < kNoLeg) return std::nullopt;
    const Dtk_dir turn = before.CrossProduct(after);
    if (turn.SquareNorm() < kNoSquaredTurn) continue;
    // The first pair of legs may flip the course, so that left-handed and right-handed windings
    // both pass; later pairs have to keep to it.
    if (k == 2 && course.DotProduct(turn) < 0) course.Reverse();
    // A flat spiral turns square to its course, which gives about 0; the small negative limit lets
    // that through.
    if (turn.DotProduct(lastTurn) < 0 || course.DotProduct(turn) < kAgainstCourse)
      return std::nullopt;
    lastTurn = turn;
    // 24 turns of 45 degrees add up to 6 pi, which IsHelixLike makes 3 turns.
    angle += Dtk_ClampedAcos(before.DotProduct(after));
  }
  return angle;
}

}  // namespace

std::optional<ProjectorStep> Dtk_SNURBS_Projector::Special() {
  if (const auto* net = dtk_Cast<Dtk_NurbsSurface>(&m_surface)) {
    if (Strip(*net)) return ProjectorStep::kStrip;
    if (Helix(*net)) return ProjectorStep::kHelix;
  }
  if (const auto* revolution = dtk_Cast<Dtk_StandardRevolutionSurface>(&m_surface)) {
    if (RevolOnAxis(*revolution)) return ProjectorStep::kRevolOnAxis;
    if (RevolWithLine(*revolution)) return ProjectorStep::kRevolWithLine;
  }
  if (m_offset != 0 &&
      std::ranges::any_of(kDomainSides, [&](DomainSide side) { return OffsetDegenSide(side); }))
    return ProjectorStep::kOffsetDegen;
  return std::nullopt;
}

// --- Long nets ---

bool Dtk_SNURBS_Projector::Strip(const Dtk_NurbsSurface& net) {
  constexpr size_t kLongStrip = 50;  // points
  // The first direction that fits decides, even if CloseSegment then fails. The cap is the number
  // of points along the strip, so 120 points allow up to 120 samples.
  for (const Along along : {Along::kV, Along::kU})
    if (net.GetDegree(Across(along)) == 1 && net.GetNumPoints(along) > kLongStrip)
      return CloseSegment(QuickKnotsGrid(GridKind::kStrip, net.GetNumPoints(along)));
  return false;
}

std::optional<int> Dtk_SNURBS_Projector::IsHelixLike(const Dtk_NurbsSurface& surface) {
  struct Winding {
    std::optional<int> turns;
  };
  const std::optional<Along> along = LongDirection(surface);
  if (!along) return std::nullopt;
  std::optional<int>& turns = surface.GetKept<Winding>()->turns;
  // Rounded, so two turns count from about one and a half. A net that doesn't wind keeps 0, which
  // saves working it out again.
  if (!turns)
    turns = static_cast<int>(std::lround(WindingAngle(surface, *along).value_or(0) / (2 * pi)));
  return *turns >= 2 ? turns : std::nullopt;
}

bool Dtk_SNURBS_Projector::Helix(const Dtk_NurbsSurface& net) {
  const std::optional<int> turns = IsHelixLike(net);
  if (!turns) return false;
  GridSize size{kRoundSamples, kRoundSamples};
  (LongDirection(net) == Along::kU ? size.u : size.v) *= static_cast<size_t>(*turns);
  return AffineQuads(BuildGrid(GridKind::kHelix, size));
}

// --- Turned curves ---

bool Dtk_SNURBS_Projector::RevolOnAxis(const Dtk_StandardRevolutionSurface& revolution) {
  if (revolution.GetFrame().DistanceFromAxis(m_request.m_Target) > m_request.m_Tolerance)
    return false;
  // All points of a circle about the axis are equally far from such a target, so the projection
  // comes down to the turned curve, and v is free: the seed's or 0.
  Dtk_PointProjCurve2 foot(*revolution.GetRevolvedCurve(), m_request.m_Target,
                           m_request.m_Tolerance, kPoint, Dtk_Extension::kOffset);
  if (foot.Projection() != dtkNoError) return false;
  m_request.m_Flags |= kArbitraryV;
  return EvaluateAt({foot.m_U, HasAny(m_request.m_Flags, kSeedV) ? m_request.m_SeedV : 0});
}

// The offset of a turned line: a start on its line in each sector.
bool Dtk_SNURBS_Projector::RevolWithLine(const Dtk_StandardRevolutionSurface& revolution) {
  constexpr int kSectors = 16, kImpatient = 1;  // as the start of the test for divergence
  if (m_offset == 0 || !ExpectsTargetOnSurface() ||
      revolution.GetRevolvedCurve()->GetType() != DTK_TYPE_LINE)
    return false;
  for (int sector = 0; sector < kSectors; ++sector) {
    const double v = 2 * pi * sector / kSectors;
    const Dtk_pnt origin = revolution.EvaluatePoint(0, v).value;
    // The axis runs from u = 0 to u = 1 on the turned line, so the parameter along it is u itself.
    // If these points are (2, 0, 0) and (2, 0, 3), a target at height 6 starts at u = 2.
    const Dtk_Axis line{origin, revolution.EvaluatePoint(1, v).value - origin};
    if (NewtonFrom({Dtk_LineParameterOfPoint(line, m_request.m_Target), v}, kImpatient))
      return true;
  }
  return false;
}

// --- Targets on poles ---

// The offset makes a ring of the pole where the surface is pointed, and each point of that is as
// far from the pole as the offset is long. Newton's method oversteps the ring, to where the normal
// has turned round; so the search goes along it. A confined search may need it too.
bool Dtk_SNURBS_Projector::OffsetRing(DomainSide side) {
  const Dtk_Domain box = m_surface.GetDomain();
  const auto pointAt = [&](double fraction) {
    const Dtk_2dVector place = PlaceOn(box, side, fraction);
    return m_surface.EvaluatePoint(place.u, place.v).value;
  };
  const Dtk_pnt pole = pointAt(0);
  // How far the target is off the ring: with an offset of 5 and a target 5.003 from the pole it is
  // 0.003.
  const double height = (m_request.m_Target - pole).Norm() - std::abs(m_offset);
  // Halfway along is tested because the ends of a closed side coincide even if it isn't collapsed.
  // The negated comparisons also refuse values that are not numbers.
  if (!(std::abs(height) < ReachOfRing()) ||
      !((pointAt(0.5) - pole).Norm() < m_request.m_Tolerance))
    return false;
  const Dtk_PointProjSurf2 before = m_request;
  if (StartOnRing(side) && SolveAlongRing(side) && IsFootOnRing(side)) return true;
  m_request = before;
  return false;
}

double Dtk_SNURBS_Projector::ReachOfRing() const {
  constexpr double kTolerancesAbove = 10;  // for a caller who accepts early
  return m_request.m_Tolerance * (HasAny(m_request.m_Flags, kAcceptEarly) ? kTolerancesAbove : 1);
}

bool Dtk_SNURBS_Projector::StartOnRing(DomainSide side) {
  // 33 values cut the side into 32 parts, 11.25 degrees each on a whole turn. Starting at the
  // nearest keeps the steps that follow from settling on the far side of the ring.
  constexpr size_t kStarts = 33;
  std::optional<Dtk_PointProjSurf2> nearest;
  for (const double fraction : EvenValues({0, 1}, kStarts)) {
    m_request.SetUV(PlaceOn(m_surface.GetDomain(), side, fraction));
    if (EvaluateExtendedSurface(m_request, m_offset) != dtkNoError) return false;
    if (!nearest || m_request.Distance() < nearest->Distance()) nearest = m_request;
  }
  m_request = *nearest;
  return true;
}

bool Dtk_SNURBS_Projector::SolveAlongRing(DomainSide side) {
  constexpr int kMostSteps = 20;
  constexpr double kNoWay = 1e-9;
  const Along along = Across(FixedOn(side));
  const Dtk_Range range = RangeOf(m_surface.GetDomain(), along);
  // Running out of steps is no failure here; IsFootOnRing decides about the place where they
  // ended.
  for (int i = 0; i < kMostSteps; ++i) {
    const Dtk_dir& tangent = along == Along::kU ? m_request.m_Su : m_request.m_Sv;
    const Dtk_dir gap = m_request.m_Target - m_request.m_Point;
    // The least-squares step along the tangent: a gap of (0, 0.1, 0) and a tangent of (0, 5, 0)
    // give 0.1 * 5 / 25 = 0.02.
    const double step = gap.DotProduct(tangent) / tangent.SquareNorm();
    if (std::abs(step) * tangent.Norm() < kNoWay) break;
    Dtk_2dVector place = m_request.UV();
    double& t = Coordinate(place, along);
    t = m_surface.IsClosed(along) ? t + step : std::clamp(t + step, range.start, range.end);
    m_request.SetUV(place);
    if (EvaluateExtendedSurface(m_request, m_offset) != dtkNoError) return false;
  }
  return true;
}

// A target beside the ring whose foot lies farther inside has none here.
bool Dtk_SNURBS_Projector::IsFootOnRing(DomainSide side) const {
  const Dtk_dir& across = FixedOn(side) == Along::kU ? m_request.m_Su : m_request.m_Sv;
  const Dtk_dir gap = m_request.m_Target - m_request.m_Point;
  // Only a gap that leans inwards by the tolerance or more counts against the foot, because the
  // surface goes on there and may come nearer; outwards it ends.
  return gap.Norm() < ReachOfRing() &&
         Inwards(side) * gap.DotProduct(across.GetNormalized()) < m_request.m_Tolerance;
}

bool Dtk_SNURBS_Projector::OffsetDegenSide(DomainSide side) {
  if (!m_sides.degenerate[side]) return false;
  // The side is one point, so its start stands for all of it. MakeSample repairs the normal; where
  // the raw one vanishes, the offset point would otherwise stay at the pole itself.
  const ProjectorSample pole = MakeSample(PlaceOn(m_sides.box, side, 0));
  return pole.HasPoint && (pole.Point - m_request.m_Target).Norm() < m_request.m_Tolerance &&
         EvaluateAt(pole.Place);
}

bool Dtk_SNURBS_Projector::CluedOnDegen() {
  // Starts from the seed or the low corner and moves each degenerate direction onto its collapsed
  // side. The second direction sees the place as the first left it.
  Dtk_2dVector place =
      m_request.HasSeed() ? m_request.Seed() : Dtk_2dVector{m_sides.box.uMin, m_sides.box.vMin};
  for (const Along along : kBothDirections)
    if (m_sides.degenerate.Any(along)) Coordinate(place, along) = DegenerateValue(along, place);
  return EvaluateAt(place) && m_request.Distance() < m_request.m_Tolerance;
}

// Of two degenerate sides the one that is nearer to the seed, or else to the target.
double Dtk_SNURBS_Projector::DegenerateValue(Along along, Dtk_2dVector place) const {
  const auto [low, high] = RangeOf(m_sides.box, along);
  if (!m_sides.degenerate[UpperSide(along)]) return low;
  if (!m_sides.degenerate[LowerSide(along)]) return high;
  // The place is a copy, so trying values doesn't touch the caller's. With a range of 0 to 10 and
  // a seed at 7 the distances are 7 and 3, and the high side is taken.
  const auto distanceAt = [&](double value) {
    if (m_request.HasSeed()) return std::abs(value - Coordinate(m_request.Seed(), along));
    Coordinate(place, along) = value;
    return (MakeSample(place).Point - m_request.m_Target).Norm();
  };
  return distanceAt(low) < distanceAt(high) ? low : high;
}

// --- An offset whose search runs into a place without a normal ---

bool Dtk_SNURBS_Projector::ExtremeFarOffsetClued() {
  if (m_offset == 0 || m_surface.GetType() != DTK_TYPE_NURBS_SURFACE) return false;
  const Dtk_PointProjSurf2 before = m_request;
  if (m_request.HasSeed()) m_request.SetUV(m_request.Seed());
  Dtk_PointProjSurf2ace_Ortho2 solver = MakeSolver(NewtonOrder::kFirst);
  // Only a search that broke off because a place couldn't be evaluated counts here: its end is
  // taken if it is nearer than the foot before. After any other outcome m_request goes back.
  const bool hasBrokenOff =
      solver.Solve(kSurfaceNewtonSteps, kSurfaceNewtonSteps) == solver.kFillFailed;
  if (hasBrokenOff && solver.PickEnd(m_request) == dtkNoError &&
      m_request.Distance() < before.Distance())
    return true;
  m_request = before;
  return false;
}

}  // namespace Dtk_GeometricalTools

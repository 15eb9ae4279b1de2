// Samples of the surface: where they lie, how many there are, and how they are kept.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "numeric/ClampedAcos.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/projection/Dtk_PointProjCurve2.h"
#include "sources/util/projection/Dtk_SNURBS_Projector.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_RuledSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"
#include "sources/util/surfaces/SurfaceClosure.h"

namespace Dtk_GeometricalTools {
namespace {

using std::numbers::pi;

constexpr double kNoNormal = 0.001;  // of vectors that should have length 1

// Nothing for a curve whose kind doesn't tell how much it bends.
std::optional<size_t> SamplesOf(const Dtk_Curve& curve, size_t most) {
  constexpr size_t kEllipseSamples = 8;
  if (const auto* nurbs = dtk_Cast<Dtk_NurbsCurve>(&curve))
    return std::min(most, nurbs->GetNumKnots());
  if (curve.GetType() == DTK_TYPE_LINE) return 2;
  if (curve.GetType() == DTK_TYPE_ELLIPSE) return kEllipseSamples;
  return std::nullopt;
}

// Adds up the unsigned angles between neighbouring legs, so bends to both sides add instead of
// cancelling: an S of two right angles gives pi, not 0. Fewer than three points leave no pair of
// legs and give 0.
double TurningOfFirstRow(const Dtk_NurbsSurface& net, Along along) {
  const auto legTo = [&](size_t k) {
    const bool isU = along == Along::kU;
    const Dtk_dir leg = isU ? net.GetPoint(k, 0) - net.GetPoint(k - 1, 0)
                            : net.GetPoint(0, k) - net.GetPoint(0, k - 1);
    return leg.GetNormalized();
  };
  double angle = 0;
  for (size_t k = 2; k < net.GetNumPoints(along); ++k)
    angle += Dtk_ClampedAcos(legTo(k - 1).DotProduct(legTo(k)));
  return angle;
}

}  // namespace

// --- What is kept ---

void Dtk_SNURBS_Projector::FindSides() {
  // What the samples depend on besides the surface makes up the key. A confined search gets
  // samples of its own, so its sides and grids don't get into those the surface keeps for whole
  // searches.
  const Samples fresh{m_request.m_Tolerance, m_offset, m_request.m_ExtensionMode};
  m_samples = m_request.m_Box.IsSet() ? std::make_shared<Samples>() : m_surface.GetKept<Samples>();
  Samples& kept = *m_samples;
  // Overwriting the whole struct drops the grids together with the sides; grids made for another
  // offset would start the search at wrong points.
  if (kept.tolerance != fresh.tolerance || kept.offset != fresh.offset ||
      kept.extension != fresh.extension)
    kept = fresh;
  if (!kept.sides)
    kept.sides = Dtk_GetSurfaceDegenerateSides(m_surface, Domain(), kept.tolerance, kept.extension);
  // A copy, because QuickPlane changes the box in it and the kept sides must stay as they were
  // found.
  m_sides = *kept.sides;
}

std::optional<ProjectorGrid>& Dtk_SNURBS_Projector::KeptGrid(GridKind kind) {
  return m_samples->grids[static_cast<size_t>(kind)];
}

// Of the control polygon at the start of the other direction; 0 for a surface without one.
double Dtk_SNURBS_Projector::TurningAngle(Along along) const {
  struct Turning {
    std::array<std::optional<double>, 2> angles;
  };
  const auto* net = dtk_Cast<Dtk_NurbsSurface>(&m_surface);
  if (!net) return 0;
  std::optional<double>& angle = net->GetKept<Turning>()->angles[static_cast<size_t>(along)];
  if (!angle) angle = TurningOfFirstRow(*net, along);
  return *angle;
}

// --- Single samples ---

ProjectorSample Dtk_SNURBS_Projector::EvaluateSample(const Dtk_2dVector& place) const {
  Dtk_ExtendedUVSurf2 at(m_surface, place, ProjectionFlag::kAll, m_request.m_ExtensionMode);
  if (at.ComputeUV() != dtkNoError) return {place};
  return {place, at.m_Point + m_offset * at.m_Normal, at.m_Su, at.m_Sv, at.m_Normal, true};
}

ProjectorSample Dtk_SNURBS_Projector::MakeSample(const Dtk_2dVector& place) const {
  ProjectorSample sample = EvaluateSample(place);
  // The normal moves the point only through the offset, so without an offset a missing normal is
  // left as it is.
  if (sample.HasPoint && m_offset != 0 && sample.Normal.Norm() < kNoNormal) FixOffsetPole(sample);
  return sample;
}

// The two curves that leave a collapsed side at its ends span the tangent plane there, unless they
// leave it along one line, as after a whole or half turn.
void Dtk_SNURBS_Projector::FixOffsetPole(ProjectorSample& sample) const {
  constexpr double kJustInside = 0.001;  // of the box
  const Dtk_Domain& box = m_sides.box;
  const auto side = std::ranges::find_if(kDomainSides, [&](DomainSide s) {
    return m_sides.degenerate[s] && Coordinate(sample.Place, FixedOn(s)) == ValueOn(box, s);
  });
  Dtk_dir normal;
  if (side != kDomainSides.end()) {
    const Along fixed = FixedOn(*side);
    const auto leaving = [&](double end) {
      const ProjectorSample corner = EvaluateSample(PlaceOn(box, *side, end));
      return (fixed == Along::kU ? corner.Du : corner.Dv).GetNormalized();
    };
    // The product of two unit vectors is as long as the sine of their angle: 1 after a quarter
    // turn, 0 after a half or whole one, which the test against kNoNormal below then turns away.
    normal = leaving(0).CrossProduct(leaving(1));
    // The order of the two ends decides the sign of the product, so a normal from just inside
    // settles it. With a range of 0 to 10 the low side is probed at 0.01.
    Dtk_2dVector inside = PlaceOn(box, *side, 0);
    Coordinate(inside, fixed) += Inwards(*side) * kJustInside * RangeOf(box, fixed).Length();
    if (normal.DotProduct(EvaluateSample(inside).Normal) < 0) normal.Reverse();
  }
  if (normal.Normalize() < kNoNormal)
    normal = Dtk_LimitNormal(m_surface, sample.Place.u, sample.Place.v).value;
  // The point already holds the offset along the old normal, so only the difference is added, and
  // before that normal is overwritten. With offset 5, an old normal of zero and a new one of (0,
  // 0, 1) it moves by (0, 0, 5).
  sample.Point += m_offset * (normal - sample.Normal);
  sample.Normal = normal;
}

// --- Grids ---

ProjectorGrid Dtk_SNURBS_Projector::EvaluateGrid(const std::vector<double>& us,
                                                 const std::vector<double>& vs) const {
  return {us, vs, [&](const Dtk_2dVector& place) { return EvaluateSample(place); }};
}

ProjectorGrid Dtk_SNURBS_Projector::MakeGrid(const std::vector<double>& us,
                                             const std::vector<double>& vs) const {
  return {us, vs, [&](const Dtk_2dVector& place) { return MakeSample(place); }};
}

const ProjectorGrid& Dtk_SNURBS_Projector::QuickKnotsGrid(GridKind kind, size_t most) {
  constexpr GridSize kRevolutionSize{50, 32}, kSphereSize{16, 16}, kCylinderSize{16, 2};
  GridSize size;
  if (const auto* net = dtk_Cast<Dtk_NurbsSurface>(&m_surface))
    size = {std::min(most, net->GetNumUKnots()), std::min(most, net->GetNumVKnots())};
  else if (const auto* extrusion = dtk_Cast<Dtk_LinearExtrusionSurface>(&m_surface))
    size.u = SamplesOf(*extrusion->GetCurve(), kProfileSamples).value_or(size.u);
  else if (const auto* ruled = dtk_Cast<Dtk_RuledSurface>(&m_surface))
    size.u = std::max(SamplesOf(*ruled->GetFirstCurve(), most).value_or(most),
                      SamplesOf(*ruled->GetSecondCurve(), most).value_or(most));
  else if (m_surface.GetType() == DTK_TYPE_STANDARD_REVOLUTION_SURFACE)
    size = kRevolutionSize;
  else if (m_surface.GetType() == DTK_TYPE_SPHERICAL_SURFACE)
    size = kSphereSize;
  else if (m_surface.GetType() == DTK_TYPE_CYLINDRICAL_SURFACE)
    size = kCylinderSize;
  return BuildGrid(kind, size);
}

const ProjectorGrid& Dtk_SNURBS_Projector::BuildGrid(GridKind kind, const GridSize& size) {
  constexpr double kBent = pi / 4;  // a direction that turns by more gets kRoundSamples
  const auto* extrusion = dtk_Cast<Dtk_LinearExtrusionSurface>(&m_surface);
  const auto* revolution = dtk_Cast<Dtk_StandardRevolutionSurface>(&m_surface);
  // The box of these two may be laid around the target, so their grid is made anew on each call;
  // the others depend on the surface and its key alone and are kept.
  const bool followsTarget =
      extrusion || (revolution && revolution->GetRevolvedCurve()->GetType() == DTK_TYPE_LINE);
  std::optional<ProjectorGrid>& grid = KeptGrid(kind);
  // A kept grid is returned whatever size is asked for, so one kind has to go with one way of
  // choosing the size.
  if (grid && !followsTarget) return *grid;

  const Dtk_Domain box = extrusion    ? CutKnots(*extrusion)
                         : revolution ? RevolutionBox(*revolution)
                                      : Domain();
  // A round direction gets at least kRoundSamples and never fewer than asked. A net whose first
  // row makes a quarter turn counts as round, since pi / 2 is more than kBent.
  const auto valuesAlong = [&](Along along, size_t count) {
    const bool isRound =
        m_surface.IsClosed(along) || m_sides.degenerate.Any(along) || TurningAngle(along) > kBent;
    return EvenValues(RangeOf(box, along), isRound ? std::max(count, kRoundSamples) : count);
  };
  return grid.emplace(EvaluateGrid(valuesAlong(Along::kU, size.u), valuesAlong(Along::kV, size.v)));
}

// The part of an extrusion that lies level with the target.
Dtk_Domain Dtk_SNURBS_Projector::CutKnots(const Dtk_LinearExtrusionSurface& extrusion) const {
  constexpr Dtk_Range kAroundZero{-1, 1};
  Dtk_Domain box = Domain();
  if (extrusion.GetCurve()->GetType() == DTK_TYPE_LINE)
    box = WithRange(box, Along::kU, kAroundZero);
  // Each level is the v at which the line through a sample of the profile is level with the
  // target. With the direction (0, 0, 1), samples at heights 0 to 3 and a target at 10, the levels
  // run from 7 to 10, and v from 6 to 11.
  std::vector<double> levels;
  for (const double u : EvenValues(RangeOf(box, Along::kU), kRoundSamples))
    if (const ProjectorSample sample = MakeSample({u, 0}); sample.HasPoint)
      levels.push_back(
          Dtk_LineParameterOfPoint({sample.Point, extrusion.GetDirection()}, m_request.m_Target));
  if (levels.empty()) return box;
  const auto [low, high] = std::ranges::minmax(levels);
  // The margin keeps the range from shrinking to nothing where all levels are equal, as for a flat
  // profile square to the direction.
  return WithRange(box, Along::kV, {low + kAroundZero.start, high + kAroundZero.end});
}

// A whole turn; of a turned line only the ring that lies level with the target, unless it is flat.
Dtk_Domain Dtk_SNURBS_Projector::RevolutionBox(
    const Dtk_StandardRevolutionSurface& revolution) const {
  constexpr double kFlat = 1e-8;  // the slope of the line
  const Dtk_Domain box = WithRange(Domain(), Along::kV, {0, 2 * pi});
  const auto* line = dtk_Cast<Dtk_Line>(revolution.GetRevolvedCurve().get());
  if (!line) return box;
  const double rise = line->GetDirection().DotProduct(revolution.UnitAxis());
  if (std::abs(rise) <= kFlat * line->GetDirection().Norm()) return box;
  // A line whose origin is at height 2 on the axis and that climbs 0.5 per unit of u meets a
  // target height of 5 at u = 6. Flat lines have to be gone by now, as the division would blow up.
  const double level =
      (m_request.m_Target - line->GetOrigin()).DotProduct(revolution.UnitAxis()) / rise;
  const double reach = 2 * m_request.m_Tolerance;
  return WithRange(box, Along::kU, {level - reach, level + reach});
}

}  // namespace Dtk_GeometricalTools

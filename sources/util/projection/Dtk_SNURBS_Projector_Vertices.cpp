// Starts at the vertices of a grid and on the chords between them.
#include <algorithm>
#include <numbers>

#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/projection/Dtk_PointProjCurve2.h"
#include "sources/util/projection/Dtk_SNURBS_Projector.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"

namespace Dtk_GeometricalTools {
namespace {

using namespace ProjectionFlag;
using std::numbers::pi;

// Keeps the first of the nearest places.
class NearestStart {
 public:
  // Distances are measured from this one fixed target, so a chooser serves a single search.
  explicit NearestStart(const Dtk_pnt& target) : m_target(target) {}

  void Offer(const ProjectorSample& sample) {
    const double square = (sample.Point - m_target).SquareNorm();
    // The strict comparison keeps the earlier of two places that are equally near. Written as a
    // negation, it also turns away a distance that is not a number.
    if (!sample.HasPoint || !(square < m_square)) return;
    m_square = square;
    m_place = sample.Place;
  }
  bool IsFound() const { return m_square < kNothingYet; }
  const Dtk_2dVector& Place() const { return m_place; }

 private:
  // Serves both as the first distance to beat and as the mark that nothing was taken, so a sample
  // whose squared distance reaches it never counts as found.
  static constexpr double kNothingYet = 9.9e100;

  Dtk_pnt m_target;
  double m_square = kNothingYet;
  Dtk_2dVector m_place;
};

// The target's foot on the chord; it has no point when it lies well beyond an end.
ProjectorSample ChordPoint(const ProjectorSample& a, const ProjectorSample& b,
                           const Dtk_pnt& target) {
  // Compared with a squared length: chords shorter than 0.01 are treated as a single point.
  constexpr double kNoSquaredChord = 1e-4;
  constexpr double kReach = 0.1;  // beyond the ends, as a part of the chord
  if (!a.HasPoint || !b.HasPoint) return {};
  const Dtk_dir chord = b.Point - a.Point;
  if (chord.SquareNorm() < kNoSquaredChord) return a;
  // The direction is the whole chord, not a unit vector, so t is a fraction of it: 0 at a, 1 at b.
  // The same t then serves both for the point and for the place.
  const double t = Dtk_LineParameterOfPoint({a.Point, chord}, target);
  // The place is interpolated linearly although the surface may bend between the samples, so it is
  // only a start for Newton. With a reach of 0.1, t = -0.1 still has a point and t = 1.1 has none.
  return {.Place = {ValueAt({a.Place.u, b.Place.u}, t), ValueAt({a.Place.v, b.Place.v}, t)},
          .Point = a.Point + t * chord,
          .HasPoint = -kReach <= t && t < 1 + kReach};
}

// Next to the ends of an ellipse's major axis, over two turns.
void AddEllipseValues(std::vector<double>& values) {
  constexpr double kBeside = 0.01;
  // Each start gives two values, such as 0.01 and pi - 0.01, so eight are added, the last being 4
  // pi - 0.01.
  for (const double start : {0.0, pi, 2 * pi, 3 * pi})
    values.insert(values.end(), {start + kBeside, start + pi - kBeside});
  // The new values were appended behind those already there; sorting merges both into one rising
  // list.
  std::ranges::sort(values);
}

// The edge of the net at its lowest v.
Dtk_NurbsCurvePtr GetBoundCurve(const Dtk_NurbsSurface& net) {
  // Points and weights start empty and are filled below. The weights stay empty for a net that
  // isn't rational.
  Dtk_NurbsDefinition edge{
      net.GetUDegree(), net.GetKnotValues(Along::kU), net.GetKnotMultiplicities(Along::kU), {}, {}};
  for (size_t i = 0; i < net.GetNumUPoints(); ++i) {
    edge.points.PushBack(net.GetPoint(i, 0));
    if (net.IsRational()) edge.weights.PushBack(net.GetWeight(i, 0));
  }
  return Dtk_NurbsCurve::CreateWithMultiplicities(edge);
}

}  // namespace

// Runs Newton from the nearest grid point and accepts the result only if it stays near enough to
// the box and the offset hasn't flipped there.
bool Dtk_SNURBS_Projector::CloseVertex(const ProjectorGrid& grid, Outside outside) {
  constexpr double kFarthestFoot = 2;  // beyond the box, in its own widths
  // Newton can't leave a pole, and an offset's normal is least sure at the rim.
  const auto skipped = [&](DomainSide side) -> size_t {
    // A direction with two values keeps both, or nothing would be left to start from. With five
    // values and both rims skipped, indices 1 to 3 remain.
    return grid.Count(FixedOn(side)) > 2 && (m_sides.degenerate[side] || m_offset != 0) ? 1 : 0;
  };
  NearestStart start(m_request.m_Target);
  // The skipped count is added on the left, not subtracted from the size, so the unsigned
  // arithmetic can't wrap below zero.
  for (size_t i = skipped(DomainSide::kUMin);
       i + skipped(DomainSide::kUMax) < grid.Count(Along::kU); ++i)
    for (size_t j = skipped(DomainSide::kVMin);
         j + skipped(DomainSide::kVMax) < grid.Count(Along::kV); ++j)
      start.Offer(grid.At(i, j));
  if (!start.IsFound() || !NewtonFrom(start.Place())) return false;
  // Only an offset surface with kRefused confines the foot to the box itself. Otherwise a box from
  // 0 to 1 lets it lie between -2 and 3.
  const bool mustBeInside = outside == Outside::kRefused && m_offset != 0;
  return Contains(Widened(m_sides.box, mustBeInside ? 0 : kFarthestFoot), m_request.UV()) &&
         !IsOffsetFlipped();
}

// The offset has passed a centre of curvature, so its own normal points against the base's.
bool Dtk_SNURBS_Projector::IsOffsetFlipped() const {
  // The triple product is the normal's component along Su x Sv, so its sign tells whether the two
  // agree. It reads what the last evaluation left in the request, hence the call after Newton.
  return m_offset != 0 &&
         Dtk_dir::TripleProduct(m_request.m_Normal, m_request.m_Su, m_request.m_Sv) < 0;
}

// Like CloseVertex, but it starts from feet on chords, which lie nearer on a coarse grid. The
// result isn't tested against the box or for a flipped offset.
bool Dtk_SNURBS_Projector::CloseSegment(const ProjectorGrid& grid) {
  const Dtk_pnt& target = m_request.m_Target;
  NearestStart start(target);
  for (size_t i = 0; i < grid.Count(Along::kU); ++i) {
    for (size_t j = 0; j < grid.Count(Along::kV); ++j) {
      // Looking back to the lower neighbour visits each chord once: a grid of 3 by 3 has 12 of
      // them.
      if (i > 0) start.Offer(ChordPoint(grid.At(i - 1, j), grid.At(i, j), target));
      if (j > 0) start.Offer(ChordPoint(grid.At(i, j - 1), grid.At(i, j), target));
    }
  }
  // Where no chord offers a point, the grid's first place is the start, so Newton is tried in
  // either case.
  return NewtonFrom(start.IsFound() ? start.Place() : grid.At(0, 0).Place);
}

// Starts from the four corners of the box widened by a twentieth. With two values each way,
// CloseVertex skips none of them, even beside a pole.
bool Dtk_SNURBS_Projector::CloseVertexOutCorner() {
  constexpr double kMargin = 0.05;  // of the box
  constexpr double kEndlessMargin = 1e20;
  const Dtk_Domain box = Domain(), around = Widened(box, kMargin);
  // A box about 2e21 wide or more counts as endless; its widened corners would lie too far out to
  // be useful starts.
  if (around.uMax - box.uMax > kEndlessMargin || around.vMax - box.vMax > kEndlessMargin)
    return false;
  // A reference to the kept grid, so that a grid built here is there for the next call.
  std::optional<ProjectorGrid>& grid = KeptGrid(GridKind::kOutCorners);
  if (!grid) grid = EvaluateGrid({around.uMin, around.uMax}, {around.vMin, around.vMax});
  return CloseVertex(*grid, Outside::kAllowed);
}

bool Dtk_SNURBS_Projector::QuickPeriodic() {
  const auto isRound = [&](Along along) {
    // A direction with a collapsed side counts as round even when it isn't closed.
    return m_surface.IsClosed(along) || m_sides.degenerate.Any(along);
  };
  if (std::ranges::none_of(kBothDirections, isRound)) return false;
  std::optional<ProjectorGrid>& grid = KeptGrid(GridKind::kPeriodic);
  if (!grid) {
    const auto* extrusion = dtk_Cast<Dtk_LinearExtrusionSurface>(&m_surface);
    const bool isStraight = extrusion || m_surface.GetType() == DTK_TYPE_CYLINDRICAL_SURFACE;
    // Both kinds are straight along v, where the box may have no end; a short piece is enough to
    // choose u, and Newton finds v.
    const Dtk_Domain box = isStraight ? WithRange(Domain(), Along::kV, {0, 1}) : Domain();
    const auto periodicValues = [&](Along along) {
      return EvenValues(RangeOf(box, along), isRound(along) ? kRoundSamples : 2);
    };
    std::vector<double> us = periodicValues(Along::kU);
    // An ellipse bends most at the ends of its major axis, where evenly spaced values could be too
    // coarse.
    if (extrusion && extrusion->GetCurve()->GetType() == DTK_TYPE_ELLIPSE) AddEllipseValues(us);
    grid = MakeGrid(us, periodicValues(Along::kV));
  }
  return CloseVertex(*grid, Outside::kRefused);
}

// --- A surface that is only a curve over several rows next to a collapsed side ---

bool Dtk_SNURBS_Projector::HugeDegen(const ProjectorGrid& grid) {
  // A row is a line of constant u. The grid needs at least two of them, as rows - 2 is unsigned.
  const size_t rows = grid.Count(Along::kU);
  if (!(m_sides.degenerate[DomainSide::kUMin] && IsCollapsedLine(grid, 1)) &&
      !(m_sides.degenerate[DomainSide::kUMax] && IsCollapsedLine(grid, rows - 2)))
    return false;
  const Dtk_pnt& target = m_request.m_Target;
  for (size_t row = 1; row < rows; ++row) {
    // The first point stands for its whole row, because the row counts only if it has collapsed to
    // about one place.
    const Dtk_pnt &a = grid.At(row - 1, 0).Point, &b = grid.At(row, 0).Point;
    // Between the planes through a and b that are square to the step. With a at 0, b at 10 and the
    // target at 4, the products are 40 and -60, so it lies between.
    const bool isBetween =
        (b - a).DotProduct(target - a) >= 0 && (b - a).DotProduct(target - b) <= 0;
    if (isBetween && IsCollapsedLine(grid, row - 1) && IsCollapsedLine(grid, row))
      return ProjectOnBoundCurve();
  }
  return false;
}

// Adds the squares of the steps along v. At a tolerance of 0.001, three steps of 0.0005 sum to
// 0.75e-6 and count as collapsed, while four reach 1e-6 and don't.
bool Dtk_SNURBS_Projector::IsCollapsedLine(const ProjectorGrid& grid, size_t row) const {
  double squares = 0;
  for (size_t j = 0; j < grid.Count(Along::kV); ++j) {
    if (!grid.At(row, j).HasPoint) return false;
    if (j > 0) squares += (grid.At(row, j).Point - grid.At(row, j - 1).Point).SquareNorm();
  }
  return squares < m_request.m_Tolerance * m_request.m_Tolerance;
}

bool Dtk_SNURBS_Projector::ProjectOnBoundCurve() {
  const auto* net = dtk_Cast<Dtk_NurbsSurface>(&m_surface);
  // The edge is built from the net's own control points, which know nothing of an offset, so an
  // offset surface gets no curve here.
  const Dtk_NurbsCurvePtr edge = net && m_offset == 0 ? GetBoundCurve(*net) : nullptr;
  if (!edge) return false;
  const bool isSeeded = HasAny(m_request.m_Flags, kSeed);
  Dtk_PointProjCurve2 foot(*edge, m_request.m_Target, m_request.m_Tolerance, m_request.m_Flags,
                           m_request.m_ExtensionMode);
  if (isSeeded) foot.SetSeed(m_request.m_SeedU);
  // The curve gives u alone. On collapsed rows v hardly moves the point, so the seed's v or the
  // lowest one will do.
  return foot.Projection() == dtkNoError &&
         EvaluateAt({foot.m_U, isSeeded ? m_request.m_SeedV : m_sides.box.vMin});
}

}  // namespace Dtk_GeometricalTools

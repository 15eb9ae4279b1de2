// The samples of a grid, by the kind of surface.
#include "sources/util/projection/AmorceSrfGrid.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/projection/AmorceSamples.h"
#include "sources/util/projection/DegenerateSides.h"
#include "sources/util/projection/Dtk_PointProjCurve2.h"
#include "sources/util/surfaces/DerivativeTable.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"

namespace Dtk_GeometricalTools {
namespace {

// The cap counts control points in each direction, so a coarse net gives at most 10 x 10 samples
// however large it is.
constexpr size_t kMostCoarseSamples = 10;  // in each direction
// Two halvings cut an interval into 2 * 2 = 4 parts.
constexpr int kFinestPasses = 2;
constexpr double kParallel = 0.999847695156;  // the cosine of a degree
constexpr double kStraight = 1e-6;            // a shorter second derivative folds nothing
// Nine steps of 40 degrees give ten samples, and the last repeats the place of the first, so that
// the grid's cells close round the axis.
constexpr int kAngleSteps = 9;
constexpr double kAlongLine = 5;  // how far a turned line is sampled, by the target's radius

Dtk_dir Unit(Dtk_dir vector) {
  vector.TryNormalize();
  return vector;
}

// By how much the mode exceeds another one; not below 0.
int PassesBeyond(AmorceGridMode mode, AmorceGridMode base) {
  // This counts on the modes being numbered in rising order without gaps: kFinest beyond
  // kInterpolate is 4 - 1 = 3 passes, while kClamp would give -1 and is held at 0.
  return std::max(static_cast<int>(mode) - static_cast<int>(base), 0);
}

// --- The parameters of a net's samples ---

// Spread over the knot range as the control points of the middle line are along it.
std::vector<double> ChordParameters(const Dtk_NurbsSurface& surface, Along along, size_t most) {
  const size_t middle = std::min(surface.GetNumPoints(Across(along)), most) / 2;
  const auto point = [&](size_t k) {
    return along == Along::kU ? surface.GetPoint(k, middle) : surface.GetPoint(middle, k);
  };
  std::vector<double> values(std::min(surface.GetNumPoints(along), most));
  // Each value is the length of the control polygon up to that point, so the values never fall,
  // and coinciding control points get equal ones.
  for (size_t k = 1; k < values.size(); ++k)
    values[k] = values[k - 1] + (point(k) - point(k - 1)).Norm();
  // When all points of the line coincide, the length is 0 and the division below would fail. Their
  // indices then serve as lengths, which spreads the samples evenly.
  if (!(values.back() > 0)) std::iota(values.begin(), values.end(), 0.0);
  const std::vector<double>& knots = surface.GetKnotVector(along);
  const double length = values.back();
  // With lengths 0, 1, 4 and knots from 0 to 2, the parameters become 0, 0.5, 2. The last quotient
  // is exactly 1, so the last parameter is exactly the last knot.
  for (double& value : values) value = std::lerp(knots.front(), knots.back(), value / length);
  return values;
}

// Sorting has to come first, because unique only drops equal neighbours. Values that differ by
// rounding alone both stay.
void AmorceSrfAddKnots(std::vector<double>& values, const Dtk_tab<double>& knots) {
  values.insert(values.end(), knots.begin(), knots.end());
  std::ranges::sort(values);
  values.erase(std::unique(values.begin(), values.end()), values.end());
}

// The outermost interval is repeated beyond each end: 0, 1, 4 becomes -1, 0, 1, 4, 7. It needs at
// least two values in rising order.
void AmorceSrfExtendParams(std::vector<double>& values) {
  values.push_back(2 * values.back() - values[values.size() - 2]);
  values.insert(values.begin(), 2 * values[0] - values[1]);
}

// Each pass puts the middle into every interval and keeps the old values: 0, 4 becomes 0, 2, 4 and
// then 0, 1, 2, 3, 4.
void AmorceSrfRefineParams(std::vector<double>& values, int passes) {
  for (int pass = 0; pass < passes; ++pass) {
    std::vector<double> finer{values[0]};
    for (size_t k = 1; k < values.size(); ++k)
      finer.insert(finer.end(), {(values[k - 1] + values[k]) / 2, values[k]});
    values = std::move(finer);
  }
}

// Three parameters of a turned line about the target's height. The more the line leans, the
// farther they lie apart.
std::vector<double> AmorceRevolLine(const Dtk_TurnedSurface& surface, const Dtk_Line& line,
                                    const Dtk_pnt& target) {
  const Dtk_dir axis = surface.UnitAxis();
  const Dtk_dir along = Unit(line.GetDirection());
  // The reach is five times the target's distance from the axis times the sine of the angle
  // between line and axis. With distance 2 and 30 degrees it is 5 * 2 * 0.5 = 5. For a line
  // parallel to the axis it is 0, so the three rows coincide, and the search skips the empty
  // triangles and edges between them.
  const Dtk_pnt foot = Dtk_ProjectPointOnLine({surface.GetAxisOrigin(), axis}, target);
  const double reach = kAlongLine * (foot - target).Norm() * along.CrossProduct(axis).Norm();
  std::vector<double> parameters;
  for (const double way : {-reach, 0.0, reach})
    parameters.push_back(
        Dtk_LineParameterOfPoint({line.GetOrigin(), line.GetDirection()}, foot + way * along));
  return parameters;
}

// The table must hold the first derivatives. Only the point is moved by the offset, and the
// distance is measured from that moved point; the stored derivatives remain those of the surface
// without offset.
AmorceSrfSample SampleOf(const Dtk_2dVector& place, const DerivativeTable& table, double offset,
                         const Dtk_pnt& target) {
  const Dtk_dir normal = Unit(Unit(table(1, 0)).CrossProduct(Unit(table(0, 1))));
  const Dtk_pnt point = table(0, 0) + offset * normal;
  return {place.u, place.v, point, table(1, 0), table(0, 1), normal, (point - target).SquareNorm()};
}

// The infinite distance makes the sample lose each comparison with a real one. Its point is left
// at the default, so code that works with points must look at m_Failed first.
AmorceSrfSample FailedSample(const Dtk_2dVector& place) {
  return {.m_U = place.u, .m_V = place.v, .m_SqDist = INFINITY, .m_Failed = true};
}

}  // namespace

int AmorceSrfGrid::AmorceSwitchSrf() {
  m_Rows.clear();
  const Dtk_Surface* surface = m_Problem.m_Surface;
  int status = dtkWarningDegeneratePoint;
  if (surface->GetType() == DTK_TYPE_NURBS_SURFACE)
    status = AmorceNurbsSrf(*dtk_Cast<Dtk_NurbsSurface>(surface));
  else if (surface->GetType() == DTK_TYPE_STANDARD_REVOLUTION_SURFACE)
    status = AmorceRevolSrf(*dtk_Cast<Dtk_StandardRevolutionSurface>(surface));
  else if (surface->GetType() == DTK_TYPE_LINEAR_EXTRUSION_SURFACE)
    status = AmorceExtrusionSrf(*dtk_Cast<Dtk_LinearExtrusionSurface>(surface));
  // The sides can only be marked once the first and last row are known, and taking them from an
  // empty grid would be undefined.
  if (!m_Rows.empty()) MarkDegenerateSides();
  return status;
}

// Flags are added with |=, since a net's samples may already carry them for parallel derivatives.
// The search for the closest sample passes over marked ones.
void AmorceSrfGrid::MarkDegenerateSides() {
  const DegenerateSideFlags sides =
      Dtk_GetSurfaceDegenerateSides(*m_Problem.m_Surface, m_Problem.m_Tolerance,
                                    m_Problem.m_ExtensionMode)
          .degenerate;
  for (AmorceSrfSample& sample : m_Rows.front()) sample.m_OnUSide |= sides[DomainSide::kUMin];
  for (AmorceSrfSample& sample : m_Rows.back()) sample.m_OnUSide |= sides[DomainSide::kUMax];
  for (Row& row : m_Rows) {
    row.front().m_OnVSide |= sides[DomainSide::kVMin];
    row.back().m_OnVSide |= sides[DomainSide::kVMax];
  }
}

// It serves the grids of revolved surfaces and each candidate of the search. A failed evaluation
// still gives a sample, so rows keep equal lengths.
AmorceSrfSample AmorceSrfGrid::AmorceSrfEvaluateSample(const Dtk_2dVector& place) const {
  DerivativeTable table(kFirstDerivatives);
  const int status = m_Problem.m_Surface->EvaluateDerivatives(
      place.u, place.v, kFirstDerivatives, table.Entries(), Dtk_Extension::kTangentLine);
  return status ? FailedSample(place) : SampleOf(place, table, m_Offset, m_Problem.m_Target);
}

// --- NURBS surfaces ---

int AmorceSrfGrid::AmorceNurbsSrf(const Dtk_NurbsSurface& surface) {
  // All rows share these v values, because the search pairs samples of neighbouring rows by their
  // column.
  const std::vector<double> vValues = NurbsParameters(surface, Along::kV);
  for (const double u : NurbsParameters(surface, Along::kU)) {
    Row& row = m_Rows.emplace_back();
    for (const double v : vValues) row.push_back(NurbsSample({u, v}));
  }
  return dtkNoError;
}

std::vector<double> AmorceSrfGrid::NurbsParameters(const Dtk_NurbsSurface& surface,
                                                   Along along) const {
  const bool isFine = m_Mode >= AmorceGridMode::kFine;
  std::vector<double> values =
      ChordParameters(surface, along, isFine ? SIZE_MAX : kMostCoarseSamples);
  // The order matters: the knots must be merged before the ends are extended by their outermost
  // intervals, and refining comes last so that the added intervals are cut too. Two values 0 and 1
  // without inner knots give 4 values, then 13 in the finest mode.
  if (isFine) AmorceSrfAddKnots(values, surface.GetKnotValues(along));
  if (m_Mode >= AmorceGridMode::kExtended) AmorceSrfExtendParams(values);
  if (m_Mode == AmorceGridMode::kFinest) AmorceSrfRefineParams(values, kFinestPasses);
  return values;
}

AmorceSrfSample AmorceSrfGrid::NurbsSample(const Dtk_2dVector& place) const {
  DerivativeTable table(kSecondDerivatives);
  if (m_Problem.m_Surface->EvaluateDerivatives(place.u, place.v, kSecondDerivatives,
                                               table.Entries(), Dtk_Extension::kOffset))
    return FailedSample(place);
  AmorceSrfSample sample = SampleOf(place, table, m_Offset, m_Problem.m_Target);
  // Within a degree of parallel, the cross product gives no dependable normal, and so no
  // dependable offset point. Either flag alone would bar the sample.
  sample.m_OnUSide = sample.m_OnVSide =
      std::abs(Unit(sample.m_Du).DotProduct(Unit(sample.m_Dv))) > kParallel;
  const Dtk_dir &uBend = table(2, 0), &vBend = table(0, 2);
  // Without an offset nothing can fold. If either second derivative is nearly zero, as on a flat
  // net, the sign of the triple product would be mere rounding, so the sample counts as not
  // folded.
  sample.m_Folded = m_Offset != 0 && uBend.Norm() >= kStraight && vBend.Norm() >= kStraight &&
                    Dtk_dir::TripleProduct(sample.m_Normal, uBend, vBend) < 0;
  return sample;
}

// --- Swept surfaces ---

// Each row holds a point of the curve, and the foot of the target on the ruling through it.
int AmorceSrfGrid::AmorceExtrusionSrf(const Dtk_LinearExtrusionSurface& surface) {
  const Dtk_pnt& target = m_Problem.m_Target;
  const Dtk_dir& direction = surface.GetDirection();
  // As the target is passed on, the curve's samples gather about its feet. Halving starts only
  // above kInterpolate: one pass for kExtended, three for kFinest.
  AmorceSamples samples(*surface.GetCurve(),
                        {.target = target,
                         .densifyPasses = PassesBeyond(m_Mode, AmorceGridMode::kInterpolate),
                         .extension = m_Problem.m_ExtensionMode});
  const int status = samples.AmorceSwitchCurve();
  for (const AmorceSample& onCurve : samples.Samples()) {
    const Dtk_dir normal = Unit(onCurve.Tangent.CrossProduct(direction));
    // The offset is perpendicular to the direction, so it doesn't change the v of the foot on the
    // ruling.
    const Dtk_pnt start = onCurve.Point + m_Offset * normal;
    Row& row = m_Rows.emplace_back();
    // The second v is negative when the target lies behind the curve, seen along the direction.
    for (const double v : {0.0, Dtk_LineParameterOfPoint({start, direction}, target)}) {
      const Dtk_pnt point = start + v * direction;
      // The derivatives stay zero, which makes the search interpolate linearly along edges between
      // these samples.
      row.push_back({onCurve.U, v, point, {}, {}, normal, (point - target).SquareNorm()});
    }
  }
  return status;
}

int AmorceSrfGrid::AmorceRevolSrf(const Dtk_StandardRevolutionSurface& surface) {
  const Dtk_Curve& profile = *surface.GetRevolvedCurve();
  // A line is sampled about the target's height; other profiles are sampled without regard to the
  // target.
  if (const auto* line = dtk_Cast<Dtk_Line>(&profile))
    return AmorceRevolGrid(AmorceRevolLine(surface, *line, m_Problem.m_Target));
  AmorceSamples samples(profile, {.densifyPasses = PassesBeyond(m_Mode, AmorceGridMode::kExtended),
                                  .extension = m_Problem.m_ExtensionMode});
  samples.AmorceSwitchCurve();  // a failure leaves the grid empty
  std::vector<double> parameters;
  for (const AmorceSample& sample : samples.Samples()) parameters.push_back(sample.U);
  return AmorceRevolGrid(parameters);
}

// The profile's parameter is u and the angle is v. An empty profile gives an empty grid and still
// dtkNoError; the search then answers with the warning.
int AmorceSrfGrid::AmorceRevolGrid(const std::vector<double>& profile) {
  for (const double u : profile) {
    Row& row = m_Rows.emplace_back();
    for (int j = 0; j <= kAngleSteps; ++j)
      row.push_back(AmorceSrfEvaluateSample({u, 2 * std::numbers::pi * j / kAngleSteps}));
  }
  return dtkNoError;
}

}  // namespace Dtk_GeometricalTools

// The place in a grid that lies under the target.
#include <algorithm>
#include <cmath>

#include "numeric/LowDegreeRoots.h"
#include "sources/util/projection/AmorceSrfGrid.h"

namespace Dtk_GeometricalTools {
namespace {

// Of samples that are about equally near, the one met first stays, so rounding doesn't decide the
// choice.
constexpr double kClearlyNearer = 1e-8;     // in squared distances
constexpr double kSmallestTriangle = 1e-8;  // twice its area
// Edges shorter than about 0.00316, the root of this, are skipped.
constexpr double kShortestEdgeSquare = 1e-5;

// Failed samples need no test here, as their infinite distance already loses.
bool MayBeChosen(const AmorceSrfSample& sample) {
  return !sample.m_Folded && !sample.m_OnUSide && !sample.m_OnVSide;
}

// From a part of the edge's chord to a part of its parameters, by the speeds at both ends.
double AmorceSrfEdgeReparam(const Dtk_dir& atStart, const Dtk_dir& atEnd, double part) {
  // Zero derivatives, as on extrusions, tell no speed and would make the ratio meaningless.
  if (atStart == Dtk_dir() || atEnd == Dtk_dir()) return part;
  const double ratio = atEnd.Norm() / atStart.Norm();
  // The cubic t + (1 - r)t² + (r - 1)t³ runs from 0 to 1 with speed 1 at the start and r at the
  // end; solved for t, it gives the parameter. With r = 3, a quarter of the chord is reached at t
  // = 0.5, since 0.5 - 0.5 + 0.25 = 0.25.
  for (const double root : solve_cubic({-part, 1, 1 - ratio, ratio - 1}))
    if (0 <= root && root <= 1) return root;
  return part;
}

}  // namespace

// The grid must have been sampled before. Samples of the grid decide only where no candidate was
// found, as in kClamp.
Dtk_Result<Dtk_2dVector> AmorceSrfGrid::AmorceSrfFindSeed() {
  m_Candidates.clear();
  AmorceSrfSample seed;
  if (m_Rows.empty()) return {dtkWarningDegeneratePoint, seed.UV()};
  const bool isExtrusion = m_Problem.m_Surface->GetType() == DTK_TYPE_LINEAR_EXTRUSION_SURFACE;
  if (isExtrusion && m_Mode == AmorceGridMode::kExtended)
    AmorceExtrusionFindSeed();
  else if (m_Mode != AmorceGridMode::kClamp)
    AmorceSrfInterpolate();
  seed = m_Candidates.empty() ? AmorceSrfClosestSample()
                              : std::ranges::min(m_Candidates, {}, &AmorceSrfSample::m_SqDist);
  return {seed.m_Failed ? dtkWarningDegeneratePoint : dtkNoError, seed.UV()};
}

// It starts at a sample that lies on no side, where there is one.
AmorceSrfSample AmorceSrfGrid::AmorceSrfClosestSample() const {
  // The start isn't tested by MayBeChosen, so it remains the answer when no other sample
  // qualifies. Each row needs two samples if there are several rows.
  const AmorceSrfSample* best = m_Rows.size() > 1 ? &m_Rows[1][1] : &m_Rows[0][0];
  for (const Row& row : m_Rows)
    for (const AmorceSrfSample& sample : row)
      if (MayBeChosen(sample) && sample.m_SqDist < best->m_SqDist - kClearlyNearer) best = &sample;
  return *best;
}

void AmorceSrfGrid::AmorceSrfInterpolate() {
  const size_t columns = m_Rows[0].size();
  for (size_t i = 1; i < m_Rows.size(); ++i) {
    const Row &before = m_Rows[i - 1], &row = m_Rows[i];
    for (size_t j = 1; j < columns; ++j) {
      // The two triangles share the diagonal from row[j - 1] to before[j] and together cover the
      // cell.
      AmorceSrfTriangleSeed(before[j - 1], row[j - 1], before[j]);
      AmorceSrfTriangleSeed(row[j], before[j], row[j - 1]);
    }
  }
  // Edges catch targets that lie over no triangle, such as those beyond the border or over a
  // ridge.
  for (const Row& row : m_Rows)
    for (size_t j = 1; j < columns; ++j) AmorceSrfEdgeSeed(row[j - 1], row[j]);
  for (size_t i = 1; i < m_Rows.size(); ++i)
    for (size_t j = 0; j < columns; ++j) AmorceSrfEdgeSeed(m_Rows[i - 1][j], m_Rows[i][j]);
}

// The second sample of each row lies level with the target already.
void AmorceSrfGrid::AmorceExtrusionFindSeed() {
  m_Candidates.push_back(AmorceSrfClosestSample());
  for (size_t i = 1; i < m_Rows.size(); ++i) AmorceSrfEdgeSeed(m_Rows[i - 1][1], m_Rows[i][1]);
}

void AmorceSrfGrid::AmorceSrfTriangleSeed(const AmorceSrfSample& a, const AmorceSrfSample& b,
                                          const AmorceSrfSample& c) {
  if (a.m_Failed || b.m_Failed || c.m_Failed) return;
  const Dtk_dir toB = b.m_Point - a.m_Point;
  const Dtk_dir toC = c.m_Point - a.m_Point;
  const Dtk_dir toTarget = m_Problem.m_Target - a.m_Point;
  const Dtk_dir normal = toB.CrossProduct(toC);
  if (!(normal.Norm() > kSmallestTriangle)) return;
  // The target's offset from a is split into x * toB + y * toC and a part along the normal, which
  // drops out of both products. With x = 0.25 and y = 0.5 the place is a quarter of the way to b
  // plus half of the way to c.
  const double x = Dtk_dir::TripleProduct(normal, toTarget, toC) / normal.SquareNorm();
  const double y = Dtk_dir::TripleProduct(normal, toB, toTarget) / normal.SquareNorm();
  if (x < 0 || y < 0 || x + y > 1) return;
  AddCandidate({a.m_U + x * (b.m_U - a.m_U) + y * (c.m_U - a.m_U),
                a.m_V + x * (b.m_V - a.m_V) + y * (c.m_V - a.m_V)});
}

void AmorceSrfGrid::AmorceSrfEdgeSeed(const AmorceSrfSample& a, const AmorceSrfSample& b) {
  const Dtk_dir edge = b.m_Point - a.m_Point;
  if (a.m_Failed || b.m_Failed || edge.SquareNorm() < kShortestEdgeSquare) return;
  double part = (m_Problem.m_Target - a.m_Point).DotProduct(edge) / edge.SquareNorm();
  if (!(0 < part && part < 1)) return;
  // Along an edge with equal u only v changes, so the speeds in v count, and the other way round
  // below.
  if (a.m_U == b.m_U) part = AmorceSrfEdgeReparam(a.m_Dv, b.m_Dv, part);
  if (a.m_V == b.m_V) part = AmorceSrfEdgeReparam(a.m_Du, b.m_Du, part);
  AddCandidate({std::lerp(a.m_U, b.m_U, part), std::lerp(a.m_V, b.m_V, part)});
}

// The place is evaluated anew, so candidates compete by the distance of real surface points, not
// of points on the flat triangles and chords.
void AmorceSrfGrid::AddCandidate(const Dtk_2dVector& place) {
  const AmorceSrfSample sample = AmorceSrfEvaluateSample(place);
  if (!sample.m_Failed) m_Candidates.push_back(sample);
}

}  // namespace Dtk_GeometricalTools

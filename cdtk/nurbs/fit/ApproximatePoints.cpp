/*
 * Turns a run of points into one NURBS curve in three stages. Bezier segments are fitted one after
 * another, each starting at the point where the last one stopped, and joined to a chain; the
 * joints are then smoothed, which removes poles; finally the poles that remain are fitted to all
 * points again. The segment fitter tries a run of guessed length, then lengthens or shortens it by
 * the error. One scale, taken from the length of the polyline, shrinks the tolerances of both
 * fits.
 */
#include "cdtk/nurbs/fit/ApproximatePoints.h"

#include <algorithm>
#include <utility>

#include "cdtk/nurbs/fit/BezierChain.h"
#include "cdtk/tools/CDtkTools_Constructions.h"

namespace {

using Segment = CDtkTools_BezierSegment;

CDtkTools_NurbsPointFitter MakeFitter(double tolerance, bool rational) {
  constexpr int kMostIterations = 10;
  CDtkTools_NurbsPointFitter fitter;
  fitter.SetMaxIterations(kMostIterations);
  fitter.SetOptimizeWeights(rational);
  fitter.SetTolerance(tolerance);
  return fitter;
}

// Smoothing moves the curve, so the segments have to be closer than the result: the more so, the
// fewer poles it leaves.
double SegmentTolerance(const CDtk_ApproximationGoal& goal) {
  constexpr double kUsual = 0.001;
  // Pairs that aren't listed use the plain value. Smoothing 2 at degree 3 asks for 0.001 * 0.125 =
  // 0.000125, while the default goal gets 0.001.
  constexpr struct {
    int smoothing, degree;
    double factor;
  } kFactors[] = {{1, 2, 1.15}, {1, 5, 1.25}, {2, 3, 0.125},
                  {2, 4, 0.5},  {2, 5, 0.5},  {3, 4, 0.122}};
  for (const auto& [smoothing, degree, factor] : kFactors) {
    if (smoothing == goal.smoothing && degree == goal.degree) return kUsual * factor;
  }
  return kUsual;
}

CDtk_BezierChain ChainOfSegments(std::span<const Dtk_pnt> points, int degree, double tolerance) {
  const CDtkTools_BezierSegmentFitter fitter(points, degree, tolerance);
  const size_t order = static_cast<size_t>(degree) + 1;
  CDtk_BezierChain chain{degree, {points.front()}, {}};
  int segments = 0;
  for (size_t first = 0; first + 1 < points.size(); ++segments) {
    // For a cubic, a run of 8 points is tried while 16 or more are left, and otherwise all the
    // rest at once.
    const bool manyAreLeft = points.size() - first >= 4 * order;
    const Segment segment =
        *fitter.FitLongestSegment(first, manyAreLeft ? first + 2 * order - 1 : points.size() - 1);
    // The first pole is skipped because the chain already ends in that joint. Each segment ends at
    // least one point further on, so the loop comes to an end.
    chain.poles.insert(chain.poles.end(), segment.poles.begin() + 1, segment.poles.end());
    first = segment.last;
  }
  chain.knots = CDtk_MakeBreakKnots(degree, 0, segments);
  return chain;
}

void Smooth(CDtk_BezierChain& chain, int smoothing) {
  // Below degree 3 the chain functions refuse, so such a chain keeps its plain joints and knots.
  const int level = std::min(smoothing, chain.degree - 1);
  if (level == 1) CDtk_MakeBezierChainC1(chain);
  if (level >= 2) CDtk_MakeBezierChainC2(chain);
}

}  // namespace

CDtkTools_BezierSegmentFitter::CDtkTools_BezierSegmentFitter(std::span<const Dtk_pnt> points,
                                                             int degree, double tolerance)
    : m_points(points),
      m_lengths(CDtkTools_ChordLengthParams(points, false)),
      m_order(static_cast<size_t>(degree) + 1),
      m_tolerance(tolerance) {}

Segment CDtkTools_BezierSegmentFitter::FitSegment(size_t first, size_t last) const {
  const size_t count = last - first + 1;
  const int order = static_cast<int>(m_order);
  // The lengths needn't start at zero here, as the guess only uses the way between the first and
  // the last of them.
  const std::vector<Dtk_pnt> guess = CDtk_BezierFromPolyline(
      order - 1, m_points.subspan(first, count), std::span(m_lengths).subspan(first, count));
  const CDtk3d_CNurbs::Ptr bezier = CDtk3d_CNurbs::Make({order, guess});
  if (!bezier) return {kUnbounded, first, last, guess};
  CDtkTools_NurbsPointFitter fitter = MakeFitter(m_tolerance, false);
  fitter.FitRange(m_points, first, last, *bezier);
  return {fitter.GetMaxError(), first, last, bezier->Shape().Tables().poles};
}

std::optional<Segment> CDtkTools_BezierSegmentFitter::FitLongestSegment(size_t first,
                                                                        size_t guessedLast) const {
  if (first + 1 >= m_points.size()) return std::nullopt;
  Segment segment = FitSegment(first, std::clamp(guessedLast, first + 1, m_points.size() - 1));
  if (segment.maxError < m_tolerance) return Lengthened(std::move(segment));
  // True when at most `order` points follow the segment; a short rest isn't worth cutting the run
  // for a small excess.
  const bool isNearEnd = segment.last + m_order + 1 >= m_points.size();
  if (isNearEnd && segment.maxError <= cdtk::kCoarseTolerance) return segment;
  return Shortened(std::move(segment));
}

Segment CDtkTools_BezierSegmentFitter::Shortened(Segment segment) const {
  // Goes back one point at a time, down to a run of two points. If none keeps the tolerance, the
  // segment comes back as it was, and its maxError tells so.
  for (size_t last = segment.last - 1; last > segment.first; --last) {
    Segment shorter = FitSegment(segment.first, last);
    if (shorter.maxError <= m_tolerance) return shorter;
  }
  return segment;
}

// No stump is left at the end: the last few points are tried all at once.
Segment CDtkTools_BezierSegmentFitter::Lengthened(Segment segment) const {
  const size_t count = m_points.size();
  while (segment.last + 1 < count) {
    // At order 4 with 20 points, a segment that ends at 9 is tried up to 19 next, but one that
    // ends at 8 only up to 12. The first failure ends the search with the last good segment.
    const bool fewAreLeft = count - segment.last < 3 * m_order;
    Segment longer = FitSegment(segment.first, fewAreLeft ? count - 1 : segment.last + m_order);
    if (!(longer.maxError <= m_tolerance)) break;
    segment = std::move(longer);
  }
  return segment;
}

CDtk_Approximation CDtk_ApproximatePoints(std::span<const Dtk_pnt> points,
                                          const CDtk_ApproximationGoal& goal) {
  constexpr double kShortPolyline = 10, kScaleOfShort = 0.01;
  if (!goal.enabled || goal.degree < 1 || points.size() < 2) return {};
  const double length = CDtkTools_ChordLengthParams(points, false).back();
  if (!(cdtk::kTolerance <= length && length < kUnbounded)) return {};
  // A polyline of length 5 gets the scale 0.05, which turns a goal of 0.005 into 0.00025. From
  // length 10 on the tolerances count as given.
  const double scale = length < kShortPolyline ? kScaleOfShort * length : 1;

  CDtk_BezierChain chain = ChainOfSegments(points, goal.degree, scale * SegmentTolerance(goal));
  Smooth(chain, goal.smoothing);
  CDtk3d_CNurbs::Ptr curve =
      CDtk3d_CNurbs::Make({goal.degree + 1, std::move(chain.poles), {}, std::move(chain.knots)});
  if (!curve) return {};

  CDtkTools_NurbsPointFitter fitter = MakeFitter(scale * goal.tolerance, goal.rational);
  if (goal.tangents.start && goal.tangents.end) {
    fitter.FitAllWithTangents(points, *curve, {*goal.tangents.start, *goal.tangents.end});
  } else {
    fitter.FitAll(points, *curve);
  }
  // Comes after the fit, so the fit still works on the range from 0 to 1 that the chain's knots
  // have.
  curve->NormalizeToPoleCount();
  return {std::move(curve), fitter.GetMaxError()};
}

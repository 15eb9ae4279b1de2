/*
 * Sets up the cache of spans that the solvers share, and answers questions about its runs, boxes
 * and points. Nothing here cuts the curve: a cache has to be built before its spans or tree are
 * read. Tessellation takes the same path as the solvers, but through a temporary cache with the
 * caller's limits. Span boxes and the analytic copy are worked out at the first request and stored
 * in mutable members, so const methods fill them in.
 */
#include "sources/tslib/solvers/IwCurveCache.h"

#include "sources/tslib/base/DebugHooks.h"
#include "sources/tslib/base/IwCacheMgr.h"

namespace {

// The spans on which the solvers' Newton steps can be trusted.
constexpr double kSolverChordHeight = 1.0 / 250;  // of the curve's length
constexpr double kSolverDegrees = 15;

constexpr IwVector3d kBoxColour{1, 0, 0};
constexpr IwVector3d kSpanColour{0, 1, 0};
constexpr IwVector3d kPolygonColour{0, 0, 1};

// The box of the poles along the axes, which holds the span too.
IwPseudoBox BoxOfPoles(const gw_curve& piece) {
  IwPseudoBox box;
  for (size_t i = 0; i <= static_cast<size_t>(piece.degree); ++i) box.AddPoint(piece.Point(i));
  return box;
}

}  // namespace

IwCurveCache::IwCurveCache(IwContext* context, const IwCurve& curve, IwExtent1d interval,
                           const IwCurveCacheSettings& settings)
    : IwCacheObj(context),
      m_curve(curve),
      m_interval(interval),
      m_settings(settings),
      m_knotContinuity(context),
      m_spans(IwMemoryOf(context)),
      m_ranges(IwMemoryOf(context)),
      m_tree(context, this) {}

IwResult<std::unique_ptr<IwCacheObj>> IwCreateCurveCache(const IwCurve& curve) {
  const IwExtent1d interval = curve.GetNaturalInterval();
  // The chord height scales with the curve: a length of 500 allows 2. Because the spans know their
  // joints, no run of them is merged, and the tree's leaves are single spans.
  const IwCurveCacheSettings settings{
      .useContinuity = true,
      .buildRanges = true,
      .chordHeight = curve.ApproximateLength(interval) * kSolverChordHeight,
      .degrees = kSolverDegrees};
  auto cache = IwNew<IwCurveCache>(curve.GetContext(), curve, interval, settings);
  if (const IwStatus status = cache->Build(); IwFailed(status)) return {status};
  return {.value = std::move(cache)};
}

IwCacheLock<IwCurveCache> IwCurveCache::Of(const IwCurve& curve) {
  // The cast gives null for a null object and for one of another type, so a caller has to test the
  // lock before using it.
  return IwCacheLock(dynamic_cast<IwCurveCache*>(IwCacheGet(IwCacheType::kCurve, curve)));
}

IwSpanRangeEnds IwCurveCache::GetSpanRangeEnds(const IwCurveSpanRange& range) const {
  const IwCurveSpan& first = m_spans[range.firstSpan];
  const IwCurveSpan& last = m_spans[range.lastSpan];
  return {{first.GetChord().start, last.GetChord().end},
          {first.GetInterval().min, last.GetInterval().max}};
}

IwResult<IwPolyline> IwCurveCache::ExtractTessellation() const {
  if (!m_tree.GetRoot()) return {IwStatus::kNoObject};
  IwPolyline polyline;
  const auto append = [&](double t, const IwVector3d& point) {
    polyline.parameters.push_back(t);
    polyline.points.push_back(point);
  };
  for (std::vector pending{m_tree.GetRoot()}; !pending.empty();) {
    const IwTreeNode& node = *pending.back();
    pending.pop_back();
    if (node.first) {
      // The second child goes onto the stack first, so the first is popped next and the points
      // come out in rising parameter.
      pending.insert(pending.end(), {node.second, node.first});
      continue;
    }
    const auto [chord, interval] = GetSpanRangeEnds(*node.range);
    // Neighbouring leaves share a point, so only the first leaf adds its start: three leaves give
    // four points.
    if (polyline.points.empty()) append(interval.min, chord.start);
    append(interval.max, chord.end);
  }
  return {.value = std::move(polyline)};
}

const IwPseudoBox& IwCurveCache::ComputeSpanBox(const IwCurveSpan& span) {
  if (!span.box) {
    const IwBSplineCurve curve(nullptr, span.piece.planar ? 2 : 3, IwBorrowed{span.piece});
    const auto boxes = curve.CalculateBoundingBox(span.GetInterval(), IwBoxKinds::kOriented);
    // If the oriented box can't be computed, the looser box of the poles is stored instead, and
    // the calculation isn't tried again.
    span.box = boxes ? boxes->oriented : BoxOfPoles(span.piece);
  }
  return *span.box;
}

const IwCurve* IwCurveCache::GetAnalyticCopy() const {
  // The outer optional tells that recognition has run, the pointer inside it whether there is a
  // copy. A null result is thus remembered too.
  if (!m_analyticCopy) {
    m_analyticCopy = m_curve.RecognizeAnalyticCurve(GetContext(), m_interval).value;
  }
  return m_analyticCopy->get();
}

void IwCurveCache::Dump() const {
  IwDumpFormatted("IwCurveCache = %x, ", IwLow32(this));
  IwDumpLine("\n");
  for (const IwCurveSpan& span : m_spans) {
    IwDumpFormatted("   Span[%u], CH=%f, Ang=%f, Dist=%f  Ivl=  ", span.firstSpan,
                    std::sqrt(span.chordHeightSquared), span.degrees, span.chordLength);
    span.GetInterval().Dump();
    IwDumpLine("\n       Start = ");
    span.GetChord().start.Dump();
    IwDumpLine("       End   = ");
    span.GetChord().end.Dump();
    IwDumpLine("\n");
  }
}

void IwCurveCache::DebugShow() const {
  for (const IwCurveSpan& span : m_spans) {
    IwDebugSetPoint(kBoxColour);
    ComputeSpanBox(span).DebugDraw();
    const IwBSplineCurve curve(nullptr, 3, IwBorrowed{span.piece});
    IwDebugSetPoint(kSpanColour);
    curve.DebugDraw();
    IwDebugSetPoint(kPolygonColour);
    curve.DebugDrawControlPolygon();
  }
}

IwResult<IwPolyline> IwBSplineCurve::TessellateThroughCache(
    IwExtent1d interval, const IwTessellationLimits& limits) const {
  // Continuity stays off, so flat runs are merged and give fewer points. The polyline holds its
  // own points and outlives this local cache.
  IwCurveCache cache(nullptr, *this, interval,
                     {.buildRanges = true,
                      .chordHeight = limits.chordHeight,
                      .degrees = limits.degrees,
                      .segmentCount = limits.steps});
  if (const IwStatus status = cache.Build(); IwFailed(status)) return {status};
  return cache.ExtractTessellation();
}

// A B-spline curve over an interval, cut into Bezier spans that are flat enough for a purpose, with
// a tree of boxes over them. It serves tessellation, lengths and the global solvers. A cache is
// built once; the curve has to outlive it, unchanged.
#pragma once

#include "include/tslib/IwBSplineCurve.h"
#include "sources/tslib/base/IwCache.h"
#include "sources/tslib/solvers/IwTree.h"

struct IwCurveCacheSettings {  // 0 is no limit; chord height or degrees has to be given
  bool useContinuity = false;  // spans know the joints at their ends, and are never merged
  bool buildRanges = false;    // inner nodes describe their run, and flat runs become leaves
  double chordHeight = 0;
  double degrees = 0;   // that a span turns
  double boxLimit = 0;  // on the second largest side of a span's box
  double chordLength = 0;
  std::uint32_t segmentCount = 0;  // no span is longer than this part of the interval
  double minimumFraction = 1e-4;   // of the interval; nothing is cut shorter
};

// A run of consecutive spans.
struct IwCurveSpanRange {
  std::uint32_t firstSpan = 0;
  std::uint32_t lastSpan = 0;
  IwContinuityType startContinuity = IwContinuityType::kC2;
  IwContinuityType endContinuity = IwContinuityType::kC2;
  double chordLength = 0;  // measured only when it has a limit
  double chordHeightSquared = 0;
  double degrees = 0;  // that the control polygon turns: no two tangents differ by more
};

struct IwCurveSpan : IwCurveSpanRange {
  gw_curve piece;
  mutable std::optional<IwPseudoBox> box;  // see ComputeSpanBox

  IwExtent1d GetInterval() const { return {piece.knots.front(), piece.knots.back()}; }
  IwSegment GetChord() const {
    return {piece.Point(0), piece.Point(static_cast<size_t>(piece.degree))};
  }
};

struct IwSpanRangeEnds {
  IwSegment chord;
  IwExtent1d interval;
};

class IwCurveCache : public IwCacheObj {
 public:
  IwCurveCache(IwContext* context, const IwCurve& curve, IwExtent1d interval,
               const IwCurveCacheSettings& settings);

  // The cache that the curve's context keeps for the solvers. Null when the curve has no context or
  // is no B-spline curve.
  static IwCacheLock<IwCurveCache> Of(const IwCurve& curve);

  IwType GetType() const override { return IwType::kCurveCache; }
  void Dump() const override;
  void DebugShow() const;

  IwStatus Build();  // after a failure the cache is of no use

  const IwCurve& GetCurve() const { return m_curve; }
  const IwTree& GetTree() const { return m_tree; }
  std::span<const IwContinuityType> GetKnotContinuity() const { return m_knotContinuity; }
  size_t GetSpanCount() const { return m_spans.size(); }
  const IwCurveSpan& GetSpan(size_t index) const { return m_spans[index]; }
  IwSpanRangeEnds GetSpanRangeEnds(const IwCurveSpanRange& range) const;
  IwResult<IwPolyline> ExtractTessellation() const;  // the ends of the leaves

  // Both are computed when first asked for. The copy is null for a free-form curve.
  static const IwPseudoBox& ComputeSpanBox(const IwCurveSpan& span);
  const IwCurve* GetAnalyticCopy() const;

 private:
  IwStatus AddLineSpan();
  IwStatus AddBezierSpans();
  IwStatus ReadContinuity();
  IwContinuityType ContinuityAt(std::span<const double> distinctKnots, double t) const;
  IwResult<std::vector<gw_curve>> DecomposeCurve(const gw_curve& record) const;
  IwStatus AddFlatSpans(gw_curve piece, IwContinuityType start, IwContinuityType end);
  void AddSpan(gw_curve piece, IwCurveSpanRange measures);
  bool IsWithinLimits(const IwCurveSpanRange& measures, double parameterLength) const;

  IwStatus BuildTree();
  IwTreeNode& AddParent(IwTreeNode& first, IwTreeNode& second);
  IwCurveSpanRange MergeSpanRanges(const IwCurveSpanRange& left,
                                   const IwCurveSpanRange& right) const;
  std::vector<IwVector3d> CollectSpanPoints(const IwCurveSpanRange& range) const;

  const IwCurve& m_curve;
  IwExtent1d m_interval;
  IwCurveCacheSettings m_settings;
  IwTA<IwContinuityType> m_knotContinuity;
  IwMemBlockMgr<IwCurveSpan> m_spans;
  IwMemBlockMgr<IwCurveSpanRange> m_ranges;
  IwTree m_tree;
  mutable std::optional<IwCurvePtr> m_analyticCopy;
};

// Curves of cubic spans, each fixed by the point and the derivative at its two ends.
#pragma once

#include "include/tslib/IwBSplineCurve.h"

struct IwSampleAt {
  double t = 0;
  IwCurveSample sample;
};

// The span ends that wait their turn.
using IwSampleStack = std::vector<IwSampleAt>;
inline void IwPushSample(const IwSampleAt& sample, IwSampleStack& stack) {
  stack.push_back(sample);
}
IwResult<IwSampleAt> IwPeekSample(const IwSampleStack& stack);  // an error when it is empty
IwResult<IwSampleAt> IwPopSample(IwSampleStack& stack);

// n spans: n + 1 rising parameters, and 3n + 1 Bezier points.
struct IwHermiteSpans {
  std::vector<double> parameters;
  std::vector<IwVector3d> points;
};

struct IwSpanFit {
  bool acceptable = false;
  double squaredDeviation = 0;
};
struct IwStretch {
  double length = 0;
  double jump = 0;  // at its start, which spans shorter than a thousandth of it may bridge
};
// Holds the span against the curve at its quarter points. An error where the curve jumps elsewhere.
IwResult<IwSpanFit> IwCheckHermiteSpan(const IwCurve& curve, const IwSampleAt& start,
                                       const IwSampleAt& end, const IwStretch& stretch,
                                       double squaredTolerance);

// An error, and no change, unless it begins where the spans end.
IwStatus IwAppendHermiteSpan(const IwSampleAt& start, const IwSampleAt& end, IwHermiteSpans& spans);

// The cubic B-spline; or an arc, when that is wanted and meets every span end at its parameter.
// Null without spans.
IwResult<IwBSplinePtr> IwBuildCurveFromHermiteSpans(IwContext* context, double tolerance,
                                                    IwHermiteSpans spans, IwArcs arcs);

IwResult<IwBSplinePtr> IwCreateHermiteSpline(IwContext* context, std::span<const IwVector3d> points,
                                             std::span<const IwVector3d> tangents,
                                             std::span<const double> parameters);

// ApproximateByBSpline with the curve's knots as breaks.
IwResult<IwBSplinePtr> IwApproximateCurveAtBreaks(const IwCurve& curve, IwContext* context,
                                                  double tolerance);

// Falls from 1 at 0 to 0 at 1.
double IwBlendWeight(double t, IwBlendKind kind);

// Polylines along any curve. The step doubles while the curve is flat, and halves where it bends,
// down to a hundred-thousandth of the interval.
#pragma once

#include "include/tslib/iwcurve.h"

struct IwStepLimits {  // 0 is no limit
  double chordHeight = 0;
  double degrees = 0;
  double chordLength = 0;
};

// A curve that is a point gives one sample. After a failure the samples so far are still there.
IwResult<IwPolyline> IwTessellateCurve(const IwCurve& curve, IwExtent1d interval,
                                       const IwStepLimits& limits);

enum class IwStepVerdict { kAccept = 0, kReject = 1, kGrow = 2 };
IwStepVerdict IwCheckTessellationStep(double step, const IwCurveSample& start,
                                      const IwCurveSample& end, const IwStepLimits& limits);

// Where a step is checked inside: the quarter points, of each piece when it holds several breaks.
std::vector<double> IwGetStepTestParameters(IwExtent1d step, std::span<const double> breaks);

inline void IwAppendTessellationSample(const IwCurveSample& sample, double t,
                                       IwPolyline& polyline) {
  polyline.parameters.push_back(t);
  polyline.points.push_back(sample.point);
}

IwResult<IwPolyline> IwSampleCurveUniformly(const IwCurve& curve, std::uint32_t steps);

// For the debug display.
enum class IwDrawMode { kPolyline = 1, kPoles = 2 };
IwStatus IwDebugDrawCurve(const IwCurve& curve, IwExtent1d interval, IwDrawMode mode,
                          double chordHeight, double degrees);
// In the colour of its attribute, and with so many derivatives at some places.
void IwDebugDrawCurveInterval(const IwCurve& curve, IwExtent1d interval, size_t order);

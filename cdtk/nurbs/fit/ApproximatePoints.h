// A smooth NURBS curve with few poles that starts and ends in the first and last of many points and
// passes near the others. The points are split into runs that one Bezier segment can follow, the
// joints are smoothed, and then all poles are fitted to all points.
#pragma once

#include <span>
#include <vector>

#include "cdtk/nurbs/fit/PointFitter.h"
#include "cdtk/nurbs/fit/PoleInterpolation.h"

struct CDtk_ApproximationGoal {
  int degree = 3;
  int smoothing = 1;         // continuous derivatives at the joints: 0, 1 or 2, below the degree
  bool rational = false;     // the weights are fitted, too
  double tolerance = 0.005;  // for a polyline shorter than 10, this times a hundredth of its length
  CDtk_EndTangents<Dtk_dir> tangents{};  // they count only together
  bool enabled = true;                   // the model's flag
};

// The tolerance may be missed: the caller judges the error. Null, with the error 1, for points
// without a length between them, and when the goal isn't enabled.
struct CDtk_Approximation {
  CDtk3d_CNurbs::Ptr curve;  // over [0, pole count]
  double maxError = 1;       // the largest distance of a point from it
};
CDtk_Approximation CDtk_ApproximatePoints(std::span<const Dtk_pnt> points,
                                          const CDtk_ApproximationGoal& goal = {});

struct CDtkTools_BezierSegment {
  double maxError = 0;
  size_t first = 0, last = 0;  // the points that it runs between
  std::vector<Dtk_pnt> poles;
};

// Fits single segments, of degree 1 or more, to runs of finite points, which outlive it.
class CDtkTools_BezierSegmentFitter {
 public:
  CDtkTools_BezierSegmentFitter(std::span<const Dtk_pnt> points, int degree, double tolerance);

  CDtkTools_BezierSegment FitSegment(size_t first, size_t last) const;  // first < last
  // About the longest run from `first` that keeps the tolerance; near the last point 0.01 will do.
  // Nothing when no point follows.
  std::optional<CDtkTools_BezierSegment> FitLongestSegment(size_t first, size_t guessedLast) const;

 private:
  CDtkTools_BezierSegment Shortened(CDtkTools_BezierSegment segment) const;
  CDtkTools_BezierSegment Lengthened(CDtkTools_BezierSegment segment) const;

  std::span<const Dtk_pnt> m_points;
  std::vector<double> m_lengths;  // of the polyline up to each point
  size_t m_order;
  double m_tolerance;
};

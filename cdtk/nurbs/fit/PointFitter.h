// Bends a NURBS curve so that it follows a run of points more closely: steepest descent on the
// squared distances between the points and their feet, which are found anew after each step. The
// knots and the two end poles stay, and the first and the last point don't count. The curve is left
// in the best state that was met, so never worse than it came.
#pragma once

#include <span>

#include "cdtk/nurbs/CDtk3d_CNurbs.h"

class CDtkTools_NurbsPointFitter {
 public:
  struct Limits {
    double tolerance = cdtk::kTolerance;          // a smaller largest distance ends the fit
    double gradientThreshold = cdtk::kTolerance;  // a smaller gradient of the poles may end it
    int maxIterations = 20;
  };
  // The poles next to the ends are held on these lines through the end poles, unless the first
  // direction is zero.
  struct Tangents {
    Dtk_dir start, end;
  };

  void SetDefaults() { *this = {}; }
  void SetMaxIterations(int iterations) { m_limits.maxIterations = iterations; }
  void SetTolerance(double tolerance) { m_limits.tolerance = tolerance; }
  void SetOptimizePoles(bool on) { m_movesPoles = on; }
  void SetOptimizeWeights(bool on) { m_movesWeights = on; }  // they stay positive

  // The curve is clamped, and has no offset.
  void Fit(std::span<const Dtk_pnt> run, CDtk3d_CNurbs& curve, const Limits& limits,
           const Tangents& tangents);
  void FitRange(std::span<const Dtk_pnt> points, size_t first, size_t last, CDtk3d_CNurbs& curve) {
    FitAll(points.subspan(first, last < first ? 0 : last - first + 1), curve);
  }
  void FitAll(std::span<const Dtk_pnt> points, CDtk3d_CNurbs& curve) {
    Fit(points, curve, m_limits, {});
  }
  void FitAllWithTangents(std::span<const Dtk_pnt> points, CDtk3d_CNurbs& curve,
                          const Tangents& tangents) {
    Fit(points, curve, m_limits, tangents);
  }

  double GetMaxError() const { return m_maxError; }  // the largest distance after the last fit

 private:
  Limits m_limits;
  bool m_movesPoles = true, m_movesWeights = true;
  double m_maxError = 0;
};

#pragma once

#include <limits>
#include <memory>
#include <optional>
#include <span>

#include "numeric/BSpline.h"
#include "numeric/BSplineSurface.h"

// The nearest point of a curve's or surface's domain, and how far the target is from it. There are
// no start values, and a nearer point is never missed. The weight of a rational curve or surface
// must be nowhere 0, and its targets have one coordinate less than its dimension.

struct CurveLocation {
  double parameter = 0;
  double distance = 0;
};

struct SurfaceLocation {
  double u = 0;
  double v = 0;
  double distance = 0;
};

// For a single target. Where a closed curve's ends are the target, the answer is the start.
CurveLocation NearestPoint(const BSpline& curve, std::span<const double> target);
CurveLocation NearestPointRational(const BSpline& curve, std::span<const double> target);

// For many targets: the classes below keep a copy of the shape as Bezier pieces in a tree of boxes.
// They never change, so threads may share them, and copies are cheap.
//
// Find answers nothing unless a point is nearer than `bound`. The smaller that is, the less of the
// shape is looked at.

enum class Rational : bool { kNo, kYes };

inline constexpr double kAnyDistance = std::numeric_limits<double>::infinity();

class NearestPointOnCurve {
 public:
  NearestPointOnCurve(const BSpline& curve, Rational rational);

  std::optional<CurveLocation> Find(std::span<const double> target,
                                    double bound = kAnyDistance) const;
  // Whether Find has an answer. The first point that is near enough ends the search.
  bool HasPointWithin(std::span<const double> target, double bound) const;

 private:
  struct Pieces;
  class Search;
  std::shared_ptr<const Pieces> pieces_;
};

// In space: the dimension is 3, or 4 with the weight. Where a whole curve of the surface is equally
// far, the search ends after 5,000 pieces with one of its points.
class NearestPointOnSurface {
 public:
  NearestPointOnSurface(const BSplineSurfaceView& surface, Rational rational);

  std::optional<SurfaceLocation> Find(std::span<const double> target,
                                      double bound = kAnyDistance) const;

 private:
  struct Patches;
  class Search;
  std::shared_ptr<const Patches> patches_;
};

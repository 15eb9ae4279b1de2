// What cylinders, cones, spheres and tori have in common: their profile has a formula.
#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <initializer_list>

#include "sources/util/surfaces/Dtk_RevolutionSurface.h"

// S(u, v) = origin + radius(v) (cos u X + sin u Y) + height(v) axis. The axis moves as a plain
// vector: a mirror leaves a left-handed frame. The normal has the sense of Su x Sv everywhere, so
// it points inwards in a left-handed frame, and again turns round where radius(v) is negative. On
// the axis it is that of the side on which the middle of the domain lies.
//
// The class has no type id of its own, but dtk_Cast finds it.
class Dtk_AnalyticSurface : public Dtk_RevolutionSurface {
 public:
  Dtk_Result<Dtk_pnt> EvaluatePoint(double u, double v) const override;
  Dtk_Result<Dtk_dir> EvaluateNormal(double u, double v) const override;
  int EvaluateDerivatives(double u, double v, const DerivativeOrders& orders,
                          std::span<Dtk_dir> table, Dtk_Extension extension = {}) const override;

 protected:
  using Dtk_RevolutionSurface::Dtk_RevolutionSurface;

  // The profile at one v, each number with its first and second derivative. The height counts in
  // lengths of the stored axis.
  struct Meridian {
    std::array<double, 3> radius, height;
  };
  virtual Meridian MeridianAt(double v) const = 0;

  Dtk_dir MovedAxis(const Dtk_transfo& transform) const override;
  Dtk_Domain EndlessDomain() const;  // of a profile line: the bounds of v, if there are any

  static constexpr double kSmallestRadius = 1e-10;
  static bool IsRadius(double radius) {
    return std::isfinite(radius) && std::abs(radius) >= kSmallestRadius;
  }
  // Moves what a modelling kernel left with the surface, if its point is there: that point, the
  // directions of the axis and of X, and lengths.
  void MoveKernelData(const Dtk_transfo& transform, uint8_t pointKey,
                      std::initializer_list<uint8_t> lengthKeys);

  // A circle in the plane of X and the axis, whose centre lies so far out along X.
  struct Tube {
    double centre, radius;
  };
  static Dtk_CurvePtr ProfileOf(const Dtk_RevolutionFrame& frame, const Tube& tube);
  static Meridian MeridianOf(const Tube& tube, double v);
};

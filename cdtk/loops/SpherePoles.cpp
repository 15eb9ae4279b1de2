/*
 * Turns a sphere about its centre to bring its poles away from a wire's edges, in a limited number
 * of passes. A pass walks the coedges and turns the sphere as soon as a curve comes too near a
 * pole, so the coedges after it are tested against the new poles. Those before it have to wait for
 * the next pass. The first pass that turns nothing ends the work.
 */
#include "cdtk/loops/SpherePoles.h"

#include <array>

#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"

using cdtk::Distance;
using cdtk::kTolerance;

namespace {

constexpr int kMostPasses = 4, kPassFromMiddle = 2;
constexpr double kTurn = cdtk::kPi / 5;
constexpr double kAxisShare = 0.2;                             // of the curve's range, from its end
constexpr double kSmallRadius = 5;                             // up to it poles reach farther
constexpr double kPoleReach = 0.05, kPoleReachOfSmall = 0.25;  // as parts of the radius
constexpr double kFarOff = 0.1;                                // the same
constexpr double kFootTolerance = 1e-4;

class PoleAvoider {
 public:
  PoleAvoider(CDtkTopo_Wire& wire, double parameterTolerance)
      : m_wire(wire), m_tolerance(parameterTolerance) {}

  bool Run() {
    int pass = 1;
    while (pass <= kMostPasses && TurnAwayFromEdges(pass)) ++pass;
    return pass > 1;
  }

 private:
  const CDtk3d_Sphere& Sphere() const { return *m_wire.Face()->Surface()->As<CDtk3d_Sphere>(); }
  double Radius() const { return Sphere().TotalRadius(); }
  // A radius of 5 gives a reach of 1.25, a radius of 10 one of 0.5.
  double PoleReach() const {
    return Radius() * (Radius() <= kSmallRadius ? kPoleReachOfSmall : kPoleReach);
  }

  bool TurnAwayFromEdges(int pass) {
    bool turned = false;
    for (CDtkTopo_CoEdge& coedge : m_wire.CoEdges()) {
      if (!coedge.Curve()) continue;
      if (const auto t = FindPoleOn(*coedge.Curve())) {
        turned |= TurnAbout(AxisParam(*coedge.Curve(), *t, pass), *coedge.Curve());
      } else if (pass == 1 && !turned && !coedge.PCurve() && IsFarOff(*coedge.Curve())) {
        m_wire.RemoveCoEdge(coedge);
      }
    }
    return turned;
  }

  std::optional<double> FindPoleOn(const CDtk3d_Curve& curve) const {
    const Dtk_dir toPole = Radius() * Sphere().Position().Z;
    const double reach = PoleReach();
    for (const Dtk_pnt& pole : {Sphere().Centre() + toPole, Sphere().Centre() - toPole}) {
      const CDtk3d_Foot foot = curve.ProjectPoint(pole, std::nullopt, kFootTolerance);
      if (!foot.found || !foot.P.IsEqual(pole, reach)) continue;
      // A foot outside the curve's range still counts if it is within reach of one of the curve's
      // ends.
      if ((foot.t > curve.Start() - m_tolerance && foot.t < curve.End() + m_tolerance) ||
          curve.StartPoint().IsEqual(foot.P, reach) || curve.EndPoint().IsEqual(foot.P, reach))
        return foot.t;
    }
    return std::nullopt;
  }

  // The sphere turns about the curve's tangent there, so that the pole leaves it sideways.
  static double AxisParam(const CDtk3d_Curve& curve, double atPole, int pass) {
    // With a range from 0 to 10, a pole at 1 gives 2 and a pole at 9 gives 8, both on the pole's
    // side of the middle. The second pass takes 5 instead, for another axis.
    const double middle = curve.Range().Middle();
    if (pass == kPassFromMiddle) return middle;
    const double step = kAxisShare * curve.Range().Length();
    return middle > atPole ? curve.Start() + step : curve.End() - step;
  }

  bool TurnAbout(double t, const CDtk3d_Curve& curve) {
    Dtk_dir axis = curve.DerivativeAt(t);
    // Where the derivative vanishes there is no axis, and the sphere stays as it is.
    if (axis.Normalize() <= kTolerance) return false;
    m_wire.Face()->EditSurface()->Rotate({Sphere().Centre(), axis}, kTurn);
    return true;
  }

  // Judged by the curve's middle alone: with a radius of 10 it has to be more than 1 away. If no
  // foot is found, the curve does not count as far off.
  bool IsFarOff(const CDtk3d_Curve& curve) const {
    const Dtk_pnt middle = curve.PointAt(curve.Range().Middle());
    const auto foot = Sphere().ProjectPoint(middle, std::nullopt, kTolerance);
    return foot && Distance(foot->P, middle) > kFarOff * Radius();
  }

  CDtkTopo_Wire& m_wire;
  double m_tolerance;
};

}  // namespace

bool FixSpherePoles(CDtkTopo_Wire& wire, double parameterTolerance) {
  const CDtk3d_Surf* surface = wire.Face() ? wire.Face()->Surface() : nullptr;
  // Sphere() casts without a check of its own and relies on this one.
  return surface && surface->Kind() == CDtk3d_Kind::kSphere &&
         PoleAvoider(wire, parameterTolerance).Run();
}

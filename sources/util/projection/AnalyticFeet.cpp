#include "sources/util/projection/AnalyticFeet.h"

#include <cmath>
#include <initializer_list>
#include <numbers>

#include "sources/util/PolarAngle.h"
#include "sources/util/projection/Dtk_SNURBS_Projector.h"
#include "sources/util/projection/UVSurfaceStrategies.h"
#include "sources/util/surfaces/Dtk_ConicalSurface.h"
#include "sources/util/surfaces/Dtk_CylindricalSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/surfaces/Dtk_SphericalSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"

Dtk_transfo FrameOf(const Dtk_PlaneSurface& plane) {
  const Dtk_dir &u = plane.GetUDirection(), &v = plane.GetVDirection();
  return {u, v, u.CrossProduct(v).GetNormalized(), plane.GetOrigin()};
}

namespace Dtk_GeometricalTools {
namespace {

using namespace ProjectionFlag;
using std::numbers::pi;

constexpr double kOnAxis = 1e-6;     // a target this near to the axis has no angle
constexpr double kRounding = 1e-12;  // of distances, as a part of the coordinates

// The target as its surface of revolution sees it.
struct LocalTarget {
  LocalTarget(const Dtk_TurnedSurface& surface, const Dtk_pnt& target) {
    const Dtk_dir place = target - surface.GetAxisOrigin();
    x = place.DotProduct(surface.GetXDirection());
    y = place.DotProduct(surface.GetYDirection());
    height = place.DotProduct(surface.UnitAxis());
    radius = std::hypot(x, y);
  }
  double Angle() const { return Dtk_PolarAngle2d({x, y, 0}); }

  double x, y, height, radius;
};

double Opposite(double angle) { return angle > pi ? angle - pi : angle + pi; }

// The normal points away from the axis or towards it, as the frame's hand decides.
double OffsetRadius(const Dtk_TurnedSurface& surface, double radius, double offset) {
  const bool isAlongX = surface.EvaluateNormal(0, 0)->DotProduct(surface.GetXDirection()) > 0;
  return isAlongX ? radius + offset : radius - offset;
}

int EvaluateAt(Dtk_PointProjSurf2& problem, const Dtk_2dVector& place, double offset) {
  problem.SetUV(place);
  return EvaluateExtendedSurface(problem, offset);
}

// Of places that are equally near, the first.
int EvaluateAtNearest(Dtk_PointProjSurf2& problem, std::initializer_list<Dtk_2dVector> places,
                      double offset) {
  if (const int status = EvaluateAt(problem, *places.begin(), offset)) return status;
  const double rounding = kRounding * (problem.m_Point.Norm() + problem.m_Target.Norm());
  for (const Dtk_2dVector& place : std::span(places).subspan(1)) {
    if (problem.Distance() <= rounding) break;
    Dtk_PointProjSurf2 other = problem;
    if (EvaluateAt(other, place, offset) == dtkNoError &&
        other.Distance() < problem.Distance() - rounding)
      problem = other;
  }
  return dtkNoError;
}

// All u are equally good here.
int ProjectAxisPointOnTore(Dtk_PointProjSurf2& problem, const Dtk_ToroidalSurface& torus,
                           const LocalTarget& target, double offset) {
  const double major = torus.GetMajorRadius();
  if (major == torus.GetMinorRadius() && std::abs(target.height) < problem.m_Tolerance) {
    EvaluateAt(problem, {0, pi}, offset);
    if (offset == 0) problem.m_Point = problem.m_Target;
    return dtkWarningDegeneratePoint;
  }
  const bool isSeeded = HasAny(problem.m_Flags, kSeed);
  const double u = isSeeded ? problem.m_SeedU : 0;
  if (std::abs(major) < problem.m_Tolerance) {
    const double pole = target.height > 0 ? pi / 2 : -pi / 2;
    return EvaluateAtNearest(problem, {{u, pole}, {u, -pole}}, offset);
  }
  if (isSeeded) Project3DPointOnUVSurface(problem, offset);
  const double v = Dtk_PolarAngle2d({-major, target.height, 0});
  EvaluateAtNearest(problem, {{u, v}, {u, Opposite(v)}}, offset);
  return dtkWarningDegeneratePoint;
}

}  // namespace

int Project3DPointOnPlane(Dtk_PointProjSurf2& problem, double offset) {
  Dtk_transfo intoPlane = FrameOf(static_cast<const Dtk_PlaneSurface&>(*problem.m_Surface));
  if (intoPlane.Invert() != 0) return dtkErrorCannotCompute;
  const Dtk_pnt local = intoPlane.TransformPoint(problem.m_Target);
  return EvaluateAt(problem, {local.x, local.y}, offset);
}

int Project3DPointOnCylinder(Dtk_PointProjSurf2& problem, double offset) {
  const auto& cylinder = static_cast<const Dtk_CylindricalSurface&>(*problem.m_Surface);
  const LocalTarget target(cylinder, problem.m_Target);
  const double sign = OffsetRadius(cylinder, cylinder.GetRadius(), offset) < 0 ? -1 : 1;
  const double u = std::atan2(sign * target.y, sign * target.x);
  return EvaluateAt(problem, {u, target.height / cylinder.LengthOfV()}, offset);
}

// Two generators lie in the plane through the axis and the target. An offset moves them sideways,
// so it doesn't change the v of their feet.
int Project3DPointOnCone(Dtk_PointProjSurf2& problem, double offset) {
  const auto& cone = static_cast<const Dtk_ConicalSurface&>(*problem.m_Surface);
  const LocalTarget target(cone, problem.m_Target);
  const auto footAt = [&](double radius) {
    return ((radius - cone.GetRadius()) * std::sin(cone.GetSemiAngle()) +
            target.height * std::cos(cone.GetSemiAngle())) /
           cone.LengthOfV();
  };
  const double u = target.Angle();
  return EvaluateAtNearest(
      problem, {{Opposite(u), footAt(-target.radius)}, {u, footAt(target.radius)}}, offset);
}

int Project3DPointOnSphere(Dtk_PointProjSurf2& problem, double offset) {
  const auto& sphere = static_cast<const Dtk_SphericalSurface&>(*problem.m_Surface);
  if (OffsetRadius(sphere, sphere.GetRadius(), offset) < 0)
    return Project3DPointOnSNurbs(problem, offset);
  const LocalTarget target(sphere, problem.m_Target);
  if (target.radius < kOnAxis)
    return EvaluateAt(problem, {0, target.height > 0 ? pi / 2 : -pi / 2}, offset);
  problem.m_Flags |= kParameters;
  return EvaluateAt(problem, {target.Angle(), std::atan2(target.height, target.radius)}, offset);
}

// The plane through the axis and the target cuts the tube twice, and the far circle may reach over
// the axis. Where the offset has turned a circle's radius round, its foot is at the opposite angle.
int Project3DPointOnTore(Dtk_PointProjSurf2& problem, double offset) {
  const auto& torus = static_cast<const Dtk_ToroidalSurface&>(*problem.m_Surface);
  const LocalTarget target(torus, problem.m_Target);
  if (target.radius < kOnAxis) return ProjectAxisPointOnTore(problem, torus, target, offset);
  problem.m_Flags |= kParameters;
  const auto angleOnTube = [&](double radius) {
    return Dtk_PolarAngle2d({radius - torus.GetMajorRadius(), target.height, 0});
  };
  const Dtk_2dVector near{target.Angle(), angleOnTube(target.radius)};
  const Dtk_2dVector far{Opposite(near.u), angleOnTube(-target.radius)};
  return EvaluateAtNearest(
      problem, {near, {near.u, Opposite(near.v)}, far, {far.u, Opposite(far.v)}}, offset);
}

}  // namespace Dtk_GeometricalTools

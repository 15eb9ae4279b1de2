// How a surface bends.
#include <algorithm>
#include <utility>

#include "cdtk/surfaces/CDtk3d_Surf.h"
#include "cdtk/tools/CDtkTools_Constructions.h"
#include "cdtk/tools/CDtkTools_Solve.h"

using cdtk::Coordinate;
using cdtk::kSingular;
using cdtk::kTolerance;

namespace {

// dv / du of one principal direction.
double PrincipalSlope(const CDtk3d_Curvatures& c) {
  const auto [E, F, G] = Dtk_pnt(c.firstForm);
  const auto [L, M, N] = Dtk_pnt(c.secondForm);
  // These are the coefficients, from the square down, of the quadratic whose roots are the
  // principal slopes. Dividing by the largest makes kSingular a relative limit. Where the two
  // curvatures are equal all three vanish and the division breaks down, so the caller has to rule
  // that out first.
  std::array terms{N * F - M * G, N * E - L * G, M * E - L * F};
  const double largest = std::max({std::abs(terms[0]), std::abs(terms[1]), std::abs(terms[2])});
  for (double& term : terms) term /= largest;
  const std::vector<double> slopes = CDtkTools_SolveQuadratic(terms, kSingular);
  return slopes.empty() ? 0 : slopes.front();
}

void SetPrincipalDirections(CDtk3d_Curvatures& c, const CDtk3d_SurfPoint& at) {
  const bool umbilic = c.k1 - c.k2 < kTolerance;
  const double slope = umbilic ? 0 : PrincipalSlope(c);
  c.d1 = (at.Du + slope * at.Dv).GetNormalized();
  const Dtk_dir powers(1, 2 * slope, slope * slope);
  const double curvature = c.secondForm.DotProduct(powers) / c.firstForm.DotProduct(powers);
  // The root may belong to either curvature, so the quotient of the two forms along it is held
  // against the mean. On a cylinder of radius 2 with u around it and the normal outwards, slope 0
  // gives -2 / 4 = -0.5, below the mean of -0.25: that is k2, and a quarter turn about the normal
  // yields d1.
  if (!umbilic && curvature < c.mean) c.d1 = c.normal.CrossProduct(c.d1);
  c.d2 = c.normal.CrossProduct(c.d1);
}

// Euler's formula.
CDtk3d_NormalCurvature CurvatureTowards(const CDtk3d_SurfPoint& at, const Dtk_dir& direction) {
  const auto c = CDtk3d_Surf::PrincipalCurvatures(at);
  if (!c) return {};
  // Only the parts along d1 and d2 count, so the direction needn't have length 1. With k1 = 0, k2
  // = -0.5 and 30 degrees from d1, the result is -0.5 * 0.25 = -0.125.
  const double sine =
      Dtk_2ddir(direction.DotProduct(c->d1), direction.DotProduct(c->d2)).Normalized().y;
  return {c->k1 + (c->k2 - c->k1) * sine * sine, c->normal};
}

// From uv to the end of the ranges; along u or v where the direction nearly runs so.
Dtk_2ddir WayToBoundary(const CDtk3d_Surf& surface, const Dtk_2dpnt& uv, Dtk_2ddir direction) {
  constexpr double kNearlyAlong = 0.06;
  // Otherwise a tiny component across the way could end it at once when uv lies on that range's
  // end.
  if (std::abs(direction.x) < kNearlyAlong)
    direction = {0, direction.y > 0 ? 1.0 : -1.0};
  else if (std::abs(direction.y) < kNearlyAlong)
    direction = {direction.x > 0 ? 1.0 : -1.0, 0};
  double length = kUnbounded;
  for (const Along along : kBothDirections) {
    const double speed = Coordinate(direction, along);
    const double end = speed > 0 ? surface.Range(along).max : surface.Range(along).min;
    // The end reached first decides: from (0.5, 0.5) in unit ranges along (0.6, 0.8), v ends after
    // 0.625, before u's 0.83.
    if (speed != 0) length = std::min(length, (end - Coordinate(uv, along)) / speed);
  }
  return length * direction;
}

}  // namespace

std::optional<CDtk3d_Curvatures> CDtk3d_Surf::PrincipalCurvatures(const CDtk3d_SurfPoint& at) {
  CDtk3d_Curvatures c;
  c.normal = at.Du.CrossProduct(at.Dv);
  const double area = c.normal.Normalize();
  // Negated so that NaN is refused too.
  if (!(area >= kTolerance)) return std::nullopt;
  const double E = at.Du.SquareNorm(), F = at.Du.DotProduct(at.Dv), G = at.Dv.SquareNorm();
  const double L = c.normal.DotProduct(at.Duu), M = c.normal.DotProduct(at.Duv);
  const double N = c.normal.DotProduct(at.Dvv);
  c.firstForm = {E, F, G};
  c.secondForm = {L, M, N};
  c.gaussian = (L * N - M * M) / (area * area);
  c.mean = (N * E - 2 * F * M + L * G) / (2 * area * area);
  const double spread = c.mean * c.mean - c.gaussian;
  // The spread is the square of half of k1 - k2. Rounding can push it below 0; cut to 0, it makes
  // both curvatures the mean, which SetPrincipalDirections treats as umbilic.
  const double half = spread >= kSingular ? std::sqrt(spread) : 0;
  c.k1 = c.mean + half;
  c.k2 = c.mean - half;
  SetPrincipalDirections(c, at);
  return c;
}

CDtk3d_NormalCurvature CDtk3d_Surf::GetNormalCurvature(const Dtk_2dpnt& uv,
                                                       const Dtk_dir& direction) const {
  const auto at = EvaluateD2(uv);
  return at ? CurvatureTowards(*at, direction) : CDtk3d_NormalCurvature{};
}

CDtk3d_NormalCurvature CDtk3d_Surf::GetIsoCurvature(const Dtk_2dpnt& uv, Along along) const {
  constexpr double kNoTangent = 1e-8;
  const auto at = EvaluateD2(uv);
  if (!at || at->D1(along).Norm() < kNoTangent) return {};
  return CurvatureTowards(*at, at->D1(along));
}

double CDtk3d_Surf::EstimateCurvatureAlongDirection(const Dtk_2dpnt& uv,
                                                    const Dtk_dir& direction) const {
  constexpr double kPartOfWay = 0.2;
  const Dtk_2ddir heading = ParamDirFromTangent(direction, uv).value_or(Dtk_2ddir()).Normalized();
  // The samples lie at 0, 0.2 and 0.4 of the way to the boundary, so that all three stay within
  // the ranges.
  const Dtk_2ddir step = kPartOfWay * WayToBoundary(*this, uv, heading);
  const Dtk_pnt point = PointAt(uv);
  const auto circle =
      CDtkTools_CircleThrough3Points(point, PointAt(uv + step), PointAt(uv + 2 * step));
  if (!circle) return 0;
  const Dtk_dir toCentre = circle->point - point;
  if (toCentre.Norm() < kTolerance) return 0;
  // A centre 4 away on the side opposite the normal gives -0.25.
  return (toCentre.DotProduct(Normal(uv)) < 0 ? -1 : 1) / toCentre.Norm();
}

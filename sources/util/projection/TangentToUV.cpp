#include "sources/util/projection/TangentToUV.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr double kNoPlane = 1e-8;  // of the largest coordinate of Su x Sv
constexpr double kNoSquaredDerivative = 1e-8;
constexpr double kNoDerivative = 1e-7;
constexpr double kNoTangent = 1e-9;
constexpr double kParallelCosine = 0.999;

// The areas that two vectors span in the planes (x, y), (y, z) and (x, z).
std::array<double, 3> Areas(const Dtk_dir& a, const Dtk_dir& b) {
  const Dtk_dir cross = a.CrossProduct(b);
  return {cross.z, cross.x, cross.y};
}

Dtk_Result<Dtk_2dVector> AlongOneDerivative(const Dtk_dir& tangent,
                                            const SurfaceTangents& surface) {
  const bool isAlongV = surface.su.SquareNorm() < kNoSquaredDerivative;
  const double factor = Dtk_Tang3Dto2D_Degen(tangent, isAlongV ? surface.sv : surface.su);
  if (factor == 0) return {dtkWarningDegeneratePoint};
  return {dtkNoError, isAlongV ? Dtk_2dVector{0, factor} : Dtk_2dVector{factor, 0}};
}

}  // namespace

// Cramer's rule in the coordinate plane that sees most of the tangent plane.
Dtk_Result<Dtk_2dVector> Dtk_Tang3Dto2D(const Dtk_dir& tangent, const SurfaceTangents& surface) {
  const std::array areas = Areas(surface.su, surface.sv);
  const auto largest = std::ranges::max_element(areas, {}, [](double a) { return std::abs(a); });
  // Where both derivatives are short, the parameters are only large.
  const double square = std::max(surface.su.SquareNorm(), surface.sv.SquareNorm());
  if (std::abs(*largest) < kNoPlane * std::min(square, 1.0) || square == 0)
    return AlongOneDerivative(tangent, surface);
  const auto plane = static_cast<size_t>(largest - areas.begin());
  return {
      dtkNoError,
      {Areas(tangent, surface.sv)[plane] / *largest, Areas(surface.su, tangent)[plane] / *largest}};
}

double Dtk_Tang3Dto2D_Degen(const Dtk_dir& tangent, const Dtk_dir& derivative) {
  const double length = tangent.Norm(), speed = derivative.Norm();
  if (speed < kNoDerivative || length < kNoTangent) return 0;
  const double cosine = tangent.DotProduct(derivative) / (speed * length);
  return std::abs(cosine) >= kParallelCosine ? std::copysign(length / speed, cosine) : 0;
}

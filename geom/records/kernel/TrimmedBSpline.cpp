/*
 * Cuts B-spline curves to a range, either the curve itself or an approximation of it made by the
 * kernel. Both ways leave it to one helper to order and clip the range and to say when the curve
 * stays whole; then a copy is returned and the kernel isn't used. The helper takes the curve's
 * spline without a check, so each caller must have tested the curve first.
 */
#include "geom/records/kernel/TrimmedBSpline.h"

#include "geom/records/BSplineData.h"
#include "geom/records/conversion/Trims.h"
#include "geom/records/kernel/KernelCurves.h"
#include "geom/records/kernel/KernelSession.h"
#include "sources/tslib/curves/HermiteSpans.h"

namespace records {
namespace {

using general_curve = rational_b_spline_curve_with_knots;

constexpr double kSameParameter = 1e-8;
constexpr double kNearKnot = 1e-6;  // a trim of an approximated curve this near a knot is on it
constexpr double kUsualTolerance = 0.001;
constexpr double kFineTolerance = 1e-5;
constexpr int kUseOfFineCurves = 511;

// For a valid curve; none when it stays whole.
std::optional<IwExtent1d> RangeToKeep(const general_curve& curve, double a, double b,
                                      double nearEnds) {
  const BSpline spline = spline_of_curve(curve).value();
  const IwExtent1d whole{DomainStart(spline), DomainEnd(spline)};
  const IwExtent1d range{whole.Clamp(std::min(a, b)), whole.Clamp(std::max(a, b))};
  // Both ends must be near for the curve to count as whole: with 1e-6 on knots 0 to 1, 0.0000005
  // to 1 does, 0.1 to 1 doesn't.
  const bool isWhole = range.min - whole.min <= nearEnds && whole.max - range.max <= nearEnds;
  // A range outside the knots shrinks to nothing and also keeps the whole curve: on 0 to 1, 2 to 3
  // is clipped to 1 to 1.
  if (isWhole || range.GetLength() < kSameParameter) return std::nullopt;
  return range;
}

double SnappedToKnot(const general_curve& curve, double t) {
  const auto isNear = [&](double knot) { return std::abs(knot - t) < kNearKnot; };
  // Takes the first knot that is near enough, not the nearest.
  const auto knot = std::ranges::find_if(curve.knots, isNear);
  return knot == curve.knots.end() ? t : *knot;
}

}  // namespace

std::shared_ptr<general_curve> cut_in_kernel(const general_curve& curve, double start, double end) {
  // Refuses a range with a NaN, which ordering and clipping would not sort out.
  if (!spline_of_curve(curve) || std::isunordered(start, end)) return nullptr;
  const std::optional<IwExtent1d> range = RangeToKeep(curve, start, end, kSameParameter);
  if (!range) return clone_of(curve);
  const IwBSplinePtr cut = b_spline_curve_to_iw(curve);
  return cut && cut->Trim(*range) ? iw_to_b_spline_curve(*cut) : nullptr;
}

std::shared_ptr<general_curve> trimmed_b_spline_curve_to_b_spline(const trimmed_curve& curve) {
  const auto* basis = member_as<general_curve>(curve.basis_curve);
  if (!basis || !spline_of_curve(*basis)) return nullptr;
  const auto [start, end] = trim_range_on(*basis, trims_along_basis(curve));
  const auto range = RangeToKeep(*basis, start, SnappedToKnot(*basis, end), kNearKnot);
  if (!range) return clone_of(*basis);

  const IwBSplinePtr exact = b_spline_curve_to_iw(*basis);
  if (!exact) return nullptr;
  const double tolerance = curve.header.use == kUseOfFineCurves ? kFineTolerance : kUsualTolerance;
  const auto cubic = IwApproximateCurveAtBreaks(*exact, Dtk_TslibContext(), tolerance);
  // The range was found on the knots of the exact curve but is applied to its approximation.
  if (!cubic || IwFailed(cubic.value->TrimWithinBounds(*range))) return nullptr;
  return iw_to_b_spline_curve(*cubic.value);
}

int trim_b_spline_basis(trimmed_curve& curve) {
  // Built from the present basis, so it must be finished before that basis is replaced. The trims
  // themselves aren't changed.
  std::shared_ptr<general_curve> part = trimmed_b_spline_curve_to_b_spline(curve);
  if (!part) return dtkErrorNullPointer;
  curve.basis_curve = holding<curve_entity>(std::move(part));
  return dtkNoError;
}

}  // namespace records

// Between records and the splines of the numerical core. A spline has the dimension 3, or 4 where
// the record has weights other than 1.
#pragma once

#include "geom/records/SurfaceRecords.h"
#include "numeric/BSplineSurface.h"
#include "numeric/KnotVector.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"

namespace records {

// The general forms, with knots and weights.
using nurbs_curve = rational_b_spline_curve_with_knots;
using nurbs_curve_ptr = std::shared_ptr<nurbs_curve>;
using nurbs_surface = rational_b_spline_surface_with_knots;
using nurbs_surface_ptr = std::shared_ptr<nurbs_surface>;

// For a B-spline record of any kind, with the knots that it has or that its kind implies. None for
// other records, for counts that don't fit, and for weights that aren't above 0.
std::optional<BSpline> spline_of_curve(const record& curve);
std::optional<BSplineSurface> spline_of_surface(const record& surface);
inline std::optional<BSpline> to_spline(const nurbs_curve& curve) { return spline_of_curve(curve); }
inline std::optional<BSplineSurface> to_spline(const nurbs_surface& surface) {
  return spline_of_surface(surface);
}
std::optional<BSpline> to_clamped_spline(const record& curve);  // cut to its domain

// Gives a B-spline record the spline's degree and points, and its knots and weights as far as the
// kind has them. The other fields stay.
void store_spline(const BSpline& spline, entity& curve);
void store_spline(const BSplineSurface& spline, entity& surface);
// Null unless the spline is valid and finite.
nurbs_curve_ptr to_record(const BSpline& spline);
nurbs_surface_ptr to_record(const BSplineSurface& spline);

// The knots of Bezier pieces that meet at the breaks.
DistinctKnots bezier_knots(std::vector<double> breaks, int degree);

inline Dtk_Range domain_of(const BSpline& spline) {
  return {DomainStart(spline), DomainEnd(spline)};
}
Dtk_Domain domain_of(const BSplineSurface& spline);
Dtk_pnt point_on_spline(const BSplineSurface& spline, double u, double v);

bool is_finite(const Dtk_pnt& p);
Dtk_Box box_around(std::span<const Dtk_pnt> points);
// The diagonal of the box around the points.
double size_of(std::span<const Dtk_pnt> points);
// Points that keep within this part of a curve's size are one place on it.
inline constexpr double kNegligiblePart = 1e-4;

}  // namespace records

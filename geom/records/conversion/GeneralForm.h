// The general form of B-spline records, with knots and weights, from the other kinds. Whatever is
// made here is valid and finite, or null.
#pragma once

#include "geom/records/BSplineData.h"

namespace records {

// What a conversion answers: the input's own record where that has the general form, else a new
// one.
template <class Form>
struct conversion {
  static constexpr int kFailed = -1, kNew = 0, kOwn = 1;

  conversion(std::shared_ptr<Form> made = nullptr, int origin = kNew)
      : status(made ? origin : kFailed), form(std::move(made)) {}
  // For a caller who is going to change it.
  std::shared_ptr<Form> unshared() const { return status == kOwn ? clone_of(*form) : form; }

  int status;
  std::shared_ptr<Form> form;
};

template <class Record>
std::shared_ptr<Record> with_header(std::shared_ptr<Record> made, const entity_header& header) {
  if (made) made->header = header;
  return made;
}

// From the other kinds. Header and closure flags carry over. Implied knots are 0, 1, 2 ...: single
// ones for uniform and rational kinds, one for each Bezier piece for quasi-uniform ones.

nurbs_curve_ptr uniform_curve_to_b_spline(const uniform_curve& source);
nurbs_curve_ptr quasi_uniform_curve_to_b_spline(const quasi_uniform_curve& source);
nurbs_curve_ptr bezier_curve_to_b_spline(const bezier_curve& source);
nurbs_curve_ptr b_spline_curve_with_knots_to_b_spline(const b_spline_curve_with_knots& source);
nurbs_curve_ptr rational_b_spline_curve_to_b_spline(const rational_b_spline_curve& source);

nurbs_surface_ptr b_spline_surface_with_knots_to_b_spline(
    const b_spline_surface_with_knots& source);
nurbs_surface_ptr uniform_surface_to_b_spline(const uniform_surface& source);
nurbs_surface_ptr quasi_uniform_surface_to_b_spline(const quasi_uniform_surface& source);
nurbs_surface_ptr bezier_surface_to_b_spline(const bezier_surface& source);
nurbs_surface_ptr rational_b_spline_surface_to_b_spline(const rational_b_spline_surface& source);

// Any of the six kinds; other records fail.
conversion<nurbs_curve> general_curve_form(const select& holder);
conversion<nurbs_surface> general_surface_form(const select& holder);

// The part of the curve within a rising range of its domain, with its header.
nurbs_curve_ptr cut_b_spline_curve(const nurbs_curve& curve, const Dtk_Range& range);

// Whether a weight is more than 1e-10 away from 1.
bool b_spline_curve_is_rational(const nurbs_curve& curve);
bool b_spline_surface_is_rational(const nurbs_surface& surface);

}  // namespace records

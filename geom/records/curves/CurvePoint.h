// Points and derivatives of curve records. What comes back as good is finite.
//
// A line runs from 0 at its start to 1 at its end. Circles and ellipses go by the angle. A
// hyperbola is (a cosh t, b sinh t) and a parabola (f t², 2 f t), except where
// `evaluate_curve_point` meets one that isn't trimmed. B-splines stop at the ends of their domain.
// Trims are never applied.
#pragma once

#include <functional>

#include "geom/records/Placement.h"
#include "geom/records/conversion/GeneralForm.h"
#include "sources/util/BaseTypes/Dtk_Status.h"

namespace records {

inline constexpr int kNotEvaluated = 1;

struct curve_value {
  Dtk_pnt point;
  Dtk_dir derivative;
};

// Lines, circles, ellipses, B-splines, trimmed curves on these or on other conics; else
// kNotEvaluated.
Dtk_Result<curve_value> evaluate_curve(const curve_entity& curve, double t);
curve_value evaluate_line(const line& curve, double t);  // counted from `pnt`, if it has one
Dtk_Result<curve_value> evaluate_circle(const circle& curve, double t);
Dtk_Result<curve_value> evaluate_ellipse(const ellipse& curve, double t);
Dtk_Result<curve_value> evaluate_b_spline_curve(const nurbs_curve& curve, double t);

// For many parameters. It fails at all of them when the record isn't valid.
class b_spline_evaluator {
 public:
  explicit b_spline_evaluator(const nurbs_curve& curve);
  Dtk_Result<curve_value> operator()(double t) const;
  const std::optional<BSpline>& spline() const { return m_spline; }  // clamped

 private:
  std::optional<BSpline> m_spline;
  bool m_hasOpenSeam = false;  // closed, with ends that aren't clamped
};

// Lines, conics, B-splines other than the uniform and the rational one without knots, parametric
// curves, and trimmed curves, replicas and composites of one segment on these; else
// dtkTypeNotSupported. A bare hyperbola goes by the ordinate, and a bare parabola has its own rule.
Dtk_Result<Dtk_pnt> evaluate_curve_point(const curve_entity& curve, double t);

// For many parameters, and also for curves that have only a B-spline form. The function refers to
// the record.
using curve_function = std::function<Dtk_Result<Dtk_pnt>(double)>;
curve_function sampling_function(const curve_entity& curve);
curve_function sampling_function(const nurbs_curve& curve);
// In the parameter in which trims count.
curve_function conic_function(const circle& curve);
curve_function conic_function(const ellipse& curve);
curve_function conic_function(const hyperbola& curve);
curve_function conic_function(const parabola& curve);

// The points at parameter / scale, or the first failure.
Dtk_Result<std::vector<Dtk_pnt>> sample_points(const curve_function& at,
                                               std::span<const double> parameters,
                                               double scale = 1);

// Each stands in for the other where a line lacks it.
Dtk_pnt line_end_point(const line& curve);
Dtk_dir line_vector(const line& curve);

// The curve of a composite's only segment, and the one that a super curve stands for; else null.
const curve_entity* only_segment_curve(const curve_entity& curve);
const curve_entity* preferred_curve(const super_curve& curve);

}  // namespace records

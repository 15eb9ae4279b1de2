// The kernel's NURBS curve record, and the routines on it. A record is a value that owns its
// numbers. Routines expect a record that passes gw_curve_check, unless they say otherwise, and
// leave it as it was when they fail. Predicates named "check" answer true for the bad case.
#pragma once

#include <cfloat>
#include <cstdio>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "include/tslib/IwAxis2Placement.h"
#include "include/tslib/IwExtent.h"
#include "numeric/BSpline.h"

enum class gw_status : std::int16_t { ok = 0, failed = 1, empty_range = 14 };
template <class T>
using gw_result = Dtk_Result<T, gw_status>;

// Which span a parameter on a knot belongs to.
enum class IwSide : std::int16_t { kFromRight = 1, kFromLeft = 2 };

inline constexpr int kGwMostDegree = 32;
inline constexpr int kGwMostDerivatives = 5;
inline constexpr double kGwLeastWeight = 0.001;
inline constexpr double kGwMostWeight = 100;

inline constexpr double GW_NO_Z = DBL_MAX;
inline constexpr double GW_NO_WEIGHT = -DBL_MAX;

using gw_vec3 = IwVector3d;
using gw_knot_array = std::span<const double>;

// A pole: (wx, wy, wz, w). z is GW_NO_Z in the plane, w is GW_NO_WEIGHT without weights.
struct gw_hpoint {
  double x = 0;
  double y = 0;
  double z = 0;
  double w = 0;

  bool operator==(const gw_hpoint&) const = default;
};

// 3 numbers a point, or 4: (wx, wy, wz, w). An unset record has no points.
struct gw_curve : BSpline {
  bool planar = false;  // every z is 0

  gw_hpoint Pole(size_t i) const;
  void SetPole(size_t i, const gw_hpoint& pole);  // the first weight makes the curve rational
  gw_vec3 Point(size_t i) const;                  // the weight divided out
  double Weight(size_t i) const;                  // 1 without weights
  void SetPoint(size_t i, const gw_vec3& point);  // keeps its weight
};

// The record.

gw_curve gw_curve_alloc(size_t poles, int degree);  // zeros, without weights
inline gw_curve gw_curve_copy(const gw_curve& curve) { return curve; }
inline void gw_curve_clear(gw_curve& curve) { curve = {}; }
// An unset record gets these sizes; a set one shrinks to them, and fails when it is too small.
gw_status gw_curve_prepare(gw_curve& curve, size_t poles, int degree);
gw_status gw_curve_copy_into(const gw_curve& source, gw_curve& prepared);
void gw_curve_compact(gw_curve& curve);
size_t gw_curve_size(const gw_curve& curve);  // bytes

inline bool gw_curve_is_unset(const gw_curve& curve) { return curve.points.empty(); }
inline bool gw_curve_is_rational(const gw_curve& curve) { return curve.dimension == 4; }
inline bool gw_curve_is_3d(const gw_curve& curve) { return !curve.planar; }
bool gw_curve_is_closed(const gw_curve& curve);  // its end poles, within 1e-7
void gw_curve_make_3d(gw_curve& curve);          // both set every z to 0
void gw_curve_make_planar(gw_curve& curve);

// Checks. These take any record.

bool gw_curve_check(const gw_curve& curve);  // layout, weights and knots
bool gw_curve_check_layout(const gw_curve& curve);
bool gw_curve_weights_out_of_range(const gw_curve& curve);
bool gw_curve_lacks_room(const gw_curve& curve, size_t poles, size_t knots);
// Good knots rise, are there degree + 1 times at the ends and at most degree times between.
bool gw_knots_check_clamped(gw_knot_array knots, int degree);
// Good knots rise, and the interval is a part of their domain that isn't empty.
bool gw_knots_check_domain(gw_knot_array knots, int degree, IwExtent1d interval);
bool gw_param_not_inside(gw_knot_array knots, double t);

// Knots.

// A parameter outside the domain gets the span at that end.
gw_result<size_t> gw_find_span(gw_knot_array knots, int degree, double t, IwSide side);
struct gw_span_mult {
  size_t span = 0;
  int multiplicity = 0;
};
gw_result<gw_span_mult> gw_find_span_mult(gw_knot_array knots, int degree, double t, IwSide side);
size_t gw_count_spans(gw_knot_array knots, int degree);  // those that aren't empty
void gw_knots_remap(std::span<double> knots, IwExtent1d interval);
void gw_knots_snap(std::span<double> knots, double tolerance);
struct gw_distinct_knots {
  std::vector<double> values;  // knots within 1e-12 of a group's first are one
  std::vector<std::uint32_t> multiplicities;
};
gw_distinct_knots gw_knots_distinct(gw_knot_array knots);

// Evaluation.

gw_result<gw_vec3> gw_curve_point(const gw_curve& curve, double t, IwSide side);
// out[0] becomes the point, out[k] the k-th derivative, up to the fifth.
gw_status gw_curve_derivs(const gw_curve& curve, double t, IwSide side, std::span<gw_vec3> out);
gw_result<std::vector<gw_vec3>> gw_curve_cartesian_poles(const gw_curve& curve, size_t first,
                                                         size_t last);
struct gw_curve_foot {
  double t = 0;
  gw_vec3 point;
};
// By Newton's method from the start, until the distance, the step or the cosine is small.
gw_result<gw_curve_foot> gw_curve_project_point(const gw_curve& curve, const gw_vec3& point,
                                                double start, double pointTolerance,
                                                double angleTolerance);

// Making curves.

struct gw_curve_data {
  int degree = 0;
  gw_knot_array knots;              // in full
  std::span<const double> weights;  // none, or one for each pole; equal ones are dropped
  std::span<const gw_vec3> poles;
  IwExtent1d interval;  // the result is clamped on it
};
gw_result<gw_curve> gw_curve_from_data(const gw_curve_data& data);  // takes any data
gw_curve gw_make_segment(const gw_vec3& point, const gw_vec3& vector);

// Arcs run from X towards Y and have knots from 0 to 1. Angles are in degrees; an end that isn't
// beyond the start lies a turn later.
enum class gw_arc_degree : std::int16_t { quadratic = 2, quintic = 5 };
struct gw_angles {
  double start = 0;
  double end = 360;
};
gw_result<gw_curve> gw_make_arc(const IwAxes& axes, double radius, gw_angles angles,
                                gw_arc_degree degree);
gw_result<gw_curve> gw_arc_quadratic(const IwAxes& axes, double radius, gw_angles angles);
gw_result<gw_curve> gw_arc_quintic(const IwAxes& axes, double radius, gw_angles angles);
gw_result<gw_curve> gw_make_elliptic_arc(const IwAxes& axes, double xRadius, double yRadius,
                                         gw_angles angles, gw_arc_degree degree);

// Cutting. Shape and parameters stay. A piece costs what it holds, not what the curve holds.

gw_result<gw_curve> gw_curve_trim(const gw_curve& curve, double start, double end);
// The same, but an empty range is reported and answered as a plain failure.
gw_result<gw_curve> gw_curve_extract(const gw_curve& curve, double start, double end);
gw_result<std::pair<gw_curve, gw_curve>> my_N_toocsp(const gw_curve& curve, double t);
std::vector<gw_curve> gw_curve_decompose(const gw_curve& curve);  // a Bezier curve for each span
// These two also take ends that aren't clamped, and knots that occur too often.
gw_status gw_curve_clamp_to_domain(gw_curve& curve, IwExtent1d interval);
gw_status gw_curve_reduce_multiplicity(gw_curve& curve);  // fails at a gap of more than 0.001

// Changes.

gw_result<gw_curve> gw_curve_elevate_degree(const gw_curve& curve, int increase);
// Removes inner knots for as long as no point moves farther than the tolerance.
gw_curve gw_curve_remove_knots(const gw_curve& curve, double tolerance);
void gw_curve_reverse(gw_curve& curve);
void gw_curve_transform(gw_curve& curve, const IwMatrix4& matrix);  // weights stay

// A central projection fails unless all poles lie on the same side of the eye, and not beside it.
enum class gw_projection : std::int16_t { parallel = 1, central = 2 };
gw_result<gw_curve> gw_curve_project_to_plane(const gw_curve& curve, const IwPlane3d& plane,
                                              const gw_vec3& directionOrEye, gw_projection mode);

struct gw_pole_stats {
  double leastWeight = GW_NO_WEIGHT;
  double mostWeight = GW_NO_WEIGHT;
  double leastDistanceFromCentroid = 0;
  double mostDistanceFromOrigin = 0;
};
gw_pole_stats gw_curve_pole_stats(const gw_curve& curve);

// Text: last pole index, degree, 1 when rational, dimension; the poles as stored; the knots.

std::string gw_curve_text(const gw_curve& curve);
gw_status gw_curve_write_text(const gw_curve& curve, std::FILE* file);
// Reads one curve from the start of the text, which may be any bytes.
struct gw_read_curve {
  gw_curve curve;
  size_t length = 0;  // of what was read
};
gw_result<gw_read_curve> gw_curve_read(std::string_view text);

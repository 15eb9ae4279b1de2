// Records for tests, and curves whose points are known from their formulas.
#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <numbers>
#include <set>

#include "geom/records/AllRecords.h"
#include "geom/records/RecordBuilders.h"
#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "tests/TemporaryFolder.h"

namespace records::handmade {

inline constexpr double kPi = std::numbers::pi;

MATCHER_P2(IsAt, expected, tolerance, "") { return (arg - expected).Norm() <= tolerance; }
inline auto IsAt(const Dtk_pnt& expected) { return IsAt(expected, 1e-9); }

class Session {
 public:
  Session() { Dtk_API::StartAPI(m_folder.Path().string()); }
  ~Session() { Dtk_API::StopAPI(false); }

  // Since the last call, as "origin: text".
  std::vector<std::string> Errors() {
    std::vector<std::string> all;
    for (const Dtk_LogMessage& message :
         std::exchange(Dtk_API::GetAPI()->GetLog().Data().m_Errors, {}))
      all.push_back(message.m_Type.ToUtf8() + ": " + message.m_Text.ToUtf8());
    return all;
  }

 private:
  const TemporaryFolder m_folder;
};

inline const placement_values kTilted{
    {1, 2, 3}, {2. / 3, 2. / 3, 1. / 3}, {1. / 3, -2. / 3, 2. / 3}};
inline Dtk_pnt InFrame(const placement_values& f, double x, double y, double z = 0) {
  return f.location + x * f.ref_direction + y * f.axis.CrossProduct(f.ref_direction) + z * f.axis;
}

inline std::shared_ptr<curve_entity> Curve(std::shared_ptr<record> member) {
  return holding<curve_entity>(std::move(member));
}
inline std::shared_ptr<surface_entity> Surface(std::shared_ptr<record> member) {
  return holding<surface_entity>(std::move(member));
}
inline std::shared_ptr<geometric_set_select> Element(std::shared_ptr<record> member) {
  return holding<geometric_set_select>(std::move(member));
}

template <class T>
std::shared_ptr<T> Made(const std::function<void(T&)>& fill) {
  auto made = std::make_shared<T>();
  fill(*made);
  return made;
}

inline std::shared_ptr<trimmed_curve> Trimmed(std::shared_ptr<record> basis, trimming_value from,
                                              trimming_value to, bool agrees = true) {
  auto made = new_trimmed_curve();
  made->basis_curve = Curve(std::move(basis));
  made->trim_1.slots[0] = from;
  made->trim_2.slots[1] = to;
  made->sense_agreement = agrees;
  return made;
}

inline std::shared_ptr<polyline> Polyline(std::vector<Dtk_pnt> points) {
  return Made<polyline>([&](auto& r) { r.points = points; });
}

template <class T>
std::shared_ptr<T> Spline(int degree, std::vector<Dtk_pnt> points, std::vector<double> knots = {},
                          std::vector<int> multiplicities = {}, std::vector<double> weights = {}) {
  auto made = std::make_shared<T>();
  made->degree = degree;
  made->control_points_list = std::move(points);
  if (auto* given = as<curve_knots>(made.get())) *given = {multiplicities, knots};
  if (auto* rational = as<curve_weights>(made.get())) rational->weights = weights;
  return made;
}

using general_curve = rational_b_spline_curve_with_knots;

// A quarter of the unit circle about the origin.
inline std::shared_ptr<general_curve> QuarterCircle() {
  return Spline<general_curve>(2, {{1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {2, 5}, {3, 3},
                               {1, std::sqrt(0.5), 1});
}

// (t, t^2, t^3) in segments between the breaks.
inline std::shared_ptr<parametric_curve> TwistedCubic(const std::vector<double>& breaks) {
  auto made = new_parametric_curve();
  for (size_t i = 0; i + 1 < breaks.size(); ++i) {
    const double t = breaks[i];
    parametric_segment& segment = made->segments.emplace_back();
    segment.x = {t, 1, 0, 0};
    segment.y = {t * t, 2 * t, 1, 0};
    segment.z = {t * t * t, 3 * t * t, 3 * t, 1};
    segment.t_start = t;
    segment.t_end = breaks[i + 1];
  }
  made->t_start = breaks.front();
  made->t_end = breaks.back();
  return made;
}

// (u, v, u v + u^3) for u from 0 to 3 and v from 0 to 1; beyond u = 1 it may rise more steeply.
inline std::shared_ptr<parametric_surface> TwoPatches(double crease = 0) {
  auto made = new_parametric_surface();
  for (const double u : {0, 1}) {
    parametric_patch patch;
    patch.x = patch.y = patch.z = grid_of<double>(4, std::vector<double>(4));
    patch.x[0][0] = u;
    patch.x[1][0] = patch.y[0][1] = 1;
    patch.z = {{u, u, 0, 0}, {3 * u + crease * u, 1, 0, 0}, {3 * u, 0, 0, 0}, {1, 0, 0, 0}};
    patch.u_start = u;
    patch.u_end = 1 + 2 * u;
    patch.v_end = 1;
    made->patches.push_back({patch});
  }
  return made;
}

inline std::shared_ptr<operator_3d> Shift(const Dtk_pnt& by) {
  auto op = new_identity_transformation_operator_3d();
  op->local_origin = by;
  return op;
}

}  // namespace records::handmade

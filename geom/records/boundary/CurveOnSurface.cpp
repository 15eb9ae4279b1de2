/*
 * Finds the (u, v) of points on a surface, and cuts curves into steps short enough for a straight
 * line in (u, v) to stay near them. Each search goes through a Locator, which keeps the B-spline
 * form of the surface together with a nearest-point search on it. The circle and B-spline
 * subdivisions differ in how they shorten a step, but both accept one by ChordFollows. The sample
 * count is the length of the list that they return.
 */
#include "geom/records/boundary/CurveOnSurface.h"

#include <numbers>

#include "geom/records/conversion/CurveToBSpline.h"
#include "geom/records/surfaces/SurfaceToBSpline.h"
#include "numeric/FitPlan.h"

namespace records {
namespace {

constexpr int kMostHalvings = 10;

class Locator {
 public:
  static std::optional<Locator> For(const surface_entity& surface) {
    // The form within the surface's domain is asked for only if the direct conversion gives none.
    nurbs_surface_ptr form = surface_to_b_spline(surface).form;
    if (!form) form = surface_to_b_spline_in_domain(surface);
    auto spline = form ? to_spline(*form) : std::nullopt;
    if (!spline) return std::nullopt;
    return Locator(std::move(*spline));
  }

  std::optional<SurfaceLocation> Find(const Dtk_pnt& p) const {
    return m_nearest.Find(std::array{p.x, p.y, p.z});
  }

  // Projects both ends of the step to (u, v), evaluates the surface halfway between them and
  // compares that with the curve at its middle parameter. An end that can't be located refuses the
  // step, which makes the caller try a shorter one.
  bool ChordFollows(const curve_function& at, const Dtk_Range& step, double tolerance) const {
    const auto from = Find(at(step.start).value), to = Find(at(step.end).value);
    if (!from || !to) return false;
    const Dtk_pnt onSurface =
        point_on_spline(m_spline, (from->u + to->u) / 2, (from->v + to->v) / 2);
    return (onSurface - at(step.Middle()).value).Norm() <= tolerance;
  }

 private:
  explicit Locator(BSplineSurface spline)
      : m_spline(std::move(spline)),
        m_nearest(m_spline, m_spline.dimension == 4 ? Rational::kYes : Rational::kNo) {}

  // Must stay declared before m_nearest, whose initialiser reads it: members are initialised in
  // the order of their declaration.
  BSplineSurface m_spline;
  NearestPointOnSurface m_nearest;
};

}  // namespace

Dtk_Result<SurfaceLocation> surface_point_parameters(const surface_entity& surface,
                                                     const Dtk_pnt& p) {
  const std::optional<Locator> locator = Locator::For(surface);
  // The search is given finite points only; others end in the same status as an unsupported
  // surface.
  const auto found = locator && is_finite(p) ? locator->Find(p) : std::nullopt;
  if (!found) return {dtkTypeNotSupported};
  return {dtkNoError, *found};
}

Dtk_Result<std::vector<double>> arc_parameter_subdivision(const surface_entity& surface,
                                                          const circle& curve, double tolerance) {
  constexpr double kTurn = 2 * std::numbers::pi;
  constexpr int kFewestSteps = 8;
  const std::optional<Locator> locator = Locator::For(surface);
  const curve_function at = conic_function(curve);
  // Evaluating at 0 shows whether the conic can be evaluated at all.
  if (!locator || !at(0)) return {dtkTypeNotSupported};
  int steps = kFewestSteps;
  // Only the step that begins at 0 is tested, and its length then serves the whole turn. The limit
  // is 2 << 10 = 2048 steps, which 8 reaches after eight doublings.
  while (steps < (2 << kMostHalvings) && !locator->ChordFollows(at, {0, kTurn / steps}, tolerance))
    steps *= 2;
  return {dtkNoError, Subdivided(std::array{0.0, kTurn}, steps)};
}

Dtk_Result<std::vector<double>> b_spline_parameter_subdivision(const surface_entity& surface,
                                                               const nurbs_curve& curve,
                                                               double tolerance) {
  const std::optional<Locator> locator = Locator::For(surface);
  const std::optional<BSpline> spline = to_spline(curve);
  if (!locator || !spline) return {dtkTypeNotSupported};
  const curve_function at = sampling_function(curve);
  std::vector<double> parameters{DomainStart(*spline)};
  // Appends the accepted ends from left to right, so the last parameter is the start of the step
  // in hand; the left half must be done before the right one. If 0 to 1 is refused and both halves
  // pass, the list is 0, 0.5, 1. At the depth limit a step is taken untested, so there are at most
  // 1024.
  const auto reach = [&](const auto& self, double end, int halvings) -> void {
    const double start = parameters.back();
    if (halvings == kMostHalvings || locator->ChordFollows(at, {start, end}, tolerance))
      return parameters.push_back(end);
    self(self, (start + end) / 2, halvings + 1);
    self(self, end, halvings + 1);
  };
  reach(reach, DomainEnd(*spline), 0);
  return {dtkNoError, std::move(parameters)};
}

Dtk_Result<int> curve_on_surface_sample_count(const surface_entity& surface,
                                              const curve_entity& curve, double tolerance) {
  if (curve.as<line>()) return {dtkNoError, 2};
  // A circle needs this form too, though only as a condition: its steps come from the circle
  // itself.
  const nurbs_curve_ptr form = curve_to_b_spline(curve).form;
  if (!form) return {dtkTypeNotSupported};
  const auto* round = curve.as<circle>();
  const auto parameters = round ? arc_parameter_subdivision(surface, *round, tolerance)
                                : b_spline_parameter_subdivision(surface, *form, tolerance);
  // A failed subdivision has an empty list, so its count is 0.
  return {parameters.status, static_cast<int>(parameters.value.size())};
}

}  // namespace records

#include "geom/records/conversion/Trims.h"

#include <limits>
#include <numbers>

#include "geom/records/curves/PointParameter.h"

namespace records {
namespace {

constexpr double kTurn = 2 * std::numbers::pi;
constexpr double kSameParameter = 1e-8;

// `locate` gives the parameter of a point. A trim with the marker as its parameter is missing; one
// with a point that has no parameter isn't, and spoils the range.
template <class Locate>
std::optional<double> Read(const trimming_select& trim, trim_reading reading, Locate locate) {
  const std::optional<double> given = trim.parameter();
  const bool isPointFirst =
      reading == trim_reading::first_slot && std::holds_alternative<Dtk_pnt>(trim.slots[0]);
  if (given && *given != kStartMarker && !isPointFirst) return given;
  const std::optional<Dtk_pnt> p = trim.point();
  if (!p) return std::nullopt;
  const Dtk_Result<double> t = locate(*p);
  return t ? unmarked(*t) : std::numeric_limits<double>::quiet_NaN();
}

template <class Conic, class Locate>
auto ReadBoth(const Conic& curve, const trim_pair& trims, trim_reading reading, Locate locate) {
  const auto on = [&](const Dtk_pnt& p) { return locate(curve, p); };
  return std::pair(Read(trims.start, reading, on), Read(trims.end, reading, on));
}

using Ends = std::pair<std::optional<double>, std::optional<double>>;

std::optional<Dtk_Range> Angles(const conic_fields& curve, const Ends& ends) {
  Dtk_Range angles{ends.first.value_or(0), ends.second.value_or(kTurn)};
  if (angles.Length() < kSameParameter)
    angles.end += kTurn * (std::floor((kSameParameter - angles.Length()) / kTurn) + 1);
  if (!frame_of(curve) || !std::isfinite(angles.Length()) || angles.Length() <= 0)
    return std::nullopt;
  return angles;
}

std::optional<Dtk_Range> OpenRange(const conic_fields& curve, const Ends& ends) {
  if (!frame_of(curve) || !ends.first || !ends.second) return std::nullopt;
  const Dtk_Range range{*ends.first, *ends.second};
  if (!std::isfinite(range.Length()) || range.Length() == 0) return std::nullopt;
  return range;
}

}  // namespace

trim_pair trims_at(double start, double end) {
  trim_pair trims;
  trims.start.slots[0] = start;
  trims.end.slots[0] = end;
  return trims;
}

trim_pair trims_along_basis(const trimmed_curve& curve) {
  return curve.sense_agreement ? trim_pair{curve.trim_1, curve.trim_2}
                               : trim_pair{curve.trim_2, curve.trim_1};
}

std::optional<Dtk_Range> arc_range(const circle& curve, const trim_pair& trims,
                                   trim_reading reading) {
  return Angles(curve, ReadBoth(curve, trims, reading, circle_point_parameter));
}

std::optional<Dtk_Range> arc_range(const ellipse& curve, const trim_pair& trims,
                                   trim_reading reading) {
  return Angles(curve, ReadBoth(curve, trims, reading, ellipse_point_parameter));
}

bool is_full_turn(const Dtk_Range& angles) {
  return std::abs(angles.Length() - kTurn) < kSameParameter;
}

std::optional<Dtk_Range> arc_range(const hyperbola& curve, const trim_pair& trims,
                                   trim_reading reading) {
  return OpenRange(curve, ReadBoth(curve, trims, reading, hyperbola_point_parameter));
}

std::optional<Dtk_Range> arc_range(const parabola& curve, const trim_pair& trims,
                                   trim_reading reading) {
  return OpenRange(curve, ReadBoth(curve, trims, reading, parabola_point_parameter));
}

Dtk_Range trim_range_on(const nurbs_curve& form, const trim_pair& trims) {
  const b_spline_evaluator at(form);
  if (!at.spline()) return {};
  const auto read = [&](const trimming_select& trim, double ownEnd) {
    // The seam of a closed curve is the end that this trim is for.
    const auto locate = [&](const Dtk_pnt& p) {
      return at(ownEnd).value.point == p ? Dtk_Result<double>{dtkNoError, ownEnd}
                                         : b_spline_point_parameter(p, form);
    };
    return Read(trim, trim_reading::parameter, locate).value_or(ownEnd);
  };
  const auto [start, end] = domain_of(*at.spline());
  return Dtk_Range{read(trims.start, start), read(trims.end, end)}.Rising();
}

}  // namespace records

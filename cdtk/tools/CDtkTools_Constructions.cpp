#include "cdtk/tools/CDtkTools_Constructions.h"

#include <numeric>

#include "cdtk/base/Tolerances.h"
#include "sources/util/BaseTypes/geometry/CDtk3d_Matrix.h"

using cdtk::Distance;
using cdtk::kTolerance;

namespace {

template <class Pnt>
CDtkTools_Triangle Measure(const Pnt& a, const Pnt& b, const Pnt& c) {
  auto chord = c - a;
  if (chord.Normalize() < kTolerance) return {};
  return {cdtk::CrossNorm(chord, b - a), Distance(a, b), Distance(c, b)};
}

}  // namespace

CDtkTools_Triangle CDtkTools_TriangleMeasures(const Dtk_pnt& a, const Dtk_pnt& b,
                                              const Dtk_pnt& c) {
  return Measure(a, b, c);
}

CDtkTools_Triangle CDtkTools_TriangleMeasures(const Dtk_2dpnt& a, const Dtk_2dpnt& b,
                                              const Dtk_2dpnt& c) {
  return Measure(a, b, c);
}

std::optional<Dtk_Axis> CDtkTools_PlanePlaneIntersection(const Dtk_Plane& first,
                                                         const Dtk_Plane& second) {
  const Dtk_dir direction = first.normal.CrossProduct(second.normal);
  const auto step = dtk_Solve3x3({direction, first.normal, second.normal},
                                 {0, 0, second.normal.DotProduct(second.point - first.point)});
  if (!step) return std::nullopt;
  return Dtk_Axis{first.point + *step, direction};
}

CDtkTools_ClosestPoints CDtkTools_LineLineClosestPoints(const Dtk_Axis& first,
                                                        const Dtk_Axis& second) {
  const Dtk_dir across = first.direction.CrossProduct(second.direction);
  const Dtk_dir apart = second.point - first.point;
  if (across.Norm() < kTolerance) return {true, {}, {}, cdtk::CrossNorm(apart, first.direction)};
  const auto closest = [&](const Dtk_Axis& line, const Dtk_Axis& other) {
    const double t = Dtk_dir::TripleProduct(apart, other.direction, across) / across.SquareNorm();
    return line.point + t * line.direction;
  };
  const Dtk_pnt onFirst = closest(first, second), onSecond = closest(second, first);
  return {false, onFirst, onSecond, Distance(onFirst, onSecond)};
}

std::optional<Dtk_Plane> CDtkTools_CircleThrough3Points(const Dtk_pnt& p1, const Dtk_pnt& p2,
                                                        const Dtk_pnt& p3) {
  Dtk_dir to2 = p2 - p1, to3 = p3 - p1;
  const double length2 = to2.Normalize(), length3 = to3.Normalize();
  Dtk_dir normal = to2.CrossProduct(to3);
  if (length2 < kTolerance || length3 < kTolerance || normal.Normalize() < kTolerance) {
    return std::nullopt;
  }
  const CDtkTools_ClosestPoints bisectors =
      CDtkTools_LineLineClosestPoints({p1 + length2 / 2 * to2, normal.CrossProduct(to2)},
                                      {p1 + length3 / 2 * to3, normal.CrossProduct(to3)});
  if (bisectors.parallel || !(bisectors.distance <= kTolerance)) return std::nullopt;
  return Dtk_Plane{bisectors.onFirst, normal};
}

std::vector<double> CDtkTools_ChordLengthParams(std::span<const Dtk_pnt> points, bool normalise) {
  std::vector<double> params(points.size());
  for (size_t i = 1; i < points.size(); ++i) {
    params[i] = params[i - 1] + Distance(points[i - 1], points[i]);
  }
  if (!normalise || params.size() < 2) return params;
  if (params.back() == 0) std::iota(params.begin(), params.end(), 0.0);
  const double total = params.back();
  for (double& param : params) param /= total;
  return params;
}

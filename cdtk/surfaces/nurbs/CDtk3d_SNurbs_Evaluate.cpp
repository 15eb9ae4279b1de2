// Points and derivatives of a NURBS surface, also beside it and where an edge is a point.
#include <algorithm>

#include "cdtk/surfaces/CDtkTools_FloatPnt.h"
#include "cdtk/surfaces/OffsetDerivatives.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"
#include "numeric/BSplineBasis.h"
#include "numeric/PeriodicValue.h"
#include "numeric/WeightedSum.h"

using namespace cdtk;

namespace {

constexpr double kNoExtraOffset = 1e308;

bool Vanishes(const Dtk_dir& derivative) {
  return derivative.SquareNorm() <= kTolerance * kTolerance;
}

// Whether the parameter is at the start (false) or the end (true), if that boundary is a point.
std::optional<bool> PointBoundaryAt(const CDtk3d_SNurbs& surface, Along along, double t) {
  const CDtk3d_ParamRange& range = surface.Range(along);
  if (range.startIsPoint && t < surface.GetDomainStart(along) + kTolerance) return false;
  if (range.endIsPoint && t > surface.GetDomainEnd(along) - kTolerance) return true;
  return std::nullopt;
}

double Confined(const CDtk3d_SNurbs& surface, Along along, double t) {
  constexpr double kStraightReach = 1000, kCurvedReach = 20;  // in lengths of the domain
  const CDtk3d_ParamRange& range = surface.Range(along);
  const auto [start, end] = surface.Net().Domain(along);
  if (start <= t && t <= end) return t;
  if (range.closed) {
    const bool isOutside = t < start - kTolerance || t > end + kTolerance;
    return isOutside ? PeriodicValue(t, start, end) : t;
  }
  const double margin = (surface.Order(along) == 2 ? kStraightReach : kCurvedReach) * (end - start);
  return std::clamp(t, range.startIsPoint ? start : std::min(start - margin, range.min),
                    range.endIsPoint ? end : std::max(end + margin, range.max));
}

// The normal of the control net where the derivative that runs across `along` vanishes, from the
// legs that reach the point in the first line of poles and in another.
std::optional<Dtk_dir> NormalAtPoint(const CDtk3d_SNurbs& surface, const CDtk3d_SurfPoint& at,
                                     bool fromNeighbours) {
  const CDtk3d_NurbsNet& net = surface.Net();
  for (const Along along : {kV, kU}) {
    const auto atEnd = PointBoundaryAt(surface, along, Coordinate(at.uv, along));
    if (!atEnd || !Vanishes(at.D1(Across(along)))) continue;
    const int leg = *atEnd ? net.PoleCount(along) - 2 : 0;
    const int other = fromNeighbours ? 1 : net.PoleCount(Across(along)) - 1;
    Dtk_dir normal = net.Leg(along, leg, 0).CrossProduct(net.Leg(along, leg, other));
    return normal.Normalize() > kTolerance ? std::optional(normal) : std::nullopt;
  }
  return std::nullopt;
}

// Whether the surface leaves the point in all directions within the plane of that normal. A pointed
// one doesn't, and has a normal for each direction.
bool IsFlatAtPoint(const CDtk3d_SNurbs& surface, const CDtk3d_SurfPoint& at,
                   const Dtk_dir& normal) {
  constexpr double kFlat = 0.001;  // a sine
  const CDtk3d_NurbsNet& net = surface.Net();
  for (const Along along : {kV, kU}) {
    const auto atEnd = PointBoundaryAt(surface, along, Coordinate(at.uv, along));
    if (!atEnd || !Vanishes(at.D1(Across(along)))) continue;
    for (int line = 0; line < net.PoleCount(Across(along)); ++line) {
      const Dtk_dir leg = net.Leg(along, *atEnd ? net.PoleCount(along) - 2 : 0, line);
      if (std::abs(leg.DotProduct(normal)) > kFlat * leg.Norm()) return false;
    }
  }
  return true;
}

// Away from where a derivative vanishes; in both directions when neither does.
Dtk_2dpnt FurtherInside(const CDtk3d_SNurbs& surface, const CDtk3d_SurfPoint& at) {
  constexpr double kShareOfWindow = 1e-4;
  Dtk_2dpnt uv = at.uv;
  for (const Along along : kBothDirections) {
    double& t = Coordinate(uv, along);
    const auto [start, end] = surface.Net().Domain(along);
    t = t < start + kTolerance ? start : t > end - kTolerance ? end : t;
    if (Vanishes(at.D1(along)) && !Vanishes(at.D1(Across(along)))) continue;
    const Dtk_Range window = surface.Window(along);
    const double step = kShareOfWindow * window.Length();
    t += t < window.start + step + kTolerance ? step : -step;
  }
  return uv;
}

void FlattenTangents(CDtk3d_SurfPoint& at, const std::optional<Dtk_dir>& normal) {
  if (!normal) return;
  at.Du -= at.Du.DotProduct(*normal) * *normal;
  at.Dv -= at.Dv.DotProduct(*normal) * *normal;
}

// The basis functions of one direction at many parameters of its domain.
struct BasisTable {
  BasisTable(std::span<const double> knots, int degree, std::span<const double> params)
      : order(static_cast<size_t>(degree) + 1), values(order * params.size()) {
    for (const double t : params) {
      const size_t span = FindSpan(knots, t);
      BasisValues(knots, degree, span, t, std::span(values).subspan(order * firsts.size(), order));
      firsts.push_back(span + 1 - order);
    }
  }
  std::span<const double> At(size_t i) const { return std::span(values).subspan(order * i, order); }

  size_t order;
  std::vector<double> values;
  std::vector<size_t> firsts;  // the pole to which the first value of each parameter belongs
};

}  // namespace

Dtk_2dpnt CDtk3d_SNurbs::ConfineParams(Dtk_2dpnt uv) const {
  uv = {Confined(*this, kU, uv.x), Confined(*this, kV, uv.y)};
  for (const Along along : {kV, kU}) {
    if (Range(along).closed ||
        !PointBoundaryAt(*this, Across(along), Coordinate(uv, Across(along))))
      continue;
    double& t = Coordinate(uv, along);
    t = std::clamp(t, GetDomainStart(along), GetDomainEnd(along));
  }
  return uv;
}

bool CDtk3d_SNurbs::Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                             double extraOffset) const {
  const double distance = m_offset + (extraOffset == kNoExtraOffset ? 0 : extraOffset);
  if (!EvaluateAt(at, uv, std::min(order, 2), distance)) return false;
  if (order > 2) at.Duuu = at.Dvvv = at.Duuv = at.Duvv = {};
  return order < 1 || RepairVanishingDerivatives(at, distance);
}

bool CDtk3d_SNurbs::EvaluateAt(CDtk3d_SurfPoint& at, const Dtk_2dpnt& uv, int order,
                               double distance) const {
  if (std::abs(distance) < kTolerance) return EvaluateBSpline(at, ConfineParams(uv), order);
  if (!EvaluateBSpline(at, ConfineParams(uv), order + 1)) return false;
  if (!Vanishes(at.Du) && !Vanishes(at.Dv) && OffsetDerivatives(at, distance, order)) return true;

  CDtk3d_SurfPoint inside;
  if (!EvaluateBSpline(inside, FurtherInside(*this, at), 1)) return false;
  const std::optional<Dtk_dir> normal = NormalAtPoint(*this, at, true);
  const bool isPointed = normal && !IsFlatAtPoint(*this, at, *normal);
  if (!isPointed) FlattenTangents(inside, normal);
  if (!isPointed || Vanishes(at.Du)) at.Du = inside.Du;
  if (!isPointed || Vanishes(at.Dv)) at.Dv = inside.Dv;
  OffsetDerivatives(at, distance, order, 0);
  return true;
}

bool CDtk3d_SNurbs::RepairVanishingDerivatives(CDtk3d_SurfPoint& at, double distance) const {
  if (!Vanishes(at.Du) && !Vanishes(at.Dv)) return true;
  CDtk3d_SurfPoint inside;
  if (!EvaluateAt(inside, FurtherInside(*this, at), 1, distance)) return false;
  FlattenTangents(inside, NormalAtPoint(*this, at, false));
  if (Vanishes(at.Du)) at.Du = inside.Du;
  if (Vanishes(at.Dv)) at.Dv = inside.Dv;
  return true;
}

bool CDtk3d_SNurbs::HasDegenerateCorner(double tolerance) const {
  constexpr double kNoLeg = 1e-6;
  if (HasDegenerateBoundary()) return true;
  for (const int i : {0, PoleCount(kU) - 1}) {
    for (const int j : {0, PoleCount(kV) - 1}) {
      Dtk_dir a = m_net.Leg(kU, std::max(i - 1, 0), j), b = m_net.Leg(kV, std::max(j - 1, 0), i);
      if (a.Normalize() < kNoLeg || b.Normalize() < kNoLeg || CrossNorm(a, b) < tolerance)
        return true;
    }
  }
  return false;
}

// Each row is an iso-curve, on which all rows' columns share their basis functions.
std::vector<CDtkTools_FloatPnt> CDtk3d_SNurbs::SamplePoints(std::span<const double> us,
                                                            std::span<const double> vs) const {
  if (std::abs(m_offset) >= kTolerance) return CDtk3d_Surf::SamplePoints(us, vs);
  const auto isInside = [&](Along along, double t) {
    return GetDomainStart(along) <= t && t <= GetDomainEnd(along);
  };
  const BSplineSurface& spline = m_net.Spline();
  const size_t dimension = static_cast<size_t>(spline.dimension);
  const BasisTable columns(spline.uKnots, spline.uDegree, us);
  std::vector<CDtkTools_FloatPnt> points;
  points.reserve(us.size() * vs.size());
  for (const double v : vs) {
    const BSpline row = ::IsoCurve(spline, kU, v);
    for (size_t i = 0; i < us.size(); ++i) {
      std::array<double, 4> sum{0, 0, 0, 1};
      WeightedSum(&row.points[columns.firsts[i] * dimension], columns.At(i),
                  std::span(sum).first(dimension));
      const bool isPlain = isInside(kU, us[i]) && isInside(kV, v) && std::abs(sum[3]) >= kTolerance;
      points.emplace_back(isPlain ? Dtk_pnt{sum[0], sum[1], sum[2]} / sum[3] : PointAt({us[i], v}));
    }
  }
  return points;
}

// Analytic and swept surfaces as NURBS surfaces, from their exact iso-curves.
#include <algorithm>
#include <utility>

#include "cdtk/surfaces/RangeRules.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"
#include "cdtk/surfaces/swept/CDtk3d_SRevol.h"
#include "cdtk/surfaces/swept/CDtk3d_SRuled.h"
#include "cdtk/tools/CDtkTools_RevolutionArc.h"

using namespace cdtk;

namespace {

using Ptr = CDtk3d_SNurbs::Ptr;
using CurvePair = std::array<CDtk3d_CNurbs::Ptr, 2>;

CDtk3d_CNurbs::Ptr IsoAsNurbs(const CDtk3d_Surf& source, Along fixed, double value) {
  const CDtk3d_ParamRange& running = source.Range(Across(fixed));
  const auto curve = source.IsoCurve(fixed, value, running.min, running.max);
  return curve ? CDtk3d_CNurbs::FromCurve(*curve) : nullptr;
}

CDtk3d_CNurbs::Ptr WithoutOffset(CDtk3d_CNurbs::Ptr curve) {
  if (!curve || !curve->HasOffset()) return curve;
  curve->ClearAuxiliaryPoints();
  return curve->ApproximateNurbs(kCoarseTolerance);
}

CurvePair IsoPair(const CDtk3d_Surf& source, Along fixed, const Dtk_Range& values) {
  return {WithoutOffset(IsoAsNurbs(source, fixed, values.start)),
          WithoutOffset(IsoAsNurbs(source, fixed, values.end))};
}

// Straight in the direction `fixed`, from one curve to the other.
Ptr Between(CurvePair curves, Along fixed, const Dtk_Range& values) {
  CDtk3d_Skin skin{.params = {values.start, values.end}};
  for (auto& curve : curves) skin.curves.push_back(std::move(curve));
  Ptr surface = CDtk3d_SNurbs::MakeSkin(std::move(skin));
  if (surface && fixed == kU) surface->SwapUV();
  return surface;
}

std::unique_ptr<CDtk3d_Surf> CarrierOf(const CDtk3d_Surf& source) {
  auto carrier = source.Clone();
  carrier->SetOffset(0);
  return carrier;
}

Ptr WithOffset(Ptr surface, double offset) {
  if (surface) surface->SetOffset(offset);
  return surface;
}

// Planes, cylinders and cones.
Ptr FromStraightInV(const CDtk3d_Surf& source) {
  const Dtk_Range values = InUse(source.Range(kV));
  CurvePair curves = IsoPair(source, kV, values);
  for (const size_t i : {0u, 1u}) {
    if (curves[i] || !curves[1 - i]) continue;
    const Dtk_pnt apex = source.PointAt({source.Range(kU).min, i == 0 ? values.start : values.end});
    curves[i] = curves[1 - i]->Copy();
    curves[i]->SetPoles(std::vector(curves[i]->Shape().Poles().size(), apex));
  }
  Ptr surface = Between(std::move(curves), kV, values);
  if (surface && std::abs(source.Range(kU).Length() - source.Range(kU).period) < kTolerance)
    surface->SetPeriodic(kU, surface->Net().Domain(kU).Length());
  return surface;
}

// Spheres and tori.
Ptr FromTurnedInV(const CDtk3d_Surf& source) {
  const auto profile = IsoAsNurbs(source, kV, source.Range(kV).min);
  if (!profile) return nullptr;
  const CDtk3d_Axis3 frame = *source.GetPosition();
  Ptr surface = CDtk3d_SNurbs::MakeRevolution(
      *profile, {frame.origin, frame.X.CrossProduct(frame.Y)}, source.Range(kV).Length());
  if (surface) surface->SwapUV();
  return surface;
}

Ptr FromExtrusion(const CDtk3d_Surf& source) {
  const Dtk_Range values = InUse(source.Range(kU)).Rising();
  return WithOffset(Between(IsoPair(*CarrierOf(source), kU, values), kU, values),
                    source.OffsetDistance());
}

// Rails with the same knots and weights have the same in every curve between and beyond them.
std::optional<CurvePair> BlendsOfRails(CurvePair rails, const Dtk_Range& values) {
  if (!CDtk3d_CNurbs::MakeCompatible(rails, false) || rails[0]->HasOffset() ||
      rails[1]->HasOffset())
    return std::nullopt;
  const CDtk3d_NurbsShape &a = rails[0]->Shape(), &b = rails[1]->Shape();
  const auto isSame = [](double x, double y) { return std::abs(x - y) <= kTolerance; };
  if (!a.IsDegenerate() && !b.IsDegenerate() &&
      !std::ranges::equal(a.Weights(), b.Weights(), isSame))
    return std::nullopt;
  const auto blend = [&](double u) {
    CDtk3d_NurbsData data = (a.IsDegenerate() ? b : a).Tables();
    for (int i = 0; i < a.PoleCount(); ++i)
      data.poles[static_cast<size_t>(i)] = a.Pole(i) + u * (b.Pole(i) - a.Pole(i));
    return CDtk3d_CNurbs::Make(std::move(data));
  };
  return CurvePair{blend(values.start), blend(values.end)};
}

// Without its offset. Spacing gives the rails new parameters, so they are cut to the v range first;
// where that goes past them they keep their own.
CDtk3d_SRuled::Ptr SpacedCarrierOf(const CDtk3d_SRuled& source) {
  const Dtk_Range v = InUse(source.Range(kV)), rails = source.KnotDomain(kV).value_or(v);
  const bool goesPast = !AreSameRange(v, Clipped(v, rails));
  const bool isPart = !goesPast && !AreSameRange(v, rails);
  auto carrier = isPart ? source.CloneOnVRange(v.start, v.end) : source.Copy();
  if (!goesPast) carrier->NormalizeRails(false);
  carrier->SetOffset(0);
  return carrier;
}

Ptr FromRuled(const CDtk3d_SRuled& source) {
  const auto carrier = SpacedCarrierOf(source);
  const CDtk3d_ParamRange& u = source.Range(kU);
  const Dtk_Range values{u.min <= -kTolerance ? u.min : 0, u.max >= 1 + kTolerance ? u.max : 1};
  const auto rail = [&](double value) { return IsoAsNurbs(*carrier, kU, value); };
  std::optional<CurvePair> curves = BlendsOfRails({rail(0), rail(1)}, values);
  if (!curves && values != Dtk_Range{0, 1}) {
    // Approximated rails keep their parameters, and with them the rulings.
    const auto polynomial = [&](double value) {
      const auto exact = rail(value);
      return exact ? exact->ApproximateNurbs(kCoarseTolerance) : nullptr;
    };
    curves = BlendsOfRails({polynomial(0), polynomial(1)}, values);
  }
  return WithOffset(
      Between(curves ? std::move(*curves) : IsoPair(*carrier, kU, values), kU, values),
      source.OffsetDistance());
}

// A profile's offset as one of the surface: when it lies in a plane through the axis, and stays so.
std::optional<double> OffsetAlongNormal(const CDtk3d_SRevol& source, const CDtk3d_CNurbs& profile) {
  const auto radial = source.GetRadialFrame(profile.EvaluateBase(profile.Range().Middle(), 0).P);
  const Dtk_dir round = source.Axis().direction.CrossProduct(radial.direction);
  if (radial.distance <= kTolerance || CrossNorm(round, profile.OffsetDirection()) > kTolerance ||
      !profile.IsInPlane({radial.foot, round}, kTolerance)) {
    return std::nullopt;
  }
  return profile.OffsetDistance() * std::copysign(1.0, round.DotProduct(profile.OffsetDirection()));
}

Ptr FromRevolution(const CDtk3d_SRevol& source) {
  auto profile = IsoAsNurbs(*CarrierOf(source), kU, source.Range(kU).min);
  const std::optional<double> kept =
      profile && profile->HasOffset() ? OffsetAlongNormal(source, *profile) : std::nullopt;
  if (!kept) profile = WithoutOffset(std::move(profile));
  if (!profile) return nullptr;
  return WithOffset(
      CDtk3d_SNurbs::MakeRevolution(*profile, source.Axis(), source.Range(kU).Length()),
      source.OffsetDistance() + kept.value_or(0));
}

// All of one form, so that they share knots and weights. None after a failure.
std::vector<CDtk3d_NurbsData> ArcsOf(std::span<const Dtk_pnt> poles, const Dtk_Axis& axis,
                                     double angle) {
  constexpr double kAboutHalfTurn = 0.1;
  const auto allBy = [&](auto makeArc) {
    std::vector<CDtk3d_NurbsData> arcs;
    for (const Dtk_pnt& pole : poles) {
      auto arc = makeArc(pole, axis, angle);
      if (!arc) return std::vector<CDtk3d_NurbsData>();
      arcs.push_back(std::move(*arc));
    }
    return arcs;
  };
  std::vector<CDtk3d_NurbsData> arcs;
  if (std::abs(angle - kPi) > kAboutHalfTurn) arcs = allBy(CDtkTools_RevolutionArc);
  return arcs.empty() ? allBy(CDtkTools_RevolutionArcBySegments) : arcs;
}

std::optional<CDtk3d_NurbsNet> TurnedNet(const CDtk3d_NurbsShape& profile, const Dtk_Axis& axis,
                                         double angle) {
  constexpr double kOnAxis = 1e-5;
  const std::vector<CDtk3d_NurbsData> arcs = ArcsOf(profile.Poles(), axis, angle);
  if (arcs.empty()) return std::nullopt;
  CDtk3d_NetData data;
  data.directions[kU] = {static_cast<int>(arcs[0].poles.size()), arcs[0].order, arcs[0].knots};
  data.directions[kV] = {profile.PoleCount(), profile.Order(), profile.Tables().knots, false,
                         profile.Form().uniform};
  for (int j = 0; j < profile.PoleCount(); ++j) {
    const Dtk_pnt& pole = profile.Pole(j);
    const bool isOnAxis = Distance(pole, pole.ProjectOnLine(axis)) <= kOnAxis;
    for (const Dtk_pnt& turned : arcs[static_cast<size_t>(j)].poles)
      data.poles.push_back(isOnAxis ? pole : turned);
    for (const double weight : arcs[0].weights) data.weights.push_back(weight * profile.Weight(j));
  }
  return CDtk3d_NurbsNet::Make(std::move(data));
}

}  // namespace

Ptr CDtk3d_SNurbs::FromSurface(const CDtk3d_Surf& source) {
  if (!source.Range(kU).IsFinite() || !source.Range(kV).IsFinite()) return nullptr;
  switch (source.Kind()) {
    case CDtk3d_Kind::kPlan:
    case CDtk3d_Kind::kCylinder:
    case CDtk3d_Kind::kCone:
      return FromStraightInV(source);
    case CDtk3d_Kind::kSphere:
    case CDtk3d_Kind::kTorus:
      return FromTurnedInV(source);
    case CDtk3d_Kind::kSExtrud:
      return FromExtrusion(source);
    case CDtk3d_Kind::kSRevol:
      return FromRevolution(*source.As<CDtk3d_SRevol>());
    case CDtk3d_Kind::kSRuled:
      return FromRuled(*source.As<CDtk3d_SRuled>());
    default:
      return nullptr;
  }
}

Ptr CDtk3d_SNurbs::MakeRevolution(const CDtk3d_CNurbs& profile, const CDtk3d_Axis1& axis,
                                  double angle) {
  const Dtk_Axis line = (angle < kTolerance ? axis.Reversed() : axis).AsLine();
  const bool isWhole = std::abs(angle) < kTolerance || std::abs(angle) > kTwoPi - kTolerance;
  const auto shape = profile.ShapeOverRange();
  auto net = shape ? TurnedNet(*shape, line, isWhole ? kTwoPi : std::abs(angle)) : std::nullopt;
  if (!net) return nullptr;
  Ptr surface(new CDtk3d_SNurbs(std::move(*net)));
  surface->DetectDegenerateBoundaries(kBuiltPointEdge);
  if (isWhole) surface->SetPeriodic(kU, surface->Net().Domain(kU).Length());
  if (profile.IsPeriodic() && profile.IsClosed()) surface->SetPeriodic(kV, shape->KnotLength());
  return surface;
}

// The ruled surface between two opposite edges of a NURBS surface.
#include <algorithm>

#include "cdtk/surfaces/RangeRules.h"
#include "cdtk/surfaces/nurbs/GrevilleParam.h"
#include "cdtk/surfaces/swept/CDtk3d_SRuled.h"

using namespace cdtk;

namespace {

constexpr int kLines = 10;  // that are looked at in each direction

double ParamOfLine(const CDtk3d_SNurbs& surface, Along fixed, int line) {
  const Dtk_Range window = surface.Window(fixed);
  return window.start + line * window.Length() / (kLines - 1);
}

// How far the lines along a direction are from the given one, or without that from being flat.
double Deviation(const CDtk3d_SNurbs& surface, Along along, const Dtk_dir& direction) {
  double sum = 0;
  for (int line = 0; line < kLines; ++line) {
    const Dtk_2dpnt uv =
        Uv(along, surface.Window(along).Middle(), ParamOfLine(surface, Across(along), line));
    if (direction.Norm() <= kTolerance) {
      sum += std::abs(surface.GetIsoCurvature(uv, along).curvature);
    } else if (const auto at = surface.EvaluateD1(uv)) {
      sum += CrossNorm(at->D1(along).GetNormalized(), direction);
    }
  }
  return sum;
}

// That of the last one, if all lines along the direction are straight.
std::optional<Dtk_dir> DirectionOfRulings(const CDtk3d_SNurbs& surface, Along along,
                                          double tolerance) {
  const auto [from, to] = surface.Window(along);
  std::vector<double> lines = GrevilleParamsInUse(surface, Across(along));
  for (int line = 0; line < kLines; ++line)
    lines.push_back(ParamOfLine(surface, Across(along), line));
  std::optional<Dtk_Axis> ruling;
  for (const double t : lines) {
    const auto curve = surface.IsoCurve(Across(along), t, from, to);
    ruling = curve ? curve->IsStraight(tolerance) : std::nullopt;
    if (!ruling) return std::nullopt;
  }
  return ruling->direction;
}

bool AreCircles(const std::array<std::unique_ptr<CDtk3d_Curve>, 2>& rails) {
  return std::ranges::all_of(rails,
                             [](const auto& rail) { return rail->Kind() == CDtk3d_Kind::kCircle; });
}

// The part of its arc that lies between a circle's middle and the point.
double ShareFromMiddle(const CDtk3d_Curve& circle, const Dtk_pnt& point) {
  const double angle = circle.ParamOfPoint(point) - circle.Range().Middle();
  return std::remainder(angle, kTwoPi) / circle.Range().Length();
}

// Null for an edge that is a point. The surface's parameters say which points of two rails belong
// together, while lines and circles have their own: only circles that both divide alike stay such.
std::array<std::unique_ptr<CDtk3d_Curve>, 2> RailsOf(const CDtk3d_SNurbs& surface, Along rulings) {
  const auto [from, to] = surface.Window(Across(rulings));
  const std::array ends{surface.Window(rulings).start, surface.Window(rulings).end};
  std::array<std::unique_ptr<CDtk3d_Curve>, 2> rails;
  for (const size_t i : {0u, 1u}) {
    rails[i] = surface.IsoCurve(rulings, ends[i], from, to);
    if (rails[i] && rails[i]->IsDegenerate()) rails[i].reset();
  }
  if (!rails[0] || !rails[1] || std::abs(surface.OffsetDistance()) > kTolerance) return rails;
  const auto isDividedAlike = [&](double share) {
    constexpr double kAlike = 1e-6;
    const auto placeOn = [&](size_t i) {
      return ShareFromMiddle(*rails[i],
                             surface.PointAt(Uv(rulings, ends[i], std::lerp(from, to, share))));
    };
    return std::abs(placeOn(0) - placeOn(1)) < kAlike;
  };
  if (AreCircles(rails) && std::ranges::all_of(std::array{0.25, 0.5, 0.75}, isDividedAlike))
    return rails;
  for (const size_t i : {0u, 1u})
    rails[i] = PieceOfCurve(*surface.IsoNurbs(rulings, ends[i]), from, to);
  return rails;
}

CDtk3d_SRuled::Ptr RuledAlong(const CDtk3d_SNurbs& surface, Along rulings) {
  const auto [first, second] = RailsOf(surface, rulings);
  const auto apexAt = [&](double t) {
    return surface.PointAt(Uv(rulings, t, surface.Range(Across(rulings)).Middle()));
  };
  CDtk3d_SRuled::Ptr ruled;
  if (first && second) {
    ruled = CDtk3d_SRuled::Make(*first, *second);
  } else if (first) {
    ruled = CDtk3d_SRuled::Make(*first, apexAt(surface.Range(rulings).max));
  } else if (second) {
    ruled = CDtk3d_SRuled::Make(apexAt(surface.Range(rulings).min), *second);
  }
  if (ruled) ruled->SetRange(kU, 0, 1);
  return ruled;
}

}  // namespace

CDtk3d_SRuled::Ptr CDtk3d_SNurbs::MakeRuledBetweenBoundaries(const Dtk_dir& direction) const {
  return RuledAlong(*this,
                    Deviation(*this, kU, direction) < Deviation(*this, kV, direction) ? kU : kV);
}

CDtk3d_SRuled::Ptr CDtk3d_SNurbs::RecognizeRuled(const Dtk_dir& direction, double tolerance) const {
  if (Order(kU) < 3 && Order(kV) < 3) return nullptr;
  const auto inU = DirectionOfRulings(*this, kU, tolerance);
  const auto inV = DirectionOfRulings(*this, kV, tolerance);
  if (inU &&
      (!inV || std::abs(inV->DotProduct(direction)) < std::abs(inU->DotProduct(direction)))) {
    if (auto ruled = RuledAlong(*this, kU)) return ruled;
  }
  return inV ? RuledAlong(*this, kV) : nullptr;
}

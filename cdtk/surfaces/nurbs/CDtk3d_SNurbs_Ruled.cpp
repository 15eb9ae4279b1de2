// The ruled surface between two opposite edges of a NURBS surface.
#include "cdtk/surfaces/RangeRules.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"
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
        Uv(along, Middle(surface.Window(along)), ParamOfLine(surface, Across(along), line));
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
  std::optional<Dtk_Axis> ruling;
  for (int line = 0; line < kLines; ++line) {
    const auto curve =
        surface.IsoCurve(Across(along), ParamOfLine(surface, Across(along), line), from, to);
    ruling = curve ? curve->IsStraight(tolerance) : std::nullopt;
    if (!ruling) return std::nullopt;
  }
  return ruling->direction;
}

// Null for an edge that is a point. A line or a circle has parameters of its own, so rails that
// aren't both circles keep the surface's, by which their points belong together.
std::array<std::unique_ptr<CDtk3d_Curve>, 2> RailsOf(const CDtk3d_SNurbs& surface, Along rulings) {
  const auto [from, to] = surface.Window(Across(rulings));
  const std::array ends{surface.Window(rulings).start, surface.Window(rulings).end};
  std::array<std::unique_ptr<CDtk3d_Curve>, 2> rails;
  for (const size_t i : {0u, 1u}) {
    rails[i] = surface.IsoCurve(rulings, ends[i], from, to);
    if (rails[i] && rails[i]->IsDegenerate()) rails[i].reset();
  }
  if (!rails[0] || !rails[1] || std::abs(surface.OffsetDistance()) > kTolerance ||
      (rails[0]->Kind() == CDtk3d_Kind::kCircle && rails[1]->Kind() == CDtk3d_Kind::kCircle)) {
    return rails;
  }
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

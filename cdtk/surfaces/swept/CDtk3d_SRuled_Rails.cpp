// Rails made fit to be the edges of a NURBS surface.
#include <algorithm>

#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/swept/CDtk3d_SRuled.h"

using namespace cdtk;

namespace {

using Poles = std::span<const Dtk_pnt>;

// The first ruling along which a rail runs, if all rulings are nearly parallel.
std::optional<Dtk_Axis> RulingAlongRail(Poles p, Poles q) {
  constexpr double kAlongRuling = 0.06, kNearlyParallel = 0.17;
  std::optional<Dtk_dir> reference;
  std::optional<Dtk_Axis> chosen;
  for (size_t i = 0; i < p.size(); ++i) {
    Dtk_dir ruling = q[i] - p[i];
    if (ruling.Normalize() <= kTolerance) continue;
    if (!reference) reference = ruling;
    if (CrossNorm(ruling, *reference) >= kNearlyParallel) return std::nullopt;
    const auto runsAlong = [&](Poles rail) {
      Dtk_dir leg = rail[i] - rail[i - 1];
      return leg.Normalize() > kTolerance && CrossNorm(ruling, leg) < kAlongRuling;
    };
    if (i > 0 && !chosen && (runsAlong(p) || runsAlong(q))) chosen = Dtk_Axis{p[i], ruling};
  }
  return chosen;
}

// Each of the `moved` poles along its ruling, into the plane that is square to the axis and passes
// through the one that lies farthest in that sense.
std::vector<Dtk_pnt> Levelled(Poles moved, Poles p, Poles q, const Dtk_Axis& axis, double sense) {
  const Dtk_pnt farthest = std::ranges::max(moved, {}, [&](const Dtk_pnt& pole) {
    return sense * (pole - axis.point).DotProduct(axis.direction);
  });
  std::vector<Dtk_pnt> poles;
  for (size_t i = 0; i < moved.size(); ++i) {
    Dtk_dir ruling = q[i] - p[i];
    if (ruling.Normalize() < kTolerance) ruling = axis.direction;
    poles.push_back(moved[i].ProjectOnPlaneAlong({farthest, axis.direction}, ruling).point);
  }
  return poles;
}

bool AreAlike(const CDtk3d_CNurbs& a, const CDtk3d_CNurbs& b) {
  return a.Order() == b.Order() && a.PoleCount() == b.PoleCount();
}

}  // namespace

bool CDtk3d_SRuled::SpaceRailsByPolygon() {
  auto *longer = m_rails[0]->As<CDtk3d_CNurbs>(), *shorter = m_rails[1]->As<CDtk3d_CNurbs>();
  if (!longer || !shorter) {
    auto* only = longer ? longer : shorter;
    return only && only->ReparametrizeSegmentsByPolygon();
  }
  if (longer->GetLength(kCoarseTolerance) <= shorter->GetLength(kCoarseTolerance))
    std::swap(longer, shorter);
  CDtk3d_CNurbs spaced = *longer;
  if (!spaced.ReparametrizeSegmentsByPolygon() || !AreAlike(spaced, *shorter) ||
      !shorter->SetKnots(spaced.GetKnots())) {
    return false;
  }
  *longer = std::move(spaced);
  return true;
}

bool CDtk3d_SRuled::AlignRails() {
  constexpr double kSameKnot = 1e-5, kSamePole = 0.001;
  auto *a = m_rails[0]->As<CDtk3d_CNurbs>(), *b = m_rails[1]->As<CDtk3d_CNurbs>();
  if (!a || !b || a->IsRational() || b->IsRational() || a->PoleCount() != b->PoleCount() ||
      a->PoleCount() < 3) {
    return false;
  }
  const Poles p = a->Shape().Poles(), q = b->Shape().Poles();
  const std::optional<Dtk_Axis> ruling = RulingAlongRail(p, q);
  if (!ruling) return false;
  const std::vector<Dtk_pnt> low = Levelled(p, p, q, *ruling, -1),
                             high = Levelled(q, p, q, *ruling, 1);
  a->SetPoles(low);
  b->SetPoles(high);

  // Poles and knots change in both rails alike or not at all, or other points would be joined.
  CDtk3d_CNurbs first = *a, second = *b;
  first.RemoveDegenerateSpans(kSameKnot, kSamePole);
  second.RemoveDegenerateSpans(kSameKnot, kSamePole);
  if (AreAlike(first, second)) {
    *a = std::move(first);
    *b = std::move(second);
  }
  SpaceRailsByPolygon();
  return true;
}

bool CDtk3d_SRuled::NormalizeRails(bool align) {
  const bool spaced = SpaceRailsByPolygon();
  const bool aligned = align && AlignRails();
  if (spaced || aligned) ReadRangeFromRails();
  return spaced || aligned;
}

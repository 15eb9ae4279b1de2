#include "cdtk/intersect/search/CDtkIntSf_GeneralIntersector.h"

#include "cdtk/intersect/search/CDtkIntSf_Marcher.h"
#include "cdtk/intersect/search/Chains.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"

using namespace cdtk;
using namespace cdtk::search;

namespace {

int SampleCountOf(const CDtk3d_Curve& curve) {
  return curve.Kind() == CDtk3d_Kind::kCNurbs ? static_cast<const CDtk3d_CNurbs&>(curve).PoleCount()
                                              : curve.SampleCount() + 1;
}

// A sample that can't be put on both surfaces stays as it is.
Point OnBothSurfaces(const SearchPair& pair, const Point& sample) {
  const double gap =
      Distance(pair.Surface(0).PointAt(sample.uv[0]), pair.Surface(1).PointAt(sample.uv[1]));
  const bool isOnCurve =
      Distance(pair.Surface(0).PointAt(sample.uv[0]), sample.point) <= pair.PointTolerance();
  if (gap <= pair.PointTolerance() && isOnCurve) return sample;
  Point point = pair.RefinePoint(sample).value_or(sample);
  point.OrderDirections(sample.tangent[0]);
  if (point.tangent[0].DotProduct(sample.tangent[0]) < 0) point.tangent[0].Reverse();
  return point;
}

}  // namespace

Results CDtkIntSf_GeneralIntersector::TraceFromPoint(const Dtk_pnt& reference) const {
  const SearchPair pair(m_setting);
  const auto isNurbs = [&](size_t side) {
    return pair.Surface(side).Kind() == CDtk3d_Kind::kSNurbs;
  };
  CDtkIntSf_Marcher marcher({&pair.Surface(0), !isNurbs(0)},
                            {&pair.Surface(1), !isNurbs(1) || isNurbs(0)}, pair.ToFrame(reference));
  Results results;
  for (const auto& segment : marcher.Run()) FitBranch(pair, segment, results);
  return results;
}

Results CDtkIntSf_GeneralIntersector::TraceAlongCurve(
    const std::array<const CDtk2d_Curve*, 2>& pcurves, const CDtk3d_Curve& curve) const {
  const int count = SampleCountOf(curve);
  if (count < 2 || !curve.IsBounded()) return {};
  Setting setting = m_setting;
  setting.allowPlaneFrame = false;
  setting.pointTolerance = kTolerance;
  const SearchPair pair(setting);

  Chain chain;
  double deviation = 0;
  std::array guesses{pcurves[0]->Start(), pcurves[1]->Start()};
  for (int i = 0; i < count; ++i) {
    const double t = std::lerp(curve.Start(), curve.End(), i / (count - 1.0));
    Point sample{.flags = Point::kTransversal, .sine = 0, .point = curve.PointAt(t)};
    sample.tangent[0] = curve.DerivativeAt(t).GetNormalized();
    for (const size_t side : pair.Sides()) {
      const CDtk3d_PCurvePlace place = pair.Surface(side).ProjectPointOnPCurveD2(
          *pcurves[side], sample.point, guesses[side], kTolerance);
      sample.uv[side] = place.uv;
      guesses[side] = place.t + (pcurves[side]->End() - place.t) / (count - i);
    }
    chain.points.push_back(OnBothSurfaces(pair, sample));
    deviation = std::max(deviation, Gap(chain.points.back(), sample));
  }
  Results results;
  if (deviation < kTolerance) return results;
  for (const Piece& piece : OutputChain(pair, chain)) FitPiece(pair, piece, results);
  return results;
}

CDtkIntSf_GeneralIntersector::Found CDtkIntSf_GeneralIntersector::March(int fineness) const {
  SearchPair pair(m_setting);
  pair.BoundRanges();
  std::vector<Chain> chains;
  for (const SeedRun& run : ChainSeedSegments(pair, FindSeedSegments(pair, fineness)))
    chains.push_back(SeedChain(pair, run));

  Results results;
  FlawCount flaws(pair);
  for (Chain& cleaned : CleanChains(pair, std::move(chains))) {
    Chain chain = std::move(cleaned);  // only one refined chain is held at a time
    AddBoundaryPoints(pair, chain);
    RefineChain(pair, chain);
    for (const Piece& piece : OutputChain(pair, chain)) {
      flaws.Add(piece);
      FitPiece(pair, piece, results);
    }
  }
  return {std::move(results), flaws.Total()};
}

Results CDtkIntSf_GeneralIntersector::Search() const {
  Found best = March(1);
  for (const int fineness : {2, 4}) {
    if (best.flaws == 0) break;
    Found found = March(fineness);
    if (!found.results.empty() && (best.results.empty() || found.flaws < best.flaws))
      best = std::move(found);
  }
  return std::move(best.results);
}

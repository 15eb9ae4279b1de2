// Results on periodic surfaces: cut where they cross a seam, and joined where they were cut
// elsewhere.
#include <algorithm>

#include "cdtk/intersect/CDtk2d_IsoLineInter.h"
#include "cdtk/intersect/pairs/Section.h"

namespace cdtk::section {
namespace {

// Cuts that lie closer to each other, or to an end, are one.
constexpr double kShortestPiece = 0.001;
constexpr uint32_t kStartFlags = Result::kStartsAtDoublePoint | Result::kStartsAtCut;
constexpr uint32_t kEndFlags = Result::kEndsAtDoublePoint | Result::kEndsAtCut;

Dtk_2ddir PeriodsOf(const CDtk3d_Surf& surface) {
  return {surface.Range(kU).period, surface.Range(kV).period};
}

void MoveTopIntoFirstPeriod(CDtk2d_Curve& pcurve, const Dtk_2ddir& periods) {
  const Dtk_2dpnt top = pcurve.ComputeBoundingBox().max;
  Dtk_2ddir shift;
  for (const Along along : kBothDirections) {
    const double period = Coordinate(periods, along), highest = Coordinate(top, along);
    if (period <= 0) continue;
    double count = std::floor((highest + kTolerance) / period);
    if (count > 0 && IsZero(highest - count * period)) --count;
    Coordinate(shift, along) = -count * period;
  }
  pcurve.Translate(shift);
}

void LiftIntoFirstPeriod(CDtk2d_Curve& pcurve, const Dtk_2ddir& periods) {
  if (!pcurve.IsBounded()) return;
  const Dtk_2dpnt middle = pcurve.PointAt(ParamAtShare(pcurve, 0.5));
  const auto lift = [](double value, double period) {
    return period > 0 && value < -kTolerance ? period * std::ceil((-value - kTolerance) / period)
                                             : 0;
  };
  pcurve.Translate({lift(middle.x, periods.x), lift(middle.y, periods.y)});
}

// Finding the cuts

// With the seam at 0, and with those below it where the pcurve covers more than a period.
std::vector<Dtk_2dpnt> CrossingsOfSeams(const CDtk2d_Curve& pcurve, Along along, double period) {
  constexpr double kNearSeam = 0.01;
  using enum CDtk2d_Kind;
  const CDtk2d_Kind kind = pcurve.Kind();
  const bool isFreeForm = kind == kCNurbs || kind == kHermite || kind == kPolygon;
  const double lowest = Coordinate(pcurve.ComputeBoundingBox().min, along);
  std::vector<Dtk_2dpnt> points;
  for (double value = 0; value > lowest - kNearSeam; value -= period) {
    const CDtk2d_IsoLineInter seam(pcurve, along == kU ? IsoAxis::kConstantU : IsoAxis::kConstantV,
                                   value, isFreeForm ? kCoarseTolerance : kTolerance);
    if (seam.Status() == CDtkIntCv_Status::kParallel) continue;
    for (const CDtk2d_IsoLineCrossing& crossing : seam.Crossings()) {
      // An end that only comes near a lower seam would be mistaken for the other end.
      const bool isInner = crossing.flags != 0 && !(crossing.flags & (kAtStart | kAtEnd));
      if (value == 0 || isInner)
        Coordinate(points.emplace_back(pcurve.PointAt(crossing.param)), along) = value;
    }
  }
  return points;
}

// The (u, v) of a point of the pcurve, which may cover more than a period: its box doesn't tell.
Dtk_2dpnt FoldedOnto(const CDtk2d_Curve& pcurve, const Dtk_2dpnt& uv, const Dtk_2ddir& periods) {
  if (periods.IsNull(kTolerance)) return uv;
  const auto plain = pcurve.Clone();
  plain->SetPeriods({});
  std::vector<std::pair<double, Dtk_2dpnt>> copies;
  for (const double i : {0, -1, -2, 1}) {
    for (const double j : {0, -1, -2, 1}) {
      if ((i != 0 && periods.x == 0) || (j != 0 && periods.y == 0)) continue;
      const Dtk_2dpnt copy = uv + Dtk_2ddir(i * periods.x, j * periods.y);
      const double t = std::clamp(plain->ParamOfPoint(copy), plain->Start(), plain->End());
      copies.emplace_back(Distance(plain->PointAt(t), copy), copy);
    }
  }
  return std::ranges::min(copies, {}, [](const auto& copy) { return copy.first; }).second;
}

// The common point of the surfaces on the seam, near where the result crosses that.
std::optional<CDtkIntSf_Point> AcceptSplitPoint(const Section& section, const Result& result,
                                                const CDtk3d_PairParam& seam,
                                                const Dtk_2dpnt& crossing) {
  constexpr double kOnSeam = 1e-5;
  const Side side = static_cast<Side>(seam.surface), other = Opposite(side);
  CDtkIntSf_Point cut{.point = section.Surface(side).PointAt(crossing)};
  cut.uv[side] = crossing;
  cut.uv[other] = section.ParamOf(other, cut.point);
  const auto solved = section.Surface(kMinor).SolveSurfSurfPointOnBoundary(
      section.Surface(kMajor), cut.uv, seam, kTolerance);
  if (!solved) return std::nullopt;
  // Next to a pole the solver may pass over it and leave the seam. The rough point stays then.
  const Dtk_pnt point = MeanPoint(solved->points);
  const Dtk_2dpnt own = section.Unwrapped(side, section.ParamOf(side, point), crossing);
  if (std::abs(Coordinate(own - crossing, seam.along)) < kOnSeam) {
    cut.point = point;
    cut.uv[side] = own;
  }
  cut.uv[other] = FoldedOnto(*result.pcurves[other], section.ParamOf(other, cut.point),
                             PeriodsOf(section.Surface(other)));
  return cut;
}

Seeds SeamCrossings(const Section& section, const Result& result) {
  Seeds cuts;
  for (const Side side : kBothSides) {
    for (const Along along : kBothDirections) {
      const double period = section.Surface(side).Range(along).period;
      if (period <= 0) continue;
      for (const Dtk_2dpnt& crossing : CrossingsOfSeams(*result.pcurves[side], along, period)) {
        if (const auto cut = AcceptSplitPoint(section, result, {side, along}, crossing))
          cuts.push_back(*cut);
      }
    }
  }
  return cuts;
}

// The start, the cuts that leave pieces of some length, and the end.
Seeds PieceLimits(const Result& result, Seeds cuts) {
  const CDtk3d_Curve& curve = *result.curve;
  const auto& [minor, major] = result.pcurves;
  const CDtkIntSf_Point start{{minor->StartPoint(), major->StartPoint()}, curve.StartPoint()};
  const CDtkIntSf_Point end{{minor->EndPoint(), major->EndPoint()},
                            curve.IsClosed() ? start.point : curve.EndPoint()};
  const auto areApart = [](const CDtkIntSf_Point& a, const CDtkIntSf_Point& b) {
    return Distance(a.point, b.point) > kShortestPiece;
  };
  for (CDtkIntSf_Point& cut : cuts) cut.param = curve.ParamOfPoint(cut.point);
  std::ranges::stable_sort(cuts, {}, &CDtkIntSf_Point::param);
  Seeds limits{start};
  for (const CDtkIntSf_Point& cut : cuts) {
    const bool isInside =
        cut.param > curve.Start() + kTolerance && cut.param < curve.End() - kTolerance;
    if (isInside && areApart(cut, start) && areApart(cut, end) && areApart(cut, limits.back()))
      limits.push_back(cut);
  }
  limits.push_back(end);
  return limits;
}

// Cutting and joining

Result Piece(const Result& whole, const CDtkIntSf_Point& from, const CDtkIntSf_Point& to) {
  Result piece = whole.Clone();
  piece.curve->SetLimits(from.point, to.point);
  for (const Side side : kBothSides) {
    // The limits lie in the pcurve's own period; with periods its two ends would be one point.
    CDtk2d_Curve& pcurve = *piece.pcurves[side];
    pcurve.SetPeriods({});
    pcurve.SetLimits(from.uv[side], to.uv[side]);
    pcurve.SetPeriods(whole.pcurves[side]->Periods());
  }
  return piece;
}

// The first piece takes the result's place, and the others are appended.
void CutAtSeams(const Section& section, std::vector<Result>& results, size_t index) {
  if (!results[index].curve->IsBounded()) return;
  for (const Side side : kBothSides)
    MoveTopIntoFirstPeriod(*results[index].pcurves[side], PeriodsOf(section.Surface(side)));
  const Seeds limits = PieceLimits(results[index], SeamCrossings(section, results[index]));
  if (limits.size() < 3) return;

  const Result whole = std::move(results[index]);
  for (size_t k = 1; k < limits.size(); ++k) {
    Result& piece = k == 1 ? results[index] : results.emplace_back();
    piece = Piece(whole, limits[k - 1], limits[k]);
    if (k > 1) piece.flags &= ~kStartFlags;
    if (k + 1 < limits.size()) piece.flags &= ~kEndFlags;
  }
}

struct CutEnd {
  CDtk3d_ParamPair uv;
  bool atEnd;
};

std::optional<CutEnd> GetCutEnd(const Result& result) {
  const auto& [minor, major] = result.pcurves;
  if (minor->IsClosed() || major->IsClosed()) return std::nullopt;
  if ((result.flags & kStartFlags) == Result::kStartsAtCut)
    return CutEnd{{minor->StartPoint(), major->StartPoint()}, false};
  if ((result.flags & kEndFlags) == Result::kEndsAtCut)
    return CutEnd{{minor->EndPoint(), major->EndPoint()}, true};
  return std::nullopt;
}

// Incomplete unless the one goes on where the other is cut.
Result JoinResults(const Result& kept, const Result& other) {
  const auto cut = GetCutEnd(kept), otherCut = GetCutEnd(other);
  if (!cut || !otherCut || cut->atEnd == otherCut->atEnd) return {};
  for (const Side side : kBothSides) {
    if (Distance(cut->uv[side], otherCut->uv[side]) >= kTolerance) return {};
  }
  const Result &first = cut->atEnd ? kept : other, &second = cut->atEnd ? other : kept;
  Result joined{
      first.curve->Join(*second.curve), {}, kept.flags & ~(cut->atEnd ? kEndFlags : kStartFlags)};
  for (const Side side : kBothSides)
    joined.pcurves[side] = first.pcurves[side]->Join(*second.pcurves[side]);
  return joined;
}

void MergeContinuations(std::vector<Result>& results) {
  for (size_t i = 0; i < results.size(); ++i) {
    for (size_t j = i + 1; j < results.size(); ++j) {
      Result joined = JoinResults(results[i], results[j]);
      if (!joined.IsComplete()) continue;
      results[i] = std::move(joined);
      std::swap(results[j], results.back());
      results.pop_back();
      j = i;
    }
  }
}

}  // namespace

void Section::PostProcess() {
  if (PeriodsOf(Surface(kMinor)).IsNull(kTolerance) &&
      PeriodsOf(Surface(kMajor)).IsNull(kTolerance))
    return;
  const size_t uncut = m_results.size();
  for (size_t i = 0; i < uncut; ++i) CutAtSeams(*this, m_results, i);
  for (const Result& result : m_results) {
    for (const Side side : kBothSides)
      LiftIntoFirstPeriod(*result.pcurves[side], PeriodsOf(Surface(side)));
  }
  MergeContinuations(m_results);
}

}  // namespace cdtk::section

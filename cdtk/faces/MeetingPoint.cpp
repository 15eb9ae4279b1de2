#include "cdtk/faces/MeetingPoint.h"

#include <algorithm>

#include "cdtk/intersect/CDtkIntCv2d_CurveCurve.h"
#include "cdtk/intersect/plane/CurvePair.h"
#include "cdtk/tools/CDtkTools_IntersectLines2d.h"
#include "cdtk/topology/CDtkTopo_Face.h"

namespace {

using cdtk::Distance;

constexpr double kMostTolerance = 0.005;
constexpr double kNearEndFactor = 10;  // of the tolerance
constexpr double kCrossingSine = 0.01;

bool IsStrictlyInside(const CDtk2d_Curve& pcurve, double t) {
  return t > pcurve.Start() && t < pcurve.End();
}

// How many ends of the first pcurve lie at an end of the second.
int CountSharedEnds(const CDtk2d_Curve& a, const CDtk2d_Curve& b, double tolerance) {
  const auto touches = [&](const Dtk_2dpnt& end) {
    return Distance(end, b.StartPoint()) < tolerance || Distance(end, b.EndPoint()) < tolerance;
  };
  return touches(a.StartPoint()) + touches(a.EndPoint());
}

bool LiesInRange(const CDtk3d_Surf& surface, const Dtk_2dpnt& uv, double mostFolding) {
  if (!surface.HasSeam() && surface.Kind() != CDtk3d_Kind::kSNurbs) return true;
  const CDtk3d_Surf::Folded folded = surface.FoldUVIntoRange(uv);
  return folded.inside && Distance(folded.uv, uv) < mostFolding;
}

}  // namespace

std::optional<Dtk_2dpnt> FindMeetingPoint(const CDtkTopo_CoEdge& coedge,
                                          const CDtkTopo_CoEdge& next, double tolerance) {
  if (!coedge.PCurve() || !next.PCurve()) return std::nullopt;
  const CDtk2d_Curve &a = *coedge.PCurve(), &b = *next.PCurve();
  const double reach = std::min(tolerance, kMostTolerance);
  const bool exact = !cdtk::in_plane::IsFreeForm(a) && !cdtk::in_plane::IsFreeForm(b);
  const CDtk3d_Surf* surface = coedge.Surface();
  const CDtkIntCv2d_CurveCurve meeting(a, b, surface && !exact ? reach : cdtk::kTolerance, surface);
  const auto& found = meeting.Results();
  if (meeting.Status() == CDtkIntCv_Status::kOneCarrier ||
      meeting.Count() <= CountSharedEnds(a, b, reach))
    return std::nullopt;

  const auto isInside = [&](const CDtkIntCv2d_Result& hit) {
    return IsStrictlyInside(a, hit.t1) && IsStrictlyInside(b, hit.t2);
  };
  const auto isOutside = [](const CDtk2d_Curve& pcurve, double t) {
    return t < pcurve.Start() || t > pcurve.End();
  };
  const bool skipsFirst = found.size() >= 2 && isInside(found[1]) &&
                          (isOutside(a, found[0].t1) || isOutside(b, found[0].t2));
  const auto isAwayFromEnds = [&](const CDtk2d_Curve& pcurve, const Dtk_2dpnt& point) {
    const auto distance = [&](const Dtk_2dpnt& end) { return coedge.GetPointDistance(point, end); };
    return std::min(distance(pcurve.StartPoint()), distance(pcurve.EndPoint())) >
           kNearEndFactor * reach;
  };
  for (const auto& hit : std::span(found).subspan(skipsFirst)) {
    const bool counts = ((hit.flags & kInside1) && isAwayFromEnds(a, hit.point)) ||
                        ((hit.flags & kInside2) && isAwayFromEnds(b, hit.point));
    if (!counts) continue;
    if (exact || cdtk::CrossNorm(a.TangentAt(hit.t1).Normalized(),
                                 b.TangentAt(hit.t2).Normalized()) > kCrossingSine)
      return hit.point;
  }
  return std::nullopt;
}

std::optional<Dtk_2dpnt> FindCrossingAtEnds(const OpenJoint& joint, const CDtk3d_Surf* surface,
                                            const CrossingLimits& limits) {
  constexpr double kNoGap = 1e-6, kSameWay = 0.98, kMostGapsInSpace = 2;
  const auto& [first, second, intoFirst, intoSecond] = joint;
  const double gap = Distance(first, second);
  if (!(gap > kNoGap) || std::abs(intoFirst.DotProduct(intoSecond)) >= kSameWay)
    return std::nullopt;
  const auto crossing = CDtkTools_IntersectLines2d({first, first + intoFirst},
                                                   {second, second + intoSecond}, cdtk::kTolerance);
  if (!crossing) return std::nullopt;

  const Dtk_2ddir fromFirst = *crossing - first, fromSecond = *crossing - second;
  const auto [least, most] =
      std::minmax({fromFirst.DotProduct(intoFirst), fromSecond.DotProduct(intoSecond)});
  const double farthest = limits.mostGaps * gap;
  if (!(least > limits.leastInside && most > kNoGap) ||
      !(fromFirst.Norm() < farthest && fromSecond.Norm() < farthest))
    return std::nullopt;
  if (!surface) return crossing;

  if (!LiesInRange(*surface, *crossing, limits.mostFolding)) return std::nullopt;
  const Dtk_pnt point = surface->PointAt(*crossing);
  const Dtk_pnt firstPoint = surface->PointAt(first), secondPoint = surface->PointAt(second);
  const double farthestInSpace = kMostGapsInSpace * Distance(firstPoint, secondPoint);
  const bool isNear = Distance(point, firstPoint) < farthestInSpace &&
                      Distance(point, secondPoint) < farthestInSpace;
  return isNear ? crossing : std::nullopt;
}

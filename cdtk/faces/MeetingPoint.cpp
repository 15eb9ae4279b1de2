#include "cdtk/faces/MeetingPoint.h"

#include <algorithm>

#include "cdtk/intersect/CDtkIntCv2d_CurveCurve.h"
#include "cdtk/intersect/plane/CurvePair.h"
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

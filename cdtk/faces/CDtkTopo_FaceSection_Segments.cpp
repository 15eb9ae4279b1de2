// Whether the cut goes on inside the face behind each group: by the directions of cut and boundary
// there, and where these don't tell, by a point of the cut.
#include <algorithm>
#include <span>

#include "cdtk/faces/CDtkTopo_FaceSection.h"
#include "cdtk/faces/PointInFace.h"
#include "cdtk/intersect/plane/CurvePair.h"

namespace {

using cdtk::kTolerance;
using cdtk::in_plane::IsFreeForm;

// The sines from which on a crossing is clear.
constexpr double kClearSine = 0.01, kClearFreeFormSine = 0.05;
constexpr double kSameCosine = 1e-5;
constexpr double kSameCurvaturePart = 0.05, kNoCurvature = 1e-8;
constexpr double kProbeShare = 0.3, kProbeShareAtSeam = 0.5;  // of a segment
constexpr double kBelowAllCosines = -2;

// What the coedges of one group say about the way on.
class GroupReading {
 public:
  GroupReading(std::span<const CDtkTopo_SectionPoint> points, const CDtk2d_Curve& cut)
      : m_freeForm(IsFreeForm(cut)) {
    for (const CDtkTopo_SectionPoint& point : points) {
      if (!point.coedge || !point.coedge->PCurve()) continue;
      if (m_count++ == 0) m_ahead = cut.TangentAt(point.onCut).Normalized();
      m_freeForm |= IsFreeForm(*point.coedge->PCurve());
      if (point.Has(SectionFlag::kAlong)) {
        ReadOverlap(point);
      } else if (point.Has(SectionFlag::kAtVertex)) {
        ReadVertex(point);
      } else {
        ReadCrossing(point);
      }
    }
  }

  bool HasOverlap() const { return m_along != nullptr; }
  CDtkTopo_CoEdge* RunsOnAlong() const { return m_alongCosine > 0 ? m_along : nullptr; }
  std::optional<bool> Enters() const {
    const double limit = m_freeForm && m_count <= 1 ? kClearFreeFormSine : kClearSine;
    if (HasOverlap() || std::abs(m_inwards) <= limit) return std::nullopt;
    return m_inwards > 0;
  }

 private:
  static double EndParam(const CDtkTopo_SectionPoint& point) {
    return ParamAt(*point.coedge->PCurve(),
                   point.Has(SectionFlag::kAtEdgeStart) ? EdgeEnd::kStart : EdgeEnd::kEnd);
  }
  // The direction in which the coedge leaves the vertex.
  static Dtk_2ddir Leaving(const CDtkTopo_SectionPoint& point) {
    const Dtk_2ddir tangent = point.coedge->PCurve()->TangentAt(EndParam(point)).Normalized();
    return point.Has(SectionFlag::kAtEdgeStart) ? tangent : -tangent;
  }
  // The sine of the cut against the coedge at t: positive into the face.
  double Inwards(const CDtkTopo_CoEdge& coedge, double t) const {
    const double toLeft = coedge.PCurve()->TangentAt(t).Normalized().CrossProduct(m_ahead);
    return coedge.Face()->IsSameSense() == coedge.IsReversed() ? toLeft : -toLeft;
  }

  void ReadCrossing(const CDtkTopo_SectionPoint& point) {
    const CDtk2d_Curve& pcurve = *point.coedge->PCurve();
    const Dtk_2dpnt uv =
        point.uv.FoldNearPoint(pcurve.PointAt(point.onCoEdge), pcurve.Periods(), 0.5);
    const double inwards = Inwards(*point.coedge, pcurve.ParamOfPoint(uv));
    if (!m_crossed || inwards > m_inwards) m_inwards = inwards;
    m_crossed = true;
  }

  // The coedge that leaves most nearly along the cut decides, and of two such the one that bends
  // towards it.
  void ReadVertex(const CDtkTopo_SectionPoint& point) {
    const double cosine = Leaving(point).DotProduct(m_ahead);
    const auto [normal, bend] = point.coedge->PCurve()->NormalAt(EndParam(point));
    const double curvature = m_ahead.DotProduct(normal) < 0 ? -bend : bend;
    const double inwards = Inwards(*point.coedge, EndParam(point));

    const double difference = std::abs(curvature - m_curvature);
    const bool bendsAlike =
        difference < kTolerance || (std::abs(m_curvature) > kNoCurvature &&
                                    difference < kSameCurvaturePart * std::abs(m_curvature));
    const bool wins = std::abs(cosine - m_cosine) >= kSameCosine ? cosine > m_cosine
                      : bendsAlike                               ? inwards > m_inwards
                                                                 : curvature > m_curvature;
    if (!wins) return;
    m_cosine = std::abs(cosine) < kTolerance ? 0 : cosine;
    m_curvature = curvature;
    m_inwards = inwards;
  }

  void ReadOverlap(const CDtkTopo_SectionPoint& point) {
    const double cosine =
        point.Has(SectionFlag::kAtVertex) ? Leaving(point).DotProduct(m_ahead) : 1;
    if (cosine <= m_alongCosine - kTolerance) return;
    m_alongCosine = cosine;
    m_along = point.coedge;
  }

  Dtk_2ddir m_ahead;  // along the cut
  int m_count = 0;
  bool m_freeForm, m_crossed = false;
  double m_inwards = 0, m_cosine = kBelowAllCosines, m_curvature = 0;
  double m_alongCosine = kBelowAllCosines;
  CDtkTopo_CoEdge* m_along = nullptr;
};

}  // namespace

void CDtkTopo_FaceSection::BuildSegments() {
  m_segments.clear();
  if (m_points.empty()) return;
  if (CountGroups() == 1) {  // the segment goes from there to the farther end
    const double t = m_points.front().onCut;
    const double farther = m_cut->End() - t < t - m_cut->Start() ? m_cut->Start() : m_cut->End();
    if (std::abs(farther) >= kUnbounded) return;
    m_points.push_back(EndOfCut(farther));
    SortPoints(0, m_points.size());
    GroupPoints();
  }
  AddSegmentsBetweenGroups();
}

void CDtkTopo_FaceSection::AddSegmentsBetweenGroups() {
  CDtkTopo_CoEdge* along = nullptr;  // from the group where an overlap starts to where it ends
  for (size_t first = 0, next = 0; (next = EndOfGroup(first)) < m_points.size(); first = next) {
    const GroupReading reading({m_points.data() + first, next - first}, *m_cut);
    if (reading.HasOverlap()) along = reading.RunsOnAlong();
    const std::optional<bool> enters = reading.Enters();
    m_segments.push_back({first, next, along != nullptr, enters.value_or(along != nullptr), along});
    if (!enters && !along) ClassifySegment(m_segments.back());
  }
}

void CDtkTopo_FaceSection::ClassifySegment(CDtkTopo_SectionSegment& segment) const {
  const double from = m_points[segment.from].onCut, to = m_points[segment.to].onCut;
  Dtk_2dpnt probe = m_cut->PointAt(std::lerp(from, to, kProbeShare));
  const auto onSeam = [&](Along along) {
    return Surface().Range(along).IsPeriodic() &&
           std::abs(cdtk::Coordinate(probe, along)) < kTolerance;
  };
  if (onSeam(kU) || onSeam(kV)) probe = m_cut->PointAt(std::lerp(from, to, kProbeShareAtSeam));

  const PointClass found = ClassifyPoint(m_face, probe, kTolerance);
  segment.onBoundary = found.place == PointPlace::kOnEdge;
  segment.inside = segment.onBoundary || found.place == PointPlace::kInside;
  if (segment.onBoundary) segment.element = found.coedge;
}

void CDtkTopo_FaceSection::AddBoundedSegment(double t1, double t2) {
  const PointPlace place = ClassifyPoint(m_face, m_cut->PointAt((t1 + t2) / 2), kTolerance).place;
  m_segments.push_back(
      {m_points.size(), m_points.size() + 1, false, place != PointPlace::kOutside});
  for (const double t : {std::min(t1, t2), std::max(t1, t2)}) {
    Point end = EndOfCut(t);
    end.group = CountGroups();
    m_points.push_back(end);
  }
}

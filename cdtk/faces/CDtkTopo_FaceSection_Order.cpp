// From crossings as they were found to groups along the cut, each with one place and one vertex.
#include <algorithm>
#include <span>

#include "cdtk/faces/CDtkTopo_FaceSection.h"

namespace {

using cdtk::Distance;
using cdtk::kTolerance;

constexpr int kDropped = -1;  // in place of a group

constexpr double kAtSeamOfCut = 0.05, kTwinOnCoEdge = 0.1;
// On a straight cut, points this near in space are one, within this difference of parameters.
constexpr double kOnePoint = 1e-6, kOnePointParam = 0.01;
constexpr double kClearlyNearer = 1e-8;
constexpr double kBesideCut = 1e-4;

void FoldNextToCoEdge(CDtkTopo_SectionPoint& point) {
  const CDtk2d_Curve& pcurve = *point.coedge->PCurve();
  point.uv = point.uv.FoldNearPoint(pcurve.PointAt(point.onCoEdge), pcurve.Periods(), 0.5);
}

void TakePlace(CDtkTopo_SectionPoint& point, const CDtkTopo_SectionPoint& source) {
  point.uv = source.uv;
  point.point = source.point;
}

}  // namespace

void CDtkTopo_FaceSection::AdjustPoints() {
  const bool closed = m_cut->IsClosed();
  for (size_t i = 0, count = m_points.size(); i < count; ++i) {
    Point& point = m_points[i];
    if (!point.coedge) continue;
    FoldNextToCoEdge(point);
    if (!closed) continue;
    point.uv = point.coedge->PCurve()->PointAt(point.onCoEdge);
    if (std::abs(point.onCut - m_cut->Start()) < kTolerance)
      m_points.push_back(TwinOverSeam(point));
  }
}

// A crossing where a closed cut starts is one at its end, too.
CDtkTopo_SectionPoint CDtkTopo_FaceSection::TwinOverSeam(Point& point) const {
  const Dtk_2dpnt start = m_cut->StartPoint();
  const bool atStart =
      Distance(Surface().PointAt(start), Surface().PointAt(point.uv)) < kAtSeamOfCut &&
      (start - point.uv).PeriodicNorm(m_cut->Periods()) < kAtSeamOfCut;
  Point twin = point;
  twin.onCut = atStart ? m_cut->End() : m_cut->Start();
  twin.uv = m_cut->PointAt(twin.onCut);
  if (!atStart) point.onCut = m_cut->End();

  FoldNextToCoEdge(twin);
  const CDtk2d_Foot foot = twin.coedge->PCurve()->ProjectPoint(twin.uv, std::nullopt);
  if (foot.found && Distance(foot.P, twin.uv) <= kTwinOnCoEdge) {
    twin.uv = foot.P;
  } else {
    twin.coedge = nullptr;
    twin.flags = 0;
  }
  return twin;
}

// The ends of the cut were added first. They stay outermost.
void CDtkTopo_FaceSection::SortAndGroupPoints() {
  if (m_points.empty()) return;
  const size_t first = m_cut->Start() > -kUnbounded ? 1 : 0;
  const bool hasEnd = m_cut->End() < kUnbounded;
  if (hasEnd) std::swap(m_points[first], m_points.back());
  SortPoints(first, m_points.size() - hasEnd);
  GroupPoints();
}

// By parameter, then by falling flags. The exchanges decide the order of points that tie in both,
// and with it which coedge and vertex speak for a group.
void CDtkTopo_FaceSection::SortPoints(size_t first, size_t end) {
  for (size_t i = end; i-- > first;) {
    for (size_t j = first; j < i; ++j) {
      Point &early = m_points[j], &late = m_points[i];
      if (early.onCut > late.onCut || (early.onCut == late.onCut && early.flags < late.flags))
        std::swap(early, late);
    }
  }
}

void CDtkTopo_FaceSection::GroupPoints() {
  const bool straight = m_cut->Kind() == CDtk2d_Kind::kLine;
  m_points.front().group = 0;
  for (size_t i = 1; i < m_points.size(); ++i) {
    const Point& before = m_points[i - 1];
    const double step = std::abs(m_points[i].onCut - before.onCut);
    const bool coincide =
        step <= kTolerance || (straight && step <= kOnePointParam &&
                               Distance(m_points[i].point, before.point) <= kOnePoint);
    m_points[i].group = before.group + !coincide;
  }
  for (size_t first = 0, end = 0; first < m_points.size(); first = end) {
    end = EndOfGroup(first);
    UnifyGroup(first, end);
  }

  int dropped = 0;
  for (Point& point : m_points) {
    if (point.group == kDropped) {
      ++dropped;
    } else {
      point.group -= dropped;
    }
  }
  std::erase_if(m_points, [](const Point& point) { return point.group == kDropped; });
}

void CDtkTopo_FaceSection::UnifyGroup(size_t first, size_t end) {
  const std::span group(m_points.data() + first, end - first);
  const auto anchor = std::ranges::find_if(
      group, [](const Point& point) { return point.coedge && point.Has(SectionFlag::kInner); });
  if (anchor != group.end()) {
    for (Point& point : group) TakePlace(point, *anchor);
  } else if (group.size() > 1) {
    KeepVertexNearestToCut(first, end);
  } else if (IsStrayVertex(first)) {
    m_points[first].coedge = nullptr;
    m_points[first].vertex = nullptr;
    if (first > 0 && end < m_points.size()) m_points[first].group = kDropped;
  }
}

double CDtkTopo_FaceSection::DistanceFromCut(const Point& point) const {
  return (m_cut->ProjectPoint(point.uv, std::nullopt).P - point.uv).PeriodicNorm(m_cut->Periods());
}

void CDtkTopo_FaceSection::KeepVertexNearestToCut(size_t first, size_t end) {
  const std::span group(m_points.data() + first, end - first);
  const Point* nearest = nullptr;
  for (const Point& point : group) {
    if (point.coedge && point.vertex &&
        (!nearest || DistanceFromCut(point) < DistanceFromCut(*nearest) - kClearlyNearer))
      nearest = &point;
  }
  for (Point& point : group) {
    if (!nearest || !point.coedge || point.vertex == nearest->vertex) continue;
    point.vertex = nearest->vertex;
    TakePlace(point, *nearest);
  }
}

// A vertex beside the cut that only a tiny edge parts from another one on it.
bool CDtkTopo_FaceSection::IsStrayVertex(size_t index) const {
  const Point& lone = m_points[index];
  if (!lone.vertex || !lone.coedge || !lone.coedge->Curve() ||
      lone.coedge->GetStartVertex() == lone.coedge->GetEndVertex())
    return false;
  const double distance = DistanceFromCut(lone);
  for (size_t i = 1; distance > kBesideCut && i + 1 < m_points.size(); ++i) {
    const Point& other = m_points[i];
    if (i == index || !other.coedge || !other.vertex) continue;
    const std::array ends{other.coedge->GetStartVertex(), other.coedge->GetEndVertex()};
    if (std::ranges::is_permutation(ends, std::array{lone.vertex, other.vertex}) &&
        other.coedge->PCurve()->GetLength(cdtk::kCoarseTolerance) < 2 * distance)
      return true;
  }
  return false;
}

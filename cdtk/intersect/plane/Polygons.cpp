// A polygon against a line or a circle, in a plane: a walk along its chords.
#include <algorithm>

#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/curves2d/CDtk2d_Polygon.h"
#include "cdtk/intersect/CurveSearch.h"
#include "cdtk/intersect/plane/Routines.h"

namespace cdtk::in_plane {
namespace {

// The nodes with their places, without those that lie on their predecessor. A chord of a whole
// period is a chord.
std::vector<Spot> CornersOf(const CDtk2d_Polygon& polygon) {
  std::vector<Spot> corners;
  for (const auto& node : polygon.Nodes()) corners.push_back({node.point, node.t});
  corners.front().place = kStart1;
  corners.back().place = kEnd1;
  DropRepeats(corners,
              [](const Spot& a, const Spot& b) { return Distance(a.point, b.point) < kTolerance; });
  return corners;
}

// --- Against a line ---

class WalkBesideLine {
 public:
  // The line comes to the polygon by whole periods, and keeps its parameters.
  WalkBesideLine(const CurvePair& pair, const CDtk2d_Line& line, const CDtk2d_Polygon& polygon)
      : m_pair(pair), m_line(line), m_polygon(polygon) {
    const Dtk_2dpnt centre = polygon.ComputeBoundingBox().Center();
    m_line.Move(centre.FoldNearLine(line.GetLineEquation(), pair.Periods()), centre);
  }

  Hits Walk() const {
    const std::vector<Spot> corners = CornersOf(m_polygon);
    Hits hits;
    for (size_t i = 1; i < corners.size(); ++i) {
      const Spot &from = corners[i - 1], &to = corners[i];
      const bool fromIsOn = IsOnLine(from.point), toIsOn = IsOnLine(to.point);
      if (m_polygon.GetPointCount() == 2 && fromIsOn && toIsOn) {
        hits = {HitAt(from), HitAt(to)};
        for (Hit& hit : hits) hit.flags |= kOverlap;
      } else if (fromIsOn) {
        hits.push_back(HitAt(from));
      } else if (toIsOn) {
        if (to.place == kEnd1) hits.push_back(HitAt(to));
      } else if (Side(from.point) * Side(to.point) < 0) {
        hits.push_back(HitAt(CrossingBetween(from, to)));
      }
    }
    return hits;
  }

  bool HasNodesOnBothSides() const {
    const auto has = [&](double sign) {
      return std::ranges::any_of(m_polygon.Nodes(), [&](const auto& node) {
        return sign * Side(node.point) > kTolerance;
      });
    };
    return has(1) && has(-1);
  }

  // Of hits within the tolerance of each other, those where the polygon is closest to the line.
  Hits ClosestOfEachTouch(const Hits& hits) const {
    std::vector<size_t> kept;
    const auto keep = [&](size_t index) {
      if (kept.empty() || kept.back() != index) kept.push_back(index);
    };
    size_t candidate = 0;
    double previous = std::abs(Side(hits[0].point));
    if (previous < m_pair.tolerance) keep(0);
    for (size_t j = 1; j < hits.size(); ++j) {
      const double height = std::abs(Side(hits[j].point));
      if (!kept.empty() &&
          m_pair.Distance(hits[kept.back()].point, hits[j].point) > m_pair.tolerance) {
        keep(j);
      } else if (height < kTolerance || std::abs(height - previous) < kTolerance) {
        keep(candidate);
      } else if (height > previous) {
        keep(candidate);
        continue;
      }
      candidate = j;
      previous = height;
    }
    keep(candidate);
    Hits closest;
    for (const size_t index : kept) closest.push_back(hits[index]);
    return closest;
  }

 private:
  double Side(const Dtk_2dpnt& point) const { return m_line.SignedDistance(point); }
  bool IsOnLine(const Dtk_2dpnt& point) const {
    return m_pair.Distance(point, m_line.ProjectPoint(point, std::nullopt).P) < m_pair.tolerance;
  }
  Hit HitAt(const Spot& spot) const {
    return HitOf({spot.point, m_line.ParamOfPoint(spot.point)}, spot);
  }
  Spot CrossingBetween(const Spot& from, const Spot& to) const {
    const double share = Side(from.point) / (Side(from.point) - Side(to.point));
    const Spot onChord{to.point.ScaleAbout(from.point, share), std::lerp(from.t, to.t, share)};
    const CDtk2d_Foot foot = m_polygon.ProjectPoint(onChord.point, onChord.t);
    return foot.found ? Spot{foot.P, foot.t} : onChord;
  }

  const CurvePair& m_pair;
  CDtk2d_Line m_line;
  const CDtk2d_Polygon& m_polygon;
};

// --- Against a circle ---

// One chord, with the circle moved next to it by whole periods.
class ChordAtCircle {
 public:
  ChordAtCircle(const CurvePair& pair, const CDtk2d_Circle& circle, const Spot& from,
                const Spot& to)
      : m_pair(pair),
        m_circle(MovedNextTo(circle, circle.Centre(), to.point.ScaleAbout(from.point, 0.5),
                             pair.Periods())),
        m_radius(std::abs(circle.GetOffsetRadius())),
        m_from(from),
        m_to(to) {}

  void AddHits(const CDtk2d_Polygon& polygon, Hits& hits) const {
    const CurveEnds arc(m_circle, m_pair.tolerance);
    const auto add = [&](const Spot& onPolygon) {
      if (const auto onArc = PlaceOnArc(arc, onPolygon.point))
        hits.push_back(HitAtFirst(onPolygon, *onArc).Swapped());
    };
    const double before = Height(m_from.point), after = Height(m_to.point);
    const bool crosses =
        std::min(std::abs(before), std::abs(after)) > kTolerance && before * after < 0;
    if (IsOnCircle(m_from.point)) add(m_from);
    for (const Dtk_2dpnt& point : InnerPoints(crosses)) {
      if (!StandsFor(m_from, point) && !StandsFor(m_to, point))
        add({point, polygon.ParamOfPoint(point)});
    }
    if (m_to.place == kEnd1 && IsOnCircle(m_to.point)) add(m_to);
  }

 private:
  double Height(const Dtk_2dpnt& point) const {
    return Distance(point, m_circle.Centre()) - m_radius;
  }
  bool IsOnCircle(const Dtk_2dpnt& point) const {
    const Dtk_2ddir outwards = (point - m_circle.Centre()).Normalized();
    return outwards.Norm() > 0 &&
           m_pair.Distance(point, m_circle.Centre() + m_radius * outwards) < m_pair.tolerance;
  }

  // A corner on the circle, for a crossing up to which the chord doesn't leave the circle.
  bool StandsFor(const Spot& corner, const Dtk_2dpnt& crossing) const {
    return IsOnCircle(corner.point) && IsOnCircle(crossing.ScaleAbout(corner.point, 0.5));
  }

  std::vector<Dtk_2dpnt> InnerPoints(bool crosses) const {
    Dtk_2ddir along = m_to.point - m_from.point;
    const double length = along.Normalize();
    const Dtk_2dpnt foot = m_circle.Centre().ProjectOnLine({m_from.point, along});
    const double h = Distance(foot, m_circle.Centre());
    const double halfChord = std::sqrt(std::max(m_radius * m_radius - h * h, 0.0));
    if (crosses && halfChord < m_pair.tolerance) return {foot};

    std::vector<Dtk_2dpnt> points{foot + halfChord * along, foot - halfChord * along};
    if (!crosses) {
      const bool grazes = h > m_radius - kTolerance;
      if (grazes && !(h < m_radius + m_pair.tolerance && IsOnCircle(foot))) return {};
      if (grazes || m_pair.Distance(points[0], points[1]) < m_pair.tolerance) points = {foot};
    }
    std::erase_if(points, [&](const Dtk_2dpnt& point) {
      const double s = along.DotProduct(point - m_from.point);
      return !(kTolerance < s && s < length - kTolerance);
    });
    return points;
  }

  std::optional<Spot> PlaceOnArc(const CurveEnds& arc, const Dtk_2dpnt& point) const {
    if (m_pair.Distance(point, arc.start.point) < m_pair.tolerance) return arc.start;
    const double t = m_circle.ParamOfPoint(point);
    if (arc.IsClosed()) return Spot{point, t};
    if (m_pair.Distance(point, arc.end.point) < m_pair.tolerance) return arc.end;
    if (arc.start.t <= t && t <= arc.end.t) return Spot{point, t};
    return std::nullopt;
  }

  const CurvePair& m_pair;
  CDtk2d_Circle m_circle;
  double m_radius;
  Spot m_from, m_to;
};

}  // namespace

Outcome IntersectLinePolygon(const CurvePair& pair, const CDtk2d_Line& line,
                             const CDtk2d_Polygon& polygon) {
  constexpr double kNearInPlane = 0.1, kOnePointShare = 0.1;
  const WalkBesideLine walk(pair, line, polygon);
  Outcome outcome = line.IsBounded() ? IntersectGeneral(pair) : OutcomeOf(walk.Walk());
  if (!line.IsBounded()) pair.PutInCallersOrder(outcome.hits);
  if (outcome.hits.size() < 2) return outcome;

  if (!walk.HasNodesOnBothSides()) {
    outcome.hits = walk.ClosestOfEachTouch(outcome.hits);
    return outcome;
  }
  if (!line.IsBounded()) outcome = pair.RefineResults(outcome.hits);
  DropRepeats(outcome.hits, [&](const Hit& a, const Hit& b) {
    return Distance(a.point, b.point) <= kNearInPlane &&
           pair.Distance(a.point, b.point) <= kOnePointShare * pair.tolerance;
  });
  return outcome;
}

Outcome IntersectPolygonCircle(const CurvePair& pair, const CDtk2d_Circle& circle,
                               const CDtk2d_Polygon& polygon) {
  const std::vector<Spot> corners = CornersOf(polygon);
  Hits hits;
  for (size_t i = 1; i < corners.size(); ++i)
    ChordAtCircle(pair, circle, corners[i - 1], corners[i]).AddHits(polygon, hits);
  pair.PutInCallersOrder(hits);
  if (hits.size() < 2) return OutcomeOf(std::move(hits));

  Outcome outcome = pair.RefineResults(hits);
  DropRepeats(outcome.hits, [&](const Hit& a, const Hit& b) {
    return pair.Distance(a.point, b.point) <= pair.tolerance;
  });
  return outcome;
}

}  // namespace cdtk::in_plane

#include "cdtk/faces/SeamSearch.h"

#include <algorithm>
#include <cmath>

#include "cdtk/surfaces/RangeRules.h"
#include "numeric/PeriodicValue.h"

using cdtk::Coordinate;
using cdtk::SideOf;

namespace {

// How close is close: a share of the period, but no more than that.
double Closeness(double share, double period) {
  constexpr double kWidest = 0.1;
  return std::min(kWidest, share * period);
}

// Each wire from its last coedge to its first; only coedges with a pcurve.
std::vector<const CDtkTopo_CoEdge*> CoEdgesBackwards(const CDtkTopo_Face& face, uint32_t skip = 0) {
  std::vector<const CDtkTopo_CoEdge*> coedges;
  for (const CDtkTopo_Wire& wire : face.Wires()) {
    if (wire.Has(skip)) continue;
    const std::vector<CDtkTopo_CoEdge*> loop = wire.Loop();
    std::copy_if(loop.rbegin(), loop.rend(), std::back_inserter(coedges),
                 [](const CDtkTopo_CoEdge* coedge) { return coedge->PCurve(); });
  }
  return coedges;
}

struct Seam {
  const CDtk3d_Surf& surface;
  Along fixed;
  double closeness;

  // Values that are nearly whole periods apart are nearly equal, and may differ by less than 0.
  double Distance(double a, double b) const {
    const double period = surface.GetPeriod(fixed).length, distance = std::abs(a - b);
    return period > 0 ? LoweredTo(period - closeness, distance, period) : distance;
  }
  bool IsNear(double a, double b) const { return Distance(a, b) < closeness; }

  // By whole periods, if the direction has a seam.
  double IntoBounds(double value) const {
    const double period = surface.Range(fixed).WrapLength();
    if (!(period > 0)) return value;
    const Dtk_Range inner = cdtk::Grown(surface.GetParamBounds(fixed), -closeness);
    return RaisedTo(inner.start, LoweredTo(inner.end, value, period), period);
  }
};

// Whether other coedges of the face end where one does. All ends are evaluated once.
class SharedEnds {
 public:
  explicit SharedEnds(const CDtkTopo_Face& face) : m_face(face) {}

  bool Holds(const CDtkTopo_CoEdge& coedge) {
    constexpr double kSamePoint = 1e-4;
    if (m_ends.empty()) {
      for (const CDtkTopo_CoEdge* other : CoEdgesBackwards(m_face)) m_ends.push_back(EndOf(*other));
    }
    const Dtk_pnt end = EndOf(coedge);
    return std::ranges::count_if(m_ends, [&](const Dtk_pnt& other) {
             return cdtk::Distance(end, other) <= kSamePoint;
           }) > 1;
  }

 private:
  Dtk_pnt EndOf(const CDtkTopo_CoEdge& coedge) const {
    return m_face.Surface()->PointAt(coedge.GetEndPoint2d());
  }

  const CDtkTopo_Face& m_face;
  std::vector<Dtk_pnt> m_ends;
};

// `counts` is asked for the coedges that end near the value and would move it farther.
double OffsetFrom(const CDtkTopo_Face& face, Along fixed, double value, uint32_t skip,
                  const auto& counts) {
  constexpr double kCloseShare = 0.01;
  if (!face.Surface()) return value;
  const Seam seam{*face.Surface(), fixed,
                  Closeness(kCloseShare, face.Surface()->GetPeriod(fixed).length)};
  double offset = 0;
  for (const CDtkTopo_CoEdge* coedge : CoEdgesBackwards(face, skip)) {
    const double start = Coordinate(coedge->GetStartPoint2d(), fixed);
    const double end = Coordinate(coedge->GetEndPoint2d(), fixed);
    if (!seam.IsNear(end, value)) continue;
    const double half = seam.Distance((start + end) / 2, value);
    if (half > offset && counts(*coedge)) offset = half;
  }
  return offset < seam.closeness ? value : seam.IntoBounds(value + offset);
}

}  // namespace

bool HasIsoPCurveAt(const CDtkTopo_Face& face, Along fixed, double value) {
  constexpr double kCloseShare = 0.01;
  if (!face.Surface()) return false;
  const CDtk3d_Surf& surface = *face.Surface();
  const Seam seam{surface, fixed, Closeness(kCloseShare, surface.GetPeriod(fixed).length)};
  const double least = Closeness(kCloseShare, surface.GetPeriod(Across(fixed)).length);
  return std::ranges::any_of(CoEdgesBackwards(face), [&](const CDtkTopo_CoEdge* coedge) {
    const CDtk2d_Box box = coedge->PCurve()->ComputeBoundingBox();
    const Dtk_Range side = SideOf(box, fixed);
    return side.Length() < seam.closeness && SideOf(box, Across(fixed)).Length() > least &&
           seam.IsNear(side.Middle(), value);
  });
}

double FindSeamValue(const CDtkTopo_Face& face, Along fixed, double value, uint32_t skip) {
  constexpr double kCloseShare = 0.001, kStepShare = 0.01, kStepsPastShortPCurve = 5;
  if (!face.Surface()) return value;
  const double period = face.Surface()->GetPeriod(fixed).length, step = kStepShare * period;
  const Seam seam{*face.Surface(), fixed, Closeness(kCloseShare, period)};
  for (const CDtkTopo_CoEdge* coedge : CoEdgesBackwards(face, skip)) {
    const double start = Coordinate(coedge->GetStartPoint2d(), fixed);
    const double end = Coordinate(coedge->GetEndPoint2d(), fixed);
    const bool startsOn = seam.IsNear(start, value), endsOn = seam.IsNear(end, value);
    if (std::abs(end - start) < seam.closeness && startsOn && endsOn) {
      const double middle = Coordinate(coedge->GetMidPoint2d(), fixed);
      if (std::abs(middle - end) < seam.closeness && seam.IsNear(middle, value)) value += step;
    } else if ((startsOn || endsOn) && coedge->PCurve()->GetLength(cdtk::kCoarseTolerance) < step) {
      value += kStepsPastShortPCurve * step;
    }
  }
  return seam.IntoBounds(value);
}

double GetSeamOffset(const CDtkTopo_Face& face, Along fixed, double value, uint32_t skip) {
  SharedEnds ends(face);
  return OffsetFrom(face, fixed, value, skip,
                    [&](const CDtkTopo_CoEdge& coedge) { return ends.Holds(coedge); });
}

double GetSeamOffsetAnyEnd(const CDtkTopo_Face& face, Along fixed, double value, uint32_t skip) {
  return OffsetFrom(face, fixed, value, skip, [](const CDtkTopo_CoEdge&) { return true; });
}

double AdjustIsoParameter(const CDtkTopo_Face& face, Along fixed, double value, uint32_t skip) {
  constexpr double kCloseShare = 0.01, kExactlyOn = 1e-8, kStepShare = 0.1;
  constexpr double kAtVertex = 1, kAtTurn = 0.1, kRunsAlongShare = 0.1;
  const CDtk2d_Box box = face.GetUVBox();
  if (!face.Surface() || !box.valid) return value;
  const CDtk3d_Surf& surface = *face.Surface();
  const Dtk_Range side = SideOf(box, fixed);
  const bool isWide =
      surface.Range(fixed).IsPeriodic() && side.Length() > surface.Range(fixed).period;
  const Dtk_Range room = isWide ? surface.GetParamBounds(fixed) : side;
  const double down = std::max(0.0, kStepShare * (value - room.start));
  const double up = std::max(0.0, kStepShare * (room.end - value));
  const Seam seam{surface, fixed, Closeness(kCloseShare, side.Length())};

  const double asked = value;
  const auto keepAwayFrom = [&](double place, double steps) {
    const double distance = std::abs(place - value);
    if (distance <= kExactlyOn || distance >= seam.closeness) return;
    if (up > 0 && value + steps * up < side.end)
      value += steps * up;
    else if (down > 0 && value - steps * down > side.start)
      value -= steps * down;
  };
  for (const CDtkTopo_CoEdge* coedge : CoEdgesBackwards(face, skip)) {
    keepAwayFrom(Coordinate(coedge->GetEndPoint2d(), fixed), kAtVertex);
    const Dtk_Range extent = SideOf(coedge->PCurve()->ComputeBoundingBox(), fixed);
    if (extent.Length() <= kRunsAlongShare * seam.closeness) continue;
    keepAwayFrom(extent.start, kAtTurn);
    keepAwayFrom(extent.end, kAtTurn);
  }
  return std::abs(value - asked) < kExactlyOn ? asked : seam.IntoBounds(value);
}

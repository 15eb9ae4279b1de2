#include "cdtk/faces/PointInFace.h"

#include <algorithm>

#include "cdtk/intersect/CDtk2d_IsoLineInter.h"
#include "cdtk/intersect/plane/CurvePair.h"
#include "cdtk/intersect/plane/EvenPlane.h"

namespace {

using cdtk::Coordinate;
using cdtk::Distance;
using cdtk::in_plane::EvenPlane;
using cdtk::in_plane::IsFreeForm;

constexpr double kSeamSlack = 0.001;  // a parameter this far beyond a seam isn't folded
constexpr double kOnRay = 1e-5;
constexpr double kSameCrossingPart = 0.1;  // of the pcurve's range

// Free-form pcurves only approximate their edges.
constexpr double kExactTolerance = 5e-6;  // larger ones grow beside them
constexpr double kFreeFormFactor = 5;
constexpr double kFreeFormReach = 0.001, kShortEdgeReach = 0.0001, kShortEdge = 1;
constexpr double kFreeFormWindow = 0.005;

Dtk_2dpnt FoldedOntoFace(const CDtkTopo_Face& face, Dtk_2dpnt uv) {
  if (!face.Surface()->HasSeam()) return uv;
  const CDtk2d_Box box = face.GetUVBox();
  for (const Along along : kBothDirections) {
    const double period = Coordinate(face.Surface()->GetPeriods(), along);
    if (period <= 0) continue;
    double& value = Coordinate(uv, along);
    value += period * ((value < -kSeamSlack) - std::trunc((value - kSeamSlack) / period));

    const double low = Coordinate(box.min, along) - cdtk::kTolerance;
    const double high = Coordinate(box.max, along) + cdtk::kTolerance;
    const double inBox = value + period * std::ceil((low - value) / period);
    if (box.valid && (value < low || value > high) && inBox <= high) value = inBox;
  }
  return uv;
}

// Across the loops that go round the surface.
Along RayDirection(const CDtkTopo_Face& face) {
  const CDtk3d_Surf& surface = *face.Surface();
  if (surface.Range(kU).IsPeriodic() && !surface.Range(kV).IsPeriodic()) return kV;
  const int roundU = face.CountWires(WireFlag::kAcrossUSeam);
  const int round = face.CountWires(WireFlag::kAcrossUSeam | WireFlag::kAcrossVSeam);
  return roundU > 0 && round == roundU ? kV : kU;
}

// From the point towards falling parameters.
class Ray {
 public:
  Ray(const CDtkTopo_Face& face, const Dtk_2dpnt& uv)
      : m_face(face),
        m_surface(*face.Surface()),
        m_uv(FoldedOntoFace(face, uv)),
        m_point(m_surface.PointAt(m_uv)),
        m_along(RayDirection(face)),
        m_origin(Coordinate(m_uv, m_along)),
        m_period(m_surface.Range(Across(m_along)).period) {}

  // The place when the point lies on the coedge. Else its crossings are noted.
  std::optional<PointClass> TestPoint(CDtkTopo_CoEdge& coedge, double tolerance) {
    const CDtk2d_Curve& pcurve = *coedge.PCurve();
    const CDtk2d_Box box = pcurve.ComputeBoundingBox();
    if (box.valid && Coordinate(box.min, m_along) > m_origin + tolerance) return std::nullopt;
    const double level = LevelNear(box, tolerance);
    const auto [status, crossings] = Intersect(pcurve, level);
    const auto onCoEdge = [&](PointPlace place, double t) {
      return PointClass{place, &coedge, GetSideDirection(m_face, coedge, t)};
    };
    if ((status == CDtkIntCv_Status::kParallel && crossings.size() == 2) ||
        (IsFreeForm(pcurve) && LiesOnRay(box, level))) {
      const Dtk_2dpnt start = pcurve.StartPoint(), end = pcurve.EndPoint();
      const auto [low, high] = std::minmax({Coordinate(start, m_along), Coordinate(end, m_along)});
      if (m_origin > low - tolerance && m_origin < high + tolerance)
        return onCoEdge(PointPlace::kOnEdge, pcurve.ParamOfPoint(m_uv));
    }

    const double reach = IsFreeForm(pcurve) ? FreeFormReach(coedge) : tolerance;
    const double window = IsFreeForm(pcurve) ? kFreeFormWindow : tolerance;
    const double sameParam = kSameCrossingPart * pcurve.Range().Length();
    std::optional<CDtk3d_Foot> last;
    for (const auto& [position, t, flags] : crossings) {
      const Dtk_pnt point = m_surface.PointAt(cdtk::Uv(m_along, position, level));
      if (last && std::abs(t - last->t) <= sameParam && Distance(point, last->P) <= reach) continue;
      last = {t, point};
      if (position < m_origin + window && Distance(point, m_point) < reach)
        return onCoEdge(flags & (kAtStart | kAtEnd) ? PointPlace::kOnVertex : PointPlace::kOnEdge,
                        t);
      if (position < m_origin) m_hits.push_back(flags);
    }
    return std::nullopt;
  }

  bool StartsInside() const {
    if (m_hits.size() == 1) return !(m_hits.front() & kTouches);
    const auto changesSide = [](uint32_t hit) {
      return !((hit & kCrosses) && (hit & kTouches)) && !(hit & kRunsAlong) &&
             (hit & (kLeft | kCrosses));
    };
    return std::ranges::count_if(m_hits, changesSide) % 2 == 1;
  }

 private:
  static double FreeFormReach(const CDtkTopo_CoEdge& coedge) {
    const bool isShort =
        coedge.Curve() && coedge.Curve()->GetLength(cdtk::kCoarseTolerance) < kShortEdge;
    return isShort ? kShortEdgeReach : kFreeFormReach;
  }

  // Of a free-form curve that runs along the ray, the intersection tells only an end.
  bool LiesOnRay(const CDtk2d_Box& box, double level) const {
    const Along fixed = Across(m_along);
    return Coordinate(box.min, fixed) > level - kOnRay &&
           Coordinate(box.max, fixed) < level + kOnRay;
  }

  // The ray's constant parameter, a period towards a box that it misses.
  double LevelNear(const CDtk2d_Box& box, double tolerance) const {
    const Along fixed = Across(m_along);
    const double level = Coordinate(m_uv, fixed);
    if (Coordinate(box.min, fixed) > level + tolerance) return level + m_period;
    return Coordinate(box.max, fixed) < level - tolerance ? level - m_period : level;
  }

  CDtk2d_IsoLineInter::Outcome Intersect(const CDtk2d_Curve& pcurve, double level) const {
    const bool onCone = IsFreeForm(pcurve) && m_surface.Kind() == CDtk3d_Kind::kCone;
    const auto even = onCone ? EvenPlane::Of(m_surface) : std::nullopt;
    const auto scaled = even ? even->Scaled(pcurve) : nullptr;
    const Dtk_2ddir back = even ? even->toSurface : Dtk_2ddir(1, 1);
    const double across = Coordinate(back, Across(m_along));
    const CDtk2d_IsoLineInter meeting(scaled ? *scaled : pcurve,
                                      m_along == kU ? IsoAxis::kConstantV : IsoAxis::kConstantU,
                                      level / across, kOnRay, m_period / across);
    auto crossings = meeting.Crossings();
    for (auto& crossing : crossings) crossing.position *= Coordinate(back, m_along);
    return {meeting.Status(), std::move(crossings)};
  }

  const CDtkTopo_Face& m_face;
  const CDtk3d_Surf& m_surface;
  Dtk_2dpnt m_uv;
  Dtk_pnt m_point;
  Along m_along;
  double m_origin, m_period;
  std::vector<uint32_t> m_hits;  // IsoHit
};

}  // namespace

PointClass ClassifyPoint(const CDtkTopo_Face& face, const Dtk_2dpnt& uv, double tolerance) {
  if (face.Wires().IsEmpty()) return {PointPlace::kInside};
  Ray ray(face, uv);
  std::optional<PointClass> atVertex;  // waits for the second coedge there
  for (CDtkTopo_CoEdge* coedge : face.CoEdges()) {
    if (!coedge->Has(CoEdgeFlag::kInLoop) || !coedge->PCurve()) continue;
    const bool looser = tolerance > kExactTolerance && IsFreeForm(*coedge->PCurve());
    auto found = ray.TestPoint(*coedge, looser ? kFreeFormFactor * tolerance : tolerance);
    if (!found) continue;
    if (found->place == PointPlace::kOnEdge) return *found;
    if (atVertex)
      found->side.inwards = (found->side.inwards + atVertex->side.inwards).GetNormalized();
    if (atVertex || coedge->PCurve()->IsClosed()) return *found;
    atVertex = found;
  }
  if (atVertex) return *atVertex;
  return {ray.StartsInside() ? PointPlace::kInside : PointPlace::kOutside};
}

std::optional<Dtk_2dpnt> FindFootInFace(const CDtkTopo_Face& face, const Dtk_pnt& point,
                                        double reach) {
  if (!face.Surface() || face.Has(FaceFlag::kInvalidTrim)) return std::nullopt;
  const auto foot = face.Surface()->ProjectPoint(point, std::nullopt, cdtk::kTolerance);
  const bool passes = foot && Distance(foot->P, point) < reach &&
                      ClassifyPoint(face, foot->uv, reach).place == PointPlace::kInside;
  return passes ? std::optional(foot->uv) : std::nullopt;
}

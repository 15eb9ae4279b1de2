#include "geom/solid/EdgeReconciliation.h"

#include <algorithm>
#include <unordered_set>

#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/faces/OldPeriod.h"
#include "geom/solid/SolidMarks.h"

namespace {

using cdtk::Distance;

constexpr double kCurveTolerance = 0.001;
constexpr double kAgreement = 0.05;  // in space

// One use of an edge.
struct Side {
  CDtkTopo_Face* face = nullptr;
  CDtkTopo_CoEdge* coedge = nullptr;

  const CDtk3d_Surf& Surface() const { return *face->Surface(); }
  const CDtk2d_Curve& PCurve() const { return *coedge->PCurve(); }
  Dtk_pnt PointAt(double share) const {
    return Surface().PointAt(PCurve().PointAt(std::lerp(PCurve().Start(), PCurve().End(), share)));
  }

  void Replace(std::unique_ptr<CDtk2d_Curve> pcurve) const {
    pcurve->SetPeriods(Surface().GetPeriods());
    MoveIntoPeriod(*pcurve, MiddleOf(PCurve()));
    coedge->SetPCurve(std::move(pcurve));
  }
};

// Both uses, or the only one; none when something is missing.
std::vector<Side> SidesOf(const CDtkTopo_Edge& edge) {
  std::vector<Side> sides;
  if (const auto uses = edge.GetAdjacentFaces()) {
    for (const auto& [face, coedge] : *uses) {
      if (!face || !face->Surface() || !coedge->PCurve()) return {};
      if (sides.empty() || coedge != sides[0].coedge) sides.push_back({face, coedge});
    }
  }
  return sides;
}

std::unique_ptr<CDtk2d_Curve> Project(const CDtk3d_Curve& curve, const CDtk3d_Surf& surface) {
  return surface.ProjectCurve(curve, kCurveTolerance, cdtk::kTolerance);
}

// Exact curves

bool IsSimple(const CDtk3d_Surf& surface) { return surface.Kind() <= CDtk3d_Kind::kSRevol; }

// Exactly along u or v, and on a seam where it runs beside one.
std::unique_ptr<CDtk2d_Curve> Straightened(const Side& side, double tolerance) {
  if (!IsSimple(side.Surface())) return nullptr;
  auto line = side.Surface().MakeIsoLinePCurve(side.PCurve(), tolerance);
  if (!line) return nullptr;
  auto atSeam = side.Surface().MakeIsoLinePCurveAtSeam(*line, tolerance);
  return atSeam ? std::move(atSeam) : std::move(line);
}

void MakeExact(CDtkTopo_Edge& edge, double tolerance) {
  std::vector<Side> sides = SidesOf(edge);
  if (sides.size() == 2 && &sides[0].Surface() == &sides[1].Surface()) sides.pop_back();
  std::vector<std::unique_ptr<CDtk2d_Curve>> lines;
  for (const Side& side : sides) lines.push_back(Straightened(side, tolerance));

  for (size_t i = 0; i < sides.size(); ++i) {
    if (!lines[i]) continue;
    std::unique_ptr<CDtk3d_Curve> curve =
        sides[i].Surface().Make3dCurve(*lines[i], kCurveTolerance);
    if (!curve) break;
    if (curve->Kind() == CDtk3d_Kind::kCNurbs) continue;
    for (size_t j = 0; j < sides.size(); ++j) {
      if (!lines[j] && IsSimple(sides[j].Surface())) lines[j] = Project(*curve, sides[j].Surface());
    }
    edge.SetCurve(std::move(curve));
    break;
  }
  for (size_t i = 0; i < sides.size(); ++i) {
    if (lines[i]) sides[i].Replace(std::move(lines[i]));
  }
}

// Agreement

class Reconciliation {
 public:
  void Run(CDtkTopo_Edge& edge) {
    if (const auto sides = TwoFacesAt(edge)) Reconcile(edge, (*sides)[0], (*sides)[1]);
  }

  // The edges between two planes, or two extrusions: now it is known which faces change anyway.
  void Finish() {
    for (CDtkTopo_Edge* edge : m_undecided) {
      const auto [first, second] = *TwoFacesAt(*edge);
      if (IsChanged(second) && !IsChanged(first)) {
        Renew(*edge, first, second);
      } else {
        Renew(*edge, second, first);
        m_changed.insert(first.face);
      }
    }
  }

 private:
  static std::optional<std::array<Side, 2>> TwoFacesAt(const CDtkTopo_Edge& edge) {
    const std::vector<Side> sides = SidesOf(edge);
    if (!edge.Curve() || sides.size() < 2 || sides[0].face == sides[1].face) return std::nullopt;
    return std::array{sides[0], sides[1]};
  }

  bool IsChanged(const Side& side) const { return m_changed.contains(side.face); }

  void Reconcile(CDtkTopo_Edge& edge, const Side& first, const Side& second) {
    for (const double share : {0.0, 1.0, 0.5}) {
      const Dtk_pnt point1 = first.PointAt(share), point2 = second.PointAt(share);
      const double apart = Distance(point1, point2);
      if (apart < kAgreement) continue;
      if (apart == kAgreement) return;
      return Decide(edge, first, second, DistanceFrom(second, point1), DistanceFrom(first, point2));
    }
  }

  static double DistanceFrom(const Side& side, const Dtk_pnt& point) {
    const auto foot = side.Surface().ProjectPoint(point, MiddleOf(side.PCurve()), cdtk::kTolerance);
    return foot ? Distance(foot->P, point) : kUnbounded;
  }

  // A pcurve that lies on both surfaces stays. When both do, that on the simpler surface stays, or
  // that of a face that hasn't changed yet. The distances are those of points of the two pcurves
  // from the other one's surface.
  void Decide(CDtkTopo_Edge& edge, const Side& first, const Side& second, double distance1,
              double distance2) {
    const CDtk3d_Kind kind1 = first.Surface().Kind(), kind2 = second.Surface().Kind();
    const bool isOn2 = distance1 < kAgreement, isOn1 = distance2 < kAgreement;
    if (!isOn1 || !isOn2) {
      if (isOn2 && distance2 > distance1) {
        Renew(edge, first, second);
      } else if (isOn1) {
        Renew(edge, second, first);
      }
    } else if (kind1 < kind2 || (IsChanged(second) && !IsChanged(first)) ||
               (kind1 != CDtk3d_Kind::kPlan && kind1 != CDtk3d_Kind::kSExtrud)) {
      Renew(edge, first, second);
    } else if (kind2 < kind1 || (IsChanged(first) && !IsChanged(second))) {
      Renew(edge, second, first);
    } else {
      m_undecided.push_back(&edge);
    }
  }

  void Renew(CDtkTopo_Edge& edge, const Side& kept, const Side& renewed) {
    const std::shared_ptr<CDtk3d_Curve> curve =
        kept.Surface().Make3dCurve(kept.PCurve(), kCurveTolerance);
    if (!curve) return;
    if (auto pcurve = Project(*curve, renewed.Surface())) {
      renewed.Replace(std::move(pcurve));
      m_changed.insert(renewed.face);
    }
    const auto pointsOf = [](const CDtk3d_Curve& c) {
      return std::array{c.StartPoint(), c.EndPoint(), c.PointAt(c.Range().Middle())};
    };
    const auto isNear = [](const Dtk_pnt& a, const Dtk_pnt& b) {
      return Distance(a, b) <= kAgreement;
    };
    for (const EdgeEnd end : {EdgeEnd::kStart, EdgeEnd::kEnd}) {
      const Dtk_pnt point = curve->PointAt(ParamAt(*curve, end));
      CDtkTopo_Vertex* vertex = edge.Vertex(end);
      if (vertex && !isNear(vertex->Point(), point)) vertex->SetPoint(point);
    }
    if (!std::ranges::equal(pointsOf(*curve), pointsOf(*edge.Curve()), isNear))
      edge.SetCurve(curve);
  }

  std::unordered_set<const CDtkTopo_Face*> m_changed;
  std::vector<CDtkTopo_Edge*> m_undecided;
};

}  // namespace

void FixEdgePCurves(CDtkTopo_Solid& solid, uint32_t mask, double tolerance) {
  constexpr double kFinest = cdtk::kTolerance, kCoarsest = 1e-5;
  std::vector<CDtkTopo_Edge*> edges;
  for (CDtkTopo_Edge& edge : solid.Edges()) {
    if ((mask == 0 || edge.Has(mask)) && edge.Curve()) edges.push_back(&edge);
  }
  for (CDtkTopo_Edge* edge : edges) {
    if (edge->Curve()->Kind() == CDtk3d_Kind::kCNurbs)
      MakeExact(*edge, std::clamp(tolerance, kFinest, kCoarsest));
  }
  Reconciliation reconciliation;
  for (CDtkTopo_Edge* edge : edges) reconciliation.Run(*edge);
  reconciliation.Finish();
  ClearFaceFlags(solid, FaceFlag::kVisited);
  ClearEdgeFlags(solid, EdgeFlag::kVisited);
}

/*
 * Measures how many periods a pcurve covers in one direction and cuts its edge at the whole turns
 * in between. CutIfItWindsOften picks the turns, Cut halves that list recursively, and CutAtTurn
 * finds the place on the pcurve and splits the edge together with the coedges that use it. Turns
 * are counted in periods from the seam, so a cut lies at a whole number.
 */
#include "cdtk/loops/WindingEdges.h"

#include <cmath>

#include "cdtk/faces/CoEdgeSplitting.h"
#include "cdtk/faces/EdgeSplitting.h"
#include "cdtk/surfaces/Winding.h"
#include "numeric/BracketedRoot.h"

namespace {

using cdtk::Coordinate;

constexpr double kFewTurns = 5;
constexpr double kBesideEnd = 0.01;  // of a period: a shorter piece isn't cut off

class WindingCoEdgeCuts {
 public:
  WindingCoEdgeCuts(const CDtk3d_Surf& surface, CDtkTopo_Solid& solid, Along fixed, double seam)
      : m_surface(surface),
        m_solid(solid),
        m_fixed(fixed),
        m_seam(seam),
        m_period(surface.Range(fixed).WrapLength()) {}

  void CutIfItWindsOften(CDtkTopo_CoEdge& coedge) {
    const CDtk2d_Curve* pcurve = coedge.PCurve();
    if (!coedge.Edge() || !pcurve || !pcurve->HasFiniteRange()) return;
    const double start = TurnsAt(*pcurve, EdgeEnd::kStart), end = TurnsAt(*pcurve, EdgeEnd::kEnd);
    // From -0.3 to 6.2 is 6.5 turns, more than five, so the cuts go at 0 to 6. A start at 0.995
    // would skip turn 1, since ceil(1.005) is 2.
    if (std::abs(end - start) <= kFewTurns ||
        CDtk_WindsTooOften(m_surface, pcurve->ComputeBoundingBox()))
      return;
    // Cut and ParamAtTurn read this, so it has to be set for the coedge at hand before either
    // runs.
    m_rises = start < end;
    const auto [low, high] = std::minmax(start, end);
    Cut(coedge, std::ceil(low + kBesideEnd), std::floor(high - kBesideEnd));
  }

 private:
  // In the middle, and then both halves: so all cuts together cost little more than one.
  void Cut(CDtkTopo_CoEdge& coedge, double firstTurn, double lastTurn) {
    if (firstTurn > lastTurn) return;
    // For turns 0 to 6 this cuts at 3, then goes on with 0 to 2 and 4 to 6.
    const double middle = std::floor((firstTurn + lastTurn) / 2);
    CDtkTopo_CoEdge* rest = CutAtTurn(coedge, middle);
    if (!rest) return;
    // The front piece has the lower turns on a rising pcurve and the higher ones on a falling
    // pcurve.
    Cut(m_rises ? coedge : *rest, firstTurn, middle - 1);
    Cut(m_rises ? *rest : coedge, middle + 1, lastTurn);
  }

  // From the seam on.
  double TurnsAt(const CDtk2d_Curve& pcurve, EdgeEnd end) const {
    return (Coordinate(pcurve.PointAt(ParamAt(pcurve, end)), m_fixed) - m_seam) / m_period;
  }

  double ParamAtTurn(const CDtk2d_Curve& pcurve, double turn) const {
    // With the sign, the function is negative at the start and positive at the end whichever way
    // the pcurve runs.
    const double sense = m_rises ? 1 : -1;
    const auto beyondTurn = [&](double t) {
      const double turns = (Coordinate(pcurve.PointAt(t), m_fixed) - m_seam) / m_period;
      return ValueAndSlope{sense * (turns - turn),
                           sense * Coordinate(pcurve.TangentAt(t), m_fixed) / m_period};
    };
    return BracketedRoot(beyondTurn, pcurve.Start(), pcurve.End());
  }

  // From the same share of the curve's range. None when that leads to another turn.
  static std::optional<double> FindOnEdge(const CDtkTopo_CoEdge& coedge, double onPCurve,
                                          const Dtk_pnt& point) {
    if (!coedge.Curve()) return std::nullopt;
    const CDtk3d_Curve& curve = *coedge.Curve();
    const CDtk2d_Curve& pcurve = *coedge.PCurve();
    const double share = (onPCurve - pcurve.Start()) / pcurve.Range().Length();
    const CDtk3d_Foot foot =
        curve.ProjectPoint(point, std::lerp(curve.Start(), curve.End(), share), cdtk::kTolerance);
    if (cdtk::Distance(foot.P, point) > cdtk::kCoarseTolerance) return std::nullopt;
    return foot.t;
  }

  // The coedge behind the cut.
  CDtkTopo_CoEdge* CutAtTurn(CDtkTopo_CoEdge& coedge, double turn) {
    const double t = ParamAtTurn(*coedge.PCurve(), turn);
    Dtk_2dpnt uv = coedge.PCurve()->PointAt(t);
    // The root is approximate, so the coordinate is put exactly on the seam line before the vertex
    // is made from it.
    Coordinate(uv, m_fixed) = m_seam + turn * m_period;
    CDtkTopo_Vertex& vertex = m_solid.MakeVertex(m_surface.PointAt(uv));
    CDtkTopo_Edge* rest = SplitAtVertex(*coedge.Edge(), vertex, m_solid, cdtk::kTolerance,
                                        FindOnEdge(coedge, t, vertex.Point()));
    if (!rest) {
      // Without a cut, the vertex just made would stay in the solid unused.
      m_solid.RemoveVertex(vertex);
      return nullptr;
    }
    // The other users of the edge must get the same rest, or they would still refer to the whole
    // length. They are given the point in space, since this (u, v) belongs to this surface.
    for (CDtkTopo_CoEdge* use : coedge.RingMembers()) {
      if (use != &coedge) Split(*use, rest, t, vertex.Point());
    }
    return &Split(coedge, rest, t, uv);
  }

  const CDtk3d_Surf& m_surface;
  CDtkTopo_Solid& m_solid;
  Along m_fixed;
  double m_seam, m_period;
  bool m_rises = true;  // the pcurve, in the direction that is cut
};

}  // namespace

void CutWindingEdges(CDtkTopo_Face& face, CDtkTopo_Solid& solid, Along fixed, double seam) {
  // The face needs a surface, and that must wrap in the fixed direction: its wrap length is the
  // divisor for counting turns.
  WindingCoEdgeCuts cuts(*face.Surface(), solid, fixed, seam);
  for (CDtkTopo_CoEdge* coedge : face.CoEdges()) cuts.CutIfItWindsOften(*coedge);
}

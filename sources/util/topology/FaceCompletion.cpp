#include "sources/util/topology/FaceCompletion.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/projection/Dtk_UV3D_Convert.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/LoopCurves.h"

namespace {

constexpr Dtk_ConversionOptions kOptions{.tolerance = 0.001};

template <class Complete>
void ForEachLoop(const Dtk_Face& face, const Complete& complete) {
  const Dtk_SurfacePtr surface = face.GetSurface();
  for (size_t i = 0; surface && i < face.GetNumLoops(); ++i)
    if (const Dtk_LoopPtr loop = face.GetLoop(i).value) complete(*loop, surface);
}

// A coedge's orientation tells whether its curve in (u, v) runs with its edge.
bool RunsWithEdge(const Dtk_Loop& loop, const Dtk_OrientedCoedge& use) {
  return RunsWithUVCurve(loop, use) == IsForward(use.coedge->GetOrientation());
}

// --- Curves in space ---

bool IsPoint(const Dtk_Curve& curve) {
  const Dtk_Result<Dtk_Box> box = curve.GetBoundingBox();
  return box && (box->max - box->min).Norm() < kOptions.tolerance;
}

// An end of an edge, as a loop that passes it sees it.
struct EdgeEnd {
  Dtk_EdgePtr edge;
  bool isStart;

  EdgeEnd(const Dtk_Loop& loop, const Dtk_OrientedCoedge& use, bool isEntry)
      : edge(use.coedge->GetEdge().value), isStart(isEntry == RunsWithEdge(loop, use)) {}

  Dtk_VertexPtr Vertex() const {
    return (isStart ? edge->GetStartVertex() : edge->GetEndVertex()).value;
  }
  void Complete(const Dtk_VertexPtr& vertex) const {
    if (!Vertex()) isStart ? edge->SetStartVertex(vertex) : edge->SetEndVertex(vertex);
    const Dtk_CurvePtr curve = edge->GetCurve(Dtk_Edge::Trim::kAsStored);
    if (curve && !Vertex()->GetPoint())
      Vertex()->SetPoint(Dtk_Point::Create(isStart ? curve->StartPoint() : curve->EndPoint()));
  }
};

void CompleteVertexBetween(const Dtk_Loop& loop, const Dtk_OrientedCoedge& before,
                           const Dtk_OrientedCoedge& after) {
  const EdgeEnd exit(loop, before, false), entry(loop, after, true);
  if (!exit.edge || !entry.edge) return;
  Dtk_VertexPtr vertex = exit.Vertex() ? exit.Vertex() : entry.Vertex();
  if (!vertex) vertex = Dtk_Vertex::Create(exit.edge->GetBody());
  exit.Complete(vertex);
  entry.Complete(vertex);
}

// Whether the edge has got a curve.
bool CompleteEdge(Dtk_Coedge& coedge, const Dtk_SurfacePtr& surface) {
  if (coedge.IsDegenerated() != Dtk_Mark::kUnset || !coedge.GetUVCurve()) return false;
  if (!coedge.GetEdge()) coedge.SetEdge(Dtk_Edge::Create(coedge.GetBody()));
  const Dtk_CurvePtr curve =
      Dtk_UV3D_Convert::UVCurveTo3D(surface, Dtk_CloneCurve(coedge.GetUVCurve()), kOptions);
  if (!curve || IsPoint(*curve)) return false;
  if (!IsForward(coedge.GetOrientation())) curve->Reverse();
  coedge.GetEdge().value->SetCurve(curve);
  return true;
}

void CompleteEdgeCurves(const Dtk_Loop& loop, const Dtk_SurfacePtr& surface) {
  const Dtk_tab<Dtk_OrientedCoedge> uses = loop.GetCoedges();
  bool hasNewCurves = false;
  for (const Dtk_OrientedCoedge& use : uses) hasNewCurves |= CompleteEdge(*use.coedge, surface);
  for (size_t i = 0; hasNewCurves && i < uses.Count(); ++i)
    CompleteVertexBetween(loop, uses[i], uses[(i + 1) % uses.Count()]);
}

// --- Curves in (u, v) ---

// Each of the two may be off by the tolerance.
bool AreOnePoint(const Dtk_Surface& surface, const Dtk_2dVector& a, const Dtk_2dVector& b) {
  const auto first = Dtk_UV3D_Convert::SurfacePointAt(surface, a),
             second = Dtk_UV3D_Convert::SurfacePointAt(surface, b);
  return first && second && (*second - *first).Norm() < 2 * kOptions.tolerance;
}

// Also of a surface whose opposite sides meet though it doesn't call itself closed.
std::optional<double> PeriodOf(const Dtk_Surface& surface, Along along) {
  const Dtk_Domain box = surface.GetNaturalDomain().value;
  const auto meetAt = [&](double fraction) {
    return AreOnePoint(surface, PlaceOn(box, LowerSide(along), fraction),
                       PlaceOn(box, UpperSide(along), fraction));
  };
  const bool closes =
      surface.IsClosed(along) || (HasEnds(box) && meetAt(0) && meetAt(0.5) && meetAt(1));
  return closes ? std::optional(RangeOf(box, along).Length()) : std::nullopt;
}

// The curves of one loop in the parameter plane, each in the sense in which the loop is walked.
class UVChain {
 public:
  UVChain(const Dtk_Loop& loop, const Dtk_SurfacePtr& surface) : m_loop(loop), m_surface(*surface) {
    for (const Dtk_OrientedCoedge& use : loop.GetCoedges()) {
      if (const Dtk_CurvePtr given = dtk_UVCurveAlong(loop, use)) {
        m_links.push_back({use, given, false, false});
        continue;
      }
      const bool hasEdgeCurve = use.coedge->IsDegenerated() == Dtk_Mark::kNo;
      const Dtk_CurvePtr inSpace =
          hasEdgeCurve ? Dtk_CloneCurve(use.coedge->GetEdge().value->GetCurve()) : nullptr;
      const Dtk_CurvePtr curve = Dtk_UV3D_Convert::Curve3DToUV(surface, inSpace, kOptions);
      if (curve && !RunsWithEdge(loop, use)) curve->Reverse();
      m_links.push_back({use, curve, true, !hasEdgeCurve});
    }
  }

  void Complete() {
    const auto given = std::ranges::find(m_links, false, &Link::isNew);
    const bool isAnchored = given != m_links.end();
    std::ranges::rotate(m_links, given);
    for (const Along along : kBothDirections) {
      if (const std::optional<double> period = PeriodOf(m_surface, along)) {
        Connect(along, *period);
        if (!isAnchored) MoveIntoBox(along, *period);
      }
    }
    BridgePoles();
    Store();
  }

 private:
  struct Link {
    Dtk_OrientedCoedge use;
    Dtk_CurvePtr curve;
    bool isNew, hasNoEdgeCurve;
  };

  static void Move(Dtk_Curve& curve, Along along, double distance) {
    Dtk_transfo shift;
    shift.SetOrigin(AsPoint(PlaceAt(along, distance, 0)));
    if (distance != 0) curve.Transform(shift);
  }

  // The next curve is to start within half a period of this value. At a pole the loop first turns
  // left, where its face lies, and runs along the collapsed side for up to a period.
  double ExpectedStart(const Dtk_Curve& before, Along along, double period) const {
    constexpr double kNearEnd = 0.9, kJustOverHalf = 0.5001;
    const Dtk_pnt end = before.EndPoint();
    const Dtk_pnt opposite = end + Dtk_dir(AsPoint(PlaceAt(along, period / 2, 0)));
    if (!AreOnePoint(m_surface, AsPlace(end), AsPlace(opposite))) return Coordinate(end, along);
    const Dtk_dir heading =
        end -
        before.EvaluatePoint(ValueAt({before.GetParamMin(), before.GetParamMax()}, kNearEnd)).value;
    const Dtk_dir left = Dtk_dir(0, 0, 1).CrossProduct(heading);
    return Coordinate(end, along) + std::copysign(kJustOverHalf * period, Coordinate(left, along));
  }

  void Connect(Along along, double period) {
    const Dtk_Curve* before = nullptr;
    for (const Link& link : m_links) {
      if (!link.curve) continue;
      if (link.isNew && before) {
        const double start = Coordinate(link.curve->StartPoint(), along);
        Move(*link.curve, along,
             *Dtk_UV3D_Convert::ShiftToPeriodNear(start, ExpectedStart(*before, along, period),
                                                  period) -
                 start);
      }
      before = link.curve.get();
    }
  }

  void MoveIntoBox(Along along, double period) {
    Dtk_Box box;
    for (const Link& link : m_links)
      if (link.curve) box.Merge(link.curve->GetBoundingBox().value);
    const double centre = Coordinate(box.Centre(), along),
                 wanted = RangeOf(m_surface.GetDomain(), along).Middle();
    for (const Link& link : m_links)
      if (link.curve)
        Move(*link.curve, along,
             *Dtk_UV3D_Convert::ShiftToPeriodNear(centre, wanted, period) - centre);
  }

  void BridgePoles() {
    const size_t count = m_links.size();
    for (size_t i = 0; i < count; ++i) {
      const Dtk_CurvePtr &before = m_links[(i + count - 1) % count].curve,
                         &after = m_links[(i + 1) % count].curve;
      if (!m_links[i].hasNoEdgeCurve || !before || !after) continue;
      const Dtk_pnt start = before->EndPoint(), end = after->StartPoint();
      if (start != end &&
          AreOnePoint(m_surface, AsPlace(start), AsPlace(start + (end - start) / 2)))
        m_links[i].curve = Dtk_Line::Create(start, end);
    }
  }

  void Store() const {
    for (const Link& link : m_links) {
      if (!link.isNew || !link.curve) continue;
      if (!RunsWithUVCurve(m_loop, link.use)) link.curve->Reverse();
      link.use.coedge->SetUVCurve(link.curve);
    }
  }

  const Dtk_Loop& m_loop;
  const Dtk_Surface& m_surface;
  std::vector<Link> m_links;
};

}  // namespace

void Dtk_CompleteFaceEdgeCurves(const Dtk_Face& face) { ForEachLoop(face, CompleteEdgeCurves); }

void Dtk_CompleteFaceUVCurves(const Dtk_Face& face) {
  ForEachLoop(face, [](const Dtk_Loop& loop, const Dtk_SurfacePtr& surface) {
    UVChain(loop, surface).Complete();
  });
}

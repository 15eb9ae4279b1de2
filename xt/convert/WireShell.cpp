#include "xt/convert/WireShell.h"

#include <algorithm>

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "xt/convert/BodyNodeLists.h"
#include "xt/convert/EdgeConversion.h"
#include "xt/convert/EntityAttributes.h"
#include "xt/convert/FinLinks.h"
#include "xt/records/CurveValues.h"
#include "xt/records/KeptValues.h"

namespace {

void CopyWireAttributes(const DtkParasolidWriteContext& context, DtkXtNode& edge,
                        const Dtk_InfoPtr& info) {
  const XtOptions& options = context.options;
  if (!info || options.attributeLevel == kXtNoAttributes) return;
  if (options.colourTransfer == XtColourTransfer::kFromEntities)
    SetNodeColour(edge, info->GetColor());
  if (options.attributeLevel == kXtAllAttributes) edge.GetAttributes().SetName(info->GetName());
  CopyIdentity(context, edge, info);
}

class WireShell {
 public:
  WireShell(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell)
      : m_context(context),
        m_node(context.model.CreateNode(kXmtShell, shell)),
        m_edges(m_node.FindOrAddAttribute(XtChain::kListed, XtList::kEdges)) {}

  // With its curve, and without fins yet. Null when the piece is left out.
  DtkXtNode* AddEdge(const XtWirePiece& piece) {
    DtkXtNode* const curve = ConvertCurve(m_context, piece.curve, piece.ends, XtSharing::kShared);
    if (!curve) {
      m_context.Report(XtReport::kWireNotWritten, *piece.source);
      return nullptr;
    }
    DtkXtNode& edge = m_context.model.CreateNode(kXmtEdge, piece.source);
    edge.isWireEdge = true;
    edge.tolerance = piece.tolerance;
    AttachGeometry(edge, *curve);
    CopyWireAttributes(m_context, edge, piece.source->GetInfo());
    m_edges.Append(&edge);
    return &edge;
  }

  DtkXtNode& AddFin(DtkXtNode& edge, XtFinSense sense) {
    DtkXtNode& fin = m_context.model.CreateNode(kXmtHalfedge, edge.entity);
    fin.finSense = sense;
    edge.FindOrAddAttribute(XtChain::kAcross, XtList::kFins).Append(&fin);
    return fin;
  }

  DtkXtNode& AddVertex(const Dtk_VertexPtr& vertex) {
    DtkXtNode& node = m_context.model.CreateNode(kXmtVertex, vertex);
    node.tolerance = vertex->GetTolerance().value;
    node.SetPartner(&CreatePointNode(m_context, vertex->GetPoint()));
    CopyIdentity(m_context, node, vertex->GetInfo());
    return node;
  }

  static void EndAt(DtkXtNode& fin, DtkXtNode& vertex) {
    const auto& curve = EntityOf<Dtk_Curve>(*EdgeOf(fin)->partner);
    const Dtk_pnt end = EndOfCurve(curve, RunsAlong(fin.finSense));
    if (!vertex.isKept) {
      vertex.tolerance = std::max(vertex.tolerance, (end - PointValues(*vertex.partner)).Norm());
    }
    vertex.vertexKind = XtVertexKind::kOfWire;
    vertex.FindOrAddAttribute(XtChain::kListed, XtList::kFins).Append(&fin);
  }

  DtkXtNode* Finish() {
    if (!m_edges.IsEmpty()) return &m_node;
    m_node.Remove();
    return nullptr;
  }

 private:
  DtkParasolidWriteContext& m_context;
  DtkXtNode& m_node;
  DtkXtNodeList& m_edges;
};

}  // namespace

Dtk_VertexPtr MakeWireVertex(const Dtk_pnt& point) {
  const Dtk_VertexPtr vertex = Dtk_Vertex::Create(nullptr);
  vertex->SetPoint(Dtk_Point::Create(point));
  return vertex;
}

DtkXtNode* ConvertWireChain(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                            std::span<const XtWirePiece> pieces) {
  WireShell wire(context, shell);
  DtkXtNode *first = nullptr, *latest = nullptr;  // vertices
  const auto firstVertex = [&]() -> DtkXtNode& {
    if (!first) first = &wire.AddVertex(pieces.front().start);
    return *first;
  };
  for (const XtWirePiece& piece : pieces) {
    DtkXtNode* const edge = wire.AddEdge(piece);
    if (!edge) continue;
    const bool closes = &piece == &pieces.back() && piece.end == pieces.front().start;
    DtkXtNode& along = wire.AddFin(*edge, XtFinSense::kWireAlong);
    DtkXtNode& end = closes ? firstVertex() : wire.AddVertex(piece.end);
    WireShell::EndAt(along, end);
    DtkXtNode& against = wire.AddFin(*edge, XtFinSense::kWireAgainst);
    WireShell::EndAt(against, latest ? *latest : firstVertex());
    latest = &end;
  }
  return wire.Finish();
}

DtkXtNode* ConvertWireNet(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                          std::span<const XtWirePiece> pieces) {
  WireShell wire(context, shell);
  for (const XtWirePiece& piece : pieces) {
    DtkXtNode* const edge = wire.AddEdge(piece);
    if (!edge) continue;
    DtkXtNode& along = wire.AddFin(*edge, XtFinSense::kWireAlong);
    DtkXtNode& start = *ConvertVertex(context, piece.start);
    WireShell::EndAt(along, *ConvertVertex(context, piece.end));
    WireShell::EndAt(wire.AddFin(*edge, XtFinSense::kWireAgainst), start);
  }
  return wire.Finish();
}

#include "xt/convert/CurveWires.h"

#include <utility>
#include <vector>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "xt/convert/WireShell.h"
#include "xt/convert/WireSplines.h"
#include "xt/records/CurveValues.h"

namespace {

// Null unless the curve is a spline of several straight spans.
Dtk_CurvePtr AsPolyline(const Dtk_Curve& curve) {
  const auto* spline = dtk_Cast<Dtk_NurbsCurve>(&curve);
  if (!spline || spline->GetDegree() != 1 || spline->GetNumPoints() <= 2) return nullptr;
  Dtk_tab<Dtk_pnt> points;
  for (size_t i = 0; i < spline->GetNumPoints(); ++i) points.PushBack(spline->GetPoint(i));
  if (Dtk_API* api = Dtk_API::GetAPI()) {
    api->PrintToLogFile(" Warning : Converting NURBS of degree 1 to POLYLINE   ");
  }
  return Dtk_Polyline::Create(std::move(points));
}

// Each begins where the one before it ends.
void AddPiece(const Dtk_CurvePtr& source, const Dtk_CurvePtr& curve,
              std::vector<XtWirePiece>& pieces) {
  const XtCurveEnds ends{pieces.empty() ? EndOfCurve(*curve, false) : pieces.back().ends.end,
                         EndOfCurve(*curve, true)};
  const bool isPoint =
      curve->GetType() == DTK_TYPE_LINE && (ends.end - ends.start).Norm() < kXtSamePoint;
  pieces.push_back({source, isPoint ? nullptr : curve, ends,
                    pieces.empty() ? MakeWireVertex(ends.start) : pieces.back().end,
                    MakeWireVertex(ends.end)});
}

}  // namespace

DtkXtNode* ConvertCurveWire(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                            std::span<const Dtk_CurvePtr> chain) {
  std::vector<XtWirePiece> pieces;
  for (const Dtk_CurvePtr& curve : chain) {
    for (const Dtk_CurvePtr& part : OpenPiecesOf(context, curve, false)) {
      const Dtk_CurvePtr polyline = AsPolyline(*part);
      for (const Dtk_CurvePtr& piece : SmoothPiecesOf(polyline ? polyline : part))
        AddPiece(curve, piece, pieces);
    }
  }
  if (pieces.empty()) return nullptr;
  if ((pieces.back().ends.end - pieces.front().ends.start).Norm() < context.options.smallDistance) {
    pieces.back().end = pieces.front().start;
  }

  const bool wasMesh = std::exchange(context.body.isMesh, true);
  DtkXtNode* const node = ConvertWireChain(context, shell, pieces);
  context.body.isMesh = wasMesh;
  return node;
}

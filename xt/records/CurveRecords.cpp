// The records of points and curves.
#include "sources/util/curves/Dtk_Polyline.h"
#include "xt/model/DtkXtOutput.h"
#include "xt/records/CurveValues.h"
#include "xt/records/GeometryRecords.h"
#include "xt/records/KeptValues.h"
#include "xt/records/NodeValues.h"

void WritePointNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  WriteGeometryHeader(context, node);
  context.output->Write(context.Placed(ValuesOf<Dtk_pnt>(context, node)));
}

void WriteLineNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const auto line = ValuesOf<Dtk_Axis>(context, node);
  WriteSensedHeader(context, node);
  context.output->Write(context.Placed(line.point), line.direction);
}

void WriteConicNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const auto [frame, first, second] = ValuesOf<XtConicValues>(context, node);
  WriteSensedHeader(context, node);
  context.output->Write(context.Placed(frame.origin), frame.axis, frame.xAxis,
                        context.Scaled(first));
  if (second) context.output->Write(context.Scaled(*second));
}

void WriteIntersectionNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  DtkXtOutput& out = *context.output;
  const auto curve = ValuesOf<XtIntersectionValues>(context, node);
  WriteSensedHeader(context, node);
  out.Write(node.GetOwner(XtChain::kMember), node.GetOwner(XtChain::kOnGeometry),
            RecordOf(&node, 1));
  WriteLimitReferences(context, node.index + 2, curve.limits);

  out.WriteNodeType(kXmtChart, node.index + 1, curve.chart.size());
  out.Write(context.Scaled(curve.baseParameter), curve.baseScale,
            static_cast<int32_t>(curve.chart.size()));
  out.Write(context.Scaled(curve.chordalError), curve.angularError, kXtNullReal, kXtNullReal);
  for (const Dtk_pnt& point : curve.chart) out.Write(context.Placed(point));
  WriteLimits(context, node.index + 2, curve.limits);
}

void WriteTrimmedCurveNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const auto [start, end, range] = ValuesOf<XtTrimmedCurveValues>(context, node);
  WriteSensedHeader(context, node);
  context.output->Write(node.partner, context.Placed(start), context.Placed(end), range.start,
                        range.end);
}

void WriteBCurveNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  DtkXtOutput& out = *context.output;
  const auto [knots, control, form] = ValuesOf<XtBCurveValues>(context, node);
  WriteSensedHeader(context, node);
  out.Write(RecordOf(&node, 1), nullptr);

  const auto dimension =
      static_cast<int16_t>((node.isInParameterSpace ? 2 : 3) + control.IsRational());
  out.WriteNodeType(kXmtNurbsCurve, node.index + 1);
  out.Write(knots.degree, knots.pointCount, dimension, static_cast<int32_t>(knots.values.size()));
  out.Write(knots.type, knots.closure.isPeriodic, knots.closure.isClosed, control.IsRational(),
            form);
  out.Write(RecordOf(&node, 2), RecordOf(&node, 3), RecordOf(&node, 4));
  WriteControlPoints(context, node.index + 2, control, node.isInParameterSpace);
  WriteMultiplicities(context, node.index + 3, knots);
  WriteKnotSet(context, node.index + 4, knots);
}

// It approximates no other curve.
void WriteSpCurveNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  WriteSensedHeader(context, node);
  context.output->Write(node.GetOwner(XtChain::kAcross), node.partner, nullptr, kXtNullReal);
}

void WritePolylineNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  constexpr double kBaseParameter = 0;
  DtkXtOutput& out = *context.output;
  const auto& polyline = EntityOf<Dtk_Polyline>(node);
  WriteSensedHeader(context, node);
  out.Write(RecordOf(&node, 1));

  out.WriteNodeType(kXmtPolylineData, node.index + 1);
  out.Write(static_cast<int32_t>(polyline.GetNumPoints()),
            polyline.IsClosedWithTolerance(kXtSamePoint), kBaseParameter, RecordOf(&node, 2));
  out.WriteNodeType(kXmtPointValues, node.index + 2, polyline.GetNumPoints());
  for (const Dtk_pnt& point : polyline.GetPoints()) out.Write(context.Placed(point));
}

// The records of surfaces, but for meshes.
#include "xt/model/DtkXtOutput.h"
#include "xt/records/GeometryRecords.h"
#include "xt/records/NodeValues.h"

namespace {

void WriteNurbsSurface(DtkParasolidWriteContext& context, int index,
                       const XtBSurfaceValues& surface) {
  DtkXtOutput& out = *context.output;
  const XtKnots &u = surface.u, &v = surface.v;
  const bool isRational = surface.control.IsRational();
  out.WriteNodeType(kXmtNurbsSurface, index);
  out.Write(u.closure.isPeriodic, v.closure.isPeriodic, u.degree, v.degree);
  out.Write(u.pointCount, v.pointCount, u.type, v.type);
  out.Write(static_cast<int32_t>(u.values.size()), static_cast<int32_t>(v.values.size()));
  out.Write(isRational, u.closure.isClosed, v.closure.isClosed, surface.form,
            static_cast<int16_t>(isRational ? 4 : 3));
  for (int behind = 1; behind <= 5; ++behind) out.Write(XtIndex{index + behind});
  WriteControlPoints(context, index + 1, surface.control, false);
  WriteMultiplicities(context, index + 2, u);
  WriteMultiplicities(context, index + 3, v);
  WriteKnotSet(context, index + 4, u);
  WriteKnotSet(context, index + 5, v);
}

// It knows of no analytic, swept, spun or blend form.
void WriteSurfaceData(DtkXtOutput& out, int index, const XtSurfaceData& data) {
  out.WriteNodeType(kXmtSurfaceData, index);
  out.WriteAll(data.bounds);
  out.Write(data.selfIntersection);
  out.WriteAll(data.boundKinds);
  out.Write('?', '?', '?', '?', nullptr, nullptr, nullptr, nullptr);
}

}  // namespace

void WritePlaneNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const auto frame = ValuesOf<XtFrame>(context, node);
  WriteSensedHeader(context, node);
  context.output->Write(context.Placed(frame.origin), frame.axis, frame.xAxis);
}

void WriteCylinderNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const auto [frame, radius] = ValuesOf<XtRoundValues>(context, node);
  WriteSensedHeader(context, node);
  context.output->Write(context.Placed(frame.origin), frame.axis, context.Scaled(radius),
                        frame.xAxis);
}

void WriteConeNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const auto [frame, radius, sine, cosine] = ValuesOf<XtConeValues>(context, node);
  WriteSensedHeader(context, node);
  context.output->Write(context.Placed(frame.origin), frame.axis, context.Scaled(radius), sine,
                        cosine, frame.xAxis);
}

void WriteSphereNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const auto [frame, radius] = ValuesOf<XtRoundValues>(context, node);
  WriteSensedHeader(context, node);
  context.output->Write(context.Placed(frame.origin), context.Scaled(radius), frame.axis,
                        frame.xAxis);
}

void WriteTorusNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const auto [frame, major, minor] = ValuesOf<XtTorusValues>(context, node);
  WriteSensedHeader(context, node);
  context.output->Write(context.Placed(frame.origin), frame.axis, context.Scaled(major),
                        context.Scaled(minor), frame.xAxis);
}

void WriteBlendedEdgeNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  constexpr double kThumbWeight = 1;
  DtkXtOutput& out = *context.output;
  const auto [type, radii, limits] = ValuesOf<XtBlendValues>(context, node);
  WriteSensedHeader(context, node);
  out.Write(type, node.GetOwner(XtChain::kMember), node.GetOwner(XtChain::kOnGeometry),
            node.partner);
  out.Write(context.Scaled(radii[0]), context.Scaled(radii[1]), kThumbWeight, kThumbWeight, nullptr,
            nullptr);
  WriteLimitReferences(context, node.index + 1, limits);
  WriteLimits(context, node.index + 1, limits);
}

void WriteBlendBoundNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  WriteSensedHeader(context, node);
  context.output->Write(ValuesOf<XtBlendBoundValues>(context, node).boundary, node.partner);
}

void WriteOffsetSurfaceNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  constexpr bool kIsTrueOffset = true;
  const auto [check, distance, scale] = ValuesOf<XtOffsetValues>(context, node);
  WriteSensedHeader(context, node);
  context.output->Write(check, kIsTrueOffset, node.partner, distance, scale);
}

void WriteSweptSurfaceNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const auto [direction, scale] = ValuesOf<XtSweptValues>(context, node);
  WriteSensedHeader(context, node);
  context.output->Write(node.partner, direction, scale);
}

void WriteSpunSurfaceNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  DtkXtOutput& out = *context.output;
  const auto [axis, start, end] = ValuesOf<XtSpunValues>(context, node);
  WriteSensedHeader(context, node);
  out.Write(node.partner, context.Placed(axis.point), axis.direction);
  for (const std::optional<Dtk_pnt>& point : {start.point, end.point}) {
    point ? out.Write(context.Placed(*point)) : out.Write(kXtNullVector);
  }
  out.Write(start.parameter, end.parameter, kXtNullVector, kXtNullReal);
}

void WriteBSurfaceNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const auto surface = ValuesOf<XtBSurfaceValues>(context, node);
  const XtIndex data = RecordOf(surface.data ? &node : nullptr, kXtBSurfaceRecords - 1);
  WriteSensedHeader(context, node);
  context.output->Write(RecordOf(&node, 1), data);
  WriteNurbsSurface(context, node.index + 1, surface);
  if (surface.data) WriteSurfaceData(*context.output, data.value, *surface.data);
}

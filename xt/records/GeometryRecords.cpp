#include "xt/records/GeometryRecords.h"

#include "xt/records/AttributeRecords.h"

namespace {

int CountGeometricOwners(const DtkXtNode& node) {
  return node.GetRecordCount(DtkXtNode::Records::kWithOwners) - node.ownRecordCount;
}

}  // namespace

// What no face, edge, fin or vertex has as its own belongs to the body; a B-curve in (u, v) to
// none.
void WriteGeometryHeader(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  DtkXtOutput& out = *context.output;
  if (node.type == kXmtBCurve && node.isInParameterSpace) {
    out.Write(0, FirstAttributeOf(node), nullptr);
  } else {
    const bool isAttached = node.partnerOf && DtkXt_IsTopologyNodeType(node.partnerOf->type);
    out.Write(node.outputId, FirstAttributeOf(node),
              isAttached ? node.partnerOf : context.currentBody);
  }
  out.Write(node.GetNext(XtChain::kListed), node.GetPrevious(XtChain::kListed));
}

void WriteSensedHeader(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  WriteGeometryHeader(context, node);
  context.output->Write(
      RecordOf(CountGeometricOwners(node) > 0 ? &node : nullptr, node.ownRecordCount),
      node.isPositive ? '+' : '-');
}

void WriteGeometricOwners(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const int first = node.index + node.ownRecordCount, count = CountGeometricOwners(node);
  int place = 0;
  node.ForEachGeometricOwner([&](const DtkXtNode& owner) {
    context.output->WriteUncountedNodeType(kXmtGeometricOwner, first + place);
    context.output->Write(&owner, XtIndex{first + (place + 1) % count},
                          XtIndex{first + (place + count - 1) % count}, &node);
    ++place;
  });
}

// --- Splines ---

void WriteControlPoints(DtkParasolidWriteContext& context, int index,
                        const XtControlPoints& control, bool isInParameterSpace) {
  DtkXtOutput& out = *context.output;
  const size_t dimension = (isInParameterSpace ? 2u : 3u) + control.IsRational();
  out.WriteNodeType(kXmtSplineVertices, index, dimension * control.points.size());
  for (size_t i = 0; i < control.points.size(); ++i) {
    const double weight = control.IsRational() ? control.weights[i] : 1;
    Dtk_pnt point = isInParameterSpace ? control.points[i] : context.Placed(control.points[i]);
    point *= weight;
    isInParameterSpace ? out.Write(point.x, point.y) : out.Write(point);
    if (control.IsRational()) out.Write(weight);
  }
}

void WriteMultiplicities(DtkParasolidWriteContext& context, int index, const XtKnots& knots) {
  context.output->WriteNodeType(kXmtKnotMultiplicities, index, knots.multiplicities.size());
  context.output->WriteAll(knots.multiplicities);
}

void WriteKnotSet(DtkParasolidWriteContext& context, int index, const XtKnots& knots) {
  context.output->WriteNodeType(kXmtKnotSet, index, knots.values.size());
  context.output->WriteAll(knots.values);
}

// --- Limits ---

void WriteLimitReferences(DtkParasolidWriteContext& context, int index, const Dtk_Limits& limits) {
  for (const std::optional<Dtk_Limit>& limit : limits)
    context.output->Write(XtIndex{limit ? index++ : 0});
}

void WriteLimits(DtkParasolidWriteContext& context, int index, const Dtk_Limits& limits) {
  for (const std::optional<Dtk_Limit>& limit : limits) {
    if (!limit) continue;
    context.output->WriteNodeType(kXmtLimit, index++, limit->points.size());
    context.output->Write(limit->type);
    for (const Dtk_pnt& point : limit->points) context.output->Write(context.Placed(point));
  }
}

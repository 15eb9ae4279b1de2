#include "xt/records/NodeRecords.h"

#include <algorithm>

#include "xt/model/DtkXtOutput.h"
#include "xt/records/AttributeRecords.h"
#include "xt/records/GeometryRecords.h"
#include "xt/records/NodeNumbering.h"
#include "xt/records/TopologyRecords.h"

namespace {

using RecordWriter = void (*)(DtkParasolidWriteContext&, const DtkXtNode&);

// For the fields behind type and index.
RecordWriter WriterOf(XMT_NodeType type) {
  // clang-format off
  switch (type) {
    case kXmtAssembly:            return WriteAssemblyNode;
    case kXmtInstance:            return WriteInstanceNode;
    case kXmtBody:                return WriteBodyNode;
    case kXmtShell:               return WriteShellNode;
    case kXmtFace:                return WriteFaceNode;
    case kXmtLoop:                return WriteLoopNode;
    case kXmtEdge:                return WriteEdgeNode;
    case kXmtHalfedge:            return WriteHalfedgeNode;
    case kXmtVertex:              return WriteVertexNode;
    case kXmtRegion:              return WriteRegionNode;
    case kXmtPointerListBlock:    return WritePointerListBlockNode;
    case kXmtList:                return WriteAttributeList;
    case kXmtAttributeDefinition: return WriteAttributeDefinition;
    case kXmtPoint:               return WritePointNode;
    case kXmtLine:                return WriteLineNode;
    case kXmtCircle:
    case kXmtEllipse:
    case kXmtParabola:
    case kXmtHyperbola:           return WriteConicNode;
    case kXmtIntersection:        return WriteIntersectionNode;
    case kXmtTrimmedCurve:        return WriteTrimmedCurveNode;
    case kXmtBCurve:              return WriteBCurveNode;
    case kXmtSpCurve:             return WriteSpCurveNode;
    case kXmtPolyline:            return WritePolylineNode;
    case kXmtPlane:               return WritePlaneNode;
    case kXmtCylinder:            return WriteCylinderNode;
    case kXmtCone:                return WriteConeNode;
    case kXmtSphere:              return WriteSphereNode;
    case kXmtTorus:               return WriteTorusNode;
    case kXmtBlendedEdge:         return WriteBlendedEdgeNode;
    case kXmtBlendBound:          return WriteBlendBoundNode;
    case kXmtOffsetSurface:       return WriteOffsetSurfaceNode;
    case kXmtSweptSurface:        return WriteSweptSurfaceNode;
    case kXmtSpunSurface:         return WriteSpunSurfaceNode;
    case kXmtBSurface:            return WriteBSurfaceNode;
    case kXmtMeshSurface:         return WriteMeshNode;
    default:                      return nullptr;
  }
  // clang-format on
}

// Of the last field, for the types whose first record has one that varies.
std::optional<size_t> LengthOf(const DtkXtNode& node) {
  if (node.type == kXmtAttributeDefinition) return 1;
  if (node.type != kXmtPointerListBlock) return std::nullopt;
  const DtkXtNodeList* parts = node.FindAttribute(XtList::kSubInstances);
  return parts ? parts->Count() : 0;
}

}  // namespace

void WriteNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  if (node.IsRemoved() || node.index == 0) return;
  context.output->WriteNodeType(node.type, node.index, LengthOf(node));
  if (const RecordWriter writeFields = WriterOf(node.type)) writeFields(context, node);
  WriteGeometricOwners(context, node);
  WriteNodeAttributes(context, node);
}

size_t WriteAllNodes(DtkParasolidWriteContext& context) {
  const bool hasBody = NumberNodes(context.model, context.root);
  if (context.root) WriteNode(context, *context.root);
  for (const DtkXtNode* node : context.model.Nodes()) {
    if (node != context.root) WriteNode(context, *node);
  }
  return hasBody ? context.model.NodeCount() : 0;
}

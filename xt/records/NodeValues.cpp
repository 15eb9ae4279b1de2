#include "xt/records/NodeValues.h"

#include <memory>

#include "xt/records/CurveValues.h"
#include "xt/records/SurfaceValues.h"

XtGeometryValues FindValues(const DtkParasolidWriteContext& context, const DtkXtNode& node) {
  switch (node.type) {
    case kXmtLine:
      return LineValues(node);
    case kXmtCircle:
    case kXmtEllipse:
    case kXmtParabola:
    case kXmtHyperbola:
      return ConicValues(node);
    case kXmtIntersection:
      return IntersectionValues(node);
    case kXmtTrimmedCurve:
      return TrimmedCurveValues(context, node);
    case kXmtBCurve:
      return BCurveValues(node);
    case kXmtPlane:
      return PlaneValues(node);
    case kXmtCylinder:
      return CylinderValues(node);
    case kXmtCone:
      return ConeValues(node);
    case kXmtSphere:
      return SphereValues(node);
    case kXmtTorus:
      return TorusValues(node);
    case kXmtBlendedEdge:
      return BlendValues(node);
    case kXmtBlendBound:
      return BlendBoundValues(node);
    case kXmtOffsetSurface:
      return OffsetValues(context, node);
    case kXmtSweptSurface:
      return SweptValues(node);
    case kXmtSpunSurface:
      return SpunValues(context, node);
    case kXmtBSurface:
      return BSurfaceValues(node, context.options.isValueMode);
    default:
      return PointValues(node);
  }
}

void KeepValues(const DtkParasolidWriteContext& context, DtkXtNode& node) {
  const bool hasValues =
      node.type != kXmtPolyline && node.type != kXmtMeshSurface && node.type != kXmtSpCurve;
  if (context.options.isValueMode && hasValues) {
    node.EditExtras().values = std::make_unique<XtGeometryValues>(FindValues(context, node));
  }
}

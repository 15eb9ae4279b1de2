// The records of points, curves and surfaces. Each function for a node writes the fields behind
// type and index, and the records that belong to them.
#pragma once

#include "xt/model/DtkParasolidWriteContext.h"
#include "xt/model/GeometryValues.h"

// --- What they share: GeometryRecords.cpp ---
void WriteGeometryHeader(DtkParasolidWriteContext& context, const DtkXtNode& node);
// That of a point, then the geometric owners and the sense.
void WriteSensedHeader(DtkParasolidWriteContext& context, const DtkXtNode& node);
// A ring of whole records, one for each piece of geometry that is built on this.
void WriteGeometricOwners(DtkParasolidWriteContext& context, const DtkXtNode& node);

// Whole records under this index.
void WriteControlPoints(DtkParasolidWriteContext& context, int index,
                        const XtControlPoints& control, bool isInParameterSpace);
void WriteMultiplicities(DtkParasolidWriteContext& context, int index, const XtKnots& knots);
void WriteKnotSet(DtkParasolidWriteContext& context, int index, const XtKnots& knots);
// The references to the limits, the first of which has this index; and their records.
void WriteLimitReferences(DtkParasolidWriteContext& context, int index, const Dtk_Limits& limits);
void WriteLimits(DtkParasolidWriteContext& context, int index, const Dtk_Limits& limits);

// --- CurveRecords.cpp ---
inline constexpr int kXtBCurveRecords = 5;
inline constexpr int kXtPolylineRecords = 3;
void WritePointNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteLineNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteConicNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteIntersectionNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteTrimmedCurveNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteBCurveNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteSpCurveNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WritePolylineNode(DtkParasolidWriteContext& context, const DtkXtNode& node);

// --- SurfaceRecords.cpp ---
inline constexpr int kXtBSurfaceRecords = 8;
void WritePlaneNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteCylinderNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteConeNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteSphereNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteTorusNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteBlendedEdgeNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteBlendBoundNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteOffsetSurfaceNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteSweptSurfaceNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteSpunSurfaceNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteBSurfaceNode(DtkParasolidWriteContext& context, const DtkXtNode& node);

// --- MeshRecords.cpp ---
int CountMeshRecords(const Dtk_Surface& mesh);
void WriteMeshNode(DtkParasolidWriteContext& context, const DtkXtNode& node);

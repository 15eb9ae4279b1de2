// What can go wrong with an entity on its way into transmit data.
#pragma once

#include <cstdint>
#include <string_view>

enum class XtReport : int32_t {
  kUndefined = -1,
  kNonManifoldTopology = 1,
  kFreeEdgesBetweenTwoVertices = 2,
  kManyFreeEdgesAtVertex = 3,
  kVertexInTwoLoops = 4,
  kNonManifoldEdgeRemoved = 5,
  kEdgeToleranceTooBig = 6,
  kVertexToleranceTooBig = 7,
  kLoopEdgesBetweenTwoVertices = 8,
  kNonManifoldVertexRemoved = 9,

  kInvalidTopology = 50,
  kUndefinedTopology = 51,
  kFaceNotWritten = 52,
  kLoopOpen = 53,
  kEdgeWithUndefinedVertex = 54,
  kEdgeCurveUndefined = 55,
  kVertexPointUndefined = 56,
  kWireNotWritten = 57,
  kSurfaceInvalid = 58,
  kCurveInvalid = 59,
  kVertexLoopInvalid = 60,
  kVertexLoopNotWritten = 61,
};

struct XtReportRecord {
  XtReport code;
  int32_t entityId;

  bool IsError() const { return code >= XtReport::kInvalidTopology; }  // else a warning
  // Something of the body is missing in the data.
  bool IsLoss() const { return IsError() && code <= XtReport::kCurveInvalid; }
  bool operator==(const XtReportRecord&) const = default;
};

std::string_view GetReportMessage(XtReport code);  // empty for an unknown one

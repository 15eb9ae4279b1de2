/*
 * Gives the text that belongs to a report code, by searching a fixed table for it.
 */
#include "xt/model/ConversionReport.h"

#include <utility>

std::string_view GetReportMessage(XtReport code) {
  using enum XtReport;
  // The views point to string literals, so callers may keep a message without copying it. A new
  // code needs a row here, or its message is empty.
  static constexpr std::pair<XtReport, std::string_view> kMessages[] = {
      {kUndefined, "Undefined"},
      {kNonManifoldTopology, "Non Manifold Topology"},
      {kFreeEdgesBetweenTwoVertices, "2 free Edge linked by 2 vertex"},
      {kManyFreeEdgesAtVertex, "free Vertex link more than 2 free edge"},
      {kVertexInTwoLoops, "Vertex link 2 loop"},
      {kNonManifoldEdgeRemoved, "Non manifold edge removed"},
      {kEdgeToleranceTooBig, "Edge tolerance too big"},
      {kVertexToleranceTooBig, "Vertex tolerance too big"},
      {kLoopEdgesBetweenTwoVertices, "2 edges linked by 2 vertex on same loop"},
      {kNonManifoldVertexRemoved, "Non manifold vertex removed"},
      {kInvalidTopology, "Invalid Topology"},
      {kUndefinedTopology, "Undefined Topology"},
      {kFaceNotWritten, "Face not written"},
      {kLoopOpen, "Loop open"},
      {kEdgeWithUndefinedVertex, "Edge with undefined vertex"},
      {kEdgeCurveUndefined, "Edge curve undefined"},
      {kVertexPointUndefined, "Vertex point undefined"},
      {kWireNotWritten, "Wire frame not written"},
      {kSurfaceInvalid, "Surface geometry invalid"},
      {kCurveInvalid, "Curve geometry invalid"},
      {kVertexLoopInvalid, "Vertex loop invalid"},
      {kVertexLoopNotWritten, "Vertex loop invalid not written"},
  };
  // The codes can't serve as an index, since they start at -1 and jump from 9 to 50. They are
  // compared in turn: 55 ends at "Edge curve undefined".
  for (const auto& [known, message] : kMessages) {
    if (known == code) return message;
  }
  // Reached by numbers without a row, such as a 10 cast to the enumeration.
  return {};
}

// Reads from transmit data what the records of their body need to know.
#pragma once

#include <optional>
#include <vector>

#include "ugw/writer/part/AnalysedBody.h"
#include "xt/graph/XMT_Lowlevel_Accessors.h"

namespace Dtk_Ugw::Parasolid::SAnalyse {

// The nodes of the body in transmit data, by index.
struct Topology {
  static constexpr int kBody = 1;
  std::vector<int> faces, edges, vertices;
};

// Of a trimmed curve the one that it is a piece of.
int CurveOfEdge(const XMT_Lowlevel_Accessors& graph, int edge);

// Nothing unless the data are one body with faces or edges.
std::optional<Topology> FindTopology(const XMT_Lowlevel_Accessors& graph);

// Why FindTopology finds none, in words.
const char* WhyNoTopology(const XMT_Lowlevel_Accessors& graph);

// Notes the group, the feature and the body reference that the body's own marks name. False when
// one of them is missing.
bool ReadBodyMarks(const XMT_Lowlevel_Accessors& graph, Body& body);

// Notes kind, extent, faces and edges. For data that have their marks: see NxAttributes.h.
void AnalyseTransmitData(const XMT_Lowlevel_Accessors& graph, const Topology& topology, Body& body);

}  // namespace Dtk_Ugw::Parasolid::SAnalyse

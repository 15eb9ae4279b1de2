// The marks by which a part finds its bodies and faces in transmit data.
#pragma once

#include "ugw/writer/bodies/SAnalyse.h"
#include "xt/graph/XMT_Modifier.h"

namespace Dtk_Ugw::Parasolid {

// On each face: the tag of the feature, then the number of the face, from 1 on in the order of the
// nodes.
inline constexpr XMT_AttributeKind kFaceNumber{"UG2/CMOD_FACR_ATTRIBUTE", "00003600"};
// On the body: the tag of its body reference, first of three. On its group: that of the feature.
inline constexpr XMT_AttributeKind kBodyReference{"UG2/CMOD_BREF_ATTRIBUTE", "00003600"};
inline constexpr XMT_AttributeKind kFeature{"UG2/CMOD_FEAT_ATTRIBUTE", "00003500"};
// Only in data that NX has marked, on an edge: the tags of two features, a value that nobody here
// knows, and the number of the edge.
inline constexpr std::string_view kEdgeNumber = "UG2/CMOD_EDGR_ATTRIBUTE";

// Marks the one body of these data, and its faces, with the numbers that the analysis names: those
// of the block, the feature and the body reference. Marks of an earlier part go; only edges keep
// their numbers. Notes the group that stands for the feature. False when a node can't be marked:
// the data are of no use then.
bool AddNxAttributes(XMT_Modifier& graph, const SAnalyse::Topology& topology, SAnalyse::Body& body);

}  // namespace Dtk_Ugw::Parasolid

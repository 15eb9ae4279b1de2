/*
 * Turns a graph of transmit data into the description of its one body. FindTopology scans the
 * nodes and lists faces, edges and vertices by index; AnalyseTransmitData then visits the faces
 * and edges along their chains and reads kind, ids, number and colour of each. ReadBodyMarks is a
 * step apart, for data that bring their own marks. A Topology must come from the same graph that
 * is analysed, as its indices are used without a check. The attribute reader and its cache of
 * definitions serve both paths.
 */
#include "ugw/writer/bodies/SAnalyse.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <string>

#include "ugw/writer/bodies/BodyExtent.h"
#include "ugw/writer/bodies/NxAttributes.h"
#include "xt/graph/NodeTypes.h"

namespace Dtk_Ugw::Parasolid::SAnalyse {
namespace {

using Graph = XMT_Lowlevel_Accessors;
using UGS::Solid::BodyKind;
using UGS::Solid::CurveKind;
using UGS::Solid::SurfaceKind;

// --- The order of faces and edges ---

// The body's own chain leads through the shells of one region at most. The others follow; a shell
// may come twice.
std::vector<int> ShellsOfBody(const Graph& graph) {
  std::vector<int> shells = graph.CollectChain(Topology::kBody, "shell");
  for (const int region : graph.CollectChain(Topology::kBody, "region")) {
    // A shell may be listed by the body and again by its region, so sound data stay within twice
    // the number of nodes. With 100 nodes the loop ends once there are more than 200 entries. The
    // test comes before each region, so the last chain may still go past the limit.
    if (std::ssize(shells) > 2 * graph.GetNodeCount()) break;  // chains that run into themselves
    std::ranges::copy(graph.CollectChain(region, "shell"), std::back_inserter(shells));
  }
  return shells;
}

// Where the chains of "face" or "edge" begin: that of the body, then those of the shells.
std::vector<int> ChainStarts(const Graph& graph, const std::vector<int>& shells,
                             XMT_FieldName field) {
  std::vector<int> starts = {graph.GetNodeRefField(Topology::kBody, field)};
  for (const int shell : shells) starts.push_back(graph.GetNodeRefField(shell, field));
  return starts;
}

// Visits each of the nodes once: first those that these chains lead to, in their order.
template <class Visit>
void InChainOrder(const Graph& graph, const std::vector<int>& nodes, const std::vector<int>& chains,
                  Visit visit) {
  // Marks the wanted nodes that are still to be visited. It ends a chain that returns to an
  // earlier node, and also one that runs into a node of another type. With the faces 4, 7 and 9
  // and a chain from 7 to 4, the visits are 7, 4 and then 9.
  std::vector<bool> isOpen(static_cast<size_t>(graph.GetNodeCount()));
  for (const int node : nodes) isOpen[static_cast<size_t>(node)] = true;
  const auto follow = [&](int node) {
    // References may lead anywhere.
    for (auto i = static_cast<size_t>(node); i < isOpen.size() && isOpen[i];) {
      // Closed before the visit and the step to the next node, so that a node pointing to itself
      // ends the chain.
      isOpen[i] = false;
      visit(static_cast<int>(i));
      // A reference of 0 ends the chain, since FindTopology never lists node 0; a negative one
      // becomes a huge index and fails the bounds test.
      i = static_cast<size_t>(graph.GetNodeRefField(static_cast<int>(i), "next"));
    }
  };
  std::ranges::for_each(chains, follow);
  // Picks up the nodes that no chain has reached, so that none is lost. Those already visited are
  // closed and are passed over.
  std::ranges::for_each(nodes, follow);
}

// --- Attributes ---

enum class Meaning {
  kNone,
  kDtkId,
  kFaceMark,
  kEdgeMark,
  kFeatureMark,
  kBodyMark,
  kColour,
  kTranslucency
};

// What the attributes of each definition mean.
class Definitions {
 public:
  explicit Definitions(const Graph& graph) : m_graph(graph) {}

  // Many attributes share one definition, so its identifier is read only the first time. The key
  // is a node index, which ties the cache to this one graph.
  Meaning MeaningOf(int attribute) {
    const int definition = m_graph.GetNodeRefField(attribute, "definition");
    const auto [known, isNew] = m_meanings.try_emplace(definition, Meaning::kNone);
    if (isNew) known->second = FindMeaning(definition);
    return known->second;
  }

 private:
  Meaning FindMeaning(int definition) const {
    const int name = m_graph.GetNodeRefField(definition, "identifier");
    const std::string identifier = m_graph.GetStringField(name, "string");
    if (identifier == "DTK_ID") return Meaning::kDtkId;
    if (identifier == kFaceNumber.identifier) return Meaning::kFaceMark;
    if (identifier == kEdgeNumber) return Meaning::kEdgeMark;
    if (identifier == kFeature.identifier) return Meaning::kFeatureMark;
    if (identifier == kBodyReference.identifier) return Meaning::kBodyMark;
    if (identifier == "SDL/TYSA_COLOUR") return Meaning::kColour;
    if (identifier == "SDL/TYSA_TRANSLUCENCY") return Meaning::kTranslucency;
    return Meaning::kNone;
  }

  const Graph& m_graph;
  std::map<int, Meaning> m_meanings;  // by the node of the definition
};

// Components from 0 to 1. Undefined unless there are three.
Dtk_RGB ColourOf(const std::vector<double>& components) {
  const auto isComponent = [](double value) { return value >= 0 && value <= 1; };
  // NaN fails both comparisons and leaves the colour undefined too. A value out of range beyond
  // the third also does so, though only three are used.
  if (components.size() < 3 || !std::ranges::all_of(components, isComponent)) return {};
  // The fraction is cut off, not rounded: 0.5 gives 127, and only 1 gives 255.
  const auto to255 = [&](size_t i) { return static_cast<int32_t>(components[i] * 255); };
  return {to255(0), to255(1), to255(2)};
}

// What isn't there, or isn't as it should be, keeps its default.
struct Attributes {
  int32_t dtkId = 0;
  std::optional<int32_t> number;  // of a face or an edge
  std::optional<int32_t> featureId, bodyReferenceId;
  Dtk_RGB colour;
  double translucency = -1;
};

std::optional<int32_t> FirstInteger(const Graph& graph, int valuesNode) {
  const std::vector<int32_t> integers = graph.GetIntArrayField(valuesNode, "values");
  return integers.empty() ? std::nullopt : std::optional(integers[0]);
}

// Where an owner has several attributes of one meaning, a later one overwrites what an earlier one
// gave. A mark whose values hold no integer then clears the earlier number or tag, whereas a
// translucency out of range leaves the earlier one as it was.
Attributes ReadAttributes(const Graph& graph, Definitions& definitions, int owner) {
  Attributes found;
  for (const int attribute : graph.CollectChain(owner, "attributes_features")) {
    const Meaning meaning = definitions.MeaningOf(attribute);
    if (meaning == Meaning::kNone) continue;
    const std::vector<int> fields = graph.GetNodeRefArrayField(attribute, "fields");
    // The cases below may take the first field without a test of their own.
    if (fields.empty()) continue;
    const std::vector<double> reals = graph.GetRealArrayField(fields.front(), "values");
    switch (meaning) {
      case Meaning::kNone:
        break;
      case Meaning::kDtkId:
        // The id counts only as a single field with a single value; otherwise it stays 0, which
        // AttachInfos never matches.
        if (fields.size() == 1 && graph.GetVariableCount(fields[0]) == 1)
          found.dtkId = FirstInteger(graph, fields[0]).value_or(0);
        break;
      case Meaning::kFaceMark:
        // The first field is the tag of the feature, so the number is taken from the second.
        if (fields.size() == 2) found.number = FirstInteger(graph, fields[1]);
        break;
      case Meaning::kEdgeMark:
        if (fields.size() >= 4) found.number = FirstInteger(graph, fields[3]);
        break;
      case Meaning::kFeatureMark:
        found.featureId = FirstInteger(graph, fields[0]);
        break;
      case Meaning::kBodyMark:
        found.bodyReferenceId = FirstInteger(graph, fields[0]);
        break;
      case Meaning::kColour:
        found.colour = ColourOf(reals);
        break;
      case Meaning::kTranslucency:
        if (!reals.empty() && reals[0] >= 0 && reals[0] <= 1) found.translucency = reals[0];
    }
  }
  return found;
}

// --- Geometry ---

SurfaceKind KindOfSurface(int nodeType) {
  // Other types of surface still give a face, of kind kOther, so no face is dropped for its
  // geometry.
  switch (nodeType) {
    case kXmtPlane:
      return SurfaceKind::kPlane;
    case kXmtCylinder:
      return SurfaceKind::kCylinder;
    case kXmtCone:
      return SurfaceKind::kCone;
    case kXmtSphere:
      return SurfaceKind::kSphere;
    case kXmtTorus:
      return SurfaceKind::kTorus;
    default:
      return SurfaceKind::kOther;
  }
}

CurveKind KindOfCurve(int nodeType) {
  switch (nodeType) {
    case kXmtLine:
      return CurveKind::kLine;
    case kXmtCircle:
      return CurveKind::kCircle;
    case kXmtEllipse:
      return CurveKind::kEllipse;
    default:
      return CurveKind::kOther;
  }
}

// --- Faces and edges ---

// Without a mark, a face or an edge has the number of its place.
Face AnalyseFace(const Graph& graph, Definitions& definitions, int node, int32_t place) {
  const Attributes attributes = ReadAttributes(graph, definitions, node);
  Face face;
  face.nodeId = graph.GetNodeId(node);
  face.dtkId = attributes.dtkId;
  face.kind = KindOfSurface(graph.GetNodeType(graph.GetNodeRefField(node, "surface")));
  // The place counts in the order of the chains, whereas AddNxAttributes numbers faces in the
  // order of the nodes. The number of a marked face may therefore differ from its position in the
  // body's list.
  face.faceNumber = attributes.number.value_or(place);
  face.colour = attributes.colour;
  face.translucency = attributes.translucency;
  return face;
}

Edge AnalyseEdge(const Graph& graph, Definitions& definitions, int node, int32_t place) {
  const Attributes attributes = ReadAttributes(graph, definitions, node);
  Edge edge;
  edge.nodeId = graph.GetNodeId(node);
  edge.dtkId = attributes.dtkId;
  edge.kind = KindOfCurve(graph.GetNodeType(CurveOfEdge(graph, node)));
  edge.edgeNumber = attributes.number.value_or(place);
  return edge;
}

}  // namespace

int CurveOfEdge(const Graph& graph, int edge) {
  const int curve = graph.GetNodeRefField(edge, "curve");
  // Only one level is taken off: if the basis curve is itself trimmed, that one is returned, and
  // KindOfCurve makes it kOther.
  return graph.GetNodeType(curve) == kXmtTrimmedCurve ? graph.GetNodeRefField(curve, "basis_curve")
                                                      : curve;
}

std::optional<Topology> FindTopology(const Graph& graph) {
  Topology found;
  int bodies = 0;
  // Runs by rising index, which is the order in which AddNxAttributes later numbers the faces.
  for (int node = 1; node < graph.GetNodeCount(); ++node) {
    switch (graph.GetNodeType(node)) {
      case kXmtBody:
        ++bodies;
        break;
      case kXmtFace:
        found.faces.push_back(node);
        break;
      case kXmtEdge:
        found.edges.push_back(node);
        break;
      case kXmtVertex:
        found.vertices.push_back(node);
        break;
      default:
        break;
    }
  }
  // The marks and the analysis address the body as node 1 without looking for it, so a single body
  // at another index is refused as well.
  const bool isBody = bodies == 1 && graph.GetNodeType(Topology::kBody) == kXmtBody;
  // Vertices alone are not enough, but edges without faces are.
  if (!isBody || (found.faces.empty() && found.edges.empty())) return std::nullopt;
  return found;
}

// Only makes sense after FindTopology has found nothing. It goes through the conditions in turn,
// and the last reason is what remains when none of the others holds, so a good body would get it
// too.
const char* WhyNoTopology(const Graph& graph) {
  if (graph.Status() == kXmtNoData) return "there are no transmit data";
  if (graph.Status() == kXmtUnknownSchema) return "the transmit data are of an unknown version";
  if (graph.Status() != kXmtRead) return "the transmit data are damaged";
  const size_t bodies = graph.CollectNodes(kXmtBody).size();
  if (bodies == 0) return "the transmit data hold no body";
  if (bodies > 1) return "the transmit data hold several bodies";
  if (graph.GetNodeType(Topology::kBody) != kXmtBody)
    return "the transmit data hold their body inside something else";
  return "the body has neither faces nor edges";
}

// Writes to the body only when both marks are found, so a false answer leaves it as it was.
bool ReadBodyMarks(const Graph& graph, Body& body) {
  Definitions definitions(graph);
  const auto reference = ReadAttributes(graph, definitions, Topology::kBody).bodyReferenceId;
  if (!reference) return false;
  for (const int group : graph.CollectChain(Topology::kBody, "attributes_features")) {
    // The chain holds attributes as well as features, and only a feature can be the group. The
    // first one with a readable feature mark is taken.
    if (graph.GetNodeType(group) != kXmtFeature) continue;
    const auto feature = ReadAttributes(graph, definitions, group).featureId;
    if (!feature) continue;
    body.groupNodeId = graph.GetNodeId(group);
    body.featureId = *feature;
    body.bodyReferenceId = *reference;
    return true;
  }
  return false;
}

// Appends to the lists of faces and edges, so the body must come with empty ones. If the data are
// to get new marks, that must happen before, or the old face numbers are read.
void AnalyseTransmitData(const Graph& graph, const Topology& topology, Body& body) {
  constexpr int kSolidBody = 1;
  const bool isSolid = graph.GetIntField(Topology::kBody, "body_type") == kSolidBody;
  // Each body type other than 1 is noted as a sheet.
  body.kind = isSolid ? BodyKind::kSolid : BodyKind::kSheet;
  body.box = FindBox(graph, topology);

  // One cache serves faces and edges, so a definition used by both is looked up once.
  Definitions definitions(graph);
  const std::vector<int> shells = ShellsOfBody(graph);
  body.faces.reserve(topology.faces.size());
  int32_t place = 0;
  InChainOrder(graph, topology.faces, ChainStarts(graph, shells, "face"), [&](int node) {
    body.faces.push_back(AnalyseFace(graph, definitions, node, ++place));
  });
  body.edges.reserve(topology.edges.size());
  // Edges have a count of their own, which starts at 1 again.
  place = 0;
  InChainOrder(graph, topology.edges, ChainStarts(graph, shells, "edge"), [&](int node) {
    body.edges.push_back(AnalyseEdge(graph, definitions, node, ++place));
  });
}

}  // namespace Dtk_Ugw::Parasolid::SAnalyse

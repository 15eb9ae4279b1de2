/*
 * Walks the nodes of written data body by body and turns each broken rule into a line of text in
 * that body's report. Topology comes first: regions lead to shells, shells to faces, and these to
 * loops, fins and edges, and on the way the checks gather the sets that later checks compare with
 * the body's own chains. Only when this leaves no fault are curves and surfaces evaluated, points
 * compared, and length, area and volume summed. The evaluation follows references without testing
 * them again, so it relies on the first half having passed. Lengths are in metres inside and in
 * millimetres in the report.
 */
#include "tests/xt/BodyRules.h"

#include <algorithm>
#include <cmath>
#include <ostream>
#include <set>

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "tests/xt/FaceMeasure.h"

namespace {

constexpr double kMillimetres = 1000;  // in a metre
constexpr int kFin = 17, kLoop = 15, kTrimmedCurve = 133, kSpCurve = 137, kOwnerRecord = 141;

// Holds the state of one check of one body. The sets and the report only grow by Run, so each body
// needs a new object, and the graph must outlive it.
class BodyCheck {
 public:
  // The resolution comes in millimetres and is kept in metres: 1e-5 becomes 1e-8.
  BodyCheck(const XMT_Lowlevel_Accessors& graph, int body, double resolution)
      : m_graph(graph), m_geometry(graph), m_body(body), m_resolution(resolution / kMillimetres) {}

  BodyReport Run() {
    m_report.node = m_body;
    // The type has to be known before the checks start, as many rules depend on it.
    m_report.type = m_graph.GetByteField(m_body, "body_type");
    // The order matters. CheckRegions finds the faces, CheckFace their loops and fins, CheckEdges
    // adds the fins without a loop, and CheckVertices needs them all. CheckGeometryChains then
    // compares what these have marked as used, and fills m_listed for CheckIds.
    CheckRegions();
    for (const int face : m_faces) CheckFace(face);
    CheckEdges();
    CheckVertices();
    CheckGeometryChains();
    CheckIds();
    m_report.counts = {m_faces.size(), m_loops.size(), m_edges.size(), m_vertices.size()};
    // The counts are set even for a body that fails here, but its measures stay 0.
    if (!m_report.faults.empty()) return m_report;
    m_report.holdsTogether = true;

    // Each edge and loop is evaluated on its own, so one with bad geometry doesn't keep the rest
    // from being checked.
    for (const int edge : m_edges) Evaluating([&] { CheckPointsOfEdge(edge); });
    for (const int loop : m_loops) Evaluating([&] { CheckVertexLoop(loop); });
    Measure();
    return m_report;
  }

 private:
  int Ref(int node, XMT_FieldName field) const { return m_graph.GetNodeRefField(node, field); }
  char Sense(int node) const { return static_cast<char>(m_graph.GetByteField(node, "sense")); }
  bool IsSolid(int region) const { return m_graph.GetByteField(region, "type") == 'S'; }
  int SurfaceOf(int fin) const { return Ref(Ref(Ref(fin, "loop"), "face"), "surface"); }
  // The fins round an edge, linked through "other". CheckFinsOfEdge tests whether the last leads
  // back to the first.
  std::vector<int> FinsOf(int edge) const {
    return FollowChain(m_graph, Ref(edge, "halfedge"), "other");
  }
  // A negative value counts as no tolerance, the same as 0.
  double Tolerance(int node) const {
    return std::max(m_graph.GetRealField(node, "tolerance"), 0.0);
  }

  // Notes a fault and goes on. A caller whose next step needs the condition must therefore test it
  // again and return, as CheckFinsOfEdge does.
  void Require(bool holds, int node, const std::string& otherwise) {
    if (holds) return;
    m_report.faults.push_back(m_graph.GetTypeName(m_graph.GetNodeType(node)) + " " +
                              std::to_string(node) + ": " + otherwise);
  }

  // Turns BadGeometry into a fault of the report. Other exceptions pass through, and faults noted
  // before the throw remain.
  template <class Step>
  void Evaluating(const Step& step) {
    try {
      step();
    } catch (const BadGeometry& fault) {
      m_report.faults.push_back(fault.what());
    }
  }

  // A chain that ends, whose members name the one before them where they have a field for it.
  std::vector<int> Chain(int first, XMT_FieldName next = "next", XMT_FieldName back = "previous") {
    const std::vector<int> chain = FollowChain(m_graph, first, next);
    // The first member must name 0 as the one before it: in a chain of 5 and 8, node 5 names 0 and
    // node 8 names 5.
    for (int before = 0; const int node : chain) {
      Require(m_graph.IsFieldMissing(node, back) || Ref(node, back) == before, node,
              "doesn't name the one before it");
      before = node;
    }
    // The last member must lead to 0, so a ring is a fault here. An empty chain is right only if
    // there was no first node.
    Require(chain.empty() ? first == 0 : Ref(chain.back(), next) == 0, first, "a broken chain");
    return chain;
  }

  // --- Regions, shells and faces ---

  void CheckRegions() {
    m_regions = Chain(Ref(m_body, "region"));
    m_report.regions = m_regions.size();
    // Measure relies on this too: it takes the first region for the space around the body.
    Require(!m_regions.empty() && !IsSolid(m_regions[0]), m_body, "no void region comes first");
    for (const int region : m_regions) {
      Require(Ref(region, "body") == m_body && Ref(region, "shell"), region, "lacks body or shell");
      for (const int shell : Chain(Ref(region, "shell"))) CheckShell(shell, region);
    }
    // The faces behind which a shell lies and those in front of which one lies are gathered from
    // separate chains. A face in only one of them makes the sets differ.
    Require(m_frontFaces == std::set(m_faces.begin(), m_faces.end()), m_body,
            "its faces aren't each in front of one shell and behind one");
    // A solid needs at least one solid region, and sheets and wires may have none. A general body
    // may have either.
    const auto solids = std::ranges::count_if(m_regions, [&](int r) { return IsSolid(r); });
    if (m_report.type != BodyReport::kGeneral)
      Require((solids > 0) == (m_report.type == BodyReport::kSolid), m_body,
              "regions belie its type");
  }

  void CheckShell(int shell, int region) {
    m_shells.push_back(shell);
    Require(Ref(shell, "region") == region, shell, "names another region");
    Require(Ref(shell, "face") || Ref(shell, "front_face") || Ref(shell, "edge") ||
                Ref(shell, "vertex"),
            shell, "is empty");
    for (const int face : Chain(Ref(shell, "face"))) {
      Require(Ref(face, "shell") == shell, face, "names another shell");
      m_faces.push_back(face);
    }
    for (const int face : Chain(Ref(shell, "front_face"), "next_front", "previous_front")) {
      Require(Ref(face, "front_shell") == shell, face, "names another front shell");
      m_frontFaces.insert(face);
    }
    // These are the edges that hang on a shell directly. CheckEdges appends those in the body's
    // own chain.
    std::ranges::copy(Chain(Ref(shell, "edge")), std::back_inserter(m_edges));
  }

  // 1 for a face that looks out of the material, 0 for one with the same on both sides.
  int Outwards(int face) const {
    // Material behind and void in front give 1 - 0 = 1. The other way round gives -1.
    return IsSolid(Ref(Ref(face, "shell"), "region")) -
           IsSolid(Ref(Ref(face, "front_shell"), "region"));
  }

  void CheckFace(int face) {
    Require(m_report.type != BodyReport::kSolid || Outwards(face) == 1, face, "bounds no material");
    Require(m_report.type != BodyReport::kWire, face, "lies in a wire");
    m_used.insert(Ref(face, "surface"));
    // Remembers the first loop in which each vertex was met. Meeting it again in that loop is
    // fine, in another one it is a fault.
    std::map<int, int> loopOfVertex;
    for (const int loop : Chain(Ref(face, "loop"))) {
      m_loops.push_back(loop);
      const std::vector<int> fins = FollowChain(m_graph, Ref(loop, "halfedge"), "forward");
      Require(m_graph.GetNodeType(loop) == kLoop && Ref(loop, "face") == face && !fins.empty(),
              loop, "is no loop of its face");
      for (const int fin : fins) {
        CheckFinOfLoop(fin, loop);
        if (const int vertex = Ref(fin, "vertex"))
          Require(loopOfVertex.try_emplace(vertex, loop).first->second == loop, face,
                  "two of its loops share a vertex");
      }
    }
  }

  void CheckFinOfLoop(int fin, int loop) {
    m_fins.insert(fin);
    Require(m_graph.GetNodeType(fin) == kFin && Ref(fin, "loop") == loop, fin,
            "names another loop");
    Require(Ref(Ref(fin, "forward"), "backward") == fin, fin, "the next one doesn't lead back");
    // A fin without an edge stands for a loop that is a single vertex: it follows itself and has
    // no partner. The checks below need an edge, hence the return.
    if (Ref(fin, "edge") == 0) {
      Require(Ref(fin, "forward") == fin && Ref(fin, "vertex") && !Ref(fin, "other"), fin,
              "has no edge, and is no loop of one vertex");
      return;
    }
    Require(std::ranges::count(FinsOf(Ref(fin, "edge")), fin) == 1, fin,
            "its edge doesn't hold it");
    // A fin's "vertex" is the one at its end, so its start has to be the end of the fin before it.
    Require(StartVertexOfFin(m_graph, fin) == Ref(Ref(fin, "backward"), "vertex"), fin,
            "doesn't start where the one before ends");
    // CheckEdges strikes out each edge that it finds in a chain. What is left over was used by a
    // face but never listed.
    m_edgesOfFaces.insert(Ref(fin, "edge"));
  }

  // --- Edges and vertices ---

  void CheckEdges() {
    std::ranges::copy(Chain(Ref(m_body, "edge")), std::back_inserter(m_edges));
    for (const int edge : m_edges) {
      m_edgesOfFaces.erase(edge);
      CheckFinsOfEdge(edge);
      CheckCurvesOfEdge(edge);
    }
    Require(m_edgesOfFaces.empty(), m_body, "its chain lacks an edge");
  }

  void CheckFinsOfEdge(int edge) {
    const std::vector<int> fins = FinsOf(edge);
    const bool isRing = fins.size() >= 2 && Ref(fins.back(), "other") == fins[0];
    Require(isRing, edge, "its fins are no ring");
    // Without this, an edge that has no fins would make fins[0] below read past the end.
    if (!isRing) return;
    Require(Sense(fins[0]) == '+', edge, "its first fin runs against it");
    Require(std::ranges::any_of(fins, [&](int fin) { return Sense(fin) == '-'; }), edge,
            "no fin runs against it");
    // Two fins are an edge between two faces or at a rim. Only in a general body may more faces
    // meet at one edge.
    Require(fins.size() == 2 || m_report.type == BodyReport::kGeneral, edge, "has too many fins");
    for (const int fin : fins) {
      Require(Ref(fin, "edge") == edge, fin, "names another edge");
      // The insertion succeeds only for a fin that no loop has brought in, and such a fin must
      // name no loop. One that names loop 40, though no walk round a loop reached it, is a fault.
      // The insertion also hands the fins without a loop to CheckVertices.
      Require(m_fins.insert(fin).second == (Ref(fin, "loop") == 0), fin,
              "its loop doesn't hold it");
      Require(Ref(fin, "loop") || m_report.type != BodyReport::kSolid, edge, "is a rim of a solid");
    }
  }

  // An edge is either exact, with one curve of its own and no tolerance, or tolerant, with a curve
  // on each fin that lies in a loop. Fins without a loop have none in either case.
  void CheckCurvesOfEdge(int edge) {
    const bool hasCurve = Ref(edge, "curve");
    Require(hasCurve == (Tolerance(edge) == 0), edge, "needs either a curve or a tolerance");
    m_used.insert(Ref(edge, "curve"));
    for (const int fin : FinsOf(edge)) {
      m_used.insert(Ref(fin, "curve"));
      Require((Ref(fin, "curve") != 0) == (!hasCurve && Ref(fin, "loop")), fin,
              "either the edge has a curve, or each fin of a loop");
      // This looks at the end of each fin. As fins run both ways along an edge, both of its
      // vertices are covered.
      Require(!Ref(fin, "vertex") || Tolerance(Ref(fin, "vertex")) >= Tolerance(edge), edge,
              "is more tolerant than its vertex");
    }
  }

  void CheckVertices() {
    // What the fins say about their vertices, to be compared with what the vertices say about
    // their fins.
    std::map<int, std::set<int>> finsAt;
    for (const int fin : m_fins) {
      if (const int vertex = Ref(fin, "vertex")) finsAt[vertex].insert(fin);
      Require(Ref(fin, "vertex") || !Ref(fin, "next_at_vx"), fin, "is in the chain of no vertex");
    }
    m_vertices = Chain(Ref(m_body, "vertex"));
    for (const int vertex : m_vertices) {
      m_used.insert(Ref(vertex, "point"));
      Require(PointOfVertex(m_graph, vertex).has_value(), vertex, "has no point");
      const std::vector<int> chain = Chain(Ref(vertex, "halfedge"), "next_at_vx");
      // Of the many fins of one edge, one may stand for the others.
      std::set<int> missing = finsAt[vertex];
      // Erasing fails for a fin that ends elsewhere, and also for one that the chain holds twice.
      for (const int fin : chain) Require(missing.erase(fin), vertex, "holds a foreign fin");
      for (const int fin : missing)
        Require(FinsOf(Ref(fin, "edge")).size() > 2, vertex, "its chain lacks a fin");
      finsAt.erase(vertex);
    }
    // Listed vertices were struck out above, so what remains is named by fins but isn't in the
    // body's chain.
    Require(finsAt.empty(), m_body, "its chain lacks a vertex");
  }

  // --- Geometry and ids ---

  std::vector<int> BuiltOn(int node) const {
    // A part that is referred to twice is listed twice. CheckOwners compares multisets, so it then
    // expects two owner records.
    std::vector<int> parts;
    for (const char* field : {"basis_curve", "surface", "section", "profile", "spine", "blend"})
      for (const int part : m_graph.GetNodeRefArrayField(node, std::string_view(field)))
        if (part) parts.push_back(part);
    return parts;
  }

  void CheckGeometryChains() {
    // Each kind has two chains, such as "surface" and "boundary_surface", and geometry may be in
    // either.
    for (const char* field : {"surface", "curve", "point", "mesh", "polyline"})
      for (const std::string& name : {std::string(field), "boundary_" + std::string(field)})
        for (const int node : Chain(Ref(m_body, name))) m_listed.insert(node);
    // Absent references were put in as 0, for instance the curve of a tolerant edge.
    m_used.erase(0);
    for (const int node : m_used)
      Require(m_listed.contains(node), node, "the body doesn't list it");

    std::map<int, std::multiset<int>> users;
    for (const int node : m_listed) {
      for (const int part : BuiltOn(node)) users[part].insert(node);
      if (m_graph.GetNodeType(node) != kSpCurve) continue;
      const int flat = Ref(node, "b_curve");
      Require(!m_listed.contains(flat) && !Ref(flat, "node_id") && !Ref(flat, "geometric_owner"),
              flat, "a curve in (u, v) has an id, an owner or a place in a chain");
    }
    // Gives geometry on which nothing is built an empty set of users, so that a stray owner record
    // on it is found as well.
    for (const int node : m_listed) users.try_emplace(node);
    for (const auto& [node, expected] : users) CheckOwners(node, expected);
  }

  // The owner records of a node form a ring, each with one user. A node without users needs no
  // ring: both sets are then empty.
  void CheckOwners(int node, const std::multiset<int>& users) {
    Require(m_listed.contains(node), node, "the body doesn't list it");
    std::multiset<int> named;
    for (const int record : FollowChain(m_graph, Ref(node, "geometric_owner"), "next")) {
      Require(m_graph.GetNodeType(record) == kOwnerRecord &&
                  Ref(record, "shared_geometry") == node &&
                  Ref(Ref(record, "next"), "previous") == record,
              node, "its owners are no ring");
      named.insert(Ref(record, "owner"));
    }
    Require(named == users, node, "its owners aren't those that are built on it");
  }

  void CheckIds() {
    // One set for all kinds of node, as an id may not recur anywhere in the body, not even between
    // a face and an attribute.
    std::set<int> ids;
    const std::vector<int> geometry(m_listed.begin(), m_listed.end());
    for (const auto& nodes :
         {m_regions, m_shells, m_faces, m_loops, m_edges, m_vertices, geometry}) {
      for (const int node : nodes) {
        std::vector<int> holders = FollowChain(m_graph, Ref(node, "attributes_features"), "next");
        // Only attributes are held to the rule for ids. Other nodes in this chain are passed over.
        std::erase_if(holders, [&](int n) { return m_graph.GetNodeType(n) != kXmtAttribute; });
        holders.push_back(node);
        for (const int holder : holders) {
          const int id = Ref(holder, "node_id");
          Require(id > 0 && id <= Ref(m_body, "highest_node_id") && ids.insert(id).second, holder,
                  "its id is missing, too high or used twice");
        }
      }
    }
  }

  // --- Points ---

  void RequireNear(double distance, double tolerance, int node, const std::string& what) {
    // The resolution is added to the tolerance, so exact geometry has some room. With 1e-8 m and
    // no tolerance, 5e-9 m passes, while 2e-8 m fails and is reported as 0.000020 mm.
    Require(distance <= tolerance + m_resolution, node,
            "is " + std::to_string(distance * kMillimetres) + " mm away from " + what);
  }

  void CheckOnSurface(const Dtk_pnt& point, double tolerance, int fin) {
    // A face without a surface, or with a mesh for one, has nothing here to measure the distance
    // to.
    const int surface = SurfaceOf(fin);
    if (surface && m_graph.GetNodeType(surface) != kXmtMeshSurface)
      RequireNear(m_geometry.Surface(surface).DistanceTo(point), tolerance, fin, "its surface");
  }

  void CheckEnds(int fin, const CurveStretch& stretch) {
    const double tolerance = Tolerance(Ref(fin, "edge"));
    // Along a forward fin the parameter must rise if the curve is positive and fall if it isn't.
    // Fins that run backwards are exempt.
    Require((stretch.to > stretch.from) == stretch.curve->isPositive || Sense(fin) == '-', fin,
            "its curve runs against it");
    for (const int end : {0, 1}) {
      const int vertex = end ? Ref(fin, "vertex") : StartVertexOfFin(m_graph, fin);
      // A closed edge may have no vertex, and then there is no end to compare.
      if (const auto point = PointOfVertex(m_graph, vertex))
        RequireNear((stretch.At(end) - *point).Norm(), Tolerance(vertex) + tolerance, fin,
                    "a vertex");
    }
    // The fin's own curve goes before that of the edge, which is only there if the edge is exact.
    const int curve = Ref(fin, "curve") ? Ref(fin, "curve") : Ref(Ref(fin, "edge"), "curve");
    if (m_graph.GetNodeType(curve) != kTrimmedCurve) return;
    // A trimmed curve states its end points besides its parameters, and the two must agree.
    for (const auto& [field, t] : {std::pair{"point_1", (*stretch.curve->trim)[0]},
                                   std::pair{"point_2", (*stretch.curve->trim)[1]}}) {
      const Dtk_pnt stated = m_geometry.Vector(curve, std::string_view(field));
      RequireNear((stretch.curve->At(t).point - stated).Norm(), tolerance, curve, field);
    }
  }

  void CheckPointsOfEdge(int edge) {
    std::optional<CurveStretch> first;
    for (const int fin : FinsOf(edge)) {
      // A fin without a loop has no curve on a tolerant edge.
      if (!Ref(fin, "curve") && !Ref(edge, "curve")) continue;
      const CurveStretch stretch = StretchOfFin(m_geometry, fin);
      CheckEnds(fin, stretch);
      Require(!Ref(fin, "curve") || stretch.curve->surface == SurfaceOf(fin) ||
                  m_graph.GetNodeType(SurfaceOf(fin)) == kXmtMeshSurface,
              fin, "its curve isn't one in the (u, v) of its face");
      // The first fin with a curve is the reference: its points are held against the surfaces and
      // curves of all the fins.
      if (!first) first = stretch;
      for (const double fraction : {0.11, 0.5, 0.77}) {
        const Dtk_pnt point = first->At(fraction);
        // Twice the tolerance, as the point is taken from one fin's curve and compared with the
        // geometry of another.
        CheckOnSurface(point, 2 * Tolerance(edge), fin);
        // Fins that share the curve of an exact edge would only be compared with themselves.
        if (stretch.curve == first->curve) continue;
        // The nearest point is looked up, since equal fractions of two different curves needn't be
        // at the same place.
        const Dtk_pnt beside = stretch.curve->At(stretch.curve->Project(point)).point;
        RequireNear((beside - point).Norm(), 2 * Tolerance(edge), fin, "the other fins");
      }
    }
    // Counted once for each edge, however many fins it has.
    if (first) m_report.length += kMillimetres * LengthOf(*first);
  }

  void CheckVertexLoop(int loop) {
    const int fin = Ref(loop, "halfedge"), vertex = Ref(fin, "vertex");
    // A missing point would have been a fault in CheckVertices, and Run would have ended before
    // this.
    if (!Ref(fin, "edge")) CheckOnSurface(*PointOfVertex(m_graph, vertex), Tolerance(vertex), fin);
  }

  void Measure() {
    Dtk_Box box;
    for (const int vertex : m_vertices) box.Merge(*PointOfVertex(m_graph, vertex));
    // A body without vertices, such as one with closed rims only, is measured from the origin.
    const Dtk_pnt middle = box.IsEmpty() ? Dtk_pnt() : box.Centre();
    std::map<int, double> volumeOfShell;
    for (const int face : m_faces) {
      Evaluating([&] {
        const FaceMeasure measure = MeasureFace(m_geometry, face, middle);
        m_report.area += measure.area * std::pow(kMillimetres, 2);
        // The weight is 1, 0 or -1, so a face with the same on both sides adds area but no volume.
        m_report.volume += Outwards(face) * measure.volume * std::pow(kMillimetres, 3);
        // Here the volume is without weight and still in cubic metres, as only its sign is used.
        volumeOfShell[Ref(face, "front_shell")] += measure.volume;
      });
    }
    // A face that couldn't be evaluated is missing from the sums, and their signs would then mean
    // nothing.
    if (m_report.type != BodyReport::kSolid || !m_report.faults.empty()) return;
    // The faces of a solid look out of the material. The shell towards the outer region thus
    // encloses a positive volume, while the faces round a hollow look into it and give a negative
    // one.
    for (const auto& [shell, volume] : volumeOfShell)
      Require((volume > 0) == (Ref(shell, "region") == m_regions[0]), shell,
              "is turned inside out");
  }

  const XMT_Lowlevel_Accessors& m_graph;
  WrittenGeometry m_geometry;
  int m_body;
  double m_resolution;
  BodyReport m_report;
  std::vector<int> m_regions, m_shells, m_faces, m_loops, m_edges, m_vertices;
  std::set<int> m_frontFaces, m_edgesOfFaces, m_fins;
  std::set<int> m_used, m_listed;  // geometry: under topology, and in the body's chains
};

}  // namespace

std::ostream& operator<<(std::ostream& stream, const BodyCounts& counts) {
  return stream << counts.faces << " faces, " << counts.loops << " loops, " << counts.edges
                << " edges, " << counts.vertices << " vertices";
}

std::vector<BodyReport> CheckBodies(std::span<const std::byte> data, double resolution) {
  // The temporary graph lives until the call returns, and the reports hold only text and numbers,
  // nothing that refers to it.
  return CheckBodies(XMT_Lowlevel_Accessors(data), resolution);
}

std::vector<BodyReport> CheckBodies(const XMT_Lowlevel_Accessors& graph, double resolution) {
  std::vector<BodyReport> reports;
  if (graph.Status() != kXmtRead)
    reports.emplace_back().faults = {"unreadable: " + std::to_string(graph.Status())};
  for (const int body : graph.CollectNodes(kXmtBody))
    reports.push_back(BodyCheck(graph, body, resolution).Run());
  return reports;
}

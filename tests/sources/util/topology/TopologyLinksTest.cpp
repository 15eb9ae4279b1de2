// The links between the parts of a body after any sequence of changes.
#include <gtest/gtest.h>

#include <random>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/entities/Dtk_Info.h"
#include "tests/sources/util/topology/TestBodies.h"

namespace {

// Ids in order, to compare lists whose order doesn't matter.
std::vector<Dtk_ID> Sorted(std::vector<Dtk_ID> ids) {
  std::sort(ids.begin(), ids.end());
  return ids;
}

template <class IdAt>
std::vector<Dtk_ID> Ids(size_t count, IdAt idAt) {
  std::vector<Dtk_ID> ids;
  for (size_t i = 0; i < count; ++i) ids.push_back(idAt(i));
  return ids;
}

// What the links should be: plain lists.
class LinkModel {
 public:
  LinkModel() {
    for (size_t i = 0; i < 5; ++i) {
      m_edges.push_back(Dtk_Edge::Create(m_body));
      m_loops.push_back(Dtk_Loop::Create(m_body));
      m_shells.push_back(Dtk_Shell::Create(m_body));
    }
    for (size_t i = 0; i < 12; ++i) {
      m_coedges.push_back(Dtk_Coedge::Create(m_body));
      m_faces.push_back(Dtk_Face::Create(m_body));
    }
  }

  void MoveCoedge(size_t coedge, size_t edge) {
    EXPECT_EQ(m_coedges[coedge]->SetEdge(m_edges[edge]), dtkNoError);
    m_edgeOf[coedge] = edge;
  }
  void ToggleInLoop(size_t coedge, size_t loop, bool isForward) {
    std::vector<Use>& uses = m_uses[loop];
    const Dtk_ID id = m_coedges[coedge]->GetID();
    const auto known =
        std::find_if(uses.begin(), uses.end(), [&](const Use& use) { return use.first == id; });
    if (known == uses.end()) {
      m_loops[loop]->AddCoedge(m_coedges[coedge], OrientationOf(isForward));
      uses.push_back({id, isForward});
    } else {
      EXPECT_EQ(m_loops[loop]->RemoveCoedge(m_coedges[coedge]), dtkNoError);
      uses.erase(known);
    }
  }
  void ToggleInShell(size_t face, size_t shell, bool isForward) {
    std::map<Dtk_ID, bool>& sides = m_sides[shell];
    const Dtk_ID id = m_faces[face]->GetID();
    if (sides.erase(id) > 0) {
      EXPECT_EQ(m_shells[shell]->RemoveFace(m_faces[face]), dtkNoError);
    } else {
      m_shells[shell]->AddFace(m_faces[face], OrientationOf(isForward));
      sides[id] = isForward;
    }
  }

  void Check() {
    for (size_t e = 0; e < m_edges.size(); ++e) {
      std::vector<Dtk_ID> expected;
      for (const auto& [coedge, edge] : m_edgeOf)
        if (edge == e) expected.push_back(m_coedges[coedge]->GetID());
      const auto idAt = [&](size_t i) { return *m_edges[e]->GetCoedgeId(i); };
      EXPECT_EQ(Sorted(Ids(m_edges[e]->GetNumCoedges(), idAt)), Sorted(expected));
    }
    for (size_t l = 0; l < m_loops.size(); ++l) {
      ASSERT_EQ(m_loops[l]->GetNumCoedges(), m_uses[l].size());
      for (size_t i = 0; i < m_uses[l].size(); ++i) {
        const Dtk_OrientedCoedge use = *m_loops[l]->GetCoedge(i);
        EXPECT_EQ(Use(use.coedge->GetID(), IsForward(use.orientation)), m_uses[l][i]);
      }
    }
    std::map<Dtk_ID, std::vector<Dtk_ID>> shellsOf;
    for (size_t s = 0; s < m_shells.size(); ++s) {
      std::map<Dtk_ID, bool> sides;
      for (size_t i = 0; i < m_shells[s]->GetNumFaces(); ++i) {
        const Dtk_OrientedFace face = *m_shells[s]->GetFace(i);
        sides[face.face->GetID()] = IsForward(face.orientation);
        shellsOf[face.face->GetID()].push_back(m_shells[s]->GetID());
      }
      EXPECT_EQ(sides, m_sides[s]);
    }
    for (const Dtk_FacePtr& face : m_faces) {
      const auto idAt = [&](size_t i) { return face->GetShell(i).value->GetID(); };
      EXPECT_EQ(Sorted(Ids(face->GetNumShells(), idAt)), Sorted(shellsOf[face->GetID()]));
    }
  }

 private:
  using Use = std::pair<Dtk_ID, bool>;

  Dtk_BodyPtr m_body = Dtk_Body::Create();
  std::vector<Dtk_EdgePtr> m_edges;
  std::vector<Dtk_LoopPtr> m_loops;
  std::vector<Dtk_ShellPtr> m_shells;
  std::vector<Dtk_CoedgePtr> m_coedges;
  std::vector<Dtk_FacePtr> m_faces;
  std::map<size_t, size_t> m_edgeOf;                 // of each coedge
  std::map<size_t, std::vector<Use>> m_uses;         // in each loop
  std::map<size_t, std::map<Dtk_ID, bool>> m_sides;  // of the faces in each shell
};

TEST(TopologyLinks, AgreeWithPlainListsAfterRandomChanges) {
  LinkModel model;
  std::minstd_rand random(8);
  const auto below = [&](size_t end) { return random() % end; };
  for (int i = 0; i < 100'000; ++i) {
    switch (below(3)) {
      case 0:
        model.MoveCoedge(below(12), below(5));
        break;
      case 1:
        model.ToggleInLoop(below(12), below(5), below(2) == 0);
        break;
      default:
        model.ToggleInShell(below(12), below(5), below(2) == 0);
    }
    if (i % 1000 == 0) model.Check();
    if (testing::Test::HasFailure()) FAIL() << "after step " << i;
  }
  model.Check();
}

TEST(TopologyLinks, ShellCountsFacesAndWires) {
  using Which = Dtk_Shell::Which;
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body, 2, 3);
  for (const Which which :
       {Which::kFaces, Which::kWires, Which::kWires, Which::kFaces, Which::kWires})
    shell->AddFace(Dtk_Face::Create(body), Dtk_Orientation::kReversed, which);
  const struct {
    Which which;
    std::vector<Dtk_ID> ids;
  } cases[] = {{Which::kAll, {2, 5, 3, 4, 6}}, {Which::kFaces, {2, 5}}, {Which::kWires, {3, 4, 6}}};
  for (const auto& c : cases) {
    const auto idAt = [&](size_t i) { return shell->GetFaceId(i, c.which)->id; };
    EXPECT_EQ(Ids(shell->GetNumFaces(c.which), idAt), c.ids);
    EXPECT_EQ(shell->GetFace(c.ids.size(), c.which).status, dtkErrorOutOfRange);
  }
  EXPECT_EQ(shell->GetFace(1, Which::kAll)->orientation, Dtk_Orientation::kReversed);
  EXPECT_EQ(shell->GetFace(2, Which::kAll)->orientation, Dtk_Orientation::kUnset);
}

TEST(TopologyLinks, NonManifoldUseIsNoted) {
  const Dtk_BodyPtr body = MakeBlock({1, 1, 1});
  const Dtk_EdgePtr edge = body->GetEntities<Dtk_Edge>()[0];
  const Dtk_ShellPtr wires = Dtk_Shell::Create(body);
  EXPECT_NE(body->GetTopologyStatus(), dtkWarningNonManifoldTopology);
  EXPECT_EQ(wires->AddWireEdges({edge}), dtkNoError);
  EXPECT_EQ(body->GetTopologyStatus(), dtkWarningNonManifoldTopology);

  const Dtk_FacePtr face = body->GetEntities<Dtk_Face>()[0];
  const Dtk_CoedgePtr coedge = Dtk_Coedge::Create(body);
  face->GetLoop(0).value->AddCoedge(coedge, Dtk_Orientation::kForward);
  coedge->SetEdge(edge);
  EXPECT_EQ(face->GetTopologyStatus(), dtkWarningNonManifoldTopology);

  face->AddOuterLoop(Dtk_Loop::Create(body));
  EXPECT_EQ(face->GetTopologyStatus(), dtkTopologyFaceAsSeveralOuter);
  EXPECT_EQ(body->GetTopologyStatus(), dtkTopologyFaceAsSeveralOuter);
}

TEST(TopologyLinks, VertexTakesTheEdgesOfAnother) {
  const Dtk_BodyPtr body = MakeBlock({1, 1, 1});
  const Dtk_VertexPtr kept = body->GetEntities<Dtk_Vertex>()[0];
  const Dtk_VertexPtr dropped = body->GetEntities<Dtk_Vertex>()[1];
  const Dtk_ID id = dropped->GetID();
  EXPECT_EQ(body->ReplaceVertex(kept, dropped), dtkNoError);
  EXPECT_EQ(body->GetEntityById(id), nullptr);
  EXPECT_EQ(body->GetNumEntities(DTK_TYPE_VERTEX), 7);
  size_t rings = 0;
  for (const Dtk_EdgePtr& edge : body->GetEntities<Dtk_Edge>()) {
    ASSERT_TRUE(edge->GetStartVertex() && edge->GetEndVertex());
    if (*edge->GetStartVertex() == *edge->GetEndVertex()) ++rings;
  }
  EXPECT_EQ(rings, 1);
}

TEST(TopologyLinks, EdgeTrimsItsCurveToItsVertices) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_EdgePtr edge = Dtk_Edge::Create(body);
  edge->SetCurve(Dtk_Line::Create({0, 0, 0}, {10, 0, 0}));
  const auto vertexAt = [&](double x) {
    const Dtk_VertexPtr vertex = Dtk_Vertex::Create(body);
    vertex->SetPoint(Dtk_Point::Create(x, 0, 0));
    return vertex;
  };
  edge->SetStartVertex(vertexAt(2));
  EXPECT_EQ(edge->GetCurve()->EndPoint(), (Dtk_pnt{10, 0, 0}));
  edge->SetEndVertex(vertexAt(5));
  EXPECT_EQ(edge->GetCurve(Dtk_Edge::Trim::kAsStored)->EndPoint(), (Dtk_pnt{10, 0, 0}));
  EXPECT_EQ(edge->GetCurve()->StartPoint(), (Dtk_pnt{2, 0, 0}));
  EXPECT_EQ(edge->GetCurve(Dtk_Edge::Trim::kAsStored)->EndPoint(), (Dtk_pnt{5, 0, 0}));
}

TEST(TopologyLinks, RoundedVerticesDontSendAnEdgeTheOtherWayRoundItsCircle) {
  const auto rounded = [](const Dtk_pnt& point) {
    const auto toSixDigits = [](double x) { return std::round(1e6 * x) / 1e6; };
    return Dtk_Point::Create(toSixDigits(point.x), toSixDigits(point.y), 0);
  };
  const Dtk_Range trims[] = {{0, 1.1}, {1.1, 0},         {5, 0.3},
                             {6, 7.5}, {1e-8, 6.283185}, {6.28, 1e-8}};
  for (const Dtk_Range& trim : trims) {
    SCOPED_TRACE(trim.start);
    const Dtk_BodyPtr body = Dtk_Body::Create();
    const Dtk_EdgePtr edge = Dtk_Edge::Create(body);
    const auto circle = Dtk_Ellipse::CreateCircle({{0, 0, 0}, {0, 0, 1}, {1, 0, 0}}, 10);
    circle->TrimByParameters(trim.start, trim.end);
    edge->SetCurve(circle);
    const Dtk_VertexPtr start = Dtk_Vertex::Create(body), end = Dtk_Vertex::Create(body);
    start->SetPoint(rounded(circle->StartPoint()));
    end->SetPoint(rounded(circle->EndPoint()));
    edge->SetStartVertex(start);
    edge->SetEndVertex(end);
    EXPECT_NEAR(edge->GetCurve()->GetLength(), 10 * std::abs(trim.Length()), 1e-3);
  }
}

TEST(TopologyLinks, FaceBoundsItsSurfaceToItsBox) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_FacePtr face = Dtk_Face::Create(body);
  EXPECT_EQ(face->GetDomain().status, dtkErrorTopologyUnread);
  EXPECT_EQ(face->GetDomain().value, Dtk_Domain());
  const Dtk_SurfacePtr plane = Dtk_PlaneSurface::Create({{0, 0, 0}, {0, 0, 1}}, {1, 0, 0});
  const Dtk_Domain large{0, 5, 0, 5}, small{0, 1, 0, 2};
  plane->TrimByDomain(large);
  face->SetSurface(plane);
  EXPECT_EQ(face->GetDomain().status, dtkErrorTopologyUnread);
  EXPECT_EQ(face->GetDomain().value, large);
  face->SetDomain(small);
  EXPECT_EQ(face->GetSurface(Dtk_Face::Bounds::kAsStored)->GetDomain(), large);
  EXPECT_EQ(face->GetSurface()->GetDomain(), small);
}

TEST(TopologyLinks, PointWithoutAttributesTakesThoseOfItsVertex) {
  const Dtk_VertexPtr vertex = Dtk_Vertex::Create(Dtk_Body::Create());
  const Dtk_PointPtr point = Dtk_Point::Create(1, 2, 3);
  vertex->SetPoint(point);
  vertex->SetName("vertex");
  EXPECT_EQ(vertex->GetPoint()->GetName(), "vertex");
  point->SetInfo(Dtk_Info::Create());
  point->SetName("point");
  EXPECT_EQ(vertex->GetPoint()->GetName(), "point");
}

}  // namespace

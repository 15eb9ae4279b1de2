/*
 * Checks how a body keeps its entities and their links: numbering, status, refusal of foreign
 * entities, copying, resetting and lookup. Each test builds its own bodies, either a whole block
 * or an empty body that is filled step by step, so no state passes between tests. Entities get
 * their ids from the body they are created in, and the links between them are followed through
 * that body. Many tests therefore look at what an entity still answers once its body has changed,
 * been reset or gone. One test measures time, to show that building and walking a body stay
 * roughly proportional to its size.
 */
#include "sources/util/topology/Dtk_Body.h"

#include <gtest/gtest.h>

#include <ctime>

#include "sources/util/entities/Dtk_Info.h"
#include "tests/sources/util/topology/TestBodies.h"

namespace {

TEST(Dtk_Body, BlockIsAClosedSolid) {
  const Dtk_BodyPtr body = MakeBlock({1, 2, 3});
  const size_t vertices = body->GetNumEntities(DTK_TYPE_VERTEX);
  const size_t edges = body->GetNumEntities(DTK_TYPE_EDGE);
  const size_t faces = body->GetNumEntities(DTK_TYPE_FACE);
  EXPECT_EQ(vertices, 8);
  EXPECT_EQ(edges, 12);
  // Euler's formula, 8 - 12 + 6 = 2, which also fixes the number of faces. The unsigned difference
  // wraps below zero, but adding the faces brings it back.
  EXPECT_EQ(vertices - edges + faces, 2);
  EXPECT_EQ(body->GetNumEntities(DTK_TYPE_COEDGE), 24);
  EXPECT_EQ(body->GetBodyStatus(), dtkTopologyBodyIsClosed);
  EXPECT_TRUE(body->HasFaces());
  EXPECT_FALSE(body->HasWires());

  // What closed means edge by edge: two coedges that run in opposite directions and belong to
  // different faces. That makes 12 * 2 = 24 coedges, or four for each of six faces.
  for (const Dtk_EdgePtr& edge : body->GetEntities<Dtk_Edge>()) {
    ASSERT_EQ(edge->GetNumCoedges(), 2);
    const Dtk_CoedgePtr first = *edge->GetCoedge(0), second = *edge->GetCoedge(1);
    EXPECT_NE(first->GetOrientation(), second->GetOrientation());
    EXPECT_EQ(*first->GetOtherCoedge(0), second);
    EXPECT_NE(*first->GetFace(), *second->GetFace());
  }
}

TEST(Dtk_Body, StatusTellsWhatItsShellsAre) {
  constexpr int kOpen = dtkTopologyBodyIsOpen, kClosed = dtkTopologyBodyIsClosed,
                kBoth = dtkTopologyBodyHasClosedandOpenShell;
  using AddShell = int (*)(Dtk_Body&, const Dtk_ShellPtr&);
  const AddShell addOpen = [](Dtk_Body& body, const Dtk_ShellPtr& shell) {
    return body.AddOpenShell(shell);
  };
  const AddShell addWire = [](Dtk_Body& body, const Dtk_ShellPtr& shell) {
    return body.AddWireShell(shell);
  };
  const AddShell addInner = [](Dtk_Body& body, const Dtk_ShellPtr& shell) {
    return body.AddClosedShell(shell, Dtk_Mark::kNo, Dtk_Mark::kYes);
  };
  const AddShell addOuter = [](Dtk_Body& body, const Dtk_ShellPtr& shell) {
    return body.AddClosedShell(shell, Dtk_Mark::kYes, Dtk_Mark::kYes);
  };
  // A row gives the status after adding one kind of shell, by the status before it. An open shell
  // turns a closed body into one with both kinds, but a wire leaves it closed. Both closed shells
  // have equal rows, so being inner or outer does not count here.
  const struct {
    const char* name;
    AddShell add;
    int inNew, inOpen, inClosed, inBoth, inSeveralOpen;
  } cases[] = {
      {"open", addOpen, kOpen, kOpen, kBoth, kBoth, kOpen},
      {"wire", addWire, kOpen, kOpen, kClosed, kBoth, kOpen},
      {"inner", addInner, kClosed, kBoth, kClosed, kBoth, kClosed},
      {"outer", addOuter, kClosed, kBoth, kClosed, kBoth, kClosed},
  };
  for (const auto& c : cases) {
    const std::pair<int, int> statuses[] = {{dtkErrorUnspecified, c.inNew},
                                            {kOpen, c.inOpen},
                                            {kClosed, c.inClosed},
                                            {kBoth, c.inBoth},
                                            {dtkTopologyBodyHasSeveralOpenShell, c.inSeveralOpen}};
    for (const auto& [before, after] : statuses) {
      const Dtk_BodyPtr body = Dtk_Body::Create();
      // The status is set directly, so the outcome depends on this value and the added shell, not
      // on shells that are already there.
      body->SetBodyStatus(before);
      EXPECT_EQ(c.add(*body, Dtk_Shell::Create(body)), dtkNoError);
      EXPECT_EQ(body->GetBodyStatus(), after) << c.name << " shell in a body of status " << before;
    }
  }
}

TEST(Dtk_Body, VolumeReportsASecondOuterShellButTakesIt) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_VolumePtr volume = Dtk_Volume::Create(body);
  EXPECT_EQ(volume->AddOuterShell(Dtk_Shell::Create(body)), dtkNoError);
  // The error is only a report: the shell has been added all the same, as the count of 2 shows. A
  // caller must not take this code to mean that nothing changed.
  EXPECT_EQ(volume->AddOuterShell(Dtk_Shell::Create(body)), dtkErrorOnlyOneOuterSupported);
  EXPECT_EQ(volume->GetNumShells(), 2);
}

TEST(Dtk_Body, IdsFollowEachOtherAndHiddenLumpsStayHidden) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  const Dtk_CurvePtr line = Dtk_Line::Create({0, 0, 0}, {1, 0, 0});
  // One call makes the whole chain: a face, its loop, and then a coedge and an edge for each
  // curve. The shell has the id 1, so the face gets 2, the loop 3, the coedges 4, 6, 8 and the
  // edges 5, 7, 9.
  shell->AddWire({line, line, line});
  EXPECT_EQ(shell->GetID(), 1);
  const Dtk_TypeId types[] = {DTK_TYPE_FACE,   DTK_TYPE_LOOP, DTK_TYPE_COEDGE, DTK_TYPE_EDGE,
                              DTK_TYPE_COEDGE, DTK_TYPE_EDGE, DTK_TYPE_COEDGE, DTK_TYPE_EDGE};
  // Must hold before the loop goes on, as its ids from 2 to 9 are looked up in a table of eight
  // types.
  ASSERT_EQ(body->GetLastId(), 9);
  for (Dtk_ID id = 2; id <= 9; ++id)
    EXPECT_EQ(body->GetEntityById(id)->GetType(), types[id - 2]) << id;
  EXPECT_EQ(body->GetEntityById(kNoEntity), nullptr);
  EXPECT_EQ(body->GetEntityById(10), nullptr);

  EXPECT_EQ(body->AddWireShell(shell), dtkNoError);
  // A wire shell shows up as an open shell but not as a lump. The closed shell added later
  // therefore gets the lump index 0, although the wire came first.
  EXPECT_EQ(body->GetNumLumps(), 0);
  EXPECT_EQ(body->GetLump(0).status, dtkErrorUnspecified);
  ASSERT_EQ(body->GetNumOpenShells(), 1);
  EXPECT_EQ(*body->GetOpenShell(0), shell);

  const Dtk_ShellPtr solid = Dtk_Shell::Create(body);
  body->AddClosedShell(solid, Dtk_Mark::kYes, Dtk_Mark::kYes);
  ASSERT_EQ(body->GetNumLumps(), 1);
  EXPECT_EQ(*solid->GetVolume().value->GetLump(), *body->GetLump(0));
}

TEST(Dtk_Body, EntitiesOfAnotherBodyAreRefused) {
  // Both blocks are built alike, so the same ids exist in each. A check that looked at the id
  // alone would take the wrong body's entity for its own.
  const Dtk_BodyPtr body = MakeBlock({1, 1, 1}), other = MakeBlock({1, 1, 1});
  // The type is passed as an empty value, because a lambda's template argument is awkward to name
  // in a call.
  const auto of = [](const Dtk_BodyPtr& owner, auto type) {
    return owner->GetEntities<typename decltype(type)::type>()[0];
  };
  const Dtk_FacePtr face = of(body, std::type_identity<Dtk_Face>());
  const Dtk_LoopPtr loop = of(body, std::type_identity<Dtk_Loop>());
  const Dtk_CoedgePtr coedge = of(body, std::type_identity<Dtk_Coedge>());
  const Dtk_EdgePtr edge = of(body, std::type_identity<Dtk_Edge>());
  const Dtk_ShellPtr shell = of(body, std::type_identity<Dtk_Shell>());
  const Dtk_FacePtr otherFace = of(other, std::type_identity<Dtk_Face>());
  const Dtk_LoopPtr otherLoop = of(other, std::type_identity<Dtk_Loop>());
  const Dtk_CoedgePtr otherCoedge = of(other, std::type_identity<Dtk_Coedge>());
  const Dtk_EdgePtr otherEdge = of(other, std::type_identity<Dtk_Edge>());
  const Dtk_ShellPtr otherShell = of(other, std::type_identity<Dtk_Shell>());
  const Dtk_VertexPtr otherVertex = of(other, std::type_identity<Dtk_Vertex>());
  const Dtk_LoopPtr loopOfOther = otherCoedge->GetLoop();

  // The calls run from top to bottom, and each must fail. Two are special: AddWireEdges gets one
  // good edge beside the foreign one, and AddCoedgeId gets an id that the body knows but that
  // belongs to an edge.
  const int results[] = {
      body->AddOpenShell(otherShell),
      body->AddWireShell(otherShell),
      shell->AddFace(otherFace, Dtk_Orientation::kForward),
      shell->SetFace(0, {otherFace, Dtk_Orientation::kForward}),
      shell->AddWireEdges({edge, otherEdge}),
      shell->AddWireVertices({otherVertex}),
      face->AddOuterLoop(otherLoop),
      face->AddVertexLoop(otherVertex),
      face->AddShell(otherShell),
      loop->AddCoedge(otherCoedge, Dtk_Orientation::kForward),
      loop->FindCoedge(otherCoedge).status,
      loop->SetVertex(otherVertex),
      coedge->SetEdge(otherEdge),
      edge->SetStartVertex(otherVertex),
      edge->AddCoedgeId(edge->GetID()),
      edge->AddCoedge(otherCoedge),
      body->ReplaceVertex(otherVertex, *edge->GetStartVertex()),
  };
  for (size_t i = 0; i < std::size(results); ++i)
    EXPECT_EQ(results[i], dtkTopologyInvalidId) << "call " << i;
  // The refused calls must leave no half-made links: the foreign coedge keeps its loop, and the
  // shell its six faces.
  EXPECT_EQ(otherCoedge->GetLoop(), loopOfOther);
  EXPECT_EQ(shell->GetNumFaces(Dtk_Shell::Which::kAll), 6);
  EXPECT_EQ(body->AddEntity(otherFace), kNoEntity);
  // Adding an entity that is already there gives back its id instead of a second entry.
  EXPECT_EQ(body->AddEntity(face), face->GetID());
}

TEST(Dtk_Body, CopyHasTheSameIdsAndItsOwnGeometry) {
  const Dtk_BodyPtr body = MakeBlock({1, 2, 3});
  const Dtk_BodyPtr copy = Dtk_BodyPtr::DynamicCastFrom(body->Clone());
  ASSERT_EQ(copy->GetLastId(), body->GetLastId());
  EXPECT_EQ(copy->GetNumLumps(), 1);
  EXPECT_EQ(copy->GetBodyStatus(), dtkTopologyBodyIsClosed);
  // Ids start at 1 and have no gaps in a new block. Each copied entity must point to the copy,
  // since a pointer left on the original would follow the wrong body's links.
  for (Dtk_ID id = 1; id <= body->GetLastId(); ++id) {
    const Dtk_TopologicalEntityPtr entity = copy->GetEntityById(id);
    EXPECT_EQ(entity->GetType(), body->GetEntityById(id)->GetType());
    EXPECT_EQ(entity->GetID(), id);
    EXPECT_EQ(entity->Body(), copy.get());
  }
  const Dtk_EdgePtr edge = body->GetEntities<Dtk_Edge>()[0];
  const Dtk_EdgePtr edgeOfCopy = copy->GetEntities<Dtk_Edge>()[0];
  const Dtk_pnt end = edge->GetCurve()->EndPoint();
  // Changes the copy's curve and vertex and looks at the original. Geometry shared between the two
  // would show up here as a moved end.
  edgeOfCopy->GetCurve()->Reverse();
  EXPECT_EQ(edge->GetCurve()->EndPoint(), end);
  edgeOfCopy->GetEndVertex().value->GetPoint()->SetPoint({9, 9, 9});
  EXPECT_EQ(edge->GetEndVertex().value->GetPoint()->GetPoint(), end);
}

TEST(Dtk_Body, EntitiesOutliveTheirBody) {
  Dtk_BodyPtr body = MakeBlock({1, 1, 1});
  const Dtk_CoedgePtr coedge = body->GetEntities<Dtk_Coedge>()[0];
  const Dtk_VertexPtr dropped = body->GetEntities<Dtk_Vertex>()[0];
  // This vertex is replaced before the body goes, so an entity that is no longer in use is covered
  // as well.
  body->ReplaceVertex(body->GetEntities<Dtk_Vertex>()[1], dropped);
  const Dtk_ShellPtr shell = *body->GetLumps()[0]->GetVolume(0).value->GetShell(0);
  // Lets go of the body while its entities are still held. They must then answer with null or an
  // error, and not reach through a pointer to the destroyed body.
  body = nullptr;
  EXPECT_EQ(coedge->GetBody(), nullptr);
  EXPECT_EQ(coedge->GetEdge().status, dtkErrorUnspecified);
  EXPECT_EQ(dropped->GetEdge(0).value, nullptr);
  EXPECT_EQ(shell->GetFace(0).value.face, nullptr);
}

TEST(Dtk_Body, ResetLeavesNoLinks) {
  const Dtk_BodyPtr body = MakeBlock({1, 1, 1});
  const Dtk_ShellPtr shell = body->GetEntities<Dtk_Shell>()[0];
  // Fetched first, because the shell forgets its faces when it is reset.
  const Dtk_FacePtr face = shell->GetFace(0)->face;
  shell->Reset();
  EXPECT_EQ(shell->GetBody(), nullptr);
  EXPECT_FALSE(shell->IsClosed());
  // A shell that has been reset can be used again once it has a body. A count of 1 rather than 7
  // shows that the six old faces are gone.
  shell->SetBody(body.get());
  shell->AddFace(face, Dtk_Orientation::kReversed);
  EXPECT_EQ(shell->GetNumFaces(), 1);
  EXPECT_EQ(shell->GetFace(0)->orientation, Dtk_Orientation::kReversed);

  body->Reset();
  EXPECT_EQ(face->GetBody(), nullptr);
  EXPECT_EQ(body->GetNumEntities(DTK_TYPE_FACE) + body->GetNumLumps(), 0);
  EXPECT_EQ(body->GetBodyStatus(), dtkErrorUnspecified);
  // The numbering starts again from 1 after a reset, so ids noted earlier may come to mean other
  // entities.
  EXPECT_EQ(Dtk_Face::Create(body)->GetID(), 1);
}

TEST(Dtk_Body, FindsWhatHasAnAttributeSetWithAnId) {
  const Dtk_BodyPtr body = MakeBlock({1, 1, 1});
  const Dtk_FacePtr face = body->GetEntities<Dtk_Face>()[3];
  const Dtk_CurvePtr curve = body->GetEntities<Dtk_Edge>()[2]->GetCurve();
  // This id belongs to the attributes and is separate from the entity's own id. The search covers
  // topology and geometry alike, so one number finds a face and a curve.
  face->EditInfo().SetId(77);
  curve->EditInfo().SetId(77);
  EXPECT_EQ(body->FindEntitiesByInfoId(77).Count(), 2);
  EXPECT_TRUE(body->FindEntitiesByInfoId(78).IsEmpty());
  face->EditInfo().SetId(1);
  EXPECT_EQ(body->FindEntityByInfoId(77), curve);
}

// A strip of faces, built and then walked from lump to vertex. In seconds.
double TimeOfStrip(size_t faces) {
  // The points come in pairs, 2i below and 2i + 1 above, at x = i. Face i uses 2i, 2i + 2, 2i + 3,
  // 2i + 1, so its right side is the left side of the next face.
  std::vector<Dtk_pnt> points;
  for (size_t i = 0; i <= faces; ++i) {
    points.push_back({static_cast<double>(i), 0, 0});
    points.push_back({static_cast<double>(i), 1, 0});
  }
  // The points are ready before the clock starts, so their making does not count. It measures
  // processor time, which waiting for other programs hardly affects.
  const std::clock_t start = std::clock();
  PlaneBodyBuilder builder(points);
  for (size_t i = 0; i < faces; ++i) builder.AddFace({2 * i, 2 * i + 2, 2 * i + 3, 2 * i + 1});
  // The strip has open ends, but it is added as a closed shell because the walk below starts from
  // the lumps, and a closed shell has one that is listed.
  builder.Body()->AddClosedShell(builder.Shell(), Dtk_Mark::kYes, Dtk_Mark::kYes);
  size_t vertices = 0;
  for (const Dtk_LumpPtr& lump : builder.Body()->GetLumps()) {
    const Dtk_ShellPtr shell = *lump->GetVolume(0).value->GetShell(0);
    for (size_t i = 0; i < shell->GetNumFaces(); ++i)
      for (const Dtk_OrientedCoedge& use : shell->GetFace(i)->face->GetLoop(0).value->GetCoedges())
        vertices += use.coedge->GetEdge().value->GetStartVertex() ? 1 : 0;
  }
  // Shows that the walk reached all four coedges of every face, and that each has an edge with a
  // start vertex.
  EXPECT_EQ(vertices, 4 * faces);
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

TEST(Dtk_Body, TimeGrowsInStepWithSize) {
  // The faster of two runs, since a chance delay in the small body would loosen the limit. If it
  // takes 1 ms, the large one may take 800 ms: linear growth would need about 40, and quadratic
  // growth 1600.
  const double small = std::min(TimeOfStrip(1'000), TimeOfStrip(1'000));
  // The small body fits into the processor's cache. Growing with the square would give 40 * 40.
  EXPECT_LT(TimeOfStrip(40'000), 40 * 20 * small);
}

TEST(Dtk_Body, CountsItsWholeTableUnderNoType) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  // An empty type id means the whole table, including the slot for id 0 that holds no entity. An
  // empty body thus gives 1, and a face and an edge make it 3.
  EXPECT_EQ(body->GetNumEntities(Dtk_TypeId{}), 1u);  // no entity has the id 0
  Dtk_Face::Create(body);
  Dtk_Edge::Create(body);
  EXPECT_EQ(body->GetNumEntities(Dtk_TypeId{}), 3u);
  EXPECT_EQ(body->GetNumEntities(DTK_TYPE_FACE), 1u);
}

}  // namespace

/*
 * Checks how Dtk_ChainEdges and Dtk_ChainCurves group pieces of wire whose ends meet within a
 * tolerance of 0.001. Both report the length of each chain and put closed pieces first, as chains
 * of one. Open edges keep their order, get a sense flag each and share a vertex where they meet;
 * curves may be reordered and are themselves reversed to run along the chain. Most pieces lie on
 * the X axis, so that a single number tells where an end is.
 */
#include "sources/util/curves/WireChains.h"

#include <gmock/gmock.h>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_ParametricCurve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Vertex.h"

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

// Between two places on the X axis, with vertices of its own.
Dtk_EdgePtr Edge(const Dtk_BodyPtr& body, double from, double to) {
  const auto vertex = [&](double x) {
    const Dtk_VertexPtr made = Dtk_Vertex::Create(body);
    made->SetPoint(Dtk_Point::Create({x, 0, 0}));
    return made;
  };
  const Dtk_EdgePtr edge = Dtk_Edge::Create(body);
  edge->SetStartVertex(vertex(from));
  edge->SetEndVertex(vertex(to));
  return edge;
}

Dtk_CurvePtr Segment(double from, double to) { return Dtk_Line::Create({from, 0, 0}, {to, 0, 0}); }
Dtk_CurvePtr Circle() { return Dtk_Ellipse::CreateCircle({{}, {0, 0, 1}, {1, 0, 0}}, 7); }

}  // namespace

TEST(WireChains, EdgesThatMeetShareTheirVertex) {
  struct Case {
    std::vector<std::pair<double, double>> edges;
    std::vector<bool> senses;
    std::vector<size_t> lengths;
  };
  // In the second case the gap from 1 to 1.0005 is within the tolerance, and the edge from 3 to 2
  // is used backwards, so its sense is false. In the third case the first edge is the one to turn,
  // giving 0, 1, 2.
  const Case cases[] = {
      {{}, {}, {}},
      {{{0, 1}, {1.0005, 2}, {3, 2}}, {true, true, false}, {3}},
      {{{1, 0}, {1, 2}}, {false, true}, {2}},
      {{{1, 0}, {2, 1}, {2, 3}}, {false, false, true}, {3}},
      {{{0, 1}, {1, 2}, {-1, 0}}, {true, true, true}, {2, 1}},     // too late for the head
      {{{0, 1}, {5, 6}, {1, 2}}, {true, true, true}, {1, 1, 1}}};  // out of order
  for (const Case& wire : cases) {
    const Dtk_BodyPtr body = Dtk_Body::Create();
    Dtk_tab<Dtk_EdgePtr> edges;
    for (const auto& [from, to] : wire.edges) edges.PushBack(Edge(body, from, to));
    const Dtk_EdgeChains chains = Dtk_ChainEdges(edges, 0.001);
    EXPECT_TRUE(chains.edges == edges);
    ASSERT_EQ(chains.senses, wire.senses);
    ASSERT_THAT(chains.lengths, ElementsAreArray(wire.lengths));
    // Gives the vertex at the head or tail of an edge as the chain runs. For an edge with sense
    // false the head is its end vertex.
    const auto vertex = [&](size_t i, bool atHead) {
      return chains.senses[i] == atHead ? edges[i]->GetStartVertexId() : edges[i]->GetEndVertexId();
    };
    // Looks at the first chain only. With no edges the count test fails first, so lengths[0] is
    // not read from an empty list.
    for (size_t i = 1; i < edges.Count() && i < wire.lengths[0]; ++i)
      EXPECT_EQ(vertex(i - 1, false), vertex(i, true));
  }
}

TEST(WireChains, AClosedEdgeComesFirstWithOneVertex) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_EdgePtr first = Edge(body, 0, 7), ring = Edge(body, 7, 7), second = Edge(body, 7, 9);
  ring->SetCurve(Circle());
  // The ring stands between the two edges in the input, yet they still join at 7 once it has been
  // moved to the front.
  const Dtk_EdgeChains chains = Dtk_ChainEdges({first, ring, second}, 0.001);
  EXPECT_TRUE((chains.edges == Dtk_tab{ring, first, second}));
  EXPECT_THAT(chains.lengths, ElementsAre(1, 2));
  EXPECT_EQ(ring->GetStartVertexId(), ring->GetEndVertexId());
}

TEST(WireChains, ALittleArcIsNoCircle) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_EdgePtr arc = Edge(body, 7, 7);
  arc->GetEndVertex().value->SetPoint(Dtk_Point::Create({7, 0.0005, 0}));
  arc->SetCurve(Circle());
  // The ends of the arc are 0.0005 apart, which is within the tolerance, but it must not be
  // closed: its two vertices stay distinct.
  EXPECT_THAT(Dtk_ChainEdges({arc, Edge(body, 7, 9)}, 0.001).lengths, ElementsAre(1, 1));
  EXPECT_NE(arc->GetStartVertexId(), arc->GetEndVertexId());

  const Dtk_CurvePtr curve = Circle();
  curve->TrimByParameters(0, 1e-4);
  // Unlike the short edge above, a curve this short is left out, and only the segment is counted.
  EXPECT_THAT(Dtk_ChainCurves({curve, Segment(7, 9)}, 0.001).lengths, ElementsAre(1));
}

TEST(WireChains, CurvesAreTurnedToRunAlongTheirChain) {
  const Dtk_CurvePtr loop = Dtk_Polyline::Create({{0, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 0}});
  const Dtk_CurveChains chains =
      Dtk_ChainCurves({Segment(2, 1), Segment(8, 9), Segment(0, 1), Circle(), Segment(2, 3), loop,
                       Segment(5, 5.0001), Segment(4, 3)},
                      0.001);
  // The circle and the loop come first. The chain grows from the segment 2 to 1 at both ends: 4 to
  // 3, 3 to 2, 2 to 1, 1 to 0, with two segments reversed. The segment from 5 to 5.0001 is dropped
  // as too short.
  ASSERT_THAT(chains.lengths, ElementsAre(1, 1, 4, 1));
  std::vector<double> ends;
  for (const Dtk_CurvePtr& curve : chains.curves)
    ends.insert(ends.end(), {curve->GetStartPoint().x, curve->GetEndPoint().x});
  EXPECT_THAT(ends, ElementsAre(7, 7, 0, 0, 4, 3, 3, 2, 2, 1, 1, 0, 8, 9));
}

TEST(WireChains, AParametricCurveRunsWithItsChain) {
  const Dtk_ParametricCurvePtr parabola = Dtk_ParametricCurve::Create({3, 1});  // (t, t^2, 0)
  parabola->SetParameters({0, 2});
  parabola->SetCoefficient(0, 0, 1, 1);
  parabola->SetCoefficient(0, 1, 2, 1);
  // The line ends at (2, 4, 0), where the parabola has its end at t = 2, so the parabola has to be
  // reversed.
  const Dtk_CurveChains chains =
      Dtk_ChainCurves({Dtk_Line::Create({5, 4, 0}, {2, 4, 0}), parabola}, 0.001);
  ASSERT_THAT(chains.lengths, ElementsAre(2));
  EXPECT_EQ(chains.curves[1]->StartPoint(), (Dtk_pnt{2, 4, 0}));
  EXPECT_EQ(chains.curves[1]->EndPoint(), (Dtk_pnt{0, 0, 0}));
}

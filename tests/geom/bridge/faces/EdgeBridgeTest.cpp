#include <gtest/gtest.h>

#include "geom/bridge/faces/DtkToCDtk_Edge.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/surfaces/Dtk_MeshSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "tests/cdtk/RandomCurves.h"
#include "tests/cdtk/nurbs/NurbsFixtures.h"
#include "tests/geom/bridge/faces/EdgesOfABody.h"

namespace {

using cdtk::Distance;
using cdtk::kPi;

const Dtk_pnt kOrigin;
const Dtk_dir kX(1, 0, 0), kZ(0, 0, 1);

Dtk_CurvePtr Spline(const CDtk3d_CNurbs& curve) {
  return Dtk_NurbsCurve::Create(curve.Shape().Spline());
}
Dtk_CurvePtr Endless() { return Dtk_Line::CreateFromPointDirection({kOrigin, kX}); }

struct EdgeBridgeTest : EdgesOfABody {
  CDtkTopo_Edge& Convert(const Dtk_EdgePtr& edge, CurveSense sense = CurveSense::kTrust) {
    return *DtkToCDtk_Edge(solid, edge, shapes, sense);
  }
};

}  // namespace

TEST_F(EdgeBridgeTest, CurvesRunFromVertexToVertex) {
  const CDtk3d_CNurbs wave = Wave<CDtk3d_CNurbs>();
  const CDtk3d_CNurbs ring = Ring<CDtk3d_CNurbs>(), drop = Drop<CDtk3d_CNurbs>();
  const Dtk_CurvePtr circle = Dtk_Ellipse::CreateCircle({kOrigin, kZ, kX}, 10);
  const Dtk_CurvePtr ellipse = Dtk_Ellipse::Create({kOrigin, kZ, kX}, 10, 5);
  const auto at = [](const auto& curve, double share) {
    return curve.PointAt(std::lerp(curve.Start(), curve.End(), share));
  };
  const struct {
    std::string name;
    Dtk_CurvePtr curve;
    Dtk_pnt start, end;
    double length;
  } cases[] = {
      {"endless line", Endless(), {50, 0, 0}, {57, 0, 0}, 7},
      {"endless line, backwards", Endless(), {57, 0, 0}, {50, 0, 0}, 7},
      {"wave", Spline(wave), wave.StartPoint(), wave.EndPoint(), wave.GetLength(1e-3)},
      {"wave, backwards", Spline(wave), wave.EndPoint(), wave.StartPoint(), wave.GetLength(1e-3)},
      {"part of a wave", Spline(wave), wave.StartPoint(), at(wave, 0.5),
       wave.ArcLength(wave.Start(), (wave.Start() + wave.End()) / 2, 1e-3)},
      {"a wave that reaches a little beyond", Spline(wave), at(wave, 0.005), at(wave, 0.995),
       wave.ArcLength(0.005 * wave.End(), 0.995 * wave.End(), 1e-3)},
      {"three quarters of a circle", circle, {0, 10, 0}, {10, 0, 0}, 15 * kPi},
      {"half an ellipse over its seam", ellipse, {0, -5, 0}, {0, 5, 0}, 24.22112},
      {"ring from a quarter turn on", Spline(ring), at(ring, 0.25), at(ring, 0.25),
       ring.GetLength(1e-3)},
      {"drop from a quarter turn on", Spline(drop), at(drop, 0.25), at(drop, 0.25),
       drop.GetLength(1e-3)},
      {"drop over its tip", Spline(drop), at(drop, 0.75), at(drop, 0.25),
       2 * drop.ArcLength(0, drop.End() / 4, 1e-3)},
  };
  for (const auto& [name, curve, start, end, length] : cases) {
    SCOPED_TRACE(name);
    const bool isRing = Distance(start, end) == 0;
    const Dtk_VertexPtr first = Vertex(start);
    const CDtkTopo_Edge& edge = Convert(Edge(curve, first, isRing ? first : Vertex(end)));
    ASSERT_TRUE(edge.Curve());
    EXPECT_FALSE(curve->IsTrimmed());
    EXPECT_EQ(edge.StartVertex() == edge.EndVertex(), isRing);
    EXPECT_AT(edge.Curve()->StartPoint(), start);
    EXPECT_AT(edge.Curve()->EndPoint(), end);
    EXPECT_NEAR(edge.Curve()->GetLength(1e-3), length, 1e-3 * length);
  }
}

TEST_F(EdgeBridgeTest, ACurveEndsNextToVerticesThatWereRounded) {
  const CDtk3d_CNurbs wave = Wave<CDtk3d_CNurbs>();
  const Dtk_pnt start = wave.PointAt(0.005 * wave.End()), end = wave.PointAt(0.995 * wave.End());
  const Dtk_dir rounding = 0.004 * kZ;
  const CDtk3d_Curve& curve =
      *Convert(Edge(Spline(wave), Vertex(start + rounding), Vertex(end - rounding))).Curve();
  EXPECT_LT(Distance(curve.StartPoint(), start), 0.001);
  EXPECT_LT(Distance(curve.EndPoint(), end), 0.001);
}

TEST_F(EdgeBridgeTest, CurvesThatCantBelongToTheVerticesGo) {
  const auto wave = Spline(Wave<CDtk3d_CNurbs>());
  const Dtk_pnt start = wave->StartPoint(), end = wave->EndPoint();
  const CDtkTopo_Edge& near = Convert(Edge(wave, Vertex(start + 99 * kZ), Vertex(end)));
  const CDtkTopo_Edge& far = Convert(Edge(wave, Vertex(start + 101 * kZ), Vertex(end)));
  EXPECT_TRUE(near.Curve());
  // The vertex stays where it is, for other edges.
  EXPECT_AT(near.StartVertex()->Point(), near.Curve()->StartPoint());
  EXPECT_FALSE(far.Curve());
  EXPECT_EQ(near.flags, 0x1u);
  EXPECT_EQ(far.flags, 0x2000001u);
  EXPECT_AT(far.StartVertex()->Point(), start + 101 * kZ);

  // A trimmed curve may still end at its vertices when it is trimmed anew.
  const Dtk_CurvePtr stump = Dtk_Line::Create(kOrigin, {0.01, 0, 0});
  const Dtk_EdgePtr reaching = Edge(stump, Vertex(kOrigin), Vertex({{10, 0, 0}}));
  EXPECT_NEAR(Convert(reaching, CurveSense::kVerify).Curve()->GetLength(0.01), 10, 1e-9);
  EXPECT_NEAR(stump->GetLength(), 0.01, 1e-12);
  const Dtk_EdgePtr beside = Edge(stump, Vertex(kOrigin), Vertex({{0, 10, 0}}));
  EXPECT_TRUE(Convert(beside).Curve());
  EXPECT_FALSE(Convert(beside, CurveSense::kVerify).Curve());
}

// Two edges may share a circle that is trimmed for one of them, and readers exchange vertices. In
// both cases the trim runs from the end vertex to the start.
TEST_F(EdgeBridgeTest, TheFaceKnowsWhichWayRoundACircleAnEdgeTakes) {
  const Dtk_CurvePtr quarter = Dtk_Ellipse::CreateCircle({kOrigin, kZ, kX}, 10);
  quarter->TrimByParameters(0, kPi / 2);
  for (const bool isOther : {false, true}) {
    const Dtk_EdgePtr edge = Edge(quarter, Vertex({{0, 10, 0}}), Vertex({{10, 0, 0}}));
    const Dtk_CurvePtr inUV = Dtk_Ellipse::CreateCircle({kOrigin, kZ, kX}, 10);
    inUV->TrimByParameters(isOther ? kPi / 2 : 0, isOther ? 2 * kPi : kPi / 2);
    const Dtk_CoedgePtr coedge = Dtk_Coedge::Create(body);
    coedge->SetEdge(edge);
    coedge->SetUVCurve(inUV);
    const Dtk_LoopPtr loop = Dtk_Loop::Create(body);
    loop->AddCoedge(coedge, Dtk_Orientation::kForward);
    const Dtk_FacePtr face = Dtk_Face::Create(body);
    face->SetSurface(Dtk_PlaneSurface::Create({kOrigin, kZ}, kX));
    face->AddOuterLoop(loop);

    const CDtk3d_Curve& curve = *Convert(edge).Curve();
    EXPECT_NEAR(curve.GetLength(1e-3), (isOther ? 15 : 5) * kPi, 1e-2);
    EXPECT_AT(curve.StartPoint(), Dtk_pnt(0, 10, 0));
  }
}

TEST_F(EdgeBridgeTest, VerticesAreSharedAndPlacedByTheFirstCurve) {
  const Dtk_VertexPtr placeless = Vertex(std::nullopt);
  const Dtk_VertexPtr fixed = Vertex({{5, 0, 0}});
  fixed->SetTolerance(0.02);
  const CDtkTopo_Edge& bare = Convert(Edge(nullptr, placeless, fixed));
  EXPECT_EQ(bare.flags, 0x2000001u);
  EXPECT_TRUE(bare.StartVertex()->Has(VertexFlag::kAwaitsCurve));
  EXPECT_EQ(bare.EndVertex()->tolerance, 0.02);

  const Dtk_EdgePtr line = Edge(Dtk_Line::Create({5, 0, 0}, {8, 0, 0}), fixed, placeless);
  const CDtkTopo_Edge& edge = Convert(line);
  EXPECT_EQ(edge.StartVertex(), bare.EndVertex());
  EXPECT_EQ(edge.EndVertex(), bare.StartVertex());
  EXPECT_FALSE(bare.StartVertex()->Has(VertexFlag::kAwaitsCurve));
  EXPECT_AT(bare.StartVertex()->Point(), Dtk_pnt(8, 0, 0));
  EXPECT_EQ(shapes.Find<CDtkTopo_Edge>(static_cast<int32_t>(line->GetID())), &edge);
  EXPECT_EQ(edge.sourceEntityId, static_cast<int32_t>(line->GetID()));

  const CDtkTopo_Edge& nothing = Convert(Dtk_Edge::Create(body));
  EXPECT_EQ(nothing.flags, 0x2000001u);
  EXPECT_NE(nothing.StartVertex(), nothing.EndVertex());
  EXPECT_EQ(DtkToCDtk_Edge(solid, nullptr, shapes, CurveSense::kTrust), nullptr);
}

TEST_F(EdgeBridgeTest, AnEdgeOfAMeshKeepsItsCurve) {
  const Dtk_EdgePtr edge = Edge(Endless(), Vertex({{50, 0, 0}}), Vertex({{57, 0, 0}}));
  const Dtk_FacePtr face = Dtk_Face::Create(body);
  face->SetSurface(Dtk_MeshSurface::Create({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {0, 1, 2}));
  const Dtk_LoopPtr loop = Dtk_Loop::Create(body);
  const Dtk_CoedgePtr coedge = Dtk_Coedge::Create(body);
  coedge->SetEdge(edge);
  loop->AddCoedge(coedge, Dtk_Orientation::kForward);
  face->AddOuterLoop(loop);
  EXPECT_EQ(Convert(edge).Curve()->GetLength(0.01), 20);
}

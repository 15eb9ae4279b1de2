#include "geom/solid/EdgeReconciliation.h"

#include <gtest/gtest.h>

#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

TEST(FixEdgePCurves, LeavesSoundSolidsAlone) {
  for (const SolidRow& row : SolidTable()) {
    SolidBuilder body;
    row.BuildIn(body);
    FixEdgePCurves(body.solid, 0, 1e-4);
    EXPECT_EQ(FaultBeside(body.solid, row.volume), "") << row.name;
  }
}

TEST(FixEdgePCurves, FindsTheExactCurvesBehindNurbs) {
  SolidBuilder body;
  body.Turned(5, 5, 20);
  for (CDtkTopo_Edge& edge : body.solid.Edges()) {
    const bool closed = edge.Curve()->IsClosed();
    edge.SetCurve(CDtk3d_CNurbs::FromCurve(*edge.Curve()));
    EXPECT_EQ(edge.Curve()->IsClosed(), closed);
  }
  for (CDtkTopo_CoEdge* coedge : body.solid.GetFirstFace()->CoEdges())
    coedge->SetPCurve(CDtk2d_CNurbs::FromCurve(*coedge->PCurve()));
  FixEdgePCurves(body.solid, 0, 1e-4);
  for (const CDtkTopo_Edge& edge : body.solid.Edges())
    EXPECT_NE(edge.Curve()->Kind(), CDtk3d_Kind::kCNurbs);
  EXPECT_EQ(FaultBeside(body.solid, 500 * cdtk::kPi), "");
}

// The other face tells where the edge belongs, also when edge and vertices went astray, too.
TEST(FixEdgePCurves, RenewsAPCurveThatLeftItsEdge) {
  for (const bool edgeToo : {false, true}) {
    SolidBuilder body;
    body.Block({0, 0, 0}, {10, 20, 30});
    CDtkTopo_CoEdge& astray = *body.solid.GetFirstFace()->Wires().First()->CoEdges().First();
    const CDtkTopo_CoEdge& other = astray.Partner();
    // Square to the edge, on its face.
    astray.EditPCurve()->Translate(0.2 * astray.GetNormal2d(EdgeEnd::kStart));
    if (edgeToo) {
      astray.Edge()->SetCurve(
          astray.Surface()->Make3dCurve(*astray.PCurve(), cdtk::kCoarseTolerance));
      for (const EdgeEnd end : {EdgeEnd::kStart, EdgeEnd::kEnd})
        astray.GetVertex(end)->SetPoint(astray.Surface()->PointAt(astray.GetPoint2d(end)));
    }
    EXPECT_NE(FaultBeside(body.solid, 6000), "");
    FixEdgePCurves(body.solid, 0, 1e-4);
    EXPECT_EQ(FaultBeside(body.solid, 6000), "") << edgeToo;
    EXPECT_EQ(&astray.Partner(), &other);
  }
}

}  // namespace

#include "cdtk/loops/WindingEdges.h"

#include <gtest/gtest.h>

#include "cdtk/tools/CDtkTools_CurveDeviation.h"
#include "tests/cdtk/topology/SolidBuilder.h"

// Two strips wind round a cylinder beside each other. The first one's edges are cut, and the second
// shares one of them.
TEST(WindingEdges, EndAtTheSeamInAllTheirFaces) {
  constexpr double kRadius = 10, kTurn = cdtk::kTwoPi * kRadius, kStart = 0.3 * kTurn;
  const struct { int turns, coedges, coedgesBeside; } kRows[] = {{3, 4, 4}, {12, 28, 16}};
  for (const auto& [turns, coedges, coedgesBeside] : kRows) {
    SCOPED_TRACE(turns);
    SolidBuilder body;
    body.solid.AddShell();
    const auto cylinder = std::make_shared<CDtk3d_Cylinder>(kRadius, SolidBuilder::Level(0));
    const auto strip = [&, end = kStart + turns * kTurn, climb = 2. * turns](double low) {
      return body.OutlineOn(
          *cylinder,
          {{kStart, low}, {end, low + climb}, {end, low + climb + 1}, {kStart, low + 1}});
    };
    const SolidBuilder::Loop lower = strip(0);
    SolidBuilder::Loop upper = strip(1);
    upper[0] = {lower[2].edge, true, lower[2].pcurve->Clone()};
    CDtkTopo_Face &face = body.Face(cylinder, {lower}), &beside = body.Face(cylinder, {upper});

    CutWindingEdges(face, body.solid, kU, 0);
    EXPECT_EQ(face.CoEdges().size(), coedges);
    EXPECT_EQ(beside.CoEdges().size(), coedgesBeside);
    for (const CDtkTopo_Face* each : {&face, &beside}) {
      for (const CDtkTopo_CoEdge* coedge : each->CoEdges()) {
        EXPECT_LT(CDtkTools_MaxPCurveDeviation(*coedge->PCurve(), *cylinder, *coedge->Curve(), 10),
                  1e-3);
        const double start = coedge->GetStartPoint2d().x / kTurn;
        const double fromSeam = std::abs(start - std::round(start));
        EXPECT_TRUE(fromSeam < 1e-9 || std::abs(fromSeam - 0.3) < 1e-9) << start;
      }
    }
  }
}

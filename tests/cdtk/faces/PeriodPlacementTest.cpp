#include "cdtk/faces/PeriodPlacement.h"

#include <gtest/gtest.h>

#include <random>

#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

constexpr double kTurn = cdtk::kTwoPi;  // of a cylinder of radius 1

struct PeriodPlacement : testing::Test, SolidBuilder {
  CDtkTopo_Face& Side() { return *Turned(1, 1, 4).Faces().First(); }

  // A rectangle, as a loop of a cylinder's face.
  CDtkTopo_Wire& Patch(CDtkTopo_Face& face, const Dtk_2dpnt& low, const Dtk_2dpnt& high) {
    CDtkTopo_Wire& wire = face.AddWire();
    const Dtk_2dpnt corners[] = {low, {high.x, low.y}, high, {low.x, high.y}};
    for (int i = 0; i < 4; ++i)
      wire.AddCoEdge(std::make_unique<CDtkTopo_CoEdge>(
          nullptr, CDtk2d_Line::Through(corners[i], corners[(i + 1) % 4])));
    return wire;
  }
  CDtkTopo_Face& EmptyFace() {
    return solid.AddFace(
        std::make_unique<CDtkTopo_Face>(model, std::make_shared<CDtk3d_Cylinder>(1, Level(0), 4)),
        &solid.AddShell());
  }
};

TEST_F(PeriodPlacement, LoopsComeTogetherAgain) {
  std::mt19937 random(1);
  std::uniform_int_distribution<int> turns(-3, 3);
  for (const double top : {5.0, 3.0}) {
    CDtkTopo_Face& side = *Turned(5, top, 4).Faces().First();
    const double turn = side.Surface()->GetPeriods().x;
    for (int round = 0; round < 20; ++round) {
      CDtkTopo_Wire& wire = *side.Wires().First();
      if (round % 2) {  // stored the other way round
        for (CDtkTopo_CoEdge& coedge : wire.CoEdges())
          wire.AddCoEdge(wire.RemoveCoEdge(coedge), StoredAt::kFront);
        wire.Toggle(WireFlag::kReversed);
      }
      for (CDtkTopo_CoEdge& coedge : wire.CoEdges())
        coedge.EditPCurve()->Translate({turns(random) * turn, 0});
      AlignPCurvePeriods(wire, 0.001, AtPoles::kAlign);
      EXPECT_EQ(FirstFault(solid), "") << top << " " << round;
      EXPECT_NEAR(wire.GetUVBox().min.x, 0, 1e-9) << top << " " << round;
    }
  }
}

TEST(PeriodsOfPCurves, AgreeAgainOnEverySolid) {
  std::mt19937 random(1);
  for (const SolidRow& row : SolidTable()) {
    SolidBuilder body;
    row.BuildIn(body);
    solid_table::MovePCurvesByPeriods(body, random);
    for (const CDtkTopo_Face& face : body.solid.Faces()) {
      for (CDtkTopo_Wire& wire : face.Wires()) AlignPCurvePeriods(wire, 0.001, AtPoles::kAlign);
    }
    EXPECT_EQ(FaultBeside(body.solid, row.volume), "") << row.name;
  }
}

TEST_F(PeriodPlacement, AGapInAnUnboundedDirectionStays) {
  CDtkTopo_Face& side = Side();
  side.SetSurface(std::make_shared<CDtk3d_Cylinder>(1, Level(0)));
  CDtkTopo_CoEdge& first = *side.Wires().First()->Loop().front();
  const double height = first.GetStartPoint2d().y;
  first.EditPCurve()->Translate({kTurn, 0.001});
  AlignPCurvePeriods(*side.Wires().First(), 0.001, AtPoles::kAlign);
  EXPECT_NEAR(first.GetStartPoint2d().y, height + 0.001, 1e-12);
  EXPECT_NEAR(side.GetUVBox().max.x, kTurn, 1e-9);
}

// Where one coedge ends at v = 8 and the next one starts at v = 0.
TEST_F(PeriodPlacement, AtAPoleTheOtherParameterSaysLittle) {
  const auto sphere = std::make_shared<CDtk3d_Sphere>(1, Level(0));
  CDtkTopo_Vertex *pole = &solid.MakeVertex({0, 0, 1}), *rim = &solid.MakeVertex({1, 0, 0});
  const double up = cdtk::kPi / 2;
  for (const AtPoles atPoles : {AtPoles::kAlign, AtPoles::kLeave}) {
    solid.AddShell();
    const CDtkTopo_Face& face = Face(
        sphere,
        {{{&solid.MakeEdge(rim, pole, nullptr), false,
           CDtk2d_Line::Through({0, kTurn + 0.1}, {up, kTurn + 0.1})},
          {&solid.MakeEdge(pole, rim, nullptr), false, CDtk2d_Line::Through({up, 0}, {0, 0})}}},
        false);
    AlignPCurvePeriods(*face.Wires().First(), 0.001, atPoles);
    EXPECT_NEAR(face.CoEdges()[0]->GetEndPoint2d().y,
                atPoles == AtPoles::kLeave ? kTurn + 0.1 : 0.1, 1e-9);
  }
}

TEST_F(PeriodPlacement, BetweenPolesEachPCurveIsPlacedByItself) {
  CDtkTopo_Face& face = EmptyFace();
  face.SetSurface(std::make_shared<CDtk3d_Sphere>(1, Level(0)));
  for (const double turns : {-1.0, 1.0, 3.0})
    Patch(face, {turns * kTurn, 1}, {turns * kTurn + 1, 2});
  FoldPCurvesBetweenPoles(face, kU, {-cdtk::kPi / 2, cdtk::kPi / 2}, 1e-5);
  for (const CDtkTopo_Wire& wire : face.Wires()) EXPECT_NEAR(wire.GetUVBox().min.x, 0, 1e-9);
}

TEST_F(PeriodPlacement, ALoopBesideTheBoundsMovesInside) {
  CDtkTopo_Face& face = EmptyFace();
  for (const double at : {-2.0, -1.25, -0.25, -0.125, 0.0, 0.75, 1.0, 3.5}) {
    CDtkTopo_Wire& wire = Patch(face, {at * kTurn, 1}, {(at + 0.25) * kTurn, 2});
    AlignPCurvePeriods(wire, 0.001, AtPoles::kAlign);
    const CDtk2d_Box box = wire.GetUVBox();
    EXPECT_TRUE(at == -0.125 || (box.min.x > -1e-9 && box.max.x < kTurn + 1e-9)) << at;
  }
}

// One that fits in nowhere stays across one of the ends.
TEST_F(PeriodPlacement, ALoopGoesIntoTheWindowAsAWhole) {
  CDtkTopo_Face& face = EmptyFace();
  for (const double start : {0.0, -0.5, 0.25}) {
    for (const double width : {0.25, 0.625, 1.0}) {
      for (double at = -3; at < 3; at += 0.125) {
        CDtkTopo_Wire& wire = Patch(face, {at * kTurn, 1}, {(at + width) * kTurn, 2});
        FitIntoPeriod(wire, kU, {start * kTurn, (start + 1) * kTurn}, 1e-5);
        const double from = wire.GetUVBox().min.x / kTurn - start, to = from + width;
        const bool fits = at - start - std::floor(at - start) + width <= 1;
        EXPECT_TRUE(fits ? from > -1e-4 && to < 1 + 1e-4 : from < 1 && to > 0)
            << start << " " << width << " " << at;
        EXPECT_NEAR(std::remainder(from + start - at, 1), 0, 1e-9);
        EXPECT_TRUE(wire.IsClosedInUV(1e-9));
        face.RemoveWire(wire);
      }
    }
  }
}

TEST_F(PeriodPlacement, AnOpenLoopIsPlacedPieceByPiece) {
  CDtkTopo_Face& face = EmptyFace();
  CDtkTopo_Wire& wire = Patch(face, {-0.5, 1}, {0.5, 2});
  wire.Set(WireFlag::kOpen);
  // The lines across end in the middle, at 0, and stay. So does the one at 0.5.
  EXPECT_EQ(FoldWiresIntoPeriod(face, kU, 0, 1e-5), 1);
  EXPECT_NEAR(wire.GetUVBox().max.x, kTurn - 0.5, 1e-9);
  EXPECT_EQ(FoldWiresIntoPeriod(face, kV, 0, 1e-5), 0);
}

TEST_F(PeriodPlacement, EndsBesideASeamMoveOntoIt) {
  CDtkTopo_Face& side = Side();
  for (CDtkTopo_CoEdge* coedge : side.CoEdges()) coedge->EditPCurve()->Translate({0.0004, 0.0004});
  SnapPCurvesToPeriodBounds(side, 0.001);
  const CDtk2d_Box box = side.GetUVBox();
  EXPECT_EQ(box.min.x, 0);
  EXPECT_NEAR(box.max.x, kTurn, 1e-12);
  EXPECT_EQ(box.min.y, 0) << "also without a period";
  EXPECT_NEAR(box.max.y, 4.0004, 1e-12);
  EXPECT_TRUE(side.Wires().First()->IsClosedInUV(1e-9));

  struct Row {
    double u, snapped;
  };
  for (const auto& [u, snapped] :
       {Row{0.0004, 0}, {kTurn + 0.0004, kTurn}, {-kTurn + 0.0004, -kTurn}})
    EXPECT_EQ(SnapToPeriodBounds({u, 1}, side.Surface(), {kTurn, 0}, 0.001, 0.001)->x, snapped);
  EXPECT_FALSE(SnapToPeriodBounds({0.002, 1}, side.Surface(), {kTurn, 0}, 0.001, 0.001));
  EXPECT_FALSE(SnapToPeriodBounds({0.0004, 1}, side.Surface(), {kTurn, 0}, 0.001, 0.0001));
}

}  // namespace

#include "cdtk/faces/EnclosedVolume.h"

#include <gtest/gtest.h>

#include "tests/cdtk/topology/SolidTable.h"

namespace {

TEST(EnclosedVolume, OfAllSolidsOfTheTable) {
  for (const SolidRow& row : SolidTable()) {
    SolidBuilder body;
    row.BuildIn(body);
    EXPECT_EQ(FaultBeside(body.solid, row.volume), "") << row.name;
  }
}

// Only pcurves that have left their place among the others change it.
TEST(EnclosedVolume, DoesntDependOnHowTheSolidIsStored) {
  std::mt19937 generator(1);
  for (const SolidRow& row : SolidTable()) {
    for (const Spoiling& spoiling : std::span(kSpoilings).subspan(1)) {
      SolidBuilder body;
      row.BuildIn(body);
      spoiling.apply(body, generator);
      EXPECT_NEAR(VolumeOf(body.solid), row.volume, 1e-6 * row.volume)
          << row.name << ": " << spoiling.name;
      const std::string fault = spoiling.staysSound ? FirstFault(body.solid) : "";
      EXPECT_EQ(fault, "") << row.name << ": " << spoiling.name;
    }
  }
}

// A dome on a disc, and a pipe with two lids: no loop has edges on a seam or at a pole.
TEST(EnclosedVolume, LoopsMayCloseAcrossASeam) {
  for (const bool sameSense : {true, false}) {
    SolidBuilder dome;
    dome.solid.AddShell();
    CDtkTopo_Edge* rim = dome.Circle({}, 10);
    dome.Face(std::make_shared<CDtk3d_Sphere>(10, SolidBuilder::Level(0)), {{{rim}}});
    dome.Face(SolidBuilder::Plane(0), {{{rim}}}, false);
    if (!sameSense) dome.solid.Shells().First()->ReverseFaces();
    const double sign = sameSense ? 1 : -1;
    EXPECT_NEAR(VolumeOf(dome.solid), sign * 2000 * cdtk::kPi / 3, 1e-6);
    EXPECT_NEAR(*SurfaceArea(*dome.solid.Shells().First()), 300 * cdtk::kPi, 1e-6);

    SolidBuilder pipe;
    pipe.solid.AddShell();
    CDtkTopo_Edge *low = pipe.Circle({}, 2), *high = pipe.Circle({0, 0, 7}, 2);
    pipe.Face(std::make_shared<CDtk3d_Cylinder>(2, SolidBuilder::Level(0), 7),
              {{{low}}, {{high, true}}});
    pipe.Face(SolidBuilder::Plane(0), {{{low}}}, false);
    pipe.Face(SolidBuilder::Plane(7), {{{high}}});
    if (!sameSense) pipe.solid.Shells().First()->ReverseFaces();
    EXPECT_NEAR(VolumeOf(pipe.solid), sign * 28 * cdtk::kPi, 1e-9);
    EXPECT_NEAR(*SurfaceArea(*pipe.solid.Shells().First()), 36 * cdtk::kPi, 1e-9);
  }
}

// Round a large cylinder it is a long way from the seam, by which the gap would count.
TEST(EnclosedVolume, AGapInALoopIsNoWayRound) {
  constexpr double kRadius = 1e5, kGap = 1e-4;
  SolidBuilder body;
  CDtkTopo_Shell& shell = body.solid.AddShell();
  body.Face(std::make_shared<CDtk3d_Cylinder>(kRadius, SolidBuilder::Level(0), 7),
            {{{body.Circle({}, kRadius)}}});
  const double u = cdtk::kPi * kRadius;
  body.solid.GetFirstFace()->CoEdges().front()->SetPCurve(CDtk2d_CNurbs::Make(
      {.order = 2, .poles = {{u, 0}, {u + 10, 0}, {u + 10, 3}, {u, 3}, {u, kGap}}}));
  EXPECT_NEAR(SurfaceArea(shell).value(), 30, 0.01);
}

// The surface has no pieces there that could be walked through.
TEST(EnclosedVolume, EndsAlsoFarOutsideASurface) {
  SolidBuilder body;
  CDtkTopo_Shell& shell = body.solid.AddShell();
  body.Face(SolidBuilder::Plane(0), {{{body.Circle({}, 2)}}});
  CDtkTopo_CoEdge& rim = *body.solid.GetFirstFace()->CoEdges().front();
  rim.SetPCurve(CDtk2d_CNurbs::Make({.order = 2, .poles = {{-1e70, 0}, {1e70, 1}}}));
  EXPECT_TRUE(SurfaceArea(shell));
}

TEST(EnclosedVolume, IsNoneWhereThereIsNoBoundary) {
  SolidBuilder body;
  CDtkTopo_Shell& shell = body.Turned(5, 5, 20);
  CDtkTopo_CoEdge& rim = *body.solid.GetFirstFace()->CoEdges().front();
  const std::shared_ptr<CDtk2d_Curve> pcurve = rim.SharedPCurve();
  rim.SetPCurve(nullptr);
  EXPECT_FALSE(EnclosedVolume(shell));
  rim.SetPCurve(CDtk2d_Line::Through({0, 0}, {1e30, 0}));
  EXPECT_FALSE(EnclosedVolume(shell));
  rim.SetPCurve(pcurve);
  body.Face(SolidBuilder::Plane(0), {});
  EXPECT_FALSE(SurfaceArea(shell));
}

}  // namespace

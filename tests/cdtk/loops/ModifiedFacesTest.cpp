/*
 * Puts a sound face and a self-crossing one into a shell and checks that only a face flagged as
 * modified is examined and marked.
 */
#include "cdtk/loops/ModifiedFaces.h"

#include <gtest/gtest.h>

#include "tests/cdtk/topology/SolidBuilder.h"

TEST(ModifiedFaces, AreAskedForCrossingsAndNoOthers) {
  SolidBuilder body;
  CDtkTopo_Shell& shell = body.solid.AddShell();
  EXPECT_FALSE(CheckModifiedFaces(shell, 0.001)) << "without a face";

  const SolidBuilder::Polygon square{{0, 0}, {10, 0}, {10, 10}, {0, 10}};
  // The first and third sides cross at (25, 5).
  const SolidBuilder::Polygon eight{{20, 0}, {30, 10}, {30, 0}, {20, 10}};
  CDtkTopo_Face& sound = body.Face(SolidBuilder::Plane(0), {body.Outline(square, 0)});
  CDtkTopo_Face& crossing = body.Face(SolidBuilder::Plane(0), {body.Outline(eight, 0)});
  sound.Set(FaceFlag::kModified);
  // The crossing is there already, but the shell passes while its face isn't flagged.
  crossing.Clear(FaceFlag::kModified);
  EXPECT_TRUE(CheckModifiedFaces(shell, 0.001));

  crossing.Set(FaceFlag::kModified);
  EXPECT_FALSE(CheckModifiedFaces(shell, 0.001));
  EXPECT_TRUE(crossing.Has(FaceFlag::kInvalidLoops));
  EXPECT_FALSE(sound.Has(FaceFlag::kInvalidLoops));
}

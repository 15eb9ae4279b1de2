#include "cdtk/loops/FaceAbsorption.h"

#include <gtest/gtest.h>

#include "cdtk/faces/SurfaceDomain.h"
#include "cdtk/loops/IsoSplitting.h"
#include "cdtk/loops/LoopRebuilding.h"
#include "cdtk/loops/SurfaceReplacement.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

// Onto the same surface with its axis turned by the angle, where that is the same surface.
void TurnParameters(CDtkTopo_Face& face, double angle) {
  const CDtk3d_Surf& surface = *face.Surface();
  const auto frame = surface.GetPosition();
  if (!surface.IsAnalytic() || !frame) return;
  std::shared_ptr<CDtk3d_Surf> turned = surface.Clone();
  turned->Rotate({frame->origin, frame->X}, angle);
  if (!surface.IsOffsetOf(*turned, 1e-7)) return;
  EXPECT_TRUE(MapPCurvesToSurface(face, *turned) || ReplaceSurface(face, turned, 1e-5));
}

TEST(FaceAbsorption, PutsHalvesTogetherAgain) {
  for (const double angle : {0.0, cdtk::kPi, 0.5}) {
    for (const Along along : kBothDirections) {
      for (const SolidRow& row : SolidTable()) {
        SCOPED_TRACE(row.name + ", along " + std::to_string(along) + ", " + std::to_string(angle));
        SolidBuilder body;
        row.BuildIn(body);
        std::vector<CDtkTopo_Face*> faces;
        for (CDtkTopo_Face& face : body.solid.Faces()) faces.push_back(&face);
        for (CDtkTopo_Face* face : faces) {
          const CDtk3d_ParamRange& range = face->Surface()->Range(along);
          CDtkTopo_Face* half =
              range.HasSeam() ? SplitAtIsoParameter(*face, along, range.Middle()) : nullptr;
          if (!half) continue;
          for (CDtkTopo_Face* one : {face, half}) SetSurfaceRangeToUVBox(*one);
          TurnParameters(*half, angle);
          AbsorbFace(*face, *half, AbsorbedCoEdges::kAll);
          EXPECT_TRUE(half->Wires().IsEmpty());
          body.solid.RemoveFace(*half);
          EXPECT_EQ(RebuildLoops(*face, LoopMode::kRemovePartners, 1e-4), LoopState::kClosed);
        }
        EXPECT_EQ(FaultBeside(body.solid, row.volume), "");
      }
    }
  }
}

TEST(FaceAbsorption, TakesWhatIsBehindACut) {
  SolidBuilder body;
  body.Block({0, 0, 0}, {10, 20, 30});
  CDtkTopo_Face &face = *body.solid.GetFirstFace(), &other = *body.solid.GetLastFace();
  AbsorbFace(face, other, AbsorbedCoEdges::kBehindCut);
  EXPECT_EQ(face.CountWires(), 1);
  EXPECT_TRUE(other.Wires().IsEmpty());

  CDtkTopo_Face& floor = *face.Shell()->Faces().Previous(&other);
  floor.CoEdges()[1]->Edge()->Set(EdgeFlag::kBehindCut);
  AbsorbFace(other, floor, AbsorbedCoEdges::kBehindCut);
  EXPECT_EQ(other.CountCoEdges(), 1);
}

}  // namespace

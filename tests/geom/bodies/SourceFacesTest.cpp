// Passes that ask the faces of a body from which a solid's faces were made.
#include <gtest/gtest.h>

#include "cdtk/faces/SurfaceDomain.h"
#include "cdtk/loops/IsoSplitting.h"
#include "geom/bodies/MarkedFaces.h"
#include "geom/bodies/SameSurfaceFaces.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/surfaces/Dtk_CylindricalSurface.h"
#include "sources/util/topology/Dtk_Face.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

struct SourceFaces : testing::Test {
  Dtk_FacePtr SourceOf(CDtkTopo_Face& face) {
    const Dtk_FacePtr source = Dtk_Face::Create(source_);
    face.sourceEntityId = static_cast<int32_t>(source->GetID());
    return source;
  }

  // A neighbour of another kind is asked only once, so faces of a solid may stay in halves.
  static void CutInHalves(CDtkTopo_Solid& solid, Along along) {
    std::vector<CDtkTopo_Face*> faces;
    for (CDtkTopo_Face& face : solid.Faces()) faces.push_back(&face);
    for (CDtkTopo_Face* face : faces) {
      const CDtk3d_ParamRange& range = face->Surface()->Range(along);
      CDtkTopo_Face* half =
          range.HasSeam() ? SplitAtIsoParameter(*face, along, range.Middle()) : nullptr;
      if (!half) continue;
      for (CDtkTopo_Face* one : {face, half}) SetSurfaceRangeToUVBox(*one);
    }
  }

  Dtk_BodyPtr source_ = Dtk_Body::Create();
};

using MarkedFaces = SourceFaces;
using SameSurfaceFaces = SourceFaces;

TEST_F(MarkedFaces, AreCutIntoAPieceForEachFiveTurns) {
  const struct {
    int uTurns, vTurns, faces;
    Along along;
  } rows[] = {{12, 0, 2, kU}, {9, 0, 1, kU}, {0, 15, 3, kV}, {10, 15, 2, kU}, {0, 0, 1, kU}};
  for (const auto& [uTurns, vTurns, count, along] : rows) {
    SCOPED_TRACE(std::to_string(uTurns) + " and " + std::to_string(vTurns));
    SolidBuilder body;
    body.form = SurfaceForm::kNurbs;
    body.Block({0, 0, 0}, {10, 10, 10});
    CDtkTopo_Face& face = *body.solid.GetFirstFace();
    const CDtk2d_Box box = face.GetUVBox();
    const Dtk_FacePtr source = SourceOf(face);
    if (uTurns > 0) source->EditInfo().AddAttribute("#dtk_needusplit", uTurns);
    if (vTurns > 0) source->EditInfo().AddAttribute("#dtk_needvsplit", vTurns);
    CDtk_SplitMarkedFaces(body.solid, source_);
    EXPECT_EQ(body.solid.CountFaces(), 6);
    face.Set(FaceFlag::kSplitRequested);
    CDtk_SplitMarkedFaces(body.solid, nullptr);
    EXPECT_EQ(body.solid.CountFaces(), 6);
    CDtk_SplitMarkedFaces(body.solid, source_);
    EXPECT_EQ(body.solid.CountFaces(), 5 + count);
    EXPECT_EQ(FaultBeside(body.solid, 1000), "");
    const double whole = cdtk::Coordinate(box.max - box.min, along);
    EXPECT_NEAR(cdtk::Coordinate(face.GetUVBox().max - face.GetUVBox().min, along), whole / count,
                1e-6);
  }
}

TEST_F(SameSurfaceFaces, HalvesOfClosedSurfacesMerge) {
  std::mt19937 generator(3);
  for (const SolidRow& row : SolidTable()) {
    for (const Along along : kBothDirections) {
      for (const Spoiling& spoiling : kSpoilings) {
        if (!spoiling.staysSound) continue;
        SCOPED_TRACE(row.name + ", along " + std::to_string(along) + ", " + spoiling.name);
        SolidBuilder body;
        row.BuildIn(body);
        const int faces = body.solid.CountFaces();
        CutInHalves(body.solid, along);
        spoiling.apply(body, generator);
        CDtk_MergeSameSurfaceFaces(body.solid, nullptr, SameSurface::kAny);
        EXPECT_EQ(FaultBeside(body.solid, row.volume), "");
        EXPECT_TRUE(faces > 1 || body.solid.CountFaces() == 1);
      }
    }
  }
}

TEST_F(SameSurfaceFaces, OnlyWhereTheSourcesShareTheirSurface) {
  const struct {
    const char* name;
    bool isShared, isReversed;
    int faces;
  } rows[] = {{"one surface", true, false, 3},
              {"two surfaces", false, false, 4},
              {"opposite senses", true, true, 4}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    SolidBuilder body;
    body.Turned(5, 5, 20);
    CutInHalves(body.solid, kU);
    int32_t id = 1;
    for (CDtkTopo_Face& face : body.solid.Faces()) {
      const Dtk_SurfacePtr surface = Dtk_CylindricalSurface::Create({}, 5);
      surface->EditInfo().SetId(row.isShared ? 1 : id++);
      SourceOf(face)->SetSurface(surface);
    }
    if (row.isReversed) body.solid.GetFirstFace()->Reverse();
    CDtk_MergeSameSurfaceFaces(body.solid, source_, SameSurface::kShared);
    EXPECT_EQ(body.solid.CountFaces(), row.faces);
    EXPECT_TRUE(row.isReversed || FaultBeside(body.solid, 500 * cdtk::kPi).empty());
  }
}

}  // namespace

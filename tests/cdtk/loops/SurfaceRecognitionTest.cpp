#include "cdtk/loops/SurfaceRecognition.h"

#include <gtest/gtest.h>

#include "tests/cdtk/topology/SolidTable.h"

namespace {

// Each solid is there as it was built, and again as NURBS. A patch that reaches the poles of a
// sphere isn't recognised.
TEST(SurfaceRecognition, BringsBackWhatNurbsHid) {
  constexpr Closeness kRecognised{2e-4, 1e-4};
  for (const SolidRow& row : SolidTable()) {
    SCOPED_TRACE(row.name);
    SolidBuilder original, body;
    row.build(original);
    row.BuildIn(body);
    CDtkTopo_SolidFaceIter model = original.solid.Faces();
    for (CDtkTopo_Face& face : body.solid.Faces()) {
      const CDtk3d_Kind kind = (*model).Surface()->Kind();
      const bool isHidden = kind == CDtk3d_Kind::kSphere &&
                            face.Surface()->Kind() == CDtk3d_Kind::kSNurbs &&
                            face.Surface()->HasDegenerateBoundary();
      EXPECT_TRUE(SimplifySurface(face, 1e-4, RecognisedShapes::kAll));
      EXPECT_TRUE(face.Surface()->Kind() == kind || isHidden || kind > CDtk3d_Kind::kTorus);
      ++model;
    }
    EXPECT_EQ(FaultBeside(body.solid, row.volume, kRecognised), "");
  }
}

TEST(SurfaceRecognition, OnlyWhatIsAllowed) {
  SolidBuilder body;
  body.form = SurfaceForm::kNurbs;
  body.Turned(5, 5, 20);
  CDtkTopo_Face& side = *body.solid.GetFirstFace();
  CDtkTopo_Face& lid = *body.solid.GetLastFace();
  for (CDtkTopo_Face* face : {&side, &lid})
    EXPECT_TRUE(SimplifySurface(*face, 1e-4, RecognisedShapes::kPlanes));
  EXPECT_EQ(side.Surface()->Kind(), CDtk3d_Kind::kSNurbs);
  EXPECT_EQ(lid.Surface()->Kind(), CDtk3d_Kind::kPlan);

  lid.CoEdges().front()->Edge()->SetCurve(nullptr);
  EXPECT_TRUE(SimplifySurface(side, 1e-4, RecognisedShapes::kAll));
  EXPECT_EQ(side.Surface()->Kind(), CDtk3d_Kind::kSNurbs);

  side.SetSurface(nullptr);
  EXPECT_FALSE(SimplifySurface(side, 1e-4, RecognisedShapes::kAll));
}

}  // namespace

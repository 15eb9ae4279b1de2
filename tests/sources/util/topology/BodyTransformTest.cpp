// Closed bodies stay whole, and keep their outside, whatever happens to their geometry.
#include <gtest/gtest.h>

#include <functional>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"
#include "sources/util/surfaces/Dtk_TransformedSurface.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "tests/TemporaryFolder.h"
#include "tests/sources/util/topology/ClosedBodies.h"

namespace {

const Dtk_dir kX = Dtk_dir(2, 2, -1) / 3, kY = Dtk_dir(-1, 2, 2) / 3, kZ = Dtk_dir(2, -1, 2) / 3;

// The middle of each parameter curve lies on its edge, and planes store the normal that they have.
void ExpectFacesFitTheirEdges(const Dtk_Body& body, double tolerance) {
  for (const Dtk_CoedgePtr& coedge : body.GetEntities<Dtk_Coedge>()) {
    const Dtk_SurfacePtr surface = *coedge->GetSurface();
    const Dtk_CurvePtr uv = coedge->GetUVCurve(), curve = coedge->GetEdge().value
                                                              ? coedge->GetEdge().value->GetCurve()
                                                              : nullptr;
    if (!uv || !curve) continue;
    const Dtk_pnt middle = *uv->EvaluatePoint((uv->GetParamMin() + uv->GetParamMax()) / 2);
    const Dtk_pnt onFace = *surface->EvaluatePoint(middle.x, middle.y);
    ASSERT_LT((*curve->EvaluatePoint(curve->GetParameterOfPoint(onFace).value) - onFace).Norm(),
              tolerance);
    const Dtk_dir across =
        surface->EvaluateDerivative(middle.x, middle.y, 1, 0)
            ->CrossProduct(*surface->EvaluateDerivative(middle.x, middle.y, 0, 1));
    ASSERT_GT(surface->EvaluateNormal(middle.x, middle.y)->DotProduct(across), 0);
  }
}

void ExpectVolumesGrow(double factor, const std::function<int(Dtk_Body&)>& change) {
  for (const auto& [name, body, volume] : ClosedBodies()) {
    SCOPED_TRACE(name);
    ASSERT_EQ(change(*body), dtkNoError);
    EXPECT_NEAR(MeasuresOf(*body).volume / (factor * volume), 1, 1e-4);
    ExpectFacesFitTheirEdges(*body, 0.002 * std::cbrt(factor));
  }
}

void ExpectVolumesGrow(double factor, const Dtk_transfo& transform) {
  ExpectVolumesGrow(factor, [&](Dtk_Body& body) { return body.Transform(transform); });
}

Dtk_FacePtr OnlyFace(const Dtk_BodyPtr& body, const Dtk_SurfacePtr& surface,
                     const Dtk_Domain& box) {
  surface->TrimByDomain(box);
  body->AddFaceFromSurface(surface);
  return body->GetEntities<Dtk_Face>()[0];
}

class BodySimplification : public testing::Test {
  void SetUp() override {
    ASSERT_EQ(Dtk_API::StartAPI(m_folder.Path().string()), 0);
    Dtk_API::GetAPI()->EditConfiguration().switchA = false;  // look under wrappers, too
  }
  void TearDown() override { Dtk_API::StopAPI(false); }

  TemporaryFolder m_folder;
};

}  // namespace

TEST(BodyTransform, Moves) { ExpectVolumesGrow(1, Dtk_transfo(kX, kY, kZ, {3, 1, 2})); }
TEST(BodyTransform, Mirrors) { ExpectVolumesGrow(1, Dtk_transfo(kY, kX, kZ, {3, 1, 2})); }
TEST(BodyTransform, Scales) { ExpectVolumesGrow(8, Dtk_transfo(2 * kX, 2 * kY, 2 * kZ, {})); }
TEST(BodyTransform, ScalesThroughAPoint) {
  ExpectVolumesGrow(1e-9, Dtk_transfo(kX, kY, kZ, {}, -0.001));
}
TEST(BodyTransform, Stretches) { ExpectVolumesGrow(3, Dtk_transfo(kX, -3 * kY, kZ, {})); }

TEST(BodyTransform, MirrorsWhatCameFromAKernelTwice) {
  ExpectVolumesGrow(64, [](Dtk_Body& body) {
    body.EditInfo().AddAttribute("_dtk_read_xtgeom", 1);
    body.Transform(Dtk_transfo(kY, kX, kZ, {}, 2));
    return body.Transform(Dtk_transfo(kY, kX, kZ, {}, 2));
  });
}

TEST_F(BodySimplification, KeepsTheVolume) {
  ExpectVolumesGrow(1, [](Dtk_Body& body) { return body.ConvertRevolutionFaces(); });
  ExpectVolumesGrow(1, [](Dtk_Body& body) { return body.SimplifyGeometry(true); });
}

TEST(BodyTransform, NothingMovesWhenASurfaceCannotFollow) {
  const Dtk_BodyPtr body = ClosedBodies()[1].body;
  Dtk_Face::Create(body)->SetSurface(Dtk_CylindricalSurface::Create({}, 1));
  const Dtk_Box before = body->ComputeBoundingBox().value;
  EXPECT_EQ(body->Transform(Dtk_transfo(kX, 2 * kY, kZ, {})), dtkErrorCannotCompute);
  EXPECT_EQ(body->ComputeBoundingBox()->max, before.max);
  for (const Dtk_FacePtr& face : body->GetEntities<Dtk_Face>())
    EXPECT_NE(face->GetSurface()->GetType(), DTK_TYPE_NURBS_SURFACE);
}

TEST_F(BodySimplification, RevolutionsChangeKindUnderAllTheirWrappers) {
  const Dtk_SurfacePtr standard =
      Dtk_StandardRevolutionSurface::Create(Dtk_Line::Create({10, 0, 0}, {10, 0, 1}), {});
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_FacePtr face =
      OnlyFace(body,
               Dtk_TransformedSurface::Create(Dtk_OffsetSurface::Create(standard, 4),
                                              Dtk_transfo(kY, kX, kZ, {1, 2, 3})),
               {0, 1, 2, 3});
  const Dtk_pnt point = *face->GetSurface()->EvaluatePoint(0.25, 2.5);

  body->SimplifyGeometry(false);
  EXPECT_EQ(Dtk_InnermostSurface(face->GetSurface())->GetType(), DTK_TYPE_REVOLUTION_SURFACE);
  EXPECT_EQ(*face->GetDomain(), (Dtk_Domain{2, 3, 0, 1}));
  EXPECT_EQ(*face->GetSurface()->EvaluatePoint(2.5, 0.25), point);
  EXPECT_FALSE(IsForward(face->GetShellAndOrientation(0)->orientation));

  body->ConvertRevolutionFaces();
  EXPECT_EQ(*face->GetSurface()->EvaluatePoint(0.25, 2.5), point);
  EXPECT_TRUE(IsForward(face->GetShellAndOrientation(0)->orientation));
}

TEST_F(BodySimplification, OnlyOddRuledSurfacesBecomeNets) {
  const struct {
    Dtk_pnt secondEnd;
    double vMax;
    Dtk_TypeId type;
  } cases[] = {{{5, 5, 1}, 1 + 1e-9, DTK_TYPE_RULED_SURFACE},
               {{5, 5, 1}, 1 + 1e-6, DTK_TYPE_NURBS_SURFACE},
               {{0, 5, 0}, 0.5, DTK_TYPE_NURBS_SURFACE}};
  for (const auto& [secondEnd, vMax, type] : cases) {
    const Dtk_BodyPtr body = Dtk_Body::Create();
    const Dtk_CurvePtr rail = Dtk_Line::Create({0, 0, 0}, {5, 0, 0});
    const Dtk_SurfacePtr ruled =
        Dtk_RuledSurface::Create(rail, Dtk_Line::Create({0, 5, 0}, secondEnd));
    const Dtk_FacePtr face = OnlyFace(body, Dtk_OffsetSurface::Create(ruled, 0.1), {0, 1, 0, vMax});
    Dtk_Edge::Create(body)->SetCurve(rail);
    const Dtk_pnt point = *face->GetSurface()->EvaluatePoint(0.3, 0.4);
    body->SimplifyGeometry(false);
    EXPECT_EQ(Dtk_InnermostSurface(face->GetSurface())->GetType(), type);
    EXPECT_EQ(*face->GetSurface()->EvaluatePoint(0.3, 0.4), point);
    EXPECT_EQ(rail->GetParamMax(), 5);
  }
}

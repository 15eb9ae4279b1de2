#include "sources/util/topology/FaceCompletion.h"

#include <gtest/gtest.h>

#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "tests/sources/util/topology/ClosedBodies.h"

namespace {

using std::numbers::pi;

constexpr double kTolerance = 0.001;

double DistanceFrom(const Dtk_Curve& curve, const Dtk_pnt& point) {
  const Dtk_NurbsCurvePtr form = curve.ToNurbs();
  return (form->EvaluatePoint(form->GetParameterOfPoint(point).value).value - point).Norm();
}

// Each edge follows the image of each of its coedges, and in the same sense.
void ExpectEdgesOnFaces(const Dtk_Body& body) {
  for (const Dtk_LoopPtr& loop : body.GetEntities<Dtk_Loop>()) {
    const Dtk_SurfacePtr surface = loop->GetFace().value->GetSurface();
    for (const Dtk_OrientedCoedge& use : loop->GetCoedges()) {
      const Dtk_CurvePtr uvCurve = use.coedge->GetUVCurve(),
                         curve = use.coedge->GetEdge().value->GetCurve();
      ASSERT_TRUE(uvCurve);
      const auto image = [&](double s) {
        if (!IsForward(use.coedge->GetOrientation())) s = 1 - s;
        const Dtk_pnt uv =
            *uvCurve->EvaluatePoint(std::lerp(uvCurve->GetParamMin(), uvCurve->GetParamMax(), s));
        return Dtk_pnt(*surface->EvaluateDerivative(uv.x, uv.y, 0, 0, Dtk_Extension::kOffset));
      };
      ASSERT_EQ(!curve, (image(0.4) - image(0)).Norm() < kTolerance) << "only poles have no curve";
      if (!curve) continue;
      for (const double s : {0.0, 0.13, 0.41, 0.77, 1.0})
        EXPECT_LT(DistanceFrom(*curve, image(s)), 2 * kTolerance);
      EXPECT_GT(curve->EvaluateTangent(curve->GetParamMin())->DotProduct(image(0.01) - image(0)),
                0);
    }
  }
}

void ExpectWhole(const ClosedBody& closed) {
  ASSERT_NO_FATAL_FAILURE(ExpectEdgesOnFaces(*closed.body));
  const Measures measures = MeasuresOf(*closed.body);
  EXPECT_NEAR(measures.volume, closed.volume, kTolerance * measures.area);
}

class FaceCompletion : public testing::TestWithParam<BodyStyle> {};

TEST_P(FaceCompletion, ClosedBodiesKeepTheirVolumeWhenAllCurvesAreMadeAnew) {
  for (const ClosedBody& closed : ClosedBodies(GetParam())) {
    SCOPED_TRACE(closed.name);
    const Dtk_Body& body = *closed.body;
    for (const Dtk_EdgePtr& edge : body.GetEntities<Dtk_Edge>()) edge->SetCurve(nullptr);
    for (const Dtk_FacePtr& face : body.GetEntities<Dtk_Face>()) Dtk_CompleteFaceEdgeCurves(*face);
    ExpectWhole(closed);
    for (const Dtk_CoedgePtr& coedge : body.GetEntities<Dtk_Coedge>()) coedge->SetUVCurve(nullptr);
    for (const Dtk_FacePtr& face : body.GetEntities<Dtk_Face>()) Dtk_CompleteFaceUVCurves(*face);
    ExpectWhole(closed);
  }
}

INSTANTIATE_TEST_SUITE_P(Styles, FaceCompletion,
                         testing::Values(BodyStyle{},
                                         BodyStyle{.isLeftHanded = true, .axisLength = 3},
                                         BodyStyle{.hasTurnedBits = true}));

TEST(LoopCompletion, CoedgesWithoutEdgesGetThemWithTheirVertices) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_FacePtr face = Dtk_Face::Create(body);
  const Dtk_LoopPtr loop = Dtk_Loop::Create(body);
  face->SetSurface(Dtk_CylindricalSurface::Create({}, 10));
  face->AddOuterLoop(loop);
  const Dtk_pnt corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 5, 0}};
  for (size_t i = 0; i < 3; ++i) {
    const Dtk_CoedgePtr coedge = Dtk_Coedge::Create(body);
    coedge->SetUVCurve(Dtk_Line::Create(corners[i], corners[(i + 1) % 3]));
    loop->AddCoedge(coedge, Dtk_Orientation::kForward);
  }
  EXPECT_TRUE(loop->GetEdgeCurves().IsEmpty());
  EXPECT_EQ(loop->GetEdgeCurves(Dtk_Loop::Missing::kComplete).Count(), 3);
  EXPECT_EQ(body->GetEntities<Dtk_Vertex>().Count(), 3);
  ExpectEdgesOnFaces(*body);
  EXPECT_EQ(
      loop->GetCoedge(2)->coedge->GetEdge().value->GetEndVertex().value->GetPoint()->GetPoint(),
      (Dtk_pnt{10, 0, 0}));
}

TEST(LoopCompletion, TheBoxInUVComesFromWhatTheLoopHas) {
  BodyBuilder builder({.hasUVCurves = false, .hasSeams = false, .hasCollapsedCoedges = false});
  const BodyBuilder::Faces faces = builder.Turned({{0, 0}, {5, 0}, {0, 12}});
  const Dtk_LoopPtr rim = *faces[1].face->GetLoop(0), apex = *faces[1].face->GetLoop(1);
  const Dtk_Result<Dtk_Box> ofEdge = rim->GetUVBoundingBox();
  EXPECT_EQ(ofEdge.status, dtkWarningTopologyIncomplete);
  EXPECT_EQ(ofEdge->min, (Dtk_pnt{0, 0, 0}));
  EXPECT_EQ(ofEdge->max, (Dtk_pnt{2 * pi, 0, 0}));
  const Dtk_Box ofVertex = *apex->GetUVBoundingBox();
  EXPECT_EQ(ofVertex.max - ofVertex.min, Dtk_dir(2 * pi, 0, 0));
  EXPECT_NEAR(ofVertex.min.y, 13, 1e-9);

  const Dtk_LoopPtr bottom = *faces[0].face->GetLoop(0);
  const Dtk_Result<Dtk_Box> completed = bottom->GetUVBoundingBox(Dtk_Loop::Missing::kComplete);
  EXPECT_EQ(completed.status, dtkNoError);
  EXPECT_EQ(completed->max, (Dtk_pnt{5, 5, 0}));
  EXPECT_EQ(bottom->GetUVCurves().status, dtkNoError);

  rim->GetCoedge(0)->coedge->GetEdge().value->SetCurve(nullptr);
  EXPECT_EQ(rim->GetUVBoundingBox().status, dtkErrorCannotCompute);
}

}  // namespace

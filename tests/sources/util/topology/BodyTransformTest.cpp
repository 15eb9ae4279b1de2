// Closed bodies stay whole, and keep their outside, whatever happens to their geometry.
#include <gtest/gtest.h>

#include <functional>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/curves/Dtk_IntersectCurve.h"
#include "sources/util/curves/Dtk_ParametricCurve.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_KernelData.h"
#include "sources/util/surfaces/Dtk_BlendSurface.h"
#include "sources/util/surfaces/Dtk_MeshSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"
#include "sources/util/surfaces/Dtk_TransformedSurface.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "tests/TemporaryFolder.h"
#include "tests/sources/util/topology/ClosedBodies.h"
#include "tests/sources/util/topology/TestBodies.h"

namespace {

// Three orthonormal axes, oblique to the coordinate axes: kX . kY = (-2 + 4 - 2) / 9 = 0. They are
// right-handed, since kX x kY = kZ, so a transform that takes them in this order turns, and one
// that swaps two of them mirrors.
const Dtk_dir kX = Dtk_dir(2, 2, -1) / 3, kY = Dtk_dir(-1, 2, 2) / 3, kZ = Dtk_dir(2, -1, 2) / 3;

// The middle of each parameter curve lies on its edge, and planes store the normal that they have.
void ExpectFacesFitTheirEdges(const Dtk_Body& body, double tolerance) {
  // A failed ASSERT returns from this helper alone: the body's remaining coedges go unchecked, but
  // a caller that loops over bodies goes on to the next one.
  for (const Dtk_CoedgePtr& coedge : body.GetEntities<Dtk_Coedge>()) {
    const Dtk_SurfacePtr surface = *coedge->GetSurface();
    const Dtk_CurvePtr uv = coedge->GetUVCurve(), curve = coedge->GetEdge().value
                                                              ? coedge->GetEdge().value->GetCurve()
                                                              : nullptr;
    if (!uv || !curve) continue;
    const Dtk_pnt middle = *uv->EvaluatePoint((uv->GetParamMin() + uv->GetParamMax()) / 2);
    const Dtk_pnt onFace = *surface->EvaluatePoint(middle.x, middle.y);
    // The gap is measured by projection: the edge curve gives the parameter nearest to the face's
    // point, and the point there is compared with it. The two curves therefore need not have the
    // same parameters.
    ASSERT_LT((*curve->EvaluatePoint(curve->GetParameterOfPoint(onFace).value) - onFace).Norm(),
              tolerance);
    // The cross product of the u and v derivatives is the side that the parameters give the
    // surface. A mirror that left a stored normal pointing the other way would make the dot
    // product negative.
    const Dtk_dir across =
        surface->EvaluateDerivative(middle.x, middle.y, 1, 0)
            ->CrossProduct(*surface->EvaluateDerivative(middle.x, middle.y, 0, 1));
    ASSERT_GT(surface->EvaluateNormal(middle.x, middle.y)->DotProduct(across), 0);
  }
}

// Runs the change on a newly built set of closed bodies. The volume is compared as a ratio, so
// 1e-4 is equally strict for each size. The tolerance for lengths follows the cube root of the
// volume factor: 0.004 for a factor of 8, and 2e-6 for 1e-9.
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

// Expects a body without faces, as it returns the first one. The surface is trimmed before the
// face is made from it, with the box given as u from, u to, v from, v to.
Dtk_FacePtr OnlyFace(const Dtk_BodyPtr& body, const Dtk_SurfacePtr& surface,
                     const Dtk_Domain& box) {
  surface->TrimByDomain(box);
  body->AddFaceFromSurface(surface);
  return body->GetEntities<Dtk_Face>()[0];
}

// (t, bend t^2, 0), used from 0.5 to 1.5 of its range from 0 to 2.
Dtk_CurvePtr Formula(double bend) {
  // The coefficients are set by coordinate and power: x gets 1 at power 1, and y gets bend at
  // power 2.
  const Dtk_ParametricCurvePtr curve = Dtk_ParametricCurve::Create({3, 1});
  curve->SetParameters({0, 2});
  curve->SetCoefficient(0, 0, 1, 1);
  curve->SetCoefficient(0, 1, 2, bend);
  curve->TrimByParameters(0.5, 1.5);
  return curve;
}

// Starts the API before each test and stops it afterwards, because the configuration is reached
// through the running API. The folder is a member, so it is there before SetUp and outlasts
// TearDown.
class BodySimplification : public testing::Test {
  void SetUp() override {
    ASSERT_EQ(Dtk_API::StartAPI(m_folder.Path().string()), 0);
    Dtk_API::GetAPI()->EditConfiguration().switchA = false;  // look under wrappers, too
  }
  void TearDown() override { Dtk_API::StopAPI(false); }

  TemporaryFolder m_folder;
};

}  // namespace

// The shift also tests the measuring: a closed body's volume does not depend on where the origin
// lies, so the factor stays 1.
TEST(BodyTransform, Moves) { ExpectVolumesGrow(1, Dtk_transfo(kX, kY, kZ, {3, 1, 2})); }
// The swapped axes have the determinant -1. Volumes are signed by face orientation, so a body that
// came out inside out would give a ratio of -1 instead of 1.
TEST(BodyTransform, Mirrors) { ExpectVolumesGrow(1, Dtk_transfo(kY, kX, kZ, {3, 1, 2})); }
TEST(BodyTransform, Scales) { ExpectVolumesGrow(8, Dtk_transfo(2 * kX, 2 * kY, 2 * kZ, {})); }
// The last argument scales all three axes. Being negative it mirrors as well, and the volume
// shrinks by 0.001 cubed, which is 1e-9.
TEST(BodyTransform, ScalesThroughAPoint) {
  ExpectVolumesGrow(1e-9, Dtk_transfo(kX, kY, kZ, {}, -0.001));
}
// One axis is stretched by 3 and mirrored, so the determinant is -3 and the volume grows by 3. A
// circle around z becomes an ellipse here, so round surfaces cannot keep their kind by taking a
// new radius.
TEST(BodyTransform, Stretches) { ExpectVolumesGrow(3, Dtk_transfo(kX, -3 * kY, kZ, {})); }

// Both halves of the parabola lie on one surface object, so a transform must neither apply to it
// twice nor fit it to one half alone. The scale of 2 gives the factor 8, times the stretch: 8 or
// 24.
TEST(BodyTransform, CurvesUnderASharedSurfaceServeAllItsFaces) {
  for (const bool haveBoxes : {true, false})
    for (const double stretch : {1, 3}) {
      const auto [name, body, volume] = ParabolicPrism();
      for (const Dtk_FacePtr& face : body->GetEntities<Dtk_Face>()) {
        if (haveBoxes || face->GetSurface()->GetType() == DTK_TYPE_PLANE) continue;
        // Without the face's box and the surface's own limits, the loops are what still tells how
        // far each wall reaches. Planes keep theirs.
        face->SetDomain({});
        face->GetSurface()->TrimByDomain({kUnbounded, kUnbounded, kUnbounded, kUnbounded});
      }
      ASSERT_EQ(body->Transform(Dtk_transfo(kX, stretch * kY, kZ, {}, 2)), dtkNoError);
      EXPECT_NEAR(MeasuresOf(*body).volume / volume, 8 * stretch, 1e-4);
      ExpectFacesFitTheirEdges(*body, 0.002);
    }
}

TEST(BodyTransform, MirrorsWhatCameFromAKernelTwice) {
  // Each call mirrors and doubles, so the volume grows by 8 * 8 = 64, and the two mirrors together
  // make a rotation.
  ExpectVolumesGrow(64, [](Dtk_Body& body) {
    body.EditInfo().AddAttribute("_dtk_read_xtgeom", 1);
    body.Transform(Dtk_transfo(kY, kX, kZ, {}, 2));
    return body.Transform(Dtk_transfo(kY, kX, kZ, {}, 2));
  });
}

// The ends are told by their parameters on the whole curve, also when that is trimmed.
TEST(BodyTransform, AMirrorTurnsTheEndsThatAKernelLeft) {
  const Dtk_BodyPtr body = MakeBlock({1, 1, 1});
  body->EditInfo().AddAttribute("_dtk_read_xtgeom", 1);
  const Dtk_CoedgePtr coedge = body->GetEntities<Dtk_Coedge>()[0];
  // A straight line from x = 0 to x = 4 over the parameters 0 to 1. Trimmed at 0.25 and 0.5 it
  // runs from x = 1 to x = 2, which are the ends stored below.
  const Dtk_CurvePtr curve = Dtk_NurbsCurve::Create(1, {0, 0, 1, 1}, {{0, 0, 0}, {4, 0, 0}}, {});
  curve->TrimByParameters(0.25, 0.5);
  Dtk_KernelData data(curve->EditInfo());
  data.SetField(kKeptTrimStart, Dtk_pnt(1, 0, 0));
  data.SetField(kKeptTrimEnd, Dtk_pnt(2, 0, 0));
  data.SetField(kKeptTrimStartParameter, 0.25);
  data.SetField(kKeptTrimEndParameter, 0.5);
  // The fields are set on a separate object, which is written back into the curve's info here,
  // before the transform.
  data.StoreIn(curve->EditInfo());
  coedge->SetUVCurve(curve);

  ASSERT_EQ(body->Transform(Dtk_transfo({1, 0, 0}, {0, 1, 0}, {0, 0, -1}, {})), dtkNoError);
  // The curve is asked for anew, so the checks hold whether the transform turned it in place or
  // put another one there.
  const Dtk_CurvePtr turned = coedge->GetUVCurve();
  const Dtk_KernelData kept(*turned->GetInfo());
  // The mirror works in space and leaves the (u, v) points where they are. Only the direction
  // turns, so the kept start and end change places, and their parameters must be those of the
  // turned curve.
  EXPECT_EQ(*kept.GetField<Dtk_pnt>(kKeptTrimStart), (Dtk_pnt{2, 0, 0}));
  EXPECT_EQ(*kept.GetField<Dtk_pnt>(kKeptTrimEnd), (Dtk_pnt{1, 0, 0}));
  EXPECT_EQ(*kept.GetField<double>(kKeptTrimStartParameter), turned->GetParamMin());
  EXPECT_EQ(*kept.GetField<double>(kKeptTrimEndParameter), turned->GetParamMax());
  EXPECT_EQ(turned->StartPoint(), (Dtk_pnt{2, 0, 0}));
}

TEST_F(BodySimplification, KeepsTheVolume) {
  ExpectVolumesGrow(1, [](Dtk_Body& body) { return body.ConvertRevolutionFaces(); });
  ExpectVolumesGrow(1, [](Dtk_Body& body) { return body.SimplifyGeometry(true); });
}

TEST(BodyTransform, NothingMovesWhenASurfaceCannotFollow) {
  // The cylinder. The face added to it has no loops and no box, and the uneven stretch of 1, 2, 1
  // cannot be met by a cylinder of another radius.
  const Dtk_BodyPtr body = ClosedBodies()[1].body;
  Dtk_Face::Create(body)->SetSurface(Dtk_CylindricalSurface::Create({}, 1));
  const Dtk_Box before = body->ComputeBoundingBox().value;
  EXPECT_EQ(body->Transform(Dtk_transfo(kX, 2 * kY, kZ, {})), dtkErrorCannotCompute);
  EXPECT_EQ(body->ComputeBoundingBox()->max, before.max);
  // Faces that could have followed must not have become nets before the failure was found: the
  // transform is done wholly or not at all.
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
  // This one point must survive both conversions. As u and v change places, the normal turns over,
  // so an offset of 4 that kept its sign would move the point.
  const Dtk_pnt point = *face->GetSurface()->EvaluatePoint(0.25, 2.5);

  body->SimplifyGeometry(false);
  EXPECT_EQ(Dtk_InnermostSurface(face->GetSurface())->GetType(), DTK_TYPE_REVOLUTION_SURFACE);
  EXPECT_EQ(*face->GetDomain(), (Dtk_Domain{2, 3, 0, 1}));
  EXPECT_EQ(*face->GetSurface()->EvaluatePoint(2.5, 0.25), point);
  // Exchanging u and v reverses the surface's normal, so the face must be reversed to keep its
  // outside. Converting back undoes both.
  EXPECT_FALSE(IsForward(face->GetShellAndOrientation(0)->orientation));

  body->ConvertRevolutionFaces();
  EXPECT_EQ(*face->GetSurface()->EvaluatePoint(0.25, 2.5), point);
  EXPECT_TRUE(IsForward(face->GetShellAndOrientation(0)->orientation));
}

TEST_F(BodySimplification, OnlyOddRuledSurfacesBecomeNets) {
  // With v at most 1 + 1e-9 the surface counts as within its rails and stays, while 1 + 1e-6
  // reaches beyond them. In the last case the second rail has no length, which makes a net
  // necessary even for v up to 0.5.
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
    // The edge holds the same line object as the surface. The surface's u runs from 0 to 1 but the
    // line's parameter to 5, so a conversion that rescaled the line itself would spoil the edge.
    Dtk_Edge::Create(body)->SetCurve(rail);
    const Dtk_pnt point = *face->GetSurface()->EvaluatePoint(0.3, 0.4);
    body->SimplifyGeometry(false);
    EXPECT_EQ(Dtk_InnermostSurface(face->GetSurface())->GetType(), type);
    EXPECT_EQ(*face->GetSurface()->EvaluatePoint(0.3, 0.4), point);
    EXPECT_EQ(rail->GetParamMax(), 5);
  }
}

TEST_F(BodySimplification, FormulasBecomeNetsOfTheSameArc) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_EdgePtr edge = Dtk_Edge::Create(body);
  const Dtk_CoedgePtr coedge = Dtk_Coedge::Create(body);
  edge->SetCurve(Formula(3));
  coedge->SetUVCurve(Formula(3));
  body->SimplifyGeometry(false);
  for (const Dtk_CurvePtr& curve : {edge->GetCurve(), coedge->GetUVCurve()}) {
    EXPECT_EQ(curve->GetType(), DTK_TYPE_NURBS_CURVE);
    // With y = 3 t^2, t = 0.5 gives 0.75, t = 1 gives 3 and t = 1.5 gives 6.75. The middle point
    // shows that the net keeps the parameters too, not only the shape.
    EXPECT_EQ(curve->StartPoint(), (Dtk_pnt{0.5, 0.75, 0}));
    EXPECT_EQ(*curve->EvaluatePoint(1), (Dtk_pnt{1, 3, 0}));
    EXPECT_EQ(curve->EndPoint(), (Dtk_pnt{1.5, 6.75, 0}));
  }
  // The same formula gives a net in space for an edge, and a flat one for a coedge, whose curve
  // lies in (u, v).
  EXPECT_EQ(edge->GetCurve()->GetDimension(), 3);
  EXPECT_EQ(coedge->GetUVCurve()->GetDimension(), 2);
}

TEST_F(BodySimplification, WhatHasNoValidNetStays) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_FacePtr face = Dtk_Face::Create(body);
  face->SetSurface(Dtk_BlendSurface::Create({}));
  const std::vector<Dtk_CurvePtr> curves{
      Dtk_IntersectCurve::Create({.chart = {{0, 0, 0}, {1, 0, 0}}}), Formula(1e60)};
  for (const Dtk_CurvePtr& curve : curves) Dtk_Edge::Create(body)->SetCurve(curve);
  body->SimplifyGeometry(false);
  EXPECT_EQ(face->GetSurface()->GetType(), DTK_TYPE_BLEND_SURFACE);
  // Pointers are compared, so the edges must still hold the very same curve objects, in the order
  // in which they were added.
  for (size_t i = 0; i < curves.size(); ++i)
    EXPECT_EQ(body->GetEntities<Dtk_Edge>()[i]->GetCurve(), curves[i]);
}

TEST(BodyTransform, AMirroredMeshFaceKeepsItsOutside) {
  const Dtk_BodyPtr body = MakeBlock({1, 1, 1});
  const Dtk_FacePtr top = body->GetEntities<Dtk_Face>()[1];
  top->SetSurface(Dtk_MeshSurface::Create({{0, 0, 1}, {1, 0, 1}, {0, 1, 1}}, {0, 1, 2},
                                          Dtk_tab<Dtk_dir>(3, {0, 0, 1})));
  ASSERT_EQ(body->Transform(Dtk_transfo({-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {})), dtkNoError);
  const auto mesh = Dtk_MeshSurfacePtr::DynamicCastFrom(top->GetSurface());
  const auto corner = [&](size_t i) { return mesh->GetPoints()[mesh->GetTriangleIndices()[i]]; };
  // The mirror turns the corners 0, 1, 2 clockwise seen from above. Either the triangle or the
  // face may be reversed to make up for it, and this sign allows both. The winding and the stored
  // normals must then agree on +z.
  const double sign = IsForward(top->GetShellAndOrientation(0)->orientation) ? 1 : -1;
  EXPECT_EQ(mesh->GetPoints()[1], (Dtk_pnt{-1, 0, 1}));
  EXPECT_EQ(sign * (corner(1) - corner(0)).CrossProduct(corner(2) - corner(0)), Dtk_dir(0, 0, 1));
  EXPECT_EQ(sign * mesh->GetNormals()[0], Dtk_dir(0, 0, 1));
}

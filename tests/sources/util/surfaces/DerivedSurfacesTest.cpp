// Offset, transformed, mesh and fillet surfaces.
#include <gtest/gtest.h>

#include <cmath>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/mesh/Dtk_mesh.h"
#include "sources/util/mesh/Dtk_mesh_face.h"
#include "sources/util/surfaces/DerivativeTable.h"
#include "sources/util/surfaces/Dtk_BlendSurface.h"
#include "sources/util/surfaces/Dtk_FilletSurface.h"
#include "sources/util/surfaces/Dtk_MeshSurface.h"
#include "sources/util/surfaces/OffsetApproximation.h"
#include "tests/TemporaryFolder.h"
#include "tests/sources/util/BaseTypes/geometry/RandomGeometry.h"
#include "tests/sources/util/surfaces/ShapeTable.h"
#include "tests/sources/util/surfaces/SurfaceStreams.h"

using namespace shapes;

namespace {

// Bicubic, 8 x 8 points on 100 x 100 mm.
Dtk_NurbsSurfacePtr WavySheet() {
  // 8 cubic points need 12 knots, which gives five spans and parameters from 0 to 5 in both
  // directions.
  const Dtk_tab<double> knots{0, 0, 0, 0, 1, 2, 3, 4, 5, 5, 5, 5};
  Dtk_NurbsSurfaceArrays arrays{3, 3, knots, knots};
  for (int i = 0; i < 8; ++i)
    for (int j = 0; j < 8; ++j)
      arrays.points.PushBack({100.0 * i / 7, 100.0 * j / 7, 5 * std::sin(i) * std::cos(j)});
  return Dtk_NurbsSurface::Create(arrays);
}

// A quarter of a cylinder of radius 2 along Z, with v up to 10.
Dtk_FilletDefinition QuarterRound() {
  // u runs along the spine and the two contact curves, from 0 to 1; v runs across the section from
  // the first contact to the second, from 0 to sectionSpan. The contacts (2, 0, z) and (0, 2, z)
  // are a right angle apart as seen from the spine.
  return {.spine = Segment({}, {0, 0, 5}),
          .sectionSpan = 10,
          .adjacentCurves = {Segment({2, 0, 0}, {2, 0, 5}), Segment({0, 2, 0}, {0, 2, 5})},
          .supportSurfaces = {Dtk_PlaneSurface::Create({{2, 0, 0}, {1, 0, 0}}, {0, 1, 0})},
          .firstValues = {1, 2}};
}

// It can't be evaluated, but has the wavy sheet as its NURBS form.
class KnownByItsForm : public Dtk_KernelSurface {
  Dtk_EntityPtr Clone() const override { return new KnownByItsForm(*this); }
  Dtk_TypeId GetType() const override { return DTK_TYPE_BLEND_SURFACE; }
  // Refuses to be moved, so a wrapper that applies a transformation has to do so on the evaluated
  // points.
  int Transform(const Dtk_transfo&) override { return dtkErrorCannotCompute; }
  // Ignores the box and makes a new sheet with each call. Since the sheet has fixed numbers, its
  // points can be compared with those of another WavySheet.
  Dtk_NurbsSurfacePtr MakeNurbs(const std::optional<Dtk_Domain>&) const override {
    return WavySheet();
  }
};

const Dtk_transfo kTwice({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}, 2);

}  // namespace

TEST(OffsetSurface, OffsetsAddUp) {
  const Dtk_SurfacePtr base = Dtk_CylindricalSurface::Create({}, 10),
                       first = Dtk_OffsetSurface::Create(base, 2);
  // The cylinder has no end along its axis, so without a box there is neither a domain nor a NURBS
  // form.
  EXPECT_FALSE(first->HasDomain());
  EXPECT_FALSE(first->ToNurbs());
  // 2 and -2 cancel out, and an offset of zero is refused.
  EXPECT_FALSE(Dtk_OffsetSurface::Create(first, -2));
  // The offsets are added to 2 + 3 = 5 and the new surface refers to the cylinder itself, not to
  // the first offset. That puts the point at radius 10 + 5 = 15.
  const Dtk_OffsetSurfacePtr second = Dtk_OffsetSurface::Create(first, 3);
  EXPECT_EQ(second->GetBaseSurface(), base);
  EXPECT_EQ(*second->EvaluatePoint(0, 1), (Dtk_pnt{15, 0, 1}));
}

TEST(OffsetSurface, MarkedBaseMovesOnce) {
  const Dtk_SurfacePtr base = Dtk_SphericalSurface::Create({}, 10);
  const Dtk_SurfacePtr outer = Dtk_OffsetSurface::Create(base, 1),
                       inner = Dtk_OffsetSurface::Create(base, -1);
  // Both offsets share one sphere. After the reset the first Transform moves it and the second
  // must find it already moved, or its radius would become 40 instead of 20.
  outer->ResetTransformedFlag();
  outer->Transform(kTwice);
  inner->Transform(kTwice);
  // The offset is scaled together with the base: 20 + 2 = 22 outside and 20 - 2 = 18 inside.
  EXPECT_EQ(*outer->EvaluatePoint(0, M_PI / 2), (Dtk_pnt{0, 0, 22}));
  EXPECT_EQ(*inner->EvaluateDerivative(0, -M_PI / 2, 0, 0), Dtk_dir(0, 0, -18));
}

TEST(OffsetSurface, FormOfAWavySheetKeepsItsTolerance) {
  const Dtk_SurfacePtr sheet = WavySheet(), offset = Dtk_OffsetSurface::Create(sheet, 2);
  const Dtk_NurbsSurfacePtr form = approximate_offset_surface(*sheet, 2, sheet->GetDomain(), 1e-5);
  ASSERT_TRUE(form);
  // Keeps the form from reaching its tolerance by sheer number of points.
  EXPECT_LT(form->GetPoints().Count(), 80u * 80u);
  RandomGeometry random;
  for (int i = 0; i < 3000; ++i) {
    // Each third round takes u from the knots 0 to 5, where the polynomial pieces of the sheet
    // meet; the other rounds take it at random.
    const double u = i % 3 == 0 ? i / 3 % 6 : random.Number(0, 5), v = random.Number(0, 5);
    ASSERT_LT((*form->EvaluatePoint(u, v) - *offset->EvaluatePoint(u, v)).Norm(), 1e-5)
        << u << " " << v;
  }
}

TEST(OffsetSurface, FormFollowsTheBoxThatIsAskedFor) {
  const Dtk_SurfacePtr offset = Offset(Cylinders().back(), 1).MakeBounded();
  // The box runs from 5 to 8 and so crosses 2 pi, about 6.28, where the cylinder closes.
  const Dtk_Domain whole = offset->GetDomain(), overSeam{5, 8, 0.25, 0.5};
  EXPECT_EQ(offset->ToNurbs()->GetNaturalDomain().value, whole);
  const Dtk_NurbsSurfacePtr part = offset->ToNurbs(overSeam);
  EXPECT_EQ(part->GetNaturalDomain().value, overSeam);
  EXPECT_THAT(*part->EvaluatePoint(7, 0.3), IsNear(*offset->EvaluatePoint(7, 0.3), 1e-5));
  // Asking for a part must not change the answer for the whole, so the first question is put
  // again.
  EXPECT_EQ(offset->ToNurbs()->GetNaturalDomain().value, whole);
}

TEST(OffsetSurface, TornOffsetsHaveNoForm) {
  // The polyline turns a right angle at its middle point. The normal jumps there, and the offset
  // surface would come apart.
  const Dtk_SurfacePtr creased = Dtk_LinearExtrusionSurface::Create(
      Dtk_Polyline::Create(Dtk_tab<Dtk_pnt>{{0, 0, 0}, {9, 0, 0}, {9, 9, 0}}), {0, 0, 1});
  creased->TrimByDomain(WithRange(creased->GetDomain(), Along::kV, {0, 1}));
  const Dtk_SurfacePtr overApex = Dtk_ConicalSurface::Create({}, {10, M_PI / 6});
  // The radius is 10 + v sin(30 degrees), which is zero at v = -20. The box from -30 to 0
  // therefore holds the apex, beyond which the normal changes sides.
  overApex->TrimByDomain({0, 1, -30, 0});
  for (const Dtk_SurfacePtr& base : {creased, overApex}) {
    const Dtk_SurfacePtr offset = Dtk_OffsetSurface::Create(base, 1);
    EXPECT_FALSE(offset->ToNurbs());
    // Having no form doesn't keep the offset from answering directly: u = 0.5 is away from the
    // crease and v = 0 is away from the apex.
    EXPECT_TRUE(offset->EvaluateDerivative(0.5, 0, 1, 0));
    EXPECT_EQ(offset->EvaluateDerivative(0.5, 0, 2, 0).status, dtkErrorNotYetImplemented);
  }
}

TEST(WrappingSurface, AsksTheFormOfABaseThatCannotAnswer) {
  const Dtk_SurfacePtr sheet = WavySheet(), base = new KnownByItsForm;
  const auto wrappers = [](const Dtk_SurfacePtr& surface) {
    return std::vector<Dtk_SurfacePtr>{Dtk_OffsetSurface::Create(surface, 2),
                                       Dtk_TransformedSurface::Create(surface, kTwice)};
  };
  // The three lists stand for a base that can be evaluated, one that has just a form, and one that
  // has neither. The first supplies the expected values for the second.
  const std::vector exact = wrappers(sheet), byForm = wrappers(base),
                    without = wrappers(Dtk_BlendSurface::Create({}));
  for (size_t i = 0; i < exact.size(); ++i) {
    SCOPED_TRACE(i);
    ASSERT_TRUE(byForm[i]->EvaluatePoint(1.3, 4));
    EXPECT_EQ(*byForm[i]->EvaluatePoint(1.3, 4), *exact[i]->EvaluatePoint(1.3, 4));
    EXPECT_EQ(*byForm[i]->EvaluateDerivative(1.3, 4, 0, 1),
              *exact[i]->EvaluateDerivative(1.3, 4, 0, 1));
    // The form is used for evaluation alone; asked for its innermost surface, the wrapper still
    // names the base it was given.
    EXPECT_EQ(Dtk_InnermostSurface(byForm[i]), base);
    EXPECT_FALSE(without[i]->EvaluatePoint(1.3, 4));
    EXPECT_EQ(without[i]->EvaluateDerivative(1.3, 4, 0, 1).status, dtkErrorNotYetImplemented);
  }
}

// The plane z = 0 with x = 10 u and y = 10 v, for u from 2 to 4.
TEST(OffsetSurface, LiesOverAnUnclampedNetUpToItsEdges) {
  // Seven simple knots with degree 2 leave the net complete from 2 to 4. At u = 2 the first two
  // points count half each, and (15 + 25) / 2 = 20, which is 10 u.
  Dtk_NurbsSurfaceArrays net{2, 1, {0, 1, 2, 3, 4, 5, 6}, {0, 0, 1, 1}};
  for (const double x : {15, 25, 35, 45})
    for (const double y : {0, 10}) net.points.PushBack({x, y, 0});
  const Dtk_SurfacePtr offset = Dtk_OffsetSurface::Create(Dtk_NurbsSurface::Create(net), 2);
  for (const double u : {2.0, 3.3, 4.0})
    EXPECT_EQ(*offset->EvaluatePoint(u, 0.5), (Dtk_pnt{10 * u, 5, 2}));
  // Even 0.005 beyond the last knot is an error and isn't pulled back to the edge.
  for (const double u : {6.005, 7.0})
    EXPECT_EQ(offset->EvaluatePoint(u, 0.5).status, dtkErrorOutOfRange) << "beyond its knots";
}

// A patch with three sides, which touches the plane z = 0 at the collapsed one.
TEST(OffsetSurface, StandsSquareOnACollapsedSide) {
  // Both rows begin at the origin, so at v = 0 the derivative by u vanishes and u and v give no
  // normal. The mixed derivative stands in for it: at u = 0.3, (-2, 2, 0) cross (1.4, 0.6, 0) is
  // (0, 0, -4), hence an offset to z = -10.
  Dtk_NurbsSurfaceArrays patch{1, 2, {0, 0, 1, 1}, {0, 0, 0, 1, 1, 1}};
  patch.points = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {0, 0, 0}, {0, 1, 0}, {0, 2, 3}};
  const Dtk_SurfacePtr offset = Dtk_OffsetSurface::Create(Dtk_NurbsSurface::Create(patch), 10);
  EXPECT_EQ(*offset->EvaluatePoint(0.3, 0), (Dtk_pnt{0, 0, -10}));
  EXPECT_EQ(*offset->EvaluateDerivative(0.3, 0, 0, 0), Dtk_dir(0, 0, -10));
  // The table fills all first derivatives at once and has to agree with the two single questions
  // above.
  DerivativeTable table(kFirstDerivatives);
  EXPECT_EQ(offset->EvaluateDerivatives(0.3, 0, kFirstDerivatives, table.Entries()), dtkNoError);
  EXPECT_EQ(table(0, 0), Dtk_dir(0, 0, -10));
}

// Two sides of the flat patch run on in one line through its corner: there u and v have one
// direction, and beyond, by rounding, the net turns over.
TEST(OffsetSurface, StandsSquareOnACornerWithoutAnAngle) {
  // The patch is (u - v, u v, 0), and its derivatives (1, v, 0) and (-1, u, 0) have the cross
  // product u + v along Z. That is zero at the corner and negative just beyond it, yet the offset
  // has to stay on the side of +Z.
  Dtk_NurbsSurfaceArrays patch{1, 1, {0, 0, 1, 1}, {0, 0, 1, 1}};
  patch.points = {{0, 0, 0}, {-1, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  const Dtk_SurfacePtr offset = Dtk_OffsetSurface::Create(Dtk_NurbsSurface::Create(patch), 10);
  // The domain is widened a little past the corner, so that the points at -1e-11 lie within it.
  offset->TrimByDomain({-0.03, 1, -0.03, 1});
  for (const double beyond : {0.0, 1e-11}) {
    const Dtk_dir corner(0, 0, 10);
    EXPECT_THAT(Dtk_dir(*offset->EvaluatePoint(-beyond, -beyond)), IsNear(corner, 1e-9));
    EXPECT_THAT(*offset->EvaluateDerivative(-beyond, -beyond, 0, 0), IsNear(corner, 1e-9));
  }
}

TEST(TransformedSurface, ComposesAndLeavesItsBase) {
  const Dtk_SurfacePtr base = Dtk_SphericalSurface::Create({}, 1);
  const Dtk_SurfacePtr surface =
      Dtk_TransformedSurface::Create(base, Dtk_transfo({3, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}));
  surface->Transform(kTwice);
  // The base point (1, 0, 0) is stretched to 3, moved to 4 and then doubled to 8, so a later
  // transformation is applied after the earlier one.
  EXPECT_EQ(*surface->EvaluatePoint(0, 0), (Dtk_pnt{8, 0, 0}));
  // A normal doesn't follow the stretching of points. (1, 1, 0) is divided by 3 along X, which
  // gives the direction (1, 3, 0), and the doubling leaves it as it is.
  EXPECT_EQ(*surface->EvaluateNormal(M_PI / 4, 0), Dtk_dir(1, 3, 0).GetNormalized());
  EXPECT_EQ(*base->EvaluatePoint(0, 0), (Dtk_pnt{1, 0, 0}));
}

TEST(TransformedSurface, EndlessNestingInAStreamFails) {
  const Dtk_SurfacePtr plane = Planes()[0].make();
  // A plane's record is a head followed by 12 doubles, so the difference of sizes is the length of
  // a head. Cut to that length, the wrapper's record ends before any content of its own.
  const std::string head = BytesOf(Dtk_TransformedSurface::Create(plane, {}))
                               .substr(0, BytesOf(plane).size() - 12 * sizeof(double));
  std::string bytes;
  // Each head opens a wrapper whose base is the next one, so the reader has to give up at some
  // depth instead of calling itself without end.
  for (int i = 0; i < 200'000; ++i) bytes += head;
  EXPECT_FALSE(SurfaceFrom(bytes));
}

TEST(MeshSurface, AddsItsTrianglesToAMesh) {
  const Dtk_tab<Dtk_pnt> points{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
  const Dtk_tab<uint32_t> indices{0, 1, 2, 0, 2, 3};
  // With four points the highest index is 3, so 4 is refused. An empty mesh surface is accepted,
  // but has no mesh to give.
  EXPECT_FALSE(Dtk_MeshSurface::Create(points, {0, 1, 4}));
  EXPECT_FALSE(Dtk_MeshSurface::Create({}, {})->GetMesh());

  const Dtk_MeshSurfacePtr flat = Dtk_MeshSurface::Create(points, indices);
  Dtk_meshPtr mesh = flat->GetMesh();
  EXPECT_EQ(
      Dtk_MeshSurface::Create(points, indices, Dtk_tab<Dtk_dir>(4, {0, 1, 0}))->AddToMesh(mesh),
      dtkNoError);
  // Without normals each triangle gets three vertices of its own, 0 to 5. With a normal for each
  // point the four vertices are shared, and they are numbered on from 6.
  EXPECT_EQ(mesh->GetMeshFace(0)->GetTriangles(), (Dtk_IndexTab{0, 1, 2, 3, 4, 5}));
  EXPECT_EQ(mesh->GetMeshFace(1)->GetTriangles(), (Dtk_IndexTab{6, 7, 8, 6, 8, 9}));
  EXPECT_EQ(mesh->GetNormal(5), Dtk_dir(0, 0, 1));
  EXPECT_EQ(mesh->GetNormal(6), Dtk_dir(0, 1, 0));
  // A mesh surface writes nothing to a stream.
  EXPECT_EQ(BytesOf(flat), "");
}

TEST(FilletSurface, ArcsRunBetweenTheContactsAtAnySize) {
  const Dtk_FilletSurfacePtr fillet = Dtk_FilletSurface::Create(QuarterRound());
  EXPECT_EQ(fillet->GetDomain(), (Dtk_Domain{0, 1, 0, 10}));
  // u = 0.2 of the 5 mm spine gives z = 1. v = 10 / 3 is a third of the section, thus 30 degrees
  // at radius 2: (2 cos 30, 2 sin 30) = (sqrt 3, 1).
  EXPECT_EQ(*fillet->EvaluatePoint(0.2, 10.0 / 3), (Dtk_pnt{std::sqrt(3), 1, 1}));
  EXPECT_EQ(fillet->EvaluateDerivative(0, 0, 1, 0).status, dtkErrorNotYetImplemented);

  // Goes through a stream first, so what is moved was rebuilt from bytes. The end (0, 2, 5) and
  // the support plane double, while the first values stay as they are.
  const auto moved = Dtk_FilletSurfacePtr::DynamicCastFrom(SurfaceFrom(BytesOf(fillet)));
  moved->Transform(kTwice);
  EXPECT_EQ(*moved->EvaluatePoint(1, 10), (Dtk_pnt{0, 4, 10}));
  EXPECT_EQ(*moved->GetSupportSurface(0)->EvaluatePoint(0, 0), (Dtk_pnt{4, 0, 0}));
  EXPECT_EQ(moved->GetFirstValues(), fillet->GetFirstValues());
}

TEST(FilletSurface, KeepsItsApproximation) {
  Dtk_FilletDefinition definition = QuarterRound();
  definition.nurbs = WavySheet();
  const Dtk_SurfacePtr fillet = SurfaceFrom(BytesOf(Dtk_FilletSurface::Create(definition)));
  fillet->TrimByDomain({0, 1, 0, 2});
  fillet->Transform(kTwice);
  // The fillet was read from bytes and has a form of its own. Moving it leaves the sheet in the
  // definition alone, which therefore still serves as the reference.
  EXPECT_EQ(*fillet->EvaluateDerivative(1, 1, 1, 0),
            2 * *definition.nurbs->EvaluateDerivative(1, 1, 1, 0));
  EXPECT_EQ(*fillet->EvaluatePoint(1, 1), *fillet->ToNurbs()->EvaluatePoint(1, 1));  // no session
  // An empty section is refused even when there is a form to evaluate.
  definition.sectionSpan = 0;
  EXPECT_FALSE(Dtk_FilletSurface::Create(definition));
}

TEST(FilletSurface, ASessionPrefersArcsUnlessItIsToldOtherwise) {
  Dtk_FilletDefinition definition = QuarterRound();
  definition.nurbs = WavySheet();
  const Dtk_SurfacePtr fillet = Dtk_FilletSurface::Create(definition);
  const TemporaryFolder folder;
  ASSERT_EQ(Dtk_API::StartAPI(folder.Path().string()), 0);
  // The definition has a form as well, but with a session running the point is the one on the arc.
  EXPECT_EQ(*fillet->EvaluatePoint(0.2, 10.0 / 3), (Dtk_pnt{std::sqrt(3), 1, 1}));
  // The setting takes effect on a fillet that already exists, so it has to be read at evaluation
  // and not at creation.
  Dtk_API::GetAPI()->EditConfiguration().exactFillets = false;
  EXPECT_EQ(*fillet->EvaluatePoint(0.2, 3), *definition.nurbs->EvaluatePoint(0.2, 3));
  // Ends the session because other tests, such as the one before, expect fillets to behave as they
  // do without one.
  Dtk_API::StopAPI(false);
}

TEST(FilletSurface, SectionsThatAreNoArcs) {
  const struct {
    const char* name;
    Dtk_pnt first, second;  // the contacts of a ball at the origin
    std::optional<Dtk_pnt> point;
  } cases[] = {{"no radius", {0, 0, 0}, {0, 2, 0}, Dtk_pnt{0, 0, 0}},
               {"one contact", {2, 0, 0}, {2, 0, 0}, Dtk_pnt{2, 0, 0}},
               {"opposite contacts", {2, 0, 0}, {-2, 0, 0}, std::nullopt}};
  // With no radius or a single contact the section shrinks to one point, which is returned.
  // Opposite contacts are 180 degrees apart and fit arcs in any plane through them, so there is no
  // answer.
  for (const auto& c : cases) {
    Dtk_FilletDefinition definition = QuarterRound();
    // u = 0 lies at the start of both curves, so just their first points matter here.
    definition.adjacentCurves = {Segment(c.first, {2, 0, 5}), Segment(c.second, {0, 2, 5})};
    const Dtk_Result<Dtk_pnt> point = Dtk_FilletSurface::Create(definition)->EvaluatePoint(0, 4);
    // Turns a failure into an empty optional, so that one comparison covers points and failures
    // alike.
    EXPECT_EQ(point ? std::optional(*point) : std::nullopt, c.point) << c.name;
  }
}

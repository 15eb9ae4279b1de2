// What the converters make of a body by themselves, and what they ask of the repair before them.
#include <numbers>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/surfaces/Dtk_SphericalSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"
#include "sources/util/topology/Dtk_Face.h"
#include "tests/xt/FaceMeasure.h"
#include "tests/xt/convert/Conversion.h"
#include "tests/xt/convert/Shapes.h"
#include "xt/convert/BodyConversion.h"
#include "xt/convert/BodyPreparation.h"

namespace {

using testing::ElementsAre;
using AsItIs = Conversion;

TEST_F(AsItIs, HolesThatTouchAreOneLoop) {
  BodyBuilder builder;
  // Three in a row, a fourth that closes a ring with them, and one alone.
  const std::vector<Contour> contours = {RectangleContour({-1, -1, 0}, 9, 9),
                                         SquareHole(0, 1),
                                         SquareHole(1, 2),
                                         SquareHole(2, 1),
                                         SquareHole(1, 0),
                                         SquareHole(5, 5)};
  const Converted sheet = Convert(Unrepaired(builder.Sheet(builder.Flat(contours))));
  EXPECT_THAT(sheet.Each(&BodyReport::area), AreNear({76}));
  EXPECT_THAT(sheet.Each(&BodyReport::counts), ElementsAre(BodyCounts{1, 3, 24, 20}));
}

// Seen from the vertex in the middle, the face lies clockwise of each way in and ends at the next
// way out.
TEST_F(AsItIs, HolesAroundAVertexFollowEachOther) {
  constexpr double kSixth = std::numbers::pi / 3;
  const auto corner = [](int sixths) {
    return Dtk_pnt{3 * std::cos(kSixth * sixths), 3 * std::sin(kSixth * sixths), 0};
  };
  for (const std::array<int, 3>& order : {std::array{0, 2, 4}, std::array{0, 4, 2}}) {
    for (const bool isLeftHanded : {false, true}) {
      BodyBuilder builder({.isLeftHanded = isLeftHanded});
      std::vector<Contour> contours = {RectangleContour({-5, -5, 0}, 10, 10)};
      for (const int at : order)
        contours.push_back(PolygonContour({{}, corner(at + 1), corner(at)}));
      const Converted sheet = Convert(Unrepaired(builder.Sheet(builder.Flat(contours))));
      const XMT_Lowlevel_Accessors graph(sheet.data);
      int ways = 0;
      for (const int fin : graph.CollectNodes(kXmtHalfedge)) {
        if (!graph.GetNodeRefField(fin, "loop")) continue;
        const int next = graph.GetNodeRefField(fin, "forward");
        const Dtk_pnt middle = *PointOfVertex(graph, graph.GetNodeRefField(fin, "vertex"));
        if (middle.Norm() > 1e-9) continue;
        const Dtk_dir from = *PointOfVertex(graph, StartVertexOfFin(graph, fin)) - middle,
                      to = *PointOfVertex(graph, graph.GetNodeRefField(next, "vertex")) - middle;
        EXPECT_NEAR(AngleAroundAxis({to, from, {0, 0, 1}}), kSixth, 1e-9);
        ++ways;
      }
      EXPECT_EQ(ways, 3);
    }
  }
}

TEST_F(AsItIs, WhatTheRepairIsAskedFor) {
  const struct {
    std::function<void(XtOptions&)> choose;
    uint32_t expected;
  } cases[] = {
      {[](XtOptions&) {}, 0x3220004},
      {[](XtOptions& o) { o.preparation.healing = 0x40; }, 0x3220044},
      {[](XtOptions& o) { o.preparation.healing = 0x2; }, 0x3220104},
      {[](XtOptions& o) { o.preparation.healing = 0x4000; }, 0x3220024},
      {[](XtOptions& o) { o.preparation.mergesByLayer = true; }, 0x3220804},
      {[](XtOptions& o) { o.preparation.keepsNonManifoldEdges = true; }, 0x3224004},
      {[](XtOptions& o) { o.preparation.splitsPeriodicFaces = true; }, 0x3200004},
      {[](XtOptions& o) { o.preparation.splitsFacesAtKinks = true; }, 0xB220004},
      {[](XtOptions& o) { o.preparation.sewsFaces = true; }, 0x3230004},
      {[](XtOptions& o) { o.preparation.sewsFaces = o.writesFacesAsBodies = true; }, 0x3220004}};
  for (const auto& [choose, expected] : cases) {
    XtOptions options;
    choose(options);
    EXPECT_EQ(RepairOptionsFor(options, *Dtk_Body::Create()), expected);
  }
}

TEST_F(AsItIs, WithNoListToAttachToOnlyTheFirstIsMade) {
  for (const bool isFaceByFace : {false, true}) {
    for (const bool isSolid : {false, true}) {
      BodyBuilder builder;
      for (const double x : {0, 20}) {
        const auto cube = builder.Block({x, 0, 0}, {1, 1, 1});
        isSolid ? builder.Solid(cube) : builder.Sheet(cube);
      }
      builder.Sheet(builder.Flat({RectangleContour({40, 0, 0}, 1, 1)}));
      DtkParasolidWriteContext context;
      context.options.writesFacesAsBodies = isFaceByFace;
      Dtk_BodyPtr body = Unrepaired(builder.Body());
      ConvertBodyToNodes(context, body, false);
      EXPECT_EQ(context.body.nodes.size(), isFaceByFace ? 6u : 1u);
    }
  }
}

TEST_F(AsItIs, AnUnseparatedShellStaysOneAndTestColoursFollowItsOrder) {
  BodyBuilder builder;
  BodyBuilder::Faces faces;
  for (int i = 0; i < 9; ++i)
    faces = faces + builder.Flat({RectangleContour({2.0 * i, 0, 0}, 1, 1)});
  Dtk_BodyPtr body = Marked(builder.Sheet(faces), "#NoSeparate");
  DtkParasolidWriteContext context;
  context.options.colourTransfer = XtColourTransfer::kTestColours;
  ConvertBodyToNodes(context, body, true);
  std::vector<std::array<int, 3>> colours;
  for (const DtkXtNode* node : context.model.Nodes()) {
    if (node->type != kXmtFace) continue;
    const Dtk_RGB& colour = node->GetExtras().attributes->colour;
    colours.push_back({colour.red, colour.green, colour.blue});
  }
  using Rgb = std::array<int, 3>;
  EXPECT_THAT(colours, ElementsAre(Rgb{51, 51, 51}, Rgb{0, 0, 255}, Rgb{0, 255, 0},
                                   Rgb{0, 255, 255}, Rgb{255, 0, 0}, Rgb{255, 0, 255},
                                   Rgb{255, 255, 0}, Rgb{204, 204, 204}, Rgb{51, 51, 51}));
  EXPECT_EQ(std::ranges::count(context.model.Nodes(), kXmtShell, &DtkXtNode::type), 1);
}

TEST_F(AsItIs, FacesOnOneKeptSurfaceAreLinked) {
  BodyBuilder builder;
  BodyBuilder::Faces faces;
  for (int i = 0; i < 3; ++i)
    faces = faces + builder.Flat({RectangleContour({2.0 * i, 0, 0}, 1, 1)});
  for (const Dtk_OrientedFace& face : faces)
    face.face->SetSurface(faces[0].face->GetSurface(Dtk_Face::Bounds::kAsStored));
  const Converted sheet = Convert(Marked(builder.Sheet(faces), "_dtk_read_xtgeom"));
  const XMT_Lowlevel_Accessors graph(sheet.data);
  const std::vector<int> nodes = graph.CollectNodes(kXmtFace);
  ASSERT_EQ(nodes.size(), 3u);
  for (size_t i = 0; i < 3; ++i)  // in a ring
    EXPECT_EQ(graph.GetNodeRefField(nodes[i], "next_on_surface"), nodes[(i + 1) % 3]);
}

// Without loops, a face is what its box holds. Only the repair can give it the edges of a part.
TEST_F(AsItIs, APartOfABallWithoutEdgesIsNoBall) {
  constexpr double kPi = std::numbers::pi;
  const double reach = std::acos(-0.6);  // of the outside of the spindle
  const Dtk_CurvePtr ring = Dtk_Ellipse::CreateCircle({{5, 0, 0}, {0, -1, 0}, {1, 0, 0}}, 1);
  const struct {
    Dtk_SurfacePtr surface;
    Dtk_Domain box;
    double area;
    bool isWhole = false;
  } cases[] = {
      {Dtk_SphericalSurface::Create({}, 2), {0, 2 * kPi, -kPi / 2, kPi / 2}, 16 * kPi, true},
      {Dtk_SphericalSurface::Create({}, 2), {0, 2 * kPi, 0, kPi / 2}, 8 * kPi},
      {Dtk_SphericalSurface::Create({}, 2), {0, kPi, -kPi / 2, kPi / 2}, 8 * kPi},
      {Dtk_ToroidalSurface::Create({}, {5, 1}), {1, 1 + 2 * kPi, -kPi, kPi}, 20 * kPi * kPi, true},
      {Dtk_ToroidalSurface::Create({}, {5, 1}), {0, 2 * kPi, 0, kPi}, 10 * kPi * kPi},
      {Dtk_ToroidalSurface::Create({}, {3, 5}),
       {0, 2 * kPi, -reach, reach},
       20 * kPi * (3 * reach + 4),
       true},
      {Dtk_ToroidalSurface::Create({}, {3, 5}), {0, 2 * kPi, 0, reach}, 10 * kPi * (3 * reach + 4)},
      {Dtk_StandardRevolutionSurface::Create(ring, {}), {0, 2 * kPi, 0, kPi}, 10 * kPi * kPi},
      {Dtk_StandardRevolutionSurface::Create(ring->ToNurbs(), {}),
       {0, kPi, 0, 2 * kPi},
       10 * kPi * kPi},
      {Dtk_PlaneSurface::Create({{}, {0, 0, 1}}, {1, 0, 0}), {0, 3, 0, 4}, 12},
      {Dtk_ToroidalSurface::Create({}, {5, 1})->ToNurbs(), {0, 2 * kPi, 0, kPi}, 10 * kPi * kPi},
  };
  for (const auto& [surface, box, area, isWhole] : cases) {
    BodyBuilder builder;
    const Dtk_BodyPtr sheet = builder.Sheet({builder.Face(surface, box, true, {})});
    const Converted repaired = Convert(Dtk_Body::CreateCopy(*sheet));
    ASSERT_EQ(repaired.bodies.size(), 1u);
    EXPECT_NEAR(repaired.bodies[0].area / area, 1, 1e-4);
    for (const char* mark : {"#DTK_SPLIT", "#NoSeparate"}) {
      const Converted asItIs = Try(Marked(Dtk_Body::CreateCopy(*sheet), mark));
      EXPECT_EQ(asItIs.Reports(XtReport::kFaceNotWritten), !isWhole) << mark;
      if (isWhole) {
        EXPECT_THAT(asItIs.Each(&BodyReport::area), AreNear({area}));
      }
    }
  }
}

// --- Seams ---

Dtk_CurvePtr WithMovedPoint(const Dtk_CurvePtr& curve, size_t fromEnd, const Dtk_dir& by) {
  const Dtk_NurbsCurvePtr spline = curve->ToNurbs();
  const size_t i = spline->GetNumPoints() - 1 - fromEnd;
  spline->SetPoint(i, spline->GetPoint(i) + by);
  return spline;
}

// Rounded coordinates leave the ends of rings and of closed sections apart.
void TearSplines(const Dtk_Body& body, double gap) {
  const auto torn = [&](const Dtk_CurvePtr& curve) {
    return WithMovedPoint(curve, 0, {0.6 * gap, 0.8 * gap, 0});
  };
  for (const Dtk_EdgePtr& edge : body.GetEntities<Dtk_Edge>())
    if (edge->GetStartVertexId() == edge->GetEndVertexId())
      edge->SetCurve(torn(edge->GetCurve(Dtk_Edge::Trim::kAsStored)));
  for (const Dtk_FacePtr& face : body.GetEntities<Dtk_Face>()) {
    const Dtk_SurfacePtr surface = face->GetSurface(Dtk_Face::Bounds::kAsStored);
    if (const auto* wall = dtk_Cast<Dtk_LinearExtrusionSurface>(surface.get()))
      face->SetSurface(
          Dtk_LinearExtrusionSurface::Create(torn(wall->GetCurve()), wall->GetDirection()));
  }
}

TEST_F(AsItIs, AGapAtTheSeamOfASplineIsClosedOrReported) {
  const KnownShape& shape = KnownShapeNamed("extruded spline");
  for (const bool hasUVCurves : {true, false}) {
    for (const double gap : {4e-8, 4e-6, 1e-4}) {
      BodyBuilder builder({.hasUVCurves = hasUVCurves});
      const Dtk_BodyPtr body = shape.make(builder);
      TearSplines(*body, gap);
      const Converted repaired = Convert(Dtk_Body::CreateCopy(*body));
      ASSERT_EQ(repaired.bodies.size(), 1u);
      EXPECT_NEAR(repaired.bodies[0].volume / shape.volume, 1, 1e-4);

      const bool canClose = gap < 1e-5;
      const Converted found = Try(Unrepaired(body));
      EXPECT_EQ(found.status, canClose ? 0 : kIncomplete) << gap;
      EXPECT_EQ(found.Reports(XtReport::kSurfaceInvalid), !canClose);
      if (!canClose) continue;
      EXPECT_THAT(found.bodies.at(0).faults, testing::IsEmpty());
      EXPECT_NEAR(found.bodies[0].volume / shape.volume, 1, 1e-6);
    }
  }
}

// Its rings begin elsewhere than its section, so the repair lays their curves across the gap.
TEST_F(AsItIs, AWallWithAGapIsWholeOrReported) {
  const auto circleFrom = [](double angle) {
    const Dtk_dir start(std::cos(angle), std::sin(angle), 0);
    return Dtk_Ellipse::CreateCircle({{}, {0, 0, 1}, start}, 10);
  };
  for (const double angle : {0.5, 2.0, 3.5}) {
    for (const double gap : {0.0005, 0.006, 0.03}) {
      BodyBuilder builder({.hasUVCurves = false, .hasSeams = false});
      const Dtk_BodyPtr body = builder.Solid(builder.Prism({{circleFrom(0)}}, 0, 20));
      for (const Dtk_FacePtr& face : body->GetEntities<Dtk_Face>())
        if (face->GetSurface()->GetType() != DTK_TYPE_PLANE)
          face->SetSurface(Dtk_LinearExtrusionSurface::Create(
              WithMovedPoint(circleFrom(angle), 0, {gap, 0, 0}), {0, 0, 1}));
      const Converted found = Try(body);
      const bool isWhole = found.status == 0 && found.bodies.size() == 1 &&
                           std::abs(found.bodies[0].volume / (2000 * std::numbers::pi) - 1) < 1e-3;
      EXPECT_EQ(isWhole, gap < 0.001) << angle << " " << gap;
      EXPECT_EQ(found.status, isWhole ? 0 : kIncomplete) << angle << " " << gap;
    }
  }
}

// A curve that was laid across a gap too wide to close leaps to the other side of the surface.
TEST_F(AsItIs, NoFaceGoesRoundASurfaceWithAGap) {
  const KnownShape& shape = KnownShapeNamed("extruded spline");
  BodyBuilder builder({.hasSeams = false});
  const Dtk_BodyPtr body = shape.make(builder);
  TearSplines(*body, 0.006);
  for (const Dtk_CoedgePtr& coedge : body->GetEntities<Dtk_Coedge>()) {
    const Dtk_FacePtr face = *coedge->GetFace();
    if (face->GetSurface()->GetType() == DTK_TYPE_PLANE) continue;
    const double v = coedge->GetUVCurve()->StartPoint().y;
    coedge->SetUVCurve(Dtk_NurbsCurve::Create(1, {0, 0, 1, 1.001, 2, 2},
                                              {{2, v, 0}, {5, v, 0}, {0, v, 0}, {2, v, 0}}, {}));
  }
  EXPECT_TRUE(Try(Unrepaired(body)).Reports(XtReport::kSurfaceInvalid));
}

// Transmit data have no closed curve with a corner. Approximations of curves in (u, v) get one.
TEST_F(AsItIs, ACornerWhereACurveClosesIsRemovedOrReported) {
  BodyBuilder builder({.edgeTolerance = 0.001});
  const auto disc = builder.Flat({{Dtk_Ellipse::CreateCircle({{}, {0, 0, 1}, {1, 0, 0}}, 5)}});
  const XtCoedgeUse rim = CoedgesOf(disc[0])[0];
  const Dtk_BodyPtr body = Unrepaired(builder.Sheet(disc));
  rim.coedge->SetUVCurve(WithMovedPoint(rim.coedge->GetUVCurve(), 1, {0.0005, 0.0005, 0}));
  EXPECT_THAT(Convert(body).Each(&BodyReport::area), AreNear({25 * std::numbers::pi}));

  const Dtk_CurvePtr circle = rim.edge->GetCurve(Dtk_Edge::Trim::kAsStored);
  rim.edge->SetCurve(WithMovedPoint(circle, 1, {0.1, 0.1, 0}));
  rim.coedge->SetUVCurve(nullptr);
  const Converted cornered = Try(body);
  EXPECT_EQ(cornered.status, kIncomplete);
  EXPECT_TRUE(cornered.Reports(XtReport::kCurveInvalid));
}

TEST_F(AsItIs, AVertexWithoutAPointIsReported) {
  BodyBuilder builder;
  const auto faces = builder.Flat({RectangleContour({}, 9, 9)}) +
                     builder.Flat({RectangleContour({20, 0, 0}, 9, 9)}) +
                     builder.Flat({RectangleContour({40, 0, 0}, 9, 9)});
  CoedgesOf(faces[0])[0].Tail()->SetPoint(nullptr);
  faces[1].face->AddVertexLoop(Dtk_Vertex::Create(builder.Body()));
  const Converted sheet = Convert(Unrepaired(builder.Sheet(faces)), {}, kIncomplete);
  EXPECT_TRUE(sheet.Reports(XtReport::kEdgeWithUndefinedVertex));
  EXPECT_TRUE(sheet.Reports(XtReport::kVertexPointUndefined));
  EXPECT_THAT(sheet.Each(&BodyReport::area), AreNear({81}));
}

}  // namespace

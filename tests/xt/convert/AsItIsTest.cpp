// What the converters make of a body by themselves, and what they ask of the repair before them.
#include <numbers>

#include "sources/util/surfaces/Dtk_SphericalSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"
#include "sources/util/topology/Dtk_Face.h"
#include "tests/xt/convert/Conversion.h"
#include "xt/convert/BodyConversion.h"
#include "xt/convert/BodyPreparation.h"

namespace {

using testing::ElementsAre;
using AsItIs = Conversion;

Contour SquareHole(double x, double y) {
  return PolygonContour({{x, y, 0}, {x, y + 1, 0}, {x + 1, y + 1, 0}, {x + 1, y, 0}});
}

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

// Without loops, a face is all of its surface or nothing.
TEST_F(AsItIs, APartOfABallWithoutEdgesIsNoBall) {
  constexpr double kPi = std::numbers::pi;
  const struct {
    Dtk_SurfacePtr surface;
    Dtk_Domain box;
    double area;  // 0: refused
  } cases[] = {
      {Dtk_SphericalSurface::Create({}, 2), {0, 2 * kPi, -kPi / 2, kPi / 2}, 16 * kPi},
      {Dtk_SphericalSurface::Create({}, 2), {0, 2 * kPi, 0, kPi / 2}, 0},
      {Dtk_SphericalSurface::Create({}, 2), {0, kPi, -kPi / 2, kPi / 2}, 0},
      {Dtk_ToroidalSurface::Create({}, {5, 1}), {1, 1 + 2 * kPi, -kPi, kPi}, 20 * kPi * kPi},
      {Dtk_ToroidalSurface::Create({}, {5, 1}), {0, 2 * kPi, 0, kPi}, 0},
  };
  for (const auto& [surface, box, area] : cases) {
    BodyBuilder builder;
    const Dtk_FacePtr face = Dtk_Face::Create(builder.Body());
    face->SetSurface(surface);
    face->SetDomain(box);
    const Converted sheet = Try(Unrepaired(builder.Sheet({{face, Dtk_Orientation::kForward}})));
    EXPECT_EQ(sheet.Reports(XtReport::kFaceNotWritten), area == 0);
    if (area > 0) {
      EXPECT_THAT(sheet.Each(&BodyReport::area), AreNear({area}));
    }
  }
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

// The rings of fins around edges and vertices.
#include <numbers>
#include <random>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "tests/xt/FaceMeasure.h"
#include "tests/xt/convert/Conversion.h"

namespace {

using std::numbers::pi;
using testing::ElementsAre;
using FinOrder = Conversion;

double AngleAboutZ(const Dtk_pnt& from, const Dtk_pnt& to) {
  return AngleAroundAxis({{from.x, from.y, 0}, {to.x, to.y, 0}, {0, 0, 1}}, 1e-9);
}

// Of each face on the edge that runs up the Z axis, its corner off the axis: in the order of the
// ring.
std::vector<Dtk_pnt> TipsAroundEdge(const XMT_Lowlevel_Accessors& graph) {
  for (const int edge : graph.CollectNodes(kXmtEdge)) {
    const auto fins = FollowChain(graph, graph.GetNodeRefField(edge, "halfedge"), "other");
    std::vector<Dtk_pnt> tips;
    for (const int fin : fins)
      if (const int next = graph.GetNodeRefField(fin, "forward"))
        tips.push_back(*PointOfVertex(graph, graph.GetNodeRefField(next, "vertex")));
    if (fins.size() > 2) return tips;
  }
  return {};
}

TEST_F(FinOrder, FacesOnOneEdgeFollowEachOtherByTheirAngle) {
  std::mt19937 random(3);
  for (int round = 0; round < 60; ++round) {
    SCOPED_TRACE(round);
    const size_t count = 3 + round % 5;
    BodyBuilder builder({.hasUVCurves = round % 2 == 0,
                         .isLeftHanded = round % 4 > 1,
                         .hasTurnedBits = round % 3 == 0});
    const Dtk_pnt bottom, top{0, 0, 10};
    builder.Polygon({bottom, top, {1, 0, 0}});  // in no shell: it makes the edge run upwards
    BodyBuilder::Faces faces;
    for (size_t i = 0; i < count; ++i) {
      const double angle = std::uniform_real_distribution(0.0, 2 * pi)(random);
      const Dtk_pnt tip{5 * std::cos(angle), 5 * std::sin(angle), 5};
      faces = faces + (random() % 2 ? builder.Polygon({bottom, top, tip})
                                    : builder.Polygon({top, bottom, tip}));
    }
    const Converted fan = Convert(Unrepaired(builder.Sheet(faces)));
    EXPECT_THAT(fan.Each(&BodyReport::type), ElementsAre(BodyReport::kGeneral));
    const std::vector<Dtk_pnt> tips = TipsAroundEdge(XMT_Lowlevel_Accessors(fan.data));
    ASSERT_EQ(tips.size(), count);
    for (size_t i = 1; i < count; ++i)
      EXPECT_LT(AngleAboutZ(tips[0], tips[i - 1]), AngleAboutZ(tips[0], tips[i]));
  }
}

TEST_F(FinOrder, TwoFinsOfOneSenseAreReportedAndGetAThird) {
  BodyBuilder builder;
  const Dtk_pnt bottom, top{0, 0, 10};
  const auto first = builder.Polygon({bottom, top, {5, 0, 0}});
  const auto second = builder.Polygon({bottom, top, {0, 5, 0}});
  const Converted sheet = Convert(Unrepaired(builder.Sheet(first + second)));
  EXPECT_THAT(sheet.Each(&BodyReport::type), ElementsAre(BodyReport::kGeneral));
  EXPECT_TRUE(sheet.Reports(XtReport::kNonManifoldTopology));
  EXPECT_EQ(TipsAroundEdge(XMT_Lowlevel_Accessors(sheet.data)).size(), 2u);
}

TEST_F(FinOrder, EdgesAtAVertexTurnAboutItsNormal) {
  const auto corner = [](int i) { return Dtk_pnt{std::cos(i * pi / 3), std::sin(i * pi / 3), 0}; };
  const Dtk_pnt apex{0, 0, 0.2};
  for (const bool isTurned : {false, true}) {
    BodyBuilder builder({.isLeftHanded = isTurned, .hasTurnedBits = isTurned});
    BodyBuilder::Faces faces;
    for (const int i : {3, 0, 4, 1, 5, 2})
      faces = faces + builder.Polygon({corner(i), corner(i + 1), apex});
    // As it is, the body gets its faces in this order.
    for (const bool isSorted : {true, false}) {
      const Dtk_BodyPtr body =
          isSorted ? builder.Sheet(faces) : Marked(builder.Body(), "#NoSeparate");
      const XMT_Lowlevel_Accessors graph(Convert(body).data);
      std::vector<double> angles;
      for (const int vertex : graph.CollectNodes(kXmtVertex)) {
        if (PointOfVertex(graph, vertex)->z == 0) continue;
        const auto fins =
            FollowChain(graph, graph.GetNodeRefField(vertex, "halfedge"), "next_at_vx");
        const auto start = [&](int fin) {
          return *PointOfVertex(graph, StartVertexOfFin(graph, fin));
        };
        for (const int fin : fins) angles.push_back(AngleAboutZ(start(fins[0]), start(fin)));
      }
      EXPECT_EQ(angles.size(), 6u);
      EXPECT_EQ(std::ranges::is_sorted(angles), isSorted);
    }
  }
}

TEST_F(FinOrder, TwoEdgesOfALoopThatLieOnEachOtherAreReported) {
  const Dtk_pnt corner, tip{-10, 0, 0};
  // The loop leaves a corner for the tip and comes back; a second face holds the line between them.
  const auto reports = [&](const Dtk_CurvePtr& there, const Dtk_CurvePtr& back) {
    Contour outline = PolygonContour({corner, {10, -5, 0}, {10, 5, 0}});
    outline.insert(outline.end(), {there, back});
    BodyBuilder builder;
    const auto first = builder.Flat({outline});
    const auto second = builder.Polygon({corner, tip, {-5, -5, 0}});
    const Converted sheet = Convert(Unrepaired(builder.Sheet(first + second)));
    return sheet.Reports(XtReport::kLoopEdgesBetweenTwoVertices);
  };
  for (const double width : {0.001, 1.0}) {
    const Dtk_CurvePtr arc = Dtk_Ellipse::Create({{-5, 0, 0}, {0, 0, 1}, {1, 0, 0}}, 5, width);
    arc->TrimByParameters(0, pi);
    EXPECT_EQ(reports(arc, Dtk_Line::Create(tip, corner)), width < 0.01);
    const Dtk_CurvePtr back = Dtk_Ellipse::Create({{-5, 0, 0}, {0, 0, -1}, {0, 1, 0}}, width, 5);
    back->TrimByParameters(1.5 * pi, 2.5 * pi);
    EXPECT_EQ(reports(Dtk_Line::Create(corner, tip), back), width < 0.01);
  }
}

}  // namespace

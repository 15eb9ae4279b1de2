// Receivers take only smooth curves and surfaces, so the repair cuts faces at their corners.
#include <numbers>

#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_RevolutionSurface.h"
#include "sources/util/surfaces/Dtk_RuledSurface.h"
#include "tests/xt/WrittenGeometry.h"
#include "tests/xt/convert/Conversion.h"
#include "tests/xt/convert/Shapes.h"
#include "xt/convert/BodyPreparation.h"

namespace {

using std::numbers::pi;
using testing::ElementsAre;
using testing::SizeIs;
using Corners = Conversion;

TEST_F(Corners, WhatClosesWithACornerIsToBeCut) {
  const Dtk_CurvePtr drop = Drop({}, kY);
  const auto optionsFor = [](const Contour& contour) {
    BodyBuilder builder;
    return RepairOptionsFor({}, *builder.Solid(builder.Prism({contour}, 0, 1)));
  };
  EXPECT_EQ(optionsFor({RoundHole({}, 1)[0]->ToNurbs()}), 0x3220004u);
  EXPECT_EQ(optionsFor({drop}), 0x3200004u);
  BodyBuilder builder;
  const Converted cut = Convert(builder.Solid(builder.Prism({{drop}}, 0, 1)));
  EXPECT_THAT(cut.Each(&BodyReport::volume), AreNear({kDropArea}));
}

// The profile closes with a corner at its seam. Of the two faces on that surface one passes it.
TEST_F(Corners, ATurnedDropIsCutAtItsCorner) {
  constexpr double kMiddle = 10;  // how far the corner lies from the axis
  const Dtk_CurvePtr drop = Drop({kMiddle, 0, 0}, kZ);
  const double volume = 2 * pi * (kMiddle * kDropArea + 19683 / 210.);
  for (const double first : {0.25, 0.005}) {
    for (const double shift : {0.0, 1.0}) {
      SCOPED_TRACE(testing::Message() << first << ' ' << shift);
      const auto wall = [&](double from, double to) {
        const Dtk_pnt end = *drop->EvaluatePoint(to > 1 ? first : to);
        return TurnedWall{Dtk_Line::Create(*drop->EvaluatePoint(from), end),
                          Dtk_RevolutionSurface::Create(drop, {}),
                          {from + shift, to + shift},
                          {0, 2 * pi}};
      };
      BodyBuilder builder({.hasSeams = false});
      const Dtk_BodyPtr ring = builder.Solid(
          builder.Turned(std::vector{wall(first, 1 - first), wall(1 - first, 1 + first)}));
      EXPECT_THAT(Convert(ring).Each(&BodyReport::volume),
                  ElementsAre(testing::DoubleNear(volume, 0.001)));
    }
  }
}

TEST_F(Corners, SweptFacesAndTheirProfilesEndThere) {
  const auto bent = [](const Dtk_pnt& start, const Dtk_pnt& corner, const Dtk_pnt& end,
                       double atCorner = 1, double atEnd = 2) -> Dtk_CurvePtr {
    return Dtk_NurbsCurve::Create(1, {0, 0, atCorner, atEnd, atEnd}, {start, corner, end}, {});
  };
  const auto block = [](double size, const Dtk_CurvePtr& side) {
    BodyBuilder b;
    Contour outline = RectangleContour({}, size, size);
    outline[1] = side;
    return b.Solid(b.Prism({outline}, 0, 10));
  };
  const auto sheet = [](const Dtk_SurfacePtr& surface, const Dtk_Domain& box, const auto& ringOf) {
    BodyBuilder b({.hasUVCurves = false});
    return b.Sheet({b.Face(surface, box, true, {ringOf(b)})});
  };
  BodyBuilder turned;
  const Dtk_CurvePtr low = bent({10, 0, 0}, {12, 5, 0}, {10, 10, 0}),
                     high = bent({10, 0, 10}, {12, 10, 10}, {10, 20, 10});
  constexpr double kRounding = 0.0005;
  const Contour pastCorner =
      PolygonContour({{10, 0, 0}, {12, 5 + kRounding, 0}, {12, 10 + kRounding, 10}, {10, 0, 10}});
  const Contour besideCorner = PolygonContour(
      {{0, 0, 0}, {10, kRounding, 0}, {10, 10, 0}, {10, 10, 10}, {10, 0, 10}, {0, 0, 10}});
  const Dtk_NurbsCurvePtr square = Dtk_NurbsCurve::Create(
      1, {0, 0, 1, 2, 3, 4, 4}, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}}, {});
  square->SetClosedFlag(true);
  const Contour overSeam = PolygonContour(
      {{0, 10, 0}, {0, 0, 0}, {10, kRounding, 0}, {10, kRounding, 10}, {0, 0, 10}, {0, 10, 10}});
  const struct {
    const char* name;
    Dtk_BodyPtr body;
    size_t faces;
  } cases[] = {
      {"extruded", block(10, low), 5 + 2},
      {"half a millimetre from the end, in a short parameter range",
       block(1000, bent({1000, 0, 0}, {1000.3, 0.4, 0}, {1000, 1000, 0}, 5e-6, 0.01)), 5 + 2},
      {"turned",
       turned.Solid(turned.Capped(turned.SpunWall(bent({10, 0, 0}, {12, 0, 5}, {10, 0, 10})))),
       2 + 2},
      {"ruled",
       sheet(Dtk_RuledSurface::Create(low, high), {0, 2, 0, 1},
             [&](BodyBuilder& b) { return b.RingBetween(low, high); }),
       2},
      {"ruled, with edges that pass the corner by a rounding",
       sheet(Dtk_RuledSurface::Create(low, high), {0, 2, 0, 1},
             [&](BodyBuilder& b) { return b.RingAt(pastCorner); }),
       1},
      {"with an edge that ends beside the corner",
       sheet(Dtk_LinearExtrusionSurface::Create(bent({0, 0, 0}, {10, 0, 0}, {10, 10, 0}), kZ),
             {0, 2, 0, 10}, [&](BodyBuilder& b) { return b.RingAt(besideCorner); }),
       2},
      {"over the seam of a closed profile, and past a corner by a rounding",
       sheet(Dtk_LinearExtrusionSurface::Create(square, kZ), {3, 5, 0, 10},
             [&](BodyBuilder& b) { return b.RingAt(overSeam); }),
       2}};
  for (const auto& [name, body, faces] : cases) {
    SCOPED_TRACE(name);
    const Converted cut = Convert(body);
    EXPECT_EQ(cut.bodies.at(0).counts.faces, faces);
    const XMT_Lowlevel_Accessors graph(cut.data);
    WrittenGeometry geometry(graph);
    for (const int curve : graph.CollectNodes(kXmtBCurve))
      EXPECT_THAT(geometry.Curve(curve).axis.breaks, SizeIs(3));  // one span, with its middle
  }
}

}  // namespace

// The record of a curve or a surface is the same shape, with the parameters that the writer says.
#include "tests/xt/WrittenGeometry.h"

#include <gmock/gmock.h>

#include <random>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Parabola.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/surfaces/Dtk_ConicalSurface.h"
#include "sources/util/surfaces/Dtk_CylindricalSurface.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_OffsetSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/surfaces/Dtk_SphericalSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"
#include "sources/util/surfaces/Dtk_TransformedSurface.h"
#include "tests/xt/records/HandmadeNodes.h"
#include "xt/convert/SurfaceConversion.h"

namespace {

using std::numbers::pi;

// Records are in metres and sources in millimetres, so the first point is scaled up by a thousand.
// The result, and each tolerance it is compared with, is in millimetres.
double Miss(const Dtk_pnt& inMetres, const Dtk_pnt& inMillimetres) {
  return (inMetres / 1e-3 - inMillimetres).Norm();
}

// Trims the curve in place and returns the same object, so callers pass a newly made one. The
// check is an EXPECT because GoogleTest's ASSERT macros need a function that returns void.
template <class Curve>
Dtk_CurvePtr Trimmed(const Curve& curve, double start, double end) {
  EXPECT_EQ(curve->TrimByParameters(start, end), 0);
  return curve;
}

// Needs exactly five points: 9 knots less degree 3 less 1. The fourfold end knots make the curve
// start at the first point and end at the last, with parameters from 0 to 2.
Dtk_NurbsCurvePtr Cubic(const Dtk_tab<Dtk_pnt>& points) {
  return Dtk_NurbsCurve::Create(3, {0, 0, 0, 0, 1, 2, 2, 2, 2}, points, {});
}

// --- Curves ---

TEST(WrittenCurves, ATrimmedCurveIsThePieceThatWasMeant) {
  const Dtk_ConicPlacement place{{1, 2, 3}, {0, 1, 1}, {1, 0, 0}};
  // Makes a new line at each call, since Trimmed changes the curve it gets and two cases trim this
  // line differently.
  const auto line = [] { return Dtk_Line::CreateFromPointDirection({{1, 2, 3}, {0, 3, 4}}); };
  const auto spline = [] {
    return Cubic({{0, 0, 0}, {5, 9, 0}, {10, 0, 4}, {15, 7, 0}, {20, 0, 0}});
  };
  struct Case {
    const char* name;
    Dtk_CurvePtr curve;
    int type;
  };
  for (const bool isValueMode : {false, true}) {
    for (const auto& [name, curve, type] : std::vector<Case>{
             {"fast line", Trimmed(line(), 1, 4), kXmtLine},
             {"line backwards", Trimmed(line(), 4, 1), kXmtLine},
             {"arc over the seam", Trimmed(Dtk_Ellipse::CreateCircle(place, 5), -1, 2), kXmtCircle},
             {"arc backwards", Trimmed(Dtk_Ellipse::CreateCircle(place, 5), 7, 5), kXmtCircle},
             {"ellipse", Trimmed(Dtk_Ellipse::Create(place, 5, 3), 0.5, 4), kXmtEllipse},
             {"upright ellipse", Trimmed(Dtk_Ellipse::Create(place, 3, 5), 0.5, 4), kXmtEllipse},
             {"parabola", Trimmed(Dtk_Parabola::Create(place, 2), -3, 5), kXmtBCurve},
             {"piece of a spline", Trimmed(spline(), 0.5, 1.7), kXmtBCurve},
             {"spline backwards", Trimmed(spline(), 1.7, 0.5), kXmtBCurve}}) {
      SCOPED_TRACE(name);
      const Dtk_pnt start = curve->GetStartPoint(), end = curve->GetEndPoint();
      // The ends alone cannot tell an arc from the rest of its circle. The arc from -1 to 2 has
      // its middle at 0.5, while the complementary arc between the same ends has it at 0.5 + pi.
      const Dtk_pnt middle =
          curve->EvaluatePoint((curve->GetParamMin() + curve->GetParamMax()) / 2).value;
      DtkParasolidWriteContext context;
      context.options.isValueMode = isValueMode;
      DtkXtNode* const basis =
          ConvertCurve(context, curve, XtCurveEnds{start, end}, XtSharing::kShared);
      ASSERT_TRUE(basis);
      const DtkXtNode& trimmed = CreateTrimmedCurveNode(context, curve, *basis);
      const auto graph = WriteAndRead(context);

      ASSERT_EQ(graph.GetNodeType(basis->index), type);
      WrittenGeometry geometry(graph);
      const WrittenCurve& written = geometry.Curve(basis->index);
      const double from = graph.GetRealField(trimmed.index, "parm_1"),
                   to = graph.GetRealField(trimmed.index, "parm_2");
      // parm_1 belongs to the start and parm_2 to the end, so they must fall from one to the other
      // when the basis has negative sense.
      EXPECT_EQ(from < to, graph.IsSensePositive(basis->index));
      EXPECT_LT(Miss(written.At(from).point, start), 1e-9);
      EXPECT_LT(Miss(written.At(to).point, end), 1e-9);
      EXPECT_LT(Miss(*graph.GetVectorField(trimmed.index, "point_2"), end), 1e-9);
      // On a B-curve the middle of the written parameters need not be the source's middle, so that
      // point is projected and just has to lie on the curve. For the other types the middle
      // parameter itself must give it.
      EXPECT_LT(
          Miss(written.At(type == kXmtBCurve ? written.Project(middle / 1000) : (from + to) / 2)
                   .point,
               middle),
          1e-7);
      if (type == kXmtCircle || type == kXmtEllipse) {
        // The start must lie in the first turn, but the end may leave it. If the direction is
        // kept, the arc from -1 to 2 becomes 5.283 to 8.283, and the one from 7 to 5 becomes 0.717
        // to -1.283.
        EXPECT_TRUE(from >= 0 && from < 2 * pi) << from;
        // The ellipse with radii 3 and 5 passes just when its longer radius is written as the
        // major one, which also moves the zero of its parameter.
        EXPECT_GE(graph.GetRealField(basis->index, "major_radius"),
                  graph.GetRealField(basis->index, "minor_radius"));
      }
    }
  }
}

// The first and last legs of the control points give the end tangents. The first case arrives
// along +x and leaves along +x, with legs of 3 and 5, so direction counts and not length. In the
// second, 1e-4 over a leg of 3 turns the tangent by about 3.3e-5 radians, which is already a
// corner. The third ends 1 mm away from its start.
TEST(WrittenSplines, PeriodicIsWhatClosesWithoutACorner) {
  struct Case {
    Dtk_pnt beforeLast, last;
    bool isClosed, isPeriodic;
  };
  for (const Case& c : {Case{{-3, 0, 0}, {0, 0, 0}, true, true},
                        {{-3, 1e-4, 0}, {0, 0, 0}, true, false},
                        {{-3, 0, 0}, {-1, 0, 0}, false, false}}) {
    const Dtk_CurvePtr curve = Cubic({{0, 0, 0}, {5, 0, 0}, {0, 9, 0}, c.beforeLast, c.last});
    // The profile runs along u of the wall, so the u flags of the surface must agree with those of
    // the curve.
    const Dtk_SurfacePtr wall = Dtk_LinearExtrusionSurface::Create(curve, {0, 0, 1});
    // Keeps the whole knot range of the profile in u and gives the wall a height of 5 before it is
    // turned into a spline.
    wall->TrimByDomain({0, 2, 0, 5});
    DtkParasolidWriteContext context;
    const DtkXtNode* const curveNode =
        ConvertCurve(context, curve, std::nullopt, XtSharing::kShared);
    const DtkXtNode* const wallNode = ConvertSurface(context, wall->ToNurbs(), XtSharing::kShared);
    const auto graph = WriteAndRead(context);
    const int ofCurve = graph.GetNodeRefField(curveNode->index, "nurbs");
    const int ofWall = graph.GetNodeRefField(wallNode->index, "nurbs");
    EXPECT_EQ(graph.GetLogicalField(ofCurve, "closed"), c.isClosed);
    EXPECT_EQ(graph.GetLogicalField(ofCurve, "periodic"), c.isPeriodic);
    EXPECT_EQ(graph.GetLogicalField(ofWall, "u_closed"), c.isClosed);
    EXPECT_EQ(graph.GetLogicalField(ofWall, "u_periodic"), c.isPeriodic);
    EXPECT_EQ(graph.GetIntField(ofWall, "u_knot_type"), 6);
    EXPECT_EQ(graph.GetIntField(ofWall, "v_knot_type"), 5);
    // This follows closure and not periodicity: the second case, closed with a corner, still
    // expects 'C'.
    EXPECT_EQ(graph.GetIntField(graph.GetNodeRefField(wallNode->index, "data"), "extended_u_end"),
              c.isClosed ? 'C' : 'B');
  }
}

// As on a tube that only touches the axis about which it is turned.
TEST(WrittenSplines, ASideThatIsAPointIsNoSeam) {
  const Dtk_pnt tip(1, 2, 3);
  // Five u knots and four v knots at degree 1 make three rows of two points. The first and last
  // rows both collapse into the tip, so the two u sides coincide, and a plain comparison of the
  // sides would call the surface closed.
  const Dtk_SurfacePtr purse = Dtk_NurbsSurface::Create(Dtk_NurbsSurfaceArrays{
      1, 1, {0, 0, 1, 2, 2}, {0, 0, 1, 1}, {tip, tip, {5, 0, 0}, {5, 9, 0}, tip, tip}});
  DtkParasolidWriteContext context;
  const DtkXtNode* const node = ConvertSurface(context, purse, XtSharing::kShared);
  const auto graph = WriteAndRead(context);
  EXPECT_EQ(graph.GetLogicalField(graph.GetNodeRefField(node->index, "nurbs"), "u_closed"), false);
}

// All checks share one context, so their order matters: the version and the mesh flag carry over
// from one to the next.
TEST(WrittenCurves, WhatIsLeftOutOrReplaced) {
  DtkParasolidWriteContext context;
  const auto typeOf = [&](const Dtk_CurvePtr& curve) {
    const XtCurveEnds ends{curve->GetStartPoint(), curve->GetEndPoint()};
    const DtkXtNode* const node = ConvertCurve(context, curve, ends, XtSharing::kShared);
    return node ? node->type : kXmtNoNode;
  };
  const Dtk_CurvePtr corner =
      Dtk_Polyline::Create(Dtk_tab<Dtk_pnt>{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  // The poles are 1 mm apart but the knots span just 5e-10, so it is the short parameter range
  // that leaves this curve without a node.
  EXPECT_EQ(typeOf(Dtk_NurbsCurve::Create(1, {0, 0, 5e-10, 5e-10}, {{0, 0, 0}, {1, 0, 0}}, {})),
            kXmtNoNode);
  EXPECT_EQ(typeOf(corner), kXmtBCurve);
  EXPECT_EQ(context.version, 180);
  // The same polyline now stays a polyline, and writing it raises the version from 180 to 310.
  context.body.isMesh = true;
  EXPECT_EQ(typeOf(corner), kXmtPolyline);
  EXPECT_EQ(context.version, 310);
  // With this level set the circle becomes a B-curve, while the line keeps its own type.
  context.options.approximationLevel = 24;
  EXPECT_EQ(typeOf(Dtk_Ellipse::CreateCircle({{}, {0, 0, 1}, {1, 0, 0}}, 5)), kXmtBCurve);
  EXPECT_EQ(typeOf(Dtk_Line::Create({0, 0, 0}, {1, 0, 0})), kXmtLine);
}

// --- Surfaces ---

struct SurfaceCase {
  const char* name;
  Dtk_SurfacePtr surface;
  // Ranges of u and then v to which the surface is trimmed before it is converted.
  Dtk_Domain box;
  int type;
};

// Builds new surfaces at each call, because the test trims them in place. The vectors of the frame
// may have any length: they are normalized for the points and profiles made here, while the frame
// itself is passed on as it came.
std::vector<SurfaceCase> SurfacesIn(const Dtk_RevolutionFrame& frame) {
  const Dtk_dir axis = frame.axis.GetNormalized(), x = frame.x.GetNormalized(),
                y = frame.y.GetNormalized();
  const auto at = [&](double radius, double height) {
    return frame.origin + radius * x + height * axis;
  };
  const auto cone = [&](double radius, double angle) {
    return Dtk_ConicalSurface::Create(frame, {radius, angle});
  };
  const auto torus = [&](double major, double minor) {
    return Dtk_ToroidalSurface::Create(frame, {major, minor});
  };
  // An ellipse in a plane through the axis. Its second direction, (x cross axis) cross x, is the
  // axis again, so the radius 4 runs along the axis, and the radius 2 keeps the curve between 8
  // and 12 from it.
  const auto upright = [&] {
    return Dtk_Ellipse::Create({at(10, 0), x.CrossProduct(axis), x}, 2, 4);
  };
  const auto slope = [&] { return Dtk_Line::CreateFromPointDirection({at(5, 0), x + 2 * axis}); };
  const auto parabola = [&] {
    return Trimmed(Dtk_Parabola::Create({at(5, 0), x.CrossProduct(axis), x}, 2), -3, 5);
  };
  // Doubling x turns the circles of a cone into ellipses, so the stretched cone must become a
  // B-surface, whereas the moved one stays a cone. With a left-handed frame the move is also a
  // mirroring.
  const Dtk_transfo moved(x, y, axis, {4, 5, 6}), stretched(2 * x, y, axis, {});
  // A cone of radius 10 and angle 0.5 has its apex 10 / tan 0.5 = 18.3 below its origin, so v from
  // -40 to -30 lies on the other side of it.
  const Dtk_Domain near{0.5, 2.5, 1, 3}, beyond{0.5, 2.5, -40, -30}, cap{0.5, 2.5, -0.3, 1};
  // The spindle's distance from the axis is 3 + 5 cos v, which changes sign at v = 2.214. It is
  // positive all over the cap, but about -1.0 at 2.5 and -1.5 at 3.6, hence the inside. The plain
  // torus runs from 5 to 7, across the seam at 2 pi.
  return {
      {"sheared plane", Dtk_PlaneSurface::Create({frame.origin, axis}, 2 * x, x + 3 * y), near,
       kXmtPlane},
      {"cylinder", Dtk_CylindricalSurface::Create(frame, 5), near, kXmtCylinder},
      {"cylinder of negative radius", Dtk_CylindricalSurface::Create(frame, -5), near,
       kXmtCylinder},
      {"widening cone", cone(10, 0.5), near, kXmtCone},
      {"narrowing cone", cone(100, -0.5), near, kXmtCone},
      {"cone beyond its apex", cone(10, 0.5), beyond, kXmtCone},
      {"cone with its origin beyond", cone(-10, -0.5), beyond, kXmtCone},
      {"sphere", Dtk_SphericalSurface::Create(frame, 5), cap, kXmtSphere},
      {"sphere of negative radius", Dtk_SphericalSurface::Create(frame, -5), cap, kXmtSphere},
      {"torus", torus(10, 3), {0.5, 2.5, 5, 7}, kXmtTorus},
      {"outside of a spindle", torus(3, 5), cap, kXmtTorus},
      {"inside of a spindle", torus(3, 5), {0.5, 2.5, 2.5, 3.6}, kXmtTorus},
      {"swept ellipse", Dtk_LinearExtrusionSurface::Create(upright(), 3 * y), near,
       kXmtSweptSurface},
      {"swept line", Dtk_LinearExtrusionSurface::Create(slope(), 3 * y), near, kXmtSweptSurface},
      {"swept parabola", Dtk_LinearExtrusionSurface::Create(parabola(), y), near, kXmtSweptSurface},
      {"spun ellipse", Dtk_StandardRevolutionSurface::Create(upright(), frame), near,
       kXmtSpunSurface},
      {"spun line, angle first", Dtk_RevolutionSurface::Create(slope(), frame), near,
       kXmtSpunSurface},
      {"spun parabola", Dtk_StandardRevolutionSurface::Create(parabola(), frame), near,
       kXmtSpunSurface},
      {"offset cone", Dtk_OffsetSurface::Create(cone(10, 0.5), 1), beyond, kXmtOffsetSurface},
      {"offset spun", Dtk_OffsetSurface::Create(Dtk_RevolutionSurface::Create(slope(), frame), 1),
       near, kXmtOffsetSurface},
      {"moved cone", Dtk_TransformedSurface::Create(cone(10, 0.5), moved), beyond, kXmtCone},
      {"stretched cone", Dtk_TransformedSurface::Create(cone(10, 0.5), stretched), near,
       kXmtBSurface}};
}

// Trims and converts the surface, reads the record back and compares points and normals at two
// places. It returns void so that ASSERT can end it early.
void ExpectSameShape(const SurfaceCase& c, bool isValueMode) {
  ASSERT_TRUE(c.surface);
  ASSERT_EQ(c.surface->TrimByDomain(c.box), 0);
  DtkParasolidWriteContext context;
  context.options.isValueMode = isValueMode;
  const DtkXtNode* const node = ConvertSurface(context, c.surface, XtSharing::kOwnNode);
  ASSERT_TRUE(node);
  ASSERT_EQ(node->type, c.type);
  const XtSurfaceParameters parameters = ParametersOf(context, c.surface, *node);
  const auto graph = WriteAndRead(context);
  WrittenGeometry geometry(graph);
  const WrittenSurface& written = geometry.Surface(node->index);

  // If the writer replaced the surface, the parameter map starts from the replacement and not from
  // the source.
  const Dtk_Surface& mapped = parameters.isReplaced ? *parameters.written : *c.surface;
  for (const double part : {0.1, 0.8}) {
    const auto placeIn = [&](const Dtk_Domain& box) {
      // The v fraction is the opposite of the u fraction, so swapped parameters show up. In the
      // box 0.5 to 2.5 by 1 to 3, part 0.1 gives u = 0.7 and v = 2.8.
      return Dtk_pnt{std::lerp(box.uMin, box.uMax, part), std::lerp(box.vMin, box.vMax, 1 - part)};
    };
    const Dtk_pnt uv = placeIn(mapped.GetDomain()), there = parameters.map.TransformPoint(uv);
    EXPECT_LT(Miss(written.At({there.x, there.y}).point, *mapped.EvaluatePoint(uv.x, uv.y)), 1e-7);

    // The check above may have compared the record with the replacement alone. This one ties it to
    // the source by projecting a source point, with the mapped parameters as the initial guess.
    const Dtk_pnt own = placeIn(c.box), point = *c.surface->EvaluatePoint(own.x, own.y);
    const WrittenSurface::Place place =
        written.At(written.Project(point / 1000, UV{there.x, there.y}));
    EXPECT_LT(Miss(place.point, point), 1e-3);
    // The cross product of the u and v derivatives gives the side of the source; the record must
    // have the opposite normal exactly when turnsSense is set.
    const Dtk_dir side = c.surface->EvaluateDerivative(own.x, own.y, 1, 0)
                             ->CrossProduct(*c.surface->EvaluateDerivative(own.x, own.y, 0, 1));
    EXPECT_NEAR(place.Normal().GetNormalized().DotProduct(side.GetNormalized()),
                parameters.turnsSense ? -1 : 1, 1e-4);
  }
}

TEST(WrittenSurfaces, HaveThePointsAndTheSideOfTheirSources) {
  std::mt19937 random(12);
  const auto any = [&] {
    std::uniform_real_distribution<double> coordinate(-3, 3);
    return Dtk_dir{coordinate(random), coordinate(random), coordinate(random)};
  };
  // Bit 0 of the round mirrors the frame and bit 1 picks the value mode, so eight rounds cover
  // each of the four combinations twice.
  for (int round = 0; round < 8; ++round) {
    // The cross products make the three directions perpendicular but not of unit length. Here x
    // cross y points along the axis, so y gives a right-handed frame and -y a left-handed one.
    const Dtk_dir axis = any(), x = axis.CrossProduct(any()), y = axis.CrossProduct(x);
    for (const SurfaceCase& c : SurfacesIn({any(), axis, x, round & 1 ? -y : y})) {
      SCOPED_TRACE(testing::Message() << c.name << ", round " << round);
      ExpectSameShape(c, round & 2);
    }
  }
}

// The written range must reach from the used piece to the nearest meeting with the axis on either
// side, or be null where there is none.
TEST(WrittenSurfaces, ASpunProfileEndsWhereItMeetsTheAxis) {
  constexpr double kNone = XMT_Lowlevel::kNullReal;
  // The distance from the axis is 3 + 5 cos t, which is zero at cos t = -0.6, so t = 2.214 and 2
  // pi - 2.214 = 4.069.
  const double crossing = std::acos(-0.6);  // of a circle of radius 5 about a centre at 3
  const auto circle = [](double centre) {
    return Dtk_Ellipse::CreateCircle({{centre, 0, 0}, {0, -1, 0}, {1, 0, 0}}, 5);
  };
  const Dtk_CurvePtr ellipse = Dtk_Ellipse::Create({{3, 0, 0}, {0, -1, 0}, {1, 0, 0}}, 5, 2);
  const Dtk_CurvePtr rounded =  // 0.002 beside the axis at its poles
      Dtk_Ellipse::CreateCircle({{}, {0, -1, 1e-7}, {1, 0, 0}}, 20000);
  const Dtk_CurvePtr leaning =  // its X is square to the normal but for rounding
      Dtk_Ellipse::CreateCircle({{}, {0, -1, 0}, {0, 5e-7, 1}}, 2000);
  struct Case {
    Dtk_CurvePtr profile;
    Dtk_Range used, written;
  };
  // The used piece selects the side: on the circle about 3, the piece 2.5 to 3.5 lies between the
  // crossings, while 4.5 to 6 lies on the larger arc, from 4.069 to 8.497. The circle about 5
  // touches the axis once, at pi, so its range is a full turn. The ellipse shares the crossing
  // since its second radius does not affect the distance. The line meets the axis at its start
  // alone.
  for (const Case& c : {Case{circle(9), {0, 2 * pi}, {kNone, kNone}},
                        {circle(0), {-1, 1}, {-pi / 2, pi / 2}},
                        {circle(3), {2.5, 3.5}, {crossing, 2 * pi - crossing}},
                        {circle(3), {4.5, 6}, {2 * pi - crossing, 2 * pi + crossing}},
                        {circle(5), {0, 1}, {-pi, pi}},
                        {rounded, {-1, 1}, {-pi / 2, pi / 2}},
                        {leaning, {1, 2}, {0, pi}},
                        {ellipse, {0, 1}, {-crossing, crossing}},
                        {Dtk_Line::Create({0, 0, 9}, {4, 0, 0}), {0, 1}, {0, kNone}}}) {
    const Dtk_SurfacePtr surface = Dtk_StandardRevolutionSurface::Create(c.profile, {});
    surface->TrimByDomain({c.used.start, c.used.end, 0, 1});
    DtkParasolidWriteContext context;
    const DtkXtNode* const node = ConvertSurface(context, surface, XtSharing::kOwnNode);
    const auto graph = WriteAndRead(context, true);
    EXPECT_NEAR(graph.GetRealField(node->index, "start_param"), c.written.start, 1e-9);
    EXPECT_NEAR(graph.GetRealField(node->index, "end_param"), c.written.end, 1e-9);
    // An end on the axis has x = 0; without an end the coordinate is null like the parameter.
    EXPECT_NEAR(graph.GetVectorField(node->index, "end")->x, c.written.end == kNone ? kNone : 0,
                1e-12);
  }
}

// The three offsets share one cylinder, which must be written once and list its remaining users in
// the order they were made.
TEST(WrittenSurfaces, ABaseHasAnOwnerForEachOffsetThatIsLeft) {
  const Dtk_SurfacePtr base = Dtk_CylindricalSurface::Create({}, 5);
  DtkParasolidWriteContext context;
  std::vector<DtkXtNode*> offsets;
  for (const double distance : {1, 2, 3}) {
    offsets.push_back(
        ConvertSurface(context, Dtk_OffsetSurface::Create(base, distance), XtSharing::kOwnNode));
  }
  // Removed before writing, so its entry must drop out of the owner chain too.
  offsets[1]->Remove();
  const auto graph = WriteAndRead(context);
  ASSERT_EQ(graph.CollectNodes(kXmtCylinder).size(), 1u);
  std::vector<int> owners;
  for (const int record : graph.CollectChain(offsets[0]->partner->index, "geometric_owner")) {
    owners.push_back(graph.GetNodeRefField(record, "owner"));
    // Following next and then previous must lead back to each record, the last one included, so
    // the chain has to close into a ring.
    EXPECT_EQ(graph.GetNodeRefField(graph.GetNodeRefField(record, "next"), "previous"), record);
  }
  EXPECT_THAT(owners, testing::ElementsAre(offsets[0]->index, offsets[2]->index));
}

}  // namespace

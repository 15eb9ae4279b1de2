// Sound solids of many kinds with volumes known without the library, and ways to spoil them that
// mean nothing in space. Whatever is done to a solid, FirstFault has to stay silent and the volume
// the same.
#pragma once

#include <functional>
#include <numeric>
#include <random>
#include <string>

#include "cdtk/faces/EdgeSplitting.h"
#include "cdtk/faces/EnclosedVolume.h"
#include "tests/cdtk/topology/FirstFault.h"
#include "tests/cdtk/topology/SolidBuilder.h"

namespace solid_table {

using cdtk::kPi;
using cdtk::kTwoPi;

// A closed cubic spline on uniform knots, as its polygon.
inline const SolidBuilder::Polygon kSpline{{9, 0}, {7, 4}, {8, 9}, {4, 7}, {2, 3}, {5, -2}};

// The function puts the flat poles into space, so that the same outline serves for extruding in z
// = 0 and for turning in y = 0.
inline SolidBuilder::Curve ClosedSpline(const std::function<Dtk_pnt(const Dtk_2dpnt&)>& inSpace) {
  std::vector<Dtk_pnt> poles;
  for (const Dtk_2dpnt& p : kSpline) poles.push_back(inSpace(p));
  auto spline = CDtk3d_CNurbs::FromPoles(4, poles, {}, true);
  spline->MakeNonPeriodic();
  return spline;
}

// The integral of x^power / power dy round the spline: its area, or with 2 its moment.
inline double SplineMoment(int power) {
  // The midpoint rule with 2000 steps on each of the six spans, written out here so that the
  // expected volumes don't depend on the library's splines.
  constexpr int kSteps = 2000;
  double sum = 0;
  for (size_t span = 0; span < kSpline.size(); ++span) {
    // Each span is shaped by four poles in a row, and the last spans wrap round to the first
    // poles.
    const auto pole = [&](size_t i) { return kSpline[(span + i) % kSpline.size()]; };
    for (int i = 0; i < kSteps; ++i) {
      const double t = (i + 0.5) / kSteps, s = 1 - t;
      const double x = (s * s * s * pole(0).x + (3 * t * t * t - 6 * t * t + 4) * pole(1).x +
                        (3 * s * s * s - 6 * s * s + 4) * pole(2).x + t * t * t * pole(3).x) /
                       6;
      const double dy = (-s * s * pole(0).y + (3 * t * t - 4 * t) * pole(1).y +
                         (4 * s - 3 * s * s) * pole(2).y + t * t * pole(3).y) /
                        2;
      // The sum is positive because the polygon runs counter-clockwise. With power 1 it gives the
      // area; with power 2, times two pi, the volume of the turned outline.
      sum += std::pow(x, power) / power * dy / kSteps;
    }
  }
  return sum;
}

// A drilled ball has the volume of the ball that fits between the rims.
inline double DrilledBall(double radius, double hole) {
  // The hole leaves a height of twice the root of radius² - hole², which is the diameter of the
  // ball that fits. For 10 and 3 its radius is the root of 91.
  return 4 * kPi / 3 * std::pow(radius * radius - hole * hole, 1.5);
}

// The walls at x = 10 and y = 0 are one face.
inline void CreasedBlock(SolidBuilder& body) {
  body.Block({0, 0, 0}, {10, 20, 30});
  std::vector<CDtkTopo_Face*> walls;
  // Prism makes the walls first, in the order of the outline: walls[0] lies at y = 0 and walls[1]
  // at x = 10.
  for (CDtkTopo_Face& face : body.solid.Faces()) walls.push_back(&face);
  CDtk3d_NetData net;
  // Three poles by two, linear both ways. The surface bends at the inner knot 1, where the poles
  // with x = 10 and y = 0 lie.
  net.directions = {{{3, 2, {0, 0, 1, 2, 2}}, {2, 2, {0, 0, 1, 1}}}};
  net.poles = {{0, 0, 0}, {10, 0, 0}, {10, 20, 0}, {0, 0, 30}, {10, 0, 30}, {10, 20, 30}};

  SolidBuilder::Loop loop;
  CDtkTopo_Edge* crease = nullptr;
  // Both loops are read before any face goes, since the coedges belong to the faces.
  const auto first = walls[0]->Wires().First()->Loop(), second = walls[1]->Wires().First()->Loop();
  for (const auto* coedge : first) {
    if (coedge->Partner().Face() == walls[1]) crease = coedge->Edge();
  }
  // Starts just after the crease and goes round to just before it, so the three remaining edges of
  // each wall join into one loop of six.
  const auto addFrom = [&](const std::vector<CDtkTopo_CoEdge*>& wire) {
    const auto at = std::ranges::find(wire, crease, &CDtkTopo_CoEdge::Edge) - wire.begin();
    for (size_t i = 1; i < wire.size(); ++i) {
      const auto* coedge = wire[(static_cast<size_t>(at) + i) % wire.size()];
      loop.push_back({coedge->Edge(), coedge->IsReversed()});
    }
  };
  addFrom(first);
  addFrom(second);
  for (CDtkTopo_Face* wall : {walls[0], walls[1]}) body.solid.RemoveFace(*wall);
  // Possible only now that neither wall uses the edge.
  body.solid.RemoveEdge(*crease);
  // AddLoop turned the walls' wires when it made them, so the loop read from them is turned back
  // to counter-clockwise for Face.
  body.Face(CDtk3d_SNurbs::Make(net), {SolidBuilder::Reversed(loop)});
}

// Along the y axis, while the poles and the seam of the sphere lie off it.
inline void BallDrilledThroughEquator(SolidBuilder& body) {
  body.Revolve({SolidBuilder::Arc({0, 0}, 10, -kPi / 2, kPi / 2)});
  CDtkTopo_Face& sphere = *body.solid.GetFirstFace();
  // The rims lie where the ball of radius 10 is 3 away from the y axis: 100 - 9 = 91.
  const double reach = std::sqrt(91);
  // Z times X is Y, so the frame's own axis points along y.
  const auto frame = [](double y) { return CDtk3d_Axis3({0, y, 0}, {0, 0, 1}, {1, 0, 0}); };
  CDtkTopo_Edge *low = body.CircleIn(frame(-reach), 3), *high = body.CircleIn(frame(reach), 3);
  CDtkTopo_Edge* seam = body.Segment(low->StartVertex(), high->StartVertex());
  body.Band(std::make_shared<CDtk3d_Cylinder>(3, frame(-reach), 2 * reach), kU,
            {low, seam, high, seam}, {.sameSense = false});
  // Both circles run counter-clockwise about y. Seen from outside the ball, the low one is
  // clockwise already, as a hole has to be, while the high one needs reversing.
  body.AddLoop(sphere, {{low}});
  body.AddLoop(sphere, {{high, true}});
}

// They have a vertex in common. The order of all edges, and of those around each vertex, varies.
inline void TwoCubesAtOneCorner(SolidBuilder& body, unsigned order) {
  body.Block({0, 0, 0}, {10, 10, 10});
  body.Block({10, 10, 10}, {20, 20, 20});
  std::vector<CDtkTopo_Vertex*> corners;
  // Each block made a vertex of its own at the common point, so two are found.
  for (CDtkTopo_Vertex& vertex : body.solid.Vertices()) {
    if (vertex.Point() == Dtk_pnt(10, 10, 10)) corners.push_back(&vertex);
  }
  std::mt19937 generator(order);
  std::vector<CDtkTopo_Edge*> edges;
  for (CDtkTopo_Edge& edge : body.solid.Edges()) edges.push_back(&edge);
  // The same seed may give another order with another standard library, as std::shuffle isn't
  // fixed in detail.
  std::ranges::shuffle(edges, generator);
  for (CDtkTopo_Edge* edge : edges) {
    for (const EdgeEnd end : {EdgeEnd::kStart, EdgeEnd::kEnd}) {
      CDtkTopo_Vertex* vertex = edge->Vertex(end);
      // The end is let go first, so that the edge is taken out and put back even at a vertex it
      // keeps. That is what changes the order around each vertex.
      edge->SetVertex(end, nullptr);
      edge->SetVertex(end, vertex == corners[1] ? corners[0] : vertex);
    }
    // Taking the edge out and adding it again gives the list of edges the shuffled order.
    body.solid.AddEdge(body.solid.RemoveEdge(*edge));
  }
  // By now all its edges have gone over to the other corner.
  body.solid.RemoveVertex(*corners[1]);
}

}  // namespace solid_table

struct SolidRow {
  std::string name;
  double volume = 0;
  std::function<void(SolidBuilder&)> build;
  SurfaceForm form = SurfaceForm::kAsBuilt;

  void BuildIn(SolidBuilder& body) const {
    // The form has to be set before the build, because faces take their surfaces while they are
    // made.
    body.form = form;
    build(body);
  }
};

inline std::vector<SolidRow> SolidTable() {
  using namespace solid_table;
  using Body = SolidBuilder;
  const auto turned = [](const Body::Polygon& points) {
    // The points are captured by copy, as the function is called long after the argument is gone.
    return [points](Body& body) { body.Revolve(Body::Polyline(points)); };
  };
  // Where the profile of the ball of radius 10 has x = 3: 10 * cos = 3.
  const double poleAngle = std::acos(0.3);
  std::vector<SolidRow> rows{
      {"block", 6000,
       [](Body& body) {
         body.Block({0, 0, 0}, {10, 20, 30});
       }},
      {"plate with a hole", 60000 - 250 * kPi,
       [](Body& body) {
         // 100 * 60 * 10 is 60000, less pi * 5² * 10 for the bore.
         body.Prism({{{-50, -30}, {50, -30}, {50, 30}, {-50, 30}}}, 0, 10, {{{0, 0}, 5}});
       }},
      {"cylinder", 500 * kPi, turned({{0, 0}, {5, 0}, {5, 20}, {0, 20}})},
      {"tube", 320 * kPi, turned({{3, 0}, {5, 0}, {5, 20}, {3, 20}, {3, 0}})},
      {"cone", 250 * kPi / 3, turned({{0, 0}, {5, 0}, {0, 10}})},
      {"frustum", 490 * kPi / 3, turned({{0, 0}, {5, 0}, {3, 10}, {0, 10}})},
      {"ball", 4000 * kPi / 3,
       [](Body& body) {
         body.Revolve({Body::Arc({0, 0}, 10, -kPi / 2, kPi / 2)});
       }},
      {"ball drilled through its poles", DrilledBall(10, 3),
       [=](Body& body) {
         const double reach = std::sqrt(91);
         // The wall of the bore is passed downwards and the arc upwards, so that the material
         // stays on the left and the profile closes.
         Body::Profile profile = Body::Polyline({{3, reach}, {3, -reach}});
         profile.push_back(Body::Arc({0, 0}, 10, -poleAngle, poleAngle));
         body.Revolve(profile);
       }},
      {"ball drilled through its equator", DrilledBall(10, 3), BallDrilledThroughEquator},
      {"half a torus", 90 * kPi * kPi,
       [](Body& body) {
         // A whole torus has 2 pi² * 10 * 3² = 180 pi², and half a turn gives 90 pi² and two lids.
         body.Revolve({Body::Arc({10, 0}, 3, 0, kTwoPi)}, kPi);
       }},
      {"cube with a void", 992,
       [](Body& body) {
         body.Block({0, 0, 0}, {10, 10, 10});
         // The inner block's faces are turned to look into the void, so its volume counts as
         // negative: 1000 - 8 = 992.
         body.Block({4, 4, 4}, {6, 6, 6}).ReverseFaces();
       }},
      {"extruded spline", 7 * SplineMoment(1),
       [](Body& body) {
         body.Extrude(*ClosedSpline([](const auto& p) { return Dtk_pnt(p.x, p.y, 0); }), 7);
       }},
      {"turned spline", kTwoPi * SplineMoment(2),
       [](Body& body) {
         body.Revolve({ClosedSpline([](const auto& p) { return Dtk_pnt(p.x, 0, p.y); })});
       }},
  };
  // The seam moves round the tube in steps of 30 degrees while the body in space stays the same.
  for (int i = 0; i < 12; ++i) {
    const double seam = i * kPi / 6;
    rows.push_back(
        {"torus with its seam at " + std::to_string(30 * i), 180 * kPi * kPi, [=](Body& body) {
           body.Revolve({Body::Arc({10, 0}, 3, seam, seam + kTwoPi)});
         }});
  }
  // Kept from before the loop, which lengthens the list: 25 rows become 50. The rows added after
  // it are not doubled.
  const size_t count = rows.size();
  for (size_t i = 0; i < count; ++i) {
    rows.push_back(rows[i]);
    rows.back().name += " of NURBS";
    rows.back().form = SurfaceForm::kNurbs;
  }
  rows.push_back({"block with a crease in a face", 6000, CreasedBlock});
  for (unsigned i = 0; i < 20; ++i)
    rows.push_back({"two cubes at one corner, order " + std::to_string(i), 2000,
                    [=](Body& body) { TwoCubesAtOneCorner(body, i); }});
  return rows;
}

inline double VolumeOf(const CDtkTopo_Solid& solid) {
  double sum = 0;
  for (const CDtkTopo_Shell& shell : solid.Shells())
    sum += EnclosedVolume(shell).value_or(std::numeric_limits<double>::quiet_NaN());
  return sum;
}

// How far a solid may stray: its curves and pcurves from each other, and its volume as a part of
// it.
struct Closeness {
  // The second is relative: a block of 6000 may be off by 0.006.
  double length = 1e-5, volumePart = 1e-6;
};

// Empty for a sound solid that has the volume.
inline std::string FaultBeside(const CDtkTopo_Solid& solid, double volume,
                               const Closeness& limits = {}) {
  // Faults come first, as the volume of an unsound solid would say little.
  if (std::string fault = FirstFault(solid, limits.length); !fault.empty()) return fault;
  const double found = VolumeOf(solid);
  // Asks for closeness rather than for a difference, because a comparison with NaN is false and so
  // ends in the message. The expected volume has to be positive.
  if (std::abs(found - volume) <= limits.volumePart * volume) return {};
  return "the volume is " + std::to_string(found) + " in place of " + std::to_string(volume);
}

// Each changes how a solid is stored, but nothing in space.
struct Spoiling {
  const char* name;
  void (*apply)(SolidBuilder& body, std::mt19937& generator);
  bool staysSound = false;  // else only the repairs of loops silence FirstFault again
};

namespace solid_table {

// Both ends are included, so -1 to 1 gives three values.
inline int AnyOf(std::mt19937& generator, int low, int high) {
  return std::uniform_int_distribution(low, high)(generator);
}

inline void MovePCurvesByPeriods(SolidBuilder& body, std::mt19937& generator) {
  for (CDtkTopo_Face& face : body.solid.Faces()) {
    const Dtk_2ddir periods = face.Surface()->GetPeriods();
    // Each coedge moves on its own, so neighbours in a loop may end up whole periods apart in (u,
    // v) while they still meet in space.
    for (CDtkTopo_CoEdge* coedge : face.CoEdges())
      coedge->EditPCurve()->Translate(
          {AnyOf(generator, -1, 1) * periods.x, AnyOf(generator, -1, 1) * periods.y});
  }
}

// The seam comes to lie anywhere, and the pcurves may cross it.
inline void TurnSurfaces(SolidBuilder& body, std::mt19937& generator) {
  for (CDtkTopo_Face& face : body.solid.Faces()) {
    const CDtk3d_Surf& surface = *face.Surface();
    const double angle = std::uniform_real_distribution(0.0, kTwoPi)(generator);
    // After a turn by the angle, a point that stays in space has a parameter smaller by that
    // angle, so the pcurves go back by as much.
    Dtk_2ddir back(-angle, 0);
    if (surface.Kind() == CDtk3d_Kind::kSphere || surface.Kind() == CDtk3d_Kind::kTorus)
      back = {0, -angle};
    // Here u is a length: at radius 5 a turn by 1 moves the pcurves by -5.
    if (const auto* cylinder = surface.As<CDtk3d_Cylinder>()) back *= cylinder->Radius();
    const auto* turned = surface.As<CDtk3d_SRevol>();
    // On a plane or on other surfaces that aren't analytic, a turn is no mere shift of the
    // parameters, so they are left alone.
    if (surface.Kind() == CDtk3d_Kind::kPlan || (!surface.IsAnalytic() && !turned)) continue;
    const CDtk3d_Axis3 frame = *surface.GetPosition();
    const Dtk_Axis axis = turned ? Dtk_Axis{turned->Axis().origin, turned->Axis().direction}
                                 : Dtk_Axis{frame.origin, frame.Z};
    face.EditSurface()->Rotate(axis, angle);
    for (CDtkTopo_Wire& wire : face.Wires()) wire.TranslatePCurves(back);
  }
}

inline void ShuffleCoEdges(SolidBuilder& body, std::mt19937& generator) {
  for (CDtkTopo_Face& face : body.solid.Faces()) {
    if (!face.Surface()->HasSeam()) continue;
    // All coedges go into one wire first, which also loses which of them formed a loop together.
    CDtkTopo_Wire& wire = *face.MergeWires();
    std::vector<CDtkTopo_CoEdge*> coedges = face.CoEdges();
    std::ranges::shuffle(coedges, generator);
    // A coedge taken out and added again goes to the end, so the wire takes on the shuffled order.
    for (CDtkTopo_CoEdge* coedge : coedges) wire.AddCoEdge(wire.RemoveCoEdge(*coedge));
  }
}

inline void StoreWiresBackwards(SolidBuilder& body, std::mt19937&) {
  for (CDtkTopo_Face& face : body.solid.Faces()) {
    for (CDtkTopo_Wire& wire : face.Wires()) {
      // The loop is read before the flag changes, since its direction depends on it.
      const std::vector<CDtkTopo_CoEdge*> loop = wire.Loop();
      const bool reversed = wire.IsReversed();
      wire.Set(WireFlag::kReversed, !reversed);
      for (size_t i = 0; i < loop.size(); ++i)
        wire.AddCoEdge(wire.RemoveCoEdge(*loop[reversed ? i : loop.size() - 1 - i]));
    }
  }
}

inline void CutEdgesInFive(SolidBuilder& body, std::mt19937&) {
  // Listed beforehand, because each cut adds an edge to the solid and the new ones are not to be
  // cut again.
  std::vector<CDtkTopo_Edge*> edges;
  for (CDtkTopo_Edge& edge : body.solid.Edges()) edges.push_back(&edge);
  for (CDtkTopo_Edge* edge : edges) {
    if (!edge->Curve()) continue;
    // A copy, as the edge's own range shrinks with each cut. A range from 0 to 10 is cut at 2, 4,
    // 6 and 8, each time in what is left.
    const Dtk_Range whole = edge->Curve()->Range();
    for (const int i : {1, 2, 3, 4})  // the edge keeps what is behind the cut
      SplitAtParameter(*edge, whole.start + i * whole.Length() / 5, cdtk::kTolerance);
  }
}

inline void ScaleKnots(SolidBuilder& body, std::mt19937&) {
  constexpr double kStart = 5, kLength = 2;
  for (CDtkTopo_Edge& edge : body.solid.Edges()) {
    if (!edge.Curve() || edge.Curve()->Kind() != CDtk3d_Kind::kCNurbs) continue;
    auto& nurbs = *edge.EditCurve()->As<CDtk3d_CNurbs>();
    std::vector<double> knots(nurbs.GetKnots().begin(), nurbs.GetKnots().end());
    const double from = nurbs.GetStartParameter(), length = nurbs.GetEndParameter() - from;
    // Maps the start to 5 and the end to 7: with a range from 0 to 6, the knot 3 becomes 5 + 3 * 2
    // / 6 = 6.
    for (double& knot : knots) knot = kStart + (knot - from) * kLength / length;
    nurbs.SetKnots(knots);
  }
  for (CDtkTopo_Face& face : body.solid.Faces()) {
    if (face.Surface()->Kind() != CDtk3d_Kind::kSNurbs) continue;
    auto& nurbs = *face.EditSurface()->As<CDtk3d_SNurbs>();
    Dtk_2ddir factors, shifts;
    for (const Along along : kBothDirections) {
      const double factor = kLength / (nurbs.GetDomainEnd(along) - nurbs.GetDomainStart(along));
      nurbs.ScaleParams(along, factor);
      cdtk::Coordinate(factors, along) = factor;
      // Read after the scaling, which may have moved the start. If [1, 5] has become [0.5, 2.5],
      // the shift is 4.5.
      cdtk::Coordinate(shifts, along) = kStart - nurbs.GetDomainStart(along);
      nurbs.ShiftParams(along, cdtk::Coordinate(shifts, along));
    }
    for (CDtkTopo_CoEdge* coedge : face.CoEdges()) {
      // Pcurves without poles become splines first, as unequal factors would turn a circle into
      // something that is no circle.
      if (coedge->PCurve()->GetPointCount() == 0) {
        auto spline = CDtk2d_CNurbs::FromCurve(*coedge->PCurve());
        spline->SetPeriods(coedge->PCurve()->Periods());
        coedge->SetPCurve(std::move(spline));
      }
      // The same steps in the same order as for the surface, so that each pcurve still lies under
      // its edge.
      coedge->EditPCurve()->ScaleAxes(factors.x, factors.y);
      coedge->EditPCurve()->Translate(shifts);
    }
  }
}

}  // namespace solid_table

// The last three change only what a sound solid leaves open: the order of storage, the number of
// edges and the scale of parameters. After the first three the loops may need repair.
inline constexpr Spoiling kSpoilings[] = {
    {"pcurves moved by whole periods", solid_table::MovePCurvesByPeriods},
    {"surfaces turned about their axes", solid_table::TurnSurfaces},
    {"coedges shuffled on closed surfaces", solid_table::ShuffleCoEdges},
    {"wires stored the other way round", solid_table::StoreWiresBackwards, true},
    {"edges cut in five", solid_table::CutEdgesInFive, true},
    {"knots scaled to [5, 7]", solid_table::ScaleKnots, true}};

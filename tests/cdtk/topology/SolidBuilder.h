// Solids whose shapes are known without the library, with their faces looking outwards. Each call
// adds a shell.
#pragma once

#include <vector>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cone.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"
#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"
#include "cdtk/surfaces/analytic/CDtk3d_Torus.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"
#include "cdtk/surfaces/swept/CDtk3d_SExtrud.h"
#include "cdtk/surfaces/swept/CDtk3d_SRevol.h"
#include "cdtk/topology/CDtkTopo_Solid.h"

// With kNurbs, Face replaces planes by spline patches and Band replaces whatever surface it is
// given.
enum class SurfaceForm { kAsBuilt, kNurbs };

// Of a band between two rims.
struct BandSense {
  bool falling = false;  // the parameter that leads from the low rim to the high one
  // False where the normal of the surface points into the material, as on the wall of a bore.
  bool sameSense = true;
};

// Builds bodies from the bottom up: vertices and edges come first, loops name the edges and their
// direction, and Face and AddLoop turn loops into wires of coedges. Neighbouring faces are joined
// only by naming the same edge, never by comparing positions, so an edge has to be made once and
// handed to both of its faces.
struct SolidBuilder {
  using Polygon = std::vector<Dtk_2dpnt>;
  using Curve = std::shared_ptr<CDtk3d_Curve>;
  using Surface = std::shared_ptr<CDtk3d_Surf>;
  // One passage of a loop along an edge. The pcurve follows the edge's own direction even if the
  // passage is reversed.
  struct Use {
    CDtkTopo_Edge* edge;
    bool reversed = false;
    std::shared_ptr<CDtk2d_Curve> pcurve{};  // none: by projection
  };
  using Loop = std::vector<Use>;

  // Declared before the solid, which is built on it and has to be destroyed first.
  CDtkTopo_Model model;
  CDtkTopo_Solid solid{model};
  // Read while faces are being made, so it has to be set before a body is built; faces that exist
  // already keep their surfaces.
  SurfaceForm form = SurfaceForm::kAsBuilt;  // of the surfaces to come

  static CDtk3d_Axis3 Level(double z) { return {{0, 0, z}, {1, 0, 0}, {0, 1, 0}}; }
  static std::shared_ptr<CDtk3d_Surf> Plane(double z) {
    return std::make_shared<CDtk3d_Plan>(Level(z));
  }

  CDtkTopo_Edge* Segment(CDtkTopo_Vertex* from, CDtkTopo_Vertex* to) {
    return &solid.MakeEdge(from, to, CDtk3d_Line::Through(from->Point(), to->Point()));
  }
  // Counter-clockwise, from its rightmost point.
  CDtkTopo_Edge* Circle(const Dtk_pnt& centre, double radius) {
    return CircleIn(CDtk3d_Axis3(centre, {1, 0, 0}, {0, 1, 0}), radius);
  }
  CDtkTopo_Edge* CircleIn(const CDtk3d_Axis3& frame, double radius) {
    // The vertex sits where the circle's parameter is 0, so that the closed edge starts and ends
    // on it.
    CDtkTopo_Vertex* seam = &solid.MakeVertex(frame.origin + radius * frame.X);
    return &solid.MakeEdge(seam, seam, std::make_shared<CDtk3d_Circle>(radius, frame));
  }
  // The edge at place i starts at corner i, and the last one leads back to corner 0. Walls relies
  // on this to find the corners again.
  Loop Outline(const Polygon& polygon, double z) {
    std::vector<CDtkTopo_Vertex*> corners;
    for (const Dtk_2dpnt& p : polygon) corners.push_back(&solid.MakeVertex({p.x, p.y, z}));
    Loop loop;
    for (size_t i = 0; i < corners.size(); ++i)
      loop.push_back({Segment(corners[i], corners[(i + 1) % corners.size()])});
    return loop;
  }

  // Straight lines in (u, v).
  Loop OutlineOn(const CDtk3d_Surf& surface, const Polygon& polygon) {
    std::vector<CDtkTopo_Vertex*> corners;
    for (const Dtk_2dpnt& uv : polygon) corners.push_back(&solid.MakeVertex(surface.PointAt(uv)));
    Loop loop;
    for (size_t i = 0; i < corners.size(); ++i) {
      const size_t next = (i + 1) % corners.size();
      std::shared_ptr<CDtk2d_Curve> line = CDtk2d_Line::Through(polygon[i], polygon[next]);
      // Here the pcurve is given and the curve in space follows from it, to within 1e-6.
      loop.push_back({&solid.MakeEdge(corners[i], corners[next], surface.Make3dCurve(*line, 1e-6)),
                      false, line});
    }
    return loop;
  }

  // In the last shell. The outer loop is given counter-clockwise in (u, v), and holes clockwise.
  CDtkTopo_Face& Face(Surface surface, std::vector<Loop> loops, bool sameSense = true) {
    // Only planes are replaced here. Other surfaces are replaced in Band, because the pcurves
    // there are drawn from the ranges of the new surface. The loops are a copy, so the patch can
    // fill in pcurves without touching the caller's.
    if (form == SurfaceForm::kNurbs && surface->Kind() == CDtk3d_Kind::kPlan)
      surface = PatchOfPlane(*surface, loops);
    CDtkTopo_Face& face =
        solid.AddFace(std::make_unique<CDtkTopo_Face>(model, surface), solid.Shells().Last());
    // Has to precede AddLoop, which reads the sense to choose the direction of the wire.
    face.Set(FaceFlag::kSameSense, sameSense);
    for (const Loop& loop : loops) AddLoop(face, loop);
    return face;
  }
  void AddLoop(CDtkTopo_Face& face, const Loop& loop) {
    const CDtk3d_Surf& surface = *face.Surface();
    CDtkTopo_Wire& wire = face.AddWire();
    wire.Set(WireFlag::kInLoops);
    // The entries are copied, so a projected pcurve isn't stored in the caller's loop. A pcurve
    // that was given is shared, though, and gets the periods of this surface.
    for (auto [edge, reversed, pcurve] : loop) {
      if (!pcurve) pcurve = surface.ProjectCurve(*edge->Curve(), 1e-5, 1e-7);
      pcurve->SetPeriods(surface.GetPeriods());
      CDtkTopo_CoEdge& coedge = wire.AddCoEdge(std::make_unique<CDtkTopo_CoEdge>(edge, pcurve));
      coedge.Set(CoEdgeFlag::kInLoop);
      coedge.Set(CoEdgeFlag::kReversed, reversed);
    }
    // Loops come counter-clockwise in (u, v) whatever the sense. Seen from outside that is
    // clockwise on a face against its surface, so turning the others makes all wires agree, and
    // two neighbours pass their common edge in opposite directions.
    if (face.IsSameSense()) wire.Reverse();
  }

  // The first polygon runs counter-clockwise, holes clockwise. The walls come first, the top last.
  struct Bore {
    Dtk_2dpnt centre;
    double radius = 0;
  };
  CDtkTopo_Shell& Prism(const std::vector<Polygon>& polygons, double bottom, double top,
                        const std::vector<Bore>& bores = {}) {
    CDtkTopo_Shell& shell = solid.AddShell();
    std::vector<Loop> floor, roof;
    for (const Polygon& polygon : polygons) {
      floor.push_back(Outline(polygon, bottom));
      roof.push_back(Outline(polygon, top));
      // Holes run clockwise, so the same call gives them walls that look into the hole.
      Walls(floor.back(), roof.back());
    }
    for (const auto& [centre, radius] : bores) {
      CDtkTopo_Edge* low = Circle({centre.x, centre.y, bottom}, radius);
      CDtkTopo_Edge* high = Circle({centre.x, centre.y, top}, radius);
      // A cylinder's side is cut open along this line, which therefore bounds the band twice, as
      // its near and its far edge.
      CDtkTopo_Edge* seam = Segment(low->StartVertex(), high->StartVertex());
      const CDtk3d_Axis3 frame({centre.x, centre.y, bottom}, {1, 0, 0}, {0, 1, 0});
      Band(std::make_shared<CDtk3d_Cylinder>(radius, frame, top - bottom), kU,
           {low, seam, high, seam}, {.sameSense = false});
      // Circles run counter-clockwise and holes have to run clockwise, hence the reversed use.
      floor.push_back({{low, true}});
      roof.push_back({{high, true}});
    }
    // The plane's normal points up, but the bottom of a body looks down.
    Face(Plane(bottom), floor, false);
    Face(Plane(top), roof);
    return shell;
  }
  // Each coordinate of low has to be less than that of high, or the outline runs the wrong way
  // round.
  CDtkTopo_Shell& Block(const Dtk_pnt& low, const Dtk_pnt& high) {
    return Prism({{{low.x, low.y}, {high.x, low.y}, {high.x, high.y}, {low.x, high.y}}}, low.z,
                 high.z);
  }

  // A cylinder or a frustum on z = 0. Its side comes first, and has a seam.
  CDtkTopo_Shell& Turned(double lowRadius, double highRadius, double height) {
    CDtkTopo_Shell& shell = solid.AddShell();
    std::shared_ptr<CDtk3d_Surf> side =
        std::make_shared<CDtk3d_Cylinder>(lowRadius, Level(0), height);
    if (lowRadius != highRadius)
      side = std::make_shared<CDtk3d_Cone>(std::atan((highRadius - lowRadius) / height), Level(0),
                                           lowRadius);
    CDtkTopo_Edge *low = Circle({}, lowRadius), *high = Circle({0, 0, height}, highRadius);
    CDtkTopo_Edge* seam = Segment(low->StartVertex(), high->StartVertex());
    // Band reads the places of the rims from this range. The cone above was made without a height,
    // so it has to be set here.
    side->SetRange(kV, 0, height);
    Band(side, kU, {low, seam, high, seam});
    Face(Plane(0), {Loop{{low}}}, false);
    Face(Plane(height), {Loop{{high}}});
    return shell;
  }

  // Turned bodies. Their profile lies in the plane y = 0 on the side of x >= 0; its points are
  // given as (x, z), and its inside lies on the left. Each curve goes on where the one before it
  // ends.

  using Profile = std::vector<Curve>;
  // Gives one line fewer than there are points; a closed profile has to repeat its first point at
  // the end.
  static Profile Polyline(const Polygon& points) {
    Profile profile;
    for (size_t i = 1; i < points.size(); ++i)
      profile.push_back(
          CDtk3d_Line::Through(InProfilePlane(points[i - 1]), InProfilePlane(points[i])));
    return profile;
  }
  static Curve Arc(const Dtk_2dpnt& centre, double radius, double from, double to) {
    auto arc = std::make_shared<CDtk3d_Circle>(radius, InProfilePlane(centre), Dtk_dir(1, 0, 0),
                                               Dtk_dir(0, 0, 1));
    // A whole turn is passed as a range with equal ends.
    arc->SetRange(from, to - from == cdtk::kTwoPi ? from : to);
    return arc;
  }

  // The profile closes, or starts and ends on the axis. Less than a whole turn takes a closed one,
  // and gets two lids.
  CDtkTopo_Shell& Revolve(const Profile& profile, double angle = cdtk::kTwoPi) {
    CDtkTopo_Shell& shell = solid.AddShell();
    const size_t count = profile.size();
    const bool whole = angle == cdtk::kTwoPi;
    const bool closed =
        cdtk::Distance(profile.front()->StartPoint(), profile.back()->EndPoint()) < 1e-9;
    std::vector<CDtkTopo_Edge*> rims;
    // An open profile has one more point than curves: three lines of a cylinder need four rims. A
    // closed one uses its first rim again as the last, so four lines of a tube need just four.
    for (size_t i = 0; i < count + !closed; ++i)
      rims.push_back(Rim(i < count ? profile[i]->StartPoint() : profile.back()->EndPoint(), angle));
    if (closed) rims.push_back(rims.front());

    Loop lid, farLid;
    for (size_t i = 0; i < count; ++i) {
      const CDtkTopo_Edge &low = *rims[i], &high = *rims[i + 1];
      CDtkTopo_Edge *side = nullptr, *farSide = nullptr;
      // A level line turned all the way round gives a disc or a ring, which has no seam. Its side
      // stays null, and LevelFace tells the two cases apart by that.
      if (!whole || !IsLevel(*profile[i])) {
        // After a whole turn the near and the far side are the same edge, the seam.
        side = farSide =
            &solid.MakeEdge(low.StartVertex(), high.StartVertex(), profile[i]->Clone());
      }
      if (!whole) {
        Curve turned = profile[i]->Clone();
        // A partial turn ends in a second copy of the curve, which joins the ends of the rims and
        // borders the far lid.
        turned->Rotate({{}, {0, 0, 1}}, angle);
        farSide = &solid.MakeEdge(low.EndVertex(), high.EndVertex(), turned);
      }
      TurnedFace(*profile[i], {rims[i], farSide, rims[i + 1], side}, angle);
      lid.push_back({side});
      farLid.push_back({farSide, true});
    }
    // A disc is bounded by its outer rim alone, so nothing uses the edge made for its middle. A
    // cylinder loses both of its poles here, while a ball keeps them because its band uses them.
    for (CDtkTopo_Edge* pole : {rims.front(), rims.back()}) {
      if (!pole->IsUnused()) continue;  // the middle of a disc
      CDtkTopo_Vertex& vertex = *pole->StartVertex();
      solid.RemoveEdge(*pole);
      solid.RemoveVertex(vertex);
    }
    if (!whole) {
      // Each use is reversed already; the order has to follow, or the edges wouldn't join up.
      std::ranges::reverse(farLid);
      const Dtk_dir far(std::cos(angle), std::sin(angle), 0);
      // The normals point out of the body: X times Z is -Y at the start of the turn, and Z times
      // the far direction points on the way of the turn at its end.
      Face(std::make_shared<CDtk3d_Plan>(CDtk3d_Axis3({}, {1, 0, 0}, {0, 0, 1})), {lid});
      Face(std::make_shared<CDtk3d_Plan>(CDtk3d_Axis3({}, {0, 0, 1}, far)), {farLid});
    }
    return shell;
  }

  // A closed curve in the plane z = 0 that runs counter-clockwise, moved upwards.
  CDtkTopo_Shell& Extrude(const CDtk3d_Curve& outline, double height) {
    CDtkTopo_Shell& shell = solid.AddShell();
    CDtkTopo_Edge* rims[2];
    for (const int end : {0, 1}) {
      Curve rim = outline.Clone();
      rim->Translate({0, 0, end * height});
      // The outline is closed, so one vertex serves as start and end.
      CDtkTopo_Vertex* vertex = &solid.MakeVertex(rim->StartPoint());
      rims[end] = &solid.MakeEdge(vertex, vertex, rim);
    }
    CDtkTopo_Edge* post = Segment(rims[0]->StartVertex(), rims[1]->StartVertex());
    // The outline runs along v and the height along u. Up times a counter-clockwise tangent points
    // inwards, hence the opposite sense.
    Band(std::make_shared<CDtk3d_SExtrud>(outline, Dtk_dir(0, 0, height)), kV,
         {rims[0], post, rims[1], post}, {.sameSense = false});
    Face(Plane(0), {Loop{{rims[0]}}}, false);
    Face(Plane(height), {Loop{{rims[1]}}});
    return shell;
  }

  // The face between two edges that run the same way round, and two that lead from the one to the
  // other. The surface's ranges end at all four.
  struct BandEdges {
    // Both rims run in the direction of the rising round parameter; near lies at its start and far
    // at its end. Near and far lead from low to high and are the same edge on a whole turn.
    CDtkTopo_Edge *low, *far, *high, *near;
  };
  CDtkTopo_Face& Band(Surface surface, Along round, const BandEdges& edges,
                      const BandSense& sense = {}) {
    // Comes first because a spline surface may have other parameters, and all that follows is read
    // from its ranges.
    if (form == SurfaceForm::kNurbs) surface = CDtk3d_SNurbs::FromSurface(*surface);
    const double start = surface->Range(round).min, end = surface->Range(round).max;
    const Along across = Across(round);
    Dtk_Range way{surface->Range(across).min, surface->Range(across).max};
    // One closed curve turned about the axis, as for a torus, has a single rim that is both ends
    // of the band. Its parameter comes from the vertex, and the other end is one period further.
    if (edges.low == edges.high) {  // it may lie anywhere
      way.start =
          cdtk::Coordinate(surface->ParamOfPoint(edges.low->StartVertex()->Point()), across);
      way.end = way.start + surface->Range(across).WrapLength();
    }
    // A falling band has its low rim at the upper end of the range. With a way from 0 to 5, low is
    // 5 and high is 0.
    const auto [low, high] = sense.falling ? Dtk_Range{way.end, way.start} : way;
    const auto line = [&](double fromRound, double fromAcross, double toRound, double toAcross) {
      return std::shared_ptr<CDtk2d_Curve>(CDtk2d_Line::Through(
          cdtk::Uv(round, fromRound, fromAcross), cdtk::Uv(round, toRound, toAcross)));
    };
    // The lines follow the edges' own directions, and the flags say which are passed backwards:
    // along low, up far, back along high, down near.
    const Loop loop{{edges.low, false, line(start, low, end, low)},
                    {edges.far, false, line(end, low, end, high)},
                    {edges.high, true, line(start, high, end, high)},
                    {edges.near, true, line(start, low, start, high)}};
    // The loop is counter-clockwise when round is u and the way rises. Exchanging u and v mirrors
    // it, and so does falling; both together cancel out.
    const bool clockwise = (round == kU) == sense.falling;
    return Face(surface, {clockwise ? Reversed(loop) : loop}, sense.sameSense);
  }

  // Both steps are needed: the order alone would leave edges that don't meet end to end.
  static Loop Reversed(Loop loop) {
    std::ranges::reverse(loop);
    for (Use& use : loop) use.reversed = !use.reversed;
    return loop;
  }

 private:
  static Dtk_pnt InProfilePlane(const Dtk_2dpnt& p) { return {p.x, 0, p.y}; }
  static bool IsLevel(const CDtk3d_Curve& curve) {
    return curve.Kind() == CDtk3d_Kind::kLine && curve.StartPoint().z == curve.EndPoint().z;
  }

  // What a point of the profile becomes: on the axis an edge without a curve.
  CDtkTopo_Edge* Rim(const Dtk_pnt& point, double angle) {
    CDtkTopo_Vertex* start = &solid.MakeVertex(point);
    // The edge keeps its vertex at both ends, so that a band with a pole still has four sides.
    if (point.x < 1e-9) return &solid.MakeEdge(start, start, nullptr);
    auto circle = std::make_shared<CDtk3d_Circle>(point.x, Level(point.z));
    if (angle == cdtk::kTwoPi) return &solid.MakeEdge(start, start, circle);
    circle->SetRange(0, angle);
    CDtkTopo_Vertex* end = &solid.MakeVertex(circle->EndPoint());
    return &solid.MakeEdge(start, end, circle);
  }

  // Chooses the surface that the curve sweeps out, limits it to the curve and the angle, and
  // leaves the edges to Band. Level lines go to LevelFace instead.
  void TurnedFace(const CDtk3d_Curve& curve, const BandEdges& edges, double angle) {
    const Dtk_pnt from = curve.StartPoint(), to = curve.EndPoint();
    if (IsLevel(curve)) return LevelFace(edges, from.x < to.x);

    Surface surface;
    Along round = kU;
    // For cylinders and cones on z = 0, v is the height, so the ends of the line give the range.
    Dtk_Range across{from.z, to.z};
    double turn = angle;
    if (const auto* arc = curve.As<CDtk3d_Circle>()) {
      const Dtk_pnt centre = arc->Centre();
      // The parameter across these surfaces runs against the angle of the arc. The arc of a ball
      // from -pi / 2 to pi / 2 gives a way from pi / 2 down to -pi / 2, a falling band.
      const double start = -std::atan2(from.z - centre.z, from.x - centre.x);
      across = {start, start - arc->Range().Length()};
      round = kV;
      if (centre.x == 0) {
        surface = std::make_shared<CDtk3d_Sphere>(arc->Radius(), Level(centre.z));
      } else {
        surface = std::make_shared<CDtk3d_Torus>(arc->Radius(), centre.x, Level(centre.z));
      }
    } else if (curve.Kind() != CDtk3d_Kind::kLine) {
      surface = std::make_shared<CDtk3d_SRevol>(curve, CDtk3d_Axis1({}, {0, 0, 1}));
      across = curve.Range();
    } else if (from.x == to.x) {
      surface = std::make_shared<CDtk3d_Cylinder>(from.x, Level(0));
      // On a cylinder u is a length along the circle, not an angle: half a turn at radius 3 is 3
      // pi.
      turn *= from.x;
    } else {
      // The cone wants its radius at z = 0, so the line is extended to there. From (4, 5) to (3,
      // 10) the slope is -0.2 and the radius 5.
      const double slope = (to.x - from.x) / (to.z - from.z);
      surface = std::make_shared<CDtk3d_Cone>(std::atan(slope), Level(0), from.x - from.z * slope);
    }
    const auto [low, high] = across.Rising();
    // With a single rim the surface stays closed in this direction, and Band finds the start by
    // itself.
    if (edges.low != edges.high) surface->SetRange(Across(round), low, high);
    if (angle != cdtk::kTwoPi) surface->SetRange(round, 0, turn);

    // Taken halfway, because at a pole the parameters of a point aren't unique.
    const double middle = (curve.Start() + curve.End()) / 2;
    const Dtk_dir along = curve.DerivativeAt(middle);
    const Dtk_dir normal = surface->Normal(surface->ParamOfPoint(curve.PointAt(middle)));
    // The inside lies on the left, so (along.z, -along.x) points outwards in the profile's plane,
    // and the comparison is its product with the normal. Going up the side of a cylinder, along is
    // (0, 1), the normal (1, 0), and 1 > 0 gives the same sense.
    Band(surface, round, edges,
         {across.start > across.end, normal.x * along.z > normal.z * along.x});
  }

  // A disc, a ring or a piece of one; it looks down when the profile leads outwards.
  void LevelFace(const BandEdges& edges, bool looksDown) {
    const double z = edges.low->StartVertex()->Point().z;
    std::vector<Loop> loops;
    if (edges.near) {
      // Counter-clockwise from above if the profile leads inwards, as low is the outer rim then;
      // otherwise it has to be reversed.
      loops = {{{edges.low}, {edges.far}, {edges.high, true}, {edges.near, true}}};
      if (looksDown) loops[0] = Reversed(loops[0]);
    } else {
      const auto [inner, outer] =
          looksDown ? std::pair(edges.low, edges.high) : std::pair(edges.high, edges.low);
      loops = {{{outer}}};
      // A rim without a curve is a point on the axis, so the face is a full disc.
      if (inner->Curve()) loops.push_back({{inner, true}});
    }
    Face(Plane(z), loops, !looksDown);
  }

  // A square patch under the loops, which get splines for pcurves.
  static Surface PatchOfPlane(const CDtk3d_Surf& plane, std::vector<Loop>& loops) {
    CDtk2d_Box box;
    for (Loop& loop : loops) {
      for (Use& use : loop) {
        // Any pcurves the uses had are replaced, as the mapping below has to change them freely.
        use.pcurve = CDtk2d_CNurbs::FromCurve(*plane.ProjectCurve(*use.edge->Curve(), 1e-6, 1e-7));
        cdtk::AddBox(box, use.pcurve->ComputeBoundingBox());
      }
    }
    // A square needs only one factor for both directions: a floor of 10 by 20 gets a patch of 20
    // by 20.
    const double side = std::max(box.max.x - box.min.x, box.max.y - box.min.y);
    Surface bounded = plane.Clone();
    bounded->SetRange(kU, box.min.x, box.min.x + side);
    bounded->SetRange(kV, box.min.y, box.min.y + side);
    auto patch = CDtk3d_SNurbs::FromSurface(*bounded);
    const Dtk_2dpnt start(patch->GetDomainStart(kU), patch->GetDomainStart(kV));
    const double factor = (patch->GetDomainEnd(kU) - start.x) / side;
    for (Loop& loop : loops) {
      for (Use& use : loop) {
        // The three steps map p to start + factor * (p - box.min), from the plane's parameters to
        // those of the patch. The scaling has to happen while the corner of the box lies at the
        // origin.
        use.pcurve->Translate(Dtk_2dpnt() - box.min);
        use.pcurve->ScaleAxes(factor, factor);
        use.pcurve->Translate(start - Dtk_2dpnt());
      }
    }
    return patch;
  }

  void Walls(const Loop& floor, const Loop& roof) {
    std::vector<CDtkTopo_Edge*> posts;
    // Post i stands on corner i, where edge i of both outlines starts.
    for (size_t i = 0; i < floor.size(); ++i)
      posts.push_back(Segment(floor[i].edge->StartVertex(), roof[i].edge->StartVertex()));
    for (size_t i = 0; i < floor.size(); ++i) {
      const CDtk3d_Curve& base = *floor[i].edge->Curve();
      // With X along the base and Y upwards, the normal lies to the right of the edge. That is
      // outside for a counter-clockwise outline and inside the hole for a clockwise one.
      Face(std::make_shared<CDtk3d_Plan>(
               CDtk3d_Axis3(base.StartPoint(), base.DerivativeAt(0), Dtk_dir(0, 0, 1))),
           {{{floor[i].edge},
             {posts[(i + 1) % posts.size()]},
             {roof[i].edge, true},
             {posts[i], true}}});
    }
  }
};

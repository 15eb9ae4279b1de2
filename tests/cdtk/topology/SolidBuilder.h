// Solids whose shapes are known without the library, with their faces looking outwards. Each call
// adds a shell.
#pragma once

#include <vector>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cone.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"
#include "cdtk/topology/CDtkTopo_Solid.h"

struct SolidBuilder {
  using Polygon = std::vector<Dtk_2dpnt>;
  struct Use {
    CDtkTopo_Edge* edge;
    bool reversed = false;
    std::shared_ptr<CDtk2d_Curve> pcurve{};  // none: by projection
  };
  using Loop = std::vector<Use>;

  CDtkTopo_Model model;
  CDtkTopo_Solid solid{model};

  static CDtk3d_Axis3 Level(double z) { return {{0, 0, z}, {1, 0, 0}, {0, 1, 0}}; }
  static std::shared_ptr<CDtk3d_Surf> Plane(double z) {
    return std::make_shared<CDtk3d_Plan>(Level(z));
  }

  CDtkTopo_Edge* Segment(CDtkTopo_Vertex* from, CDtkTopo_Vertex* to) {
    return &solid.MakeEdge(from, to, CDtk3d_Line::Through(from->Point(), to->Point()));
  }
  // Counter-clockwise, from its rightmost point.
  CDtkTopo_Edge* Circle(const Dtk_pnt& centre, double radius) {
    CDtkTopo_Vertex* seam = &solid.MakeVertex(centre + Dtk_dir(radius, 0, 0));
    return &solid.MakeEdge(
        seam, seam,
        std::make_shared<CDtk3d_Circle>(radius, centre, Dtk_dir(1, 0, 0), Dtk_dir(0, 1, 0)));
  }
  Loop Outline(const Polygon& polygon, double z) {
    std::vector<CDtkTopo_Vertex*> corners;
    for (const Dtk_2dpnt& p : polygon) corners.push_back(&solid.MakeVertex({p.x, p.y, z}));
    Loop loop;
    for (size_t i = 0; i < corners.size(); ++i)
      loop.push_back({Segment(corners[i], corners[(i + 1) % corners.size()])});
    return loop;
  }

  // In the last shell. The outer loop is given counter-clockwise in (u, v), and holes clockwise.
  CDtkTopo_Face& Face(const std::shared_ptr<CDtk3d_Surf>& surface, const std::vector<Loop>& loops,
                      bool sameSense = true) {
    CDtkTopo_Face& face =
        solid.AddFace(std::make_unique<CDtkTopo_Face>(model, surface), solid.Shells().Last());
    for (const Loop& loop : loops) {
      CDtkTopo_Wire& wire = face.AddWire();
      wire.Set(WireFlag::kInLoops);
      for (auto [edge, reversed, pcurve] : loop) {
        if (!pcurve) pcurve = surface->ProjectCurve(*edge->Curve(), 1e-6, 1e-7);
        pcurve->SetPeriods(surface->GetPeriods());
        CDtkTopo_CoEdge& coedge = wire.AddCoEdge(std::make_unique<CDtkTopo_CoEdge>(edge, pcurve));
        coedge.Set(CoEdgeFlag::kInLoop);
        coedge.Set(CoEdgeFlag::kReversed, reversed);
      }
    }
    if (sameSense) face.Reverse();
    return face;
  }

  // The first polygon runs counter-clockwise, holes clockwise. The walls come first, the top last.
  CDtkTopo_Shell& Prism(const std::vector<Polygon>& polygons, double bottom, double top) {
    CDtkTopo_Shell& shell = solid.AddShell();
    std::vector<Loop> floor, roof;
    for (const Polygon& polygon : polygons) {
      floor.push_back(Outline(polygon, bottom));
      roof.push_back(Outline(polygon, top));
      Walls(floor.back(), roof.back());
    }
    Face(Plane(bottom), floor, false);
    Face(Plane(top), roof);
    return shell;
  }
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
    const double turn = side->GetPeriods().x;
    Face(side, {{{low, false, CDtk2d_Line::Through({0, 0}, {turn, 0})},
                 {seam, false, CDtk2d_Line::Through({turn, 0}, {turn, height})},
                 {high, true, CDtk2d_Line::Through({0, height}, {turn, height})},
                 {seam, true, CDtk2d_Line::Through({0, 0}, {0, height})}}});
    Face(Plane(0), {Loop{{low}}}, false);
    Face(Plane(height), {Loop{{high}}});
    return shell;
  }

 private:
  void Walls(const Loop& floor, const Loop& roof) {
    std::vector<CDtkTopo_Edge*> posts;
    for (size_t i = 0; i < floor.size(); ++i)
      posts.push_back(Segment(floor[i].edge->StartVertex(), roof[i].edge->StartVertex()));
    for (size_t i = 0; i < floor.size(); ++i) {
      const CDtk3d_Curve& base = *floor[i].edge->Curve();
      Face(std::make_shared<CDtk3d_Plan>(
               CDtk3d_Axis3(base.StartPoint(), base.DerivativeAt(0), Dtk_dir(0, 0, 1))),
           {{{floor[i].edge},
             {posts[(i + 1) % posts.size()]},
             {roof[i].edge, true},
             {posts[i], true}}});
    }
  }
};

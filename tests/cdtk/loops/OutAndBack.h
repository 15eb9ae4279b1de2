// Three faces in a plane: the loop of the left one runs out between the two others and back again,
// on two edges in one place.
#pragma once

#include "tests/cdtk/topology/FirstFault.h"
#include "tests/cdtk/topology/SolidBuilder.h"

struct OutAndBack {
  explicit OutAndBack(bool edgesRunAlike) {
    const auto at = [&](double x, double y) { return &body.solid.MakeVertex({x, y, 0}); };
    CDtkTopo_Vertex *a = at(0, 0), *b = at(10, 0), *m = at(10, 5), *c = at(10, 10), *d = at(0, 10);
    CDtkTopo_Vertex *tip = at(15, 5), *low = at(15, 0), *high = at(15, 10);
    CDtkTopo_Edge *out = body.Segment(m, tip), *up = body.Segment(b, m), *on = body.Segment(m, c);
    CDtkTopo_Edge* back = edgesRunAlike ? body.Segment(m, tip) : body.Segment(tip, m);

    left = &Face({{body.Segment(a, b)},
                  {up},
                  {out},
                  {back, edgesRunAlike},
                  {on},
                  {body.Segment(c, d)},
                  {body.Segment(d, a)}});
    lower = &Face({{body.Segment(b, low)}, {body.Segment(low, tip)}, {out, true}, {up, true}});
    upper = &Face(
        {{back, !edgesRunAlike}, {body.Segment(tip, high)}, {body.Segment(high, c)}, {on, true}});
  }

  // That the left face is a square, and the other two share one edge.
  std::string Fault() {
    for (CDtkTopo_Edge& edge : body.solid.Edges()) {
      if (edge.IsUnused()) body.solid.RemoveEdge(edge);
    }
    if (auto fault = FirstFault(body.solid); !fault.empty()) return fault;
    if (left->CountCoEdges() != 5) return "the loop still runs out";
    const auto isBetween = [&](const CDtkTopo_CoEdge* coedge) {
      return coedge->Partner().Face() == upper;
    };
    return std::ranges::count_if(lower->CoEdges(), isBetween) == 1 ? "" : "the faces are apart";
  }

  SolidBuilder body;
  CDtkTopo_Face *left, *lower, *upper;

 private:
  CDtkTopo_Face& Face(const SolidBuilder::Loop& loop) {
    return body.Face(SolidBuilder::Plane(0), {loop}, false);
  }
};

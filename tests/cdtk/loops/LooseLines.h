// A face whose loop is made of straight edges that don't share vertices: what a conversion leaves
// when it makes each edge by itself.
#pragma once

#include "tests/cdtk/topology/FirstFault.h"
#include "tests/cdtk/topology/SolidBuilder.h"

struct LooseLines {
  using Line = std::array<Dtk_2dpnt, 2>;

  // Counter-clockwise. A face of the surface's own sense stores its loop the other way round.
  explicit LooseLines(const std::vector<Line>& lines, bool sameSense = false,
                      const SolidBuilder::Surface& surface = SolidBuilder::Plane(0)) {
    SolidBuilder::Loop loop;
    for (const auto& [from, to] : lines)
      loop.push_back({body.Segment(&body.solid.MakeVertex(surface->PointAt(from)),
                                   &body.solid.MakeVertex(surface->PointAt(to))),
                      false, CDtk2d_Line::Through(from, to)});
    face = &body.Face(surface, {loop}, sameSense);
    wire = face->Wires().First();
  }

  void LinkVerticesInOnePlace() const {
    for (CDtkTopo_Vertex& a : body.solid.Vertices()) {
      for (CDtkTopo_Vertex& b : body.solid.Vertices()) {
        if (a.Point() == b.Point()) a.LinkCoincident(b);
      }
    }
  }

  // That the loop is closed, in (u, v) and by its vertices, and has this area.
  std::string Fault(double area) const {
    if (auto fault = first_fault::OfFace(*face, 0.15); !fault.empty()) return fault;
    if (!wire->IsClosedInUV(1e-6)) return "the loop isn't closed in (u, v)";
    const double found = wire->GetSignedArea(AreaOrigin::kZero);
    return std::abs(found - area) < 1e-6 ? "" : "the area is " + std::to_string(found);
  }

  SolidBuilder body;
  CDtkTopo_Face* face;
  CDtkTopo_Wire* wire;
};

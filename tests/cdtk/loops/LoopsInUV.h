// A face whose loops are given in (u, v) only. Its normal is the surface's opposite, so it lies to
// the left of them.
#pragma once

#include "tests/cdtk/topology/SolidBuilder.h"

struct LoopsInUV {
  explicit LoopsInUV(const SolidBuilder::Surface& surface) {
    body.solid.AddShell();
    face = &body.Face(surface, {}, false);
  }

  // Through the points, and on to the first one when it is closed.
  CDtkTopo_Wire& AddLoop(const std::vector<Dtk_2dpnt>& points, uint32_t wireFlags = 0) const {
    CDtkTopo_Wire& wire = face->AddWire();
    wire.Set(WireFlag::kInLoops | wireFlags);
    const size_t count = points.size() - wire.Has(WireFlag::kNotClosedInUV);
    for (size_t i = 0; i < count; ++i) {
      std::shared_ptr<CDtk2d_Curve> line =
          CDtk2d_Line::Through(points[i], points[(i + 1) % points.size()]);
      line->SetPeriods(face->Surface()->GetPeriods());
      wire.AddCoEdge(std::make_unique<CDtkTopo_CoEdge>(nullptr, line)).Set(CoEdgeFlag::kInLoop);
    }
    return wire;
  }
  // Counter-clockwise round a point, or clockwise for a negative half width.
  CDtkTopo_Wire& AddSquare(const Dtk_2dpnt& at, double half) const {
    const double h = std::abs(half);
    std::vector<Dtk_2dpnt> corners{
        {at.x - h, at.y - h}, {at.x + h, at.y - h}, {at.x + h, at.y + h}, {at.x - h, at.y + h}};
    if (half < 0) std::ranges::reverse(corners);
    return AddLoop(corners);
  }

  // With loops that go round; `axis` is kY for those that run in v.
  double Area(AreaAxis axis) const {
    double sum = 0;
    for (const CDtkTopo_Wire& wire : face->Wires())
      sum += wire.GetSignedArea(AreaOrigin::kZero, axis);
    return sum;
  }
  std::vector<Dtk_pnt> PointsInSpace() const {
    std::vector<Dtk_pnt> points;
    for (const CDtkTopo_CoEdge* coedge : face->CoEdges())
      points.push_back(face->Surface()->PointAt(coedge->GetMidPoint2d()));
    return points;
  }

  SolidBuilder body;
  CDtkTopo_Face* face;
};

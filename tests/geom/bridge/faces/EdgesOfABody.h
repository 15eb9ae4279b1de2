// Loose vertices and edges of a body, and a solid that takes them.
#pragma once

#include <gtest/gtest.h>

#include <optional>

#include "geom/bridge/faces/ShapeTable.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Vertex.h"

struct EdgesOfABody : testing::Test {
  Dtk_VertexPtr Vertex(const std::optional<Dtk_pnt>& point) {
    const Dtk_VertexPtr vertex = Dtk_Vertex::Create(body);
    if (point) vertex->SetPoint(Dtk_Point::Create(*point));
    return vertex;
  }
  Dtk_EdgePtr Edge(const Dtk_CurvePtr& curve, const Dtk_VertexPtr& start,
                   const Dtk_VertexPtr& end) {
    const Dtk_EdgePtr edge = Dtk_Edge::Create(body);
    edge->SetCurve(curve);
    edge->SetStartVertex(start);
    edge->SetEndVertex(end);
    return edge;
  }

  Dtk_BodyPtr body = Dtk_Body::Create();
  CDtkTopo_Model model;
  CDtkTopo_Solid solid{model};
  ShapeTable shapes;
};

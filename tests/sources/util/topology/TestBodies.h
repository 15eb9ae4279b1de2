// Bodies with plane faces, from points and the corners of each face.
#pragma once

#include <algorithm>
#include <array>
#include <map>
#include <vector>

#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Lump.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/Dtk_Volume.h"

// Corners by index, counter-clockwise seen from outside.
using Corners = std::array<size_t, 4>;

class PlaneBodyBuilder {
 public:
  explicit PlaneBodyBuilder(const std::vector<Dtk_pnt>& points) : m_points(points) {
    for (const Dtk_pnt& point : points) {
      m_vertices.push_back(Dtk_Vertex::Create(m_body));
      m_vertices.back()->SetPoint(Dtk_Point::Create(point));
    }
  }

  void AddFace(const Corners& corners) {
    const Dtk_FacePtr face = Dtk_Face::Create(m_body);
    const Dtk_LoopPtr loop = Dtk_Loop::Create(m_body);
    face->SetSurface(PlaneThrough(corners));
    for (size_t i = 0; i < corners.size(); ++i) {
      const size_t from = corners[i], to = corners[(i + 1) % corners.size()];
      const Dtk_EdgePtr edge = EdgeBetween(from, to);
      const Dtk_CoedgePtr coedge = Dtk_Coedge::Create(m_body);
      coedge->SetEdge(edge);
      coedge->SetOrientation(OrientationOf(edge->GetStartVertex().value == m_vertices[from]));
      loop->AddCoedge(coedge, Dtk_Orientation::kForward);
    }
    face->AddOuterLoop(loop);
    m_shell->AddFace(face, Dtk_Orientation::kForward);
  }

  const Dtk_BodyPtr& Body() const { return m_body; }
  const Dtk_ShellPtr& Shell() const { return m_shell; }

 private:
  Dtk_SurfacePtr PlaneThrough(const Corners& corners) const {
    const Dtk_pnt& origin = m_points[corners[0]];
    const Dtk_dir u = (m_points[corners[1]] - origin).GetNormalized();
    const Dtk_dir v = (m_points[corners[3]] - origin).GetNormalized();
    return Dtk_PlaneSurface::Create({origin, u.CrossProduct(v)}, u, v);
  }

  Dtk_EdgePtr EdgeBetween(size_t from, size_t to) {
    Dtk_EdgePtr& edge = m_edges[std::minmax(from, to)];
    if (!edge) {
      edge = Dtk_Edge::Create(m_body);
      edge->SetCurve(Dtk_Line::Create(m_points[from], m_points[to]));
      edge->SetStartVertex(m_vertices[from]);
      edge->SetEndVertex(m_vertices[to]);
    }
    return edge;
  }

  Dtk_BodyPtr m_body = Dtk_Body::Create();
  Dtk_ShellPtr m_shell = Dtk_Shell::Create(m_body);
  std::vector<Dtk_pnt> m_points;
  std::vector<Dtk_VertexPtr> m_vertices;
  std::map<std::pair<size_t, size_t>, Dtk_EdgePtr> m_edges;
};

// The block from the origin to this corner, closed.
inline Dtk_BodyPtr MakeBlock(const Dtk_pnt& size) {
  std::vector<Dtk_pnt> points;
  for (size_t i = 0; i < 8; ++i)
    points.push_back({i & 1 ? size.x : 0, i & 2 ? size.y : 0, i & 4 ? size.z : 0});
  PlaneBodyBuilder builder(points);
  for (const Corners& corners :
       {Corners{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}})
    builder.AddFace(corners);
  builder.Body()->AddClosedShell(builder.Shell(), Dtk_Mark::kYes, Dtk_Mark::kYes);
  return builder.Body();
}

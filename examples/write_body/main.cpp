// Builds a block of 10 x 20 x 30 mm from faces, edges and vertices, and saves it as block.prt
// through the writer's own interface, without a host framework.
#include <algorithm>
#include <array>
#include <iostream>
#include <map>
#include <utility>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "ugw/writer/WriterInterface.h"

namespace {

// Corners have numbers from 0 to 7: a bit for each direction in which they lie at the far side.
class Block {
 public:
  // The corners come first, since edges and faces take their points from them. The six sides then
  // ask for 24 edges in all and get 12, each of them twice.
  explicit Block(const Dtk_dir& size) {
    for (int i = 0; i < 8; ++i) {
      m_corners[i] = Dtk_Vertex::Create(m_body);
      // Corner 5 is binary 101, so with a size of 10 x 20 x 30 it lies at (10, 0, 30).
      m_corners[i]->SetPoint(
          Dtk_Point::Create(i & 1 ? size.x : 0, i & 2 ? size.y : 0, i & 4 ? size.z : 0));
    }
    // Counter-clockwise, seen from outside.
    constexpr std::array<int, 4> kSides[] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                             {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
    const Dtk_ShellPtr shell = Dtk_Shell::Create(m_body);
    for (const auto& side : kSides) shell->AddFace(Face(side), Dtk_Orientation::kForward);
    m_body->AddClosedShell(shell, Dtk_Mark::kYes, Dtk_Mark::kYes);
  }

  const Dtk_BodyPtr& Body() const { return m_body; }

 private:
  Dtk_pnt Place(int corner) const { return m_corners[corner]->GetPoint()->GetPoint(); }

  // Two faces share it. It runs from the lower number to the higher.
  Dtk_EdgePtr Edge(int start, int end) {
    // A reference into the map: a missing key adds a null pointer, which is filled in place below.
    // The lower number must come first in the key, or the second face would get an edge of its
    // own.
    Dtk_EdgePtr& edge = m_edges[{start, end}];
    if (edge) return edge;
    edge = Dtk_Edge::Create(m_body);
    edge->SetCurve(Dtk_Line::Create(Place(start), Place(end)));
    edge->SetStartVertex(m_corners[start]);
    edge->SetEndVertex(m_corners[end]);
    return edge;
  }

  Dtk_FacePtr Face(const std::array<int, 4>& corners) {
    const Dtk_LoopPtr loop = Dtk_Loop::Create(m_body);
    loop->SetOrientation(Dtk_Orientation::kForward);
    for (size_t i = 0; i < corners.size(); ++i) {
      // The remainder closes the loop: after the last corner comes the first again.
      const int from = corners[i], to = corners[(i + 1) % corners.size()];
      const Dtk_CoedgePtr coedge = Dtk_Coedge::Create(m_body);
      coedge->SetEdge(Edge(std::min(from, to), std::max(from, to)));
      coedge->SetOrientation(Dtk_Orientation::kForward);
      // Tells whether the loop runs along the shared edge or against it. Side {0, 2, 3, 1} passes
      // edge 0-2 from 0 to 2, and side {0, 4, 6, 2} passes it from 2 to 0.
      loop->AddCoedge(coedge, OrientationOf(from < to));
    }
    const Dtk_pnt origin = Place(corners[0]);
    const Dtk_dir u = (Place(corners[1]) - origin).GetNormalized();
    const Dtk_dir v = (Place(corners[3]) - origin).GetNormalized();
    const Dtk_FacePtr face = Dtk_Face::Create(m_body);
    // The order of the corners makes this normal point outwards. For {0, 2, 3, 1}, u is +y and v
    // is +x, so their cross product is -z, away from the block. A size of 0 would leave u or v
    // without a direction.
    face->SetSurface(Dtk_PlaneSurface::Create({origin, u.CrossProduct(v)}, u));
    face->AddOuterLoop(loop);
    return face;
  }

  Dtk_BodyPtr m_body = Dtk_Body::Create();
  std::array<Dtk_VertexPtr, 8> m_corners;
  std::map<std::pair<int, int>, Dtk_EdgePtr> m_edges;
};

int SaveBlock() {
  constexpr int kFormat = 60, kMetric = 1, kThreaded = 0;
  // The block is gone after this statement; the pointer copied here keeps the body.
  const Dtk_BodyPtr body = Block({10, 20, 30}).Body();
  body->SetName("Block");
  body->EditInfo().SetColor({0, 128, 255});

  int status = DtkUgw_StartWriter("block.prt", kFormat, kMetric, kThreaded);
  // Each step runs only if the one before succeeded. The writer is then either ended or abandoned,
  // and after a failure the caller gets the status of the step that failed.
  if (status == dtkNoError) status = DtkUgw_WriteDtkBody(body);
  if (status == dtkNoError) return DtkUgw_EndWriter();
  DtkUgw_AbandonWriter();
  return status;
}

}  // namespace

int main() {
  int status = Dtk_API::StartAPI(".");
  if (status == dtkNoError) status = SaveBlock();
  // Runs whatever the status, and its own result doesn't count.
  Dtk_API::StopAPI(false);
  std::cout << "block.prt: " << dtk_StatusName(status) << '\n';
  return status == dtkNoError ? 0 : 1;
}

// Building a body and walking through it. The time for each face stays the same as bodies grow.
#include <benchmark/benchmark.h>

#include <vector>

#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"

namespace {

// A flat sheet of unit squares in rows of 100, each a face that shares its edges.
class Sheet {
 public:
  // A count that isn't a multiple of 100 is rounded down to whole rows: 250 faces become 2 rows,
  // or 200 faces. The corners come first, because MakeFace only picks up edges that AddCorner has
  // made.
  explicit Sheet(size_t faces) : m_rows(faces / kColumns) {
    for (size_t y = 0; y <= m_rows; ++y) {
      // There is one more corner than faces in either direction, hence <=. X has to run fastest,
      // since At computes a corner's place from this order.
      for (size_t x = 0; x <= kColumns; ++x) AddCorner(x, y);
    }
    const Dtk_ShellPtr shell = Dtk_Shell::Create(m_body);
    for (size_t y = 0; y < m_rows; ++y) {
      for (size_t x = 0; x < kColumns; ++x) {
        shell->AddFace(MakeFace(x, y), Dtk_Orientation::kForward);
      }
    }
    m_body->AddOpenShell(shell);
  }

  const Dtk_BodyPtr& Body() const { return m_body; }

 private:
  static constexpr size_t kColumns = 100;

  // With the edges that arrive there, along X and along Y.
  struct Corner {
    Dtk_VertexPtr vertex;
    Dtk_EdgePtr alongX, alongY;
  };
  // A row holds 101 corners, so At(2, 1) is entry 1 * 101 + 2 = 103. The reference lasts only
  // until a corner is added, which may move the vector's memory.
  Corner& At(size_t x, size_t y) { return m_corners[y * (kColumns + 1) + x]; }

  void AddCorner(size_t x, size_t y) {
    Corner& corner = m_corners.emplace_back();
    corner.vertex = Dtk_Vertex::Create(m_body);
    corner.vertex->SetPoint(
        Dtk_Point::Create(Dtk_pnt(static_cast<double>(x), static_cast<double>(y), 0)));
    // The left and the lower neighbour exist already. Corners with x = 0 keep a null alongX and
    // those with y = 0 a null alongY; MakeFace never asks for these.
    if (x > 0) corner.alongX = MakeEdge(At(x - 1, y).vertex, corner.vertex);
    if (y > 0) corner.alongY = MakeEdge(At(x, y - 1).vertex, corner.vertex);
  }

  Dtk_EdgePtr MakeEdge(const Dtk_VertexPtr& start, const Dtk_VertexPtr& end) {
    const Dtk_EdgePtr edge = Dtk_Edge::Create(m_body);
    // Both vertices need their points by now. The line runs from start to end, as the edge does.
    edge->SetCurve(Dtk_Line::Create(start->GetPoint()->GetPoint(), end->GetPoint()->GetPoint()));
    edge->SetStartVertex(start);
    edge->SetEndVertex(end);
    return edge;
  }

  Dtk_FacePtr MakeFace(size_t x, size_t y) {
    const Dtk_LoopPtr loop = Dtk_Loop::Create(m_body);
    const auto add = [&](const Dtk_EdgePtr& edge, Dtk_Orientation orientation) {
      const Dtk_CoedgePtr coedge = Dtk_Coedge::Create(m_body);
      coedge->SetEdge(edge);
      coedge->SetOrientation(orientation);
      loop->AddCoedge(coedge, Dtk_Orientation::kForward);
    };
    // Around the square counterclockwise as seen from +Z: for (0, 0) from there to (1, 0), (1, 1),
    // (0, 1) and back. Edges point along +X and +Y, so the upper and the left one are reversed. An
    // inner edge is thus used forward by one face and reversed by its neighbour.
    add(At(x + 1, y).alongX, Dtk_Orientation::kForward);
    add(At(x + 1, y + 1).alongY, Dtk_Orientation::kForward);
    add(At(x + 1, y + 1).alongX, Dtk_Orientation::kReversed);
    add(At(x, y + 1).alongY, Dtk_Orientation::kReversed);

    const Dtk_FacePtr face = Dtk_Face::Create(m_body);
    face->SetSurface(m_plane);
    face->AddOuterLoop(loop);
    return face;
  }

  size_t m_rows;
  Dtk_BodyPtr m_body = Dtk_Body::Create();
  Dtk_SurfacePtr m_plane = Dtk_PlaneSurface::Create({{0, 0, 0}, {0, 0, 1}}, {1, 0, 0});
  std::vector<Corner> m_corners;
};

// Every vertex as often as a face touches it.
size_t CountCorners(const Dtk_Body& body) {
  size_t corners = 0;
  // Sheet puts its faces into a single open shell, so the first one is enough.
  const Dtk_ShellPtr shell = body.GetOpenShell(0).value;
  for (size_t f = 0; f < shell->GetNumFaces(); ++f) {
    const Dtk_FacePtr face = shell->GetFace(f)->face;
    for (size_t l = 0; l < face->GetNumLoops(); ++l) {
      const Dtk_LoopPtr loop = face->GetLoop(l).value;
      for (const Dtk_OrientedCoedge& use : loop->GetCoedges()) {
        const Dtk_EdgePtr edge = use.coedge->GetEdge().value;
        // This takes the edge's own start vertex, whichever way the coedge runs, and adds one for
        // each coedge: 4 for a square.
        if (edge->GetStartVertex().value->GetPoint()) ++corners;
      }
    }
  }
  return corners;
}

void BuildBody(benchmark::State& state) {
  const auto faces = static_cast<size_t>(state.range());
  // The sheet is a temporary, so taking it down counts in the time as well.
  for (auto _ : state) benchmark::DoNotOptimize(Sheet(faces).Body());
  state.SetItemsProcessed(state.iterations() * state.range());
}
BENCHMARK(BuildBody)->Arg(50'000)->Arg(100'000)->Arg(200'000)->Unit(benchmark::kMillisecond);

void WalkBody(benchmark::State& state) {
  const auto faces = static_cast<size_t>(state.range());
  const Sheet sheet(faces);
  for (auto _ : state) {
    // The factor 4 fits only if the argument is a multiple of 100, as Sheet drops the faces of an
    // incomplete row.
    if (CountCorners(*sheet.Body()) != 4 * faces) state.SkipWithError("corners are missing");
  }
  state.SetItemsProcessed(state.iterations() * state.range());
}
BENCHMARK(WalkBody)->Arg(50'000)->Arg(100'000)->Arg(200'000)->Unit(benchmark::kMillisecond);

}  // namespace

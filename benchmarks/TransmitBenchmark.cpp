// Saving a part with one body of 100 MB of transmit data, beside md5sum over the same bytes.
//
// The bytes are only half of the work: each face and edge gets four records too. So there are two
// bodies, one with the free-form faces that make real bodies large, and one of planes alone.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "framework/SolidSketch.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "tests/PeakMemory.h"
#include "tests/RunCommand.h"
#include "tests/TemporaryFolder.h"
#include "ugw/writer/WriterInterface.h"
#include "xt/graph/NodeTypes.h"
#include "xt/graph/XMT_Resaver.h"

namespace {

using Bytes = std::vector<std::byte>;

// The size aimed at, in bytes. CubesForBodySize turns it into a number of cubes.
constexpr size_t kBodySize = 100'000'000;
constexpr int kDegree = 3, kPoles = 12;  // of a free-form face, in each direction

// --- The bodies ---

// A square of poles around the point of a plane, large enough for a face of a cube.
int AppendPoles(XMT_Resaver& graph, int plane) {
  constexpr int kVertices = 45;
  constexpr double kStep = 0.01;  // metres
  const Dtk_dir x(*graph.GetVectorField(plane, "x_axis"));
  const Dtk_dir y = Dtk_dir(*graph.GetVectorField(plane, "normal")).CrossProduct(x);
  const Dtk_pnt middle = *graph.GetVectorField(plane, "pvec");
  std::vector<double> coordinates;
  // Both indices run from -6 to 5, which puts the poles from 0.06 before the point to 0.05 past it
  // along each axis.
  for (int u = -kPoles / 2; u < kPoles / 2; ++u) {
    for (int v = -kPoles / 2; v < kPoles / 2; ++v) {
      const Dtk_pnt pole = middle + u * kStep * x + v * kStep * y;
      // Three numbers for each pole, with v running fastest: 12 x 12 x 3 = 432 in all, which is
      // also the length given to the node below.
      coordinates.insert(coordinates.end(), {pole.x, pole.y, pole.z});
    }
  }
  const int poles = graph.AppendNode(kVertices, coordinates.size());
  graph.SetRealArrayField(poles, "vertices", coordinates);
  return poles;
}

// Uniform knots in the direction "u" or "v".
void AppendKnots(XMT_Resaver& graph, int nurbs, const std::string& direction) {
  // 12 poles of degree 3 have 12 - 3 + 1 = 10 distinct knots. Below, the two end knots get
  // multiplicity 4 and the eight inner ones 1, so the full count is 16 = 12 + 3 + 1.
  constexpr int kMultiplicities = 127, kKnotSet = 128, kKnots = kPoles - kDegree + 1;
  const int multiplicities = graph.AppendNode(kMultiplicities, kKnots);
  const int knots = graph.AppendNode(kKnotSet, kKnots);
  for (size_t i = 0; i < kKnots; ++i) {
    graph.SetField(multiplicities, "mult", i == 0 || i == kKnots - 1 ? kDegree + 1 : 1, i);
    graph.SetRealField(knots, "knots", static_cast<double>(i), i);
  }
  // The direction is part of the field names: "u" gives "u_degree", "n_u_vertices" and "u_knots".
  graph.SetField(nurbs, direction + "_degree", kDegree);
  graph.SetField(nurbs, "n_" + direction + "_vertices", kPoles);
  graph.SetField(nurbs, "n_" + direction + "_knots", kKnots);
  graph.SetField(nurbs, direction + "_knot_mult", multiplicities);
  graph.SetField(nurbs, direction + "_knots", knots);
}

// Puts a spline surface in the place of a plane. The new nodes are built from the plane's
// placement, the surface takes over the plane's links, the neighbours and the owner are turned to
// it, and only then is the plane deleted.
void ReplaceBySpline(XMT_Resaver& graph, int plane) {
  constexpr int kSplineSurface = 124, kNurbs = 126;
  const int surface = graph.AppendNode(kSplineSurface), nurbs = graph.AppendNode(kNurbs);
  graph.SetField(nurbs, "vertex_dim", 3);
  graph.SetField(nurbs, "bspline_vertices", AppendPoles(graph, plane));
  AppendKnots(graph, nurbs, "u");
  AppendKnots(graph, nurbs, "v");
  graph.SetField(surface, "nurbs", nurbs);
  // With these copied, the surface points to the same neighbours and owner as the plane did. The
  // links that lead back to the plane are still to be changed.
  for (const char* field : {"node_id", "owner", "next", "previous", "sense"}) {
    graph.SetField(surface, field, graph.GetIntField(plane, field));
  }
  const int previous = graph.GetNodeRefField(plane, "previous");
  graph.SetField(previous, "next", surface);
  // Without a previous surface the plane is the first of the chain, so the part itself has to lead
  // to the new one.
  if (previous == 0) graph.SetField(graph.FindPart(plane), "boundary_surface", surface);
  graph.SetField(graph.GetNodeRefField(plane, "next"), "previous", surface);
  graph.SetField(graph.GetNodeRefField(plane, "owner"), "surface", surface);
  // This has to come last, since the steps above still read the plane's fields.
  graph.DeleteNode(plane);
}

enum class Faces { kFreeForm, kPlane };

// One body of separate cubes.
Bytes Cubes(size_t count, Faces faces) {
  ZEK::SolidSketch sketch;
  for (size_t i = 0; i < count; ++i) {
    // Rows of 200 cubes with a pitch of 20 and edges of 10 leave gaps of 10, so no two cubes
    // touch. Cube 201 stands in column 1 of row 1, at (20, 20, 0).
    const double column = static_cast<double>(i % 200), row = static_cast<double>(i / 200);
    sketch.Box({20 * column, 20 * row, 0}, {10, 10, 10});
  }
  Bytes data = sketch.Transmit(ZEK::TransmitVersion::k33);
  if (faces == Faces::kPlane) return data;
  XMT_Resaver graph(data);
  for (const int plane : graph.CollectNodes(kXmtPlane)) ReplaceBySpline(graph, plane);
  return graph.Save();
}

// Scales up from a sample, taking the size to grow in proportion to the count. If 2000 cubes took
// 4 MB, the answer would be 50,000. Multiplying before dividing keeps the integer division from
// losing much.
size_t CubesForBodySize(Faces faces) {
  constexpr size_t kSample = 2000;
  return kSample * kBodySize / Cubes(kSample, faces).size();
}

// --- Measuring ---

template <class Work>
double SecondsOf(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

bool SavePart(const std::string& path, int format, const Bytes& body) {
  // The body is written only if the writer started.
  const bool isTaken =
      DtkUgw_StartWriter(path, format, 1, 0) == 0 && DtkUgw_WriteParasolidBody(body, nullptr) == 0;
  // EndWriter stands on the left so that it is called even when the start or the body failed.
  return DtkUgw_EndWriter() == 0 && isTaken;
}

// The ratio of the times is the median of the runs. The peak counts the caller's own bytes too.
void SaveLargeBody(benchmark::State& state, Faces faces) {
  // Declared first, so that the folder is removed only after StopAPI has ended the session that
  // was given its path.
  const TemporaryFolder folder;
  Dtk_API::StartAPI(folder.Path().string());
  const size_t cubes = CubesForBodySize(faces);
  const Bytes body = Cubes(cubes, faces);
  const auto size = static_cast<double>(body.size());
  // The stream is a temporary, so the file is flushed and closed at the end of this statement,
  // before md5sum reads it.
  std::ofstream(folder / "body.x_b", std::ios::binary)
      .write(reinterpret_cast<const char*>(body.data()), std::ssize(body));

  std::vector<double> ratios;
  double peak = 0;
  for (auto _ : state) {
    bool isDone = false;
    // Timed anew right before each save, so that both halves of a ratio meet the machine in much
    // the same state. The time includes starting the command.
    const double md5sum =
        SecondsOf([&] { isDone = RunCommand("md5sum " + folder / "body.x_b").status == 0; });
    const PeakMemory memory;
    const double seconds = SecondsOf(
        [&] { isDone &= SavePart(folder / "part.prt", static_cast<int>(state.range()), body); });
    if (!isDone) state.SkipWithError("md5sum or the writer failed");
    // Only the save is reported as the iteration's time; md5sum and the removal of the file stay
    // out of it.
    state.SetIterationTime(seconds);
    ratios.push_back(seconds / md5sum);
    peak = std::max(peak, size + memory.Bytes());
    std::filesystem::remove(folder / "part.prt");
  }
  // Sorting puts the median in the middle and the largest ratio at the end: of 15 runs, index 7 is
  // the eighth.
  std::ranges::sort(ratios);
  state.counters["MB"] = size / 1e6;
  state.counters["faces"] = static_cast<double>(6 * cubes);
  state.counters["time/md5sum"] = ratios[ratios.size() / 2];
  state.counters["slowest"] = ratios.back();
  state.counters["peak/data"] = peak / size;
  Dtk_API::StopAPI(false);
}

void InBothFormats(benchmark::internal::Benchmark* measurement) {
  // The arguments are the writer's format. A fixed number of iterations spares the library its
  // trial runs, each of which would build the large body again, and an odd one gives a true middle
  // value.
  measurement->Arg(45)->Arg(60)->Iterations(15)->UseManualTime()->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(SaveLargeBody, FreeForm, Faces::kFreeForm)->Apply(InBothFormats);
BENCHMARK_CAPTURE(SaveLargeBody, Planes, Faces::kPlane)->Apply(InBothFormats);

}  // namespace

#include "xt/convert/RingOrder.h"

#include <algorithm>
#include <limits>
#include <numeric>
#include <optional>
#include <vector>

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "xt/convert/EdgeConversion.h"
#include "xt/convert/FinLinks.h"
#include "xt/convert/FinOrder.h"
#include "xt/convert/TopologyWalks.h"

namespace {

constexpr size_t kFewestWays = 3;  // two can only follow each other

// By their places in the ring: each fin ends at a vertex, and the next one leaves it.
using Places = std::vector<size_t>;

// One half of an edge, from a vertex.
struct Way {
  Dtk_pnt At(double part) const {
    return curve->EvaluatePoint(std::lerp(from, middle, part)).value;
  }
  double DistanceAt(double part) const { return (At(part) - At(0)).Norm(); }

  Dtk_CurvePtr curve;
  double from, middle;
};

Way WayFromVertex(const DtkXtNode& fin, bool isAtEndOfFin) {
  const DtkXtNode& edge = *EdgeOf(fin);
  const Dtk_CurvePtr curve = CurveBetweenVertices(static_cast<Dtk_Edge&>(*edge.entity));
  if (!curve) return {};
  const bool isAtEnd = RunsAlong(fin.finSense) == isAtEndOfFin;
  return {curve, isAtEnd ? curve->GetParamMax() : curve->GetParamMin(), MiddleParameterOf(*curve)};
}

// Curves that touch at the vertex have one tangent there, but part behind it.
Dtk_dir DirectionAt(const Way& way, double distance) {
  double low = 0, high = 1;
  for (int i = 0; i < std::numeric_limits<double>::digits; ++i) {
    const double part = std::midpoint(low, high);
    (way.DistanceAt(part) < distance ? low : high) = part;
  }
  return way.At(high) - way.At(0);
}

// For each way in, the place of the fin that goes out next to it, clockwise as seen from outside.
// Nothing where a curve is missing or two ways lie on each other.
std::optional<Places> WaysOut(const DtkXtNode& face, const XtLoopRing& ring, const Places& in) {
  constexpr double kNearVertex = 0.01;  // of the shortest way
  constexpr double kNoAngle = 1e-9;
  std::vector<Way> waysIn, waysOut;
  double shortest = std::numeric_limits<double>::infinity();
  for (const size_t i : in) {
    waysIn.push_back(WayFromVertex(*ring.fins[i], true));
    waysOut.push_back(WayFromVertex(*ring.fins[(i + 1) % ring.fins.size()], false));
    if (!waysIn.back().curve || !waysOut.back().curve) return std::nullopt;
    shortest = std::min({shortest, waysIn.back().DistanceAt(1), waysOut.back().DistanceAt(1)});
  }
  const Dtk_dir normal = GetFaceNormalAt(face, waysIn[0].At(0));
  Places out;
  for (const Way& arrival : waysIn) {
    const Dtk_dir back = DirectionAt(arrival, kNearVertex * shortest);
    const auto turnTo = [&](const Way& departure) {
      const Dtk_dir ahead = DirectionAt(departure, kNearVertex * shortest);
      return AngleAroundAxis({ahead, back, normal}, kNoAngle);
    };
    const auto next = std::ranges::min_element(waysOut, {}, turnTo);
    if (!(turnTo(*next) > 0)) return std::nullopt;
    out.push_back((in[static_cast<size_t>(next - waysOut.begin())] + 1) % ring.fins.size());
  }
  return out;
}

// Nothing when they aren't one ring.
std::optional<std::vector<DtkXtNode*>> Follow(const XtLoopRing& ring, const Places& next) {
  std::vector<DtkXtNode*> fins;
  size_t at = 0;
  do {
    fins.push_back(ring.fins[at]);
    at = next[at];
  } while (at != 0 && fins.size() <= next.size());
  return fins.size() == next.size() ? std::optional(fins) : std::nullopt;
}

std::vector<const DtkXtNode*> VerticesWithManyWays(const XtLoopRing& ring) {
  std::vector<const DtkXtNode*> vertices, crowded;
  for (const DtkXtNode* fin : ring.fins) vertices.push_back(VertexOf(*fin));
  std::vector<const DtkXtNode*> sorted = vertices;
  std::ranges::sort(sorted);
  for (const DtkXtNode* vertex : vertices) {  // in the order of the ring
    const auto same = std::ranges::equal_range(sorted, vertex);
    if (same.size() >= kFewestWays && std::ranges::find(crowded, vertex) == crowded.end())
      crowded.push_back(vertex);
  }
  return crowded;
}

}  // namespace

void UntangleRing(const DtkXtNode& face, XtLoopRing& ring) {
  if (ring.fins.size() < kFewestWays) return;
  for (const DtkXtNode* vertex : VerticesWithManyWays(ring)) {
    Places in;
    for (size_t i = 0; i < ring.fins.size(); ++i)
      if (VertexOf(*ring.fins[i]) == vertex) in.push_back(i);
    const std::optional<Places> out = WaysOut(face, ring, in);
    if (!out) continue;
    Places next(ring.fins.size());
    std::iota(next.begin(), next.end(), size_t{1});
    next.back() = 0;
    for (size_t i = 0; i < in.size(); ++i) next[in[i]] = (*out)[i];
    if (std::optional<std::vector<DtkXtNode*>> fins = Follow(ring, next))
      ring.fins = std::move(*fins);
  }
}

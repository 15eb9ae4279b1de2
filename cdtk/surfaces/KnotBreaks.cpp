#include "cdtk/surfaces/KnotBreaks.h"

#include <algorithm>

#include "cdtk/surfaces/RangeRules.h"

namespace cdtk {

namespace {

std::vector<Dtk_Range> SpansOf(std::span<const double> knots) {
  constexpr double kNoSpan = 1e-8;
  std::vector<Dtk_Range> spans;
  for (size_t i = 1; i < knots.size(); ++i) {
    if (knots[i] - knots[i - 1] > kNoSpan) spans.push_back({knots[i - 1], knots[i]});
  }
  return spans;
}

bool DifferBy(double ratio, double a, double b) { return a > ratio * b || b > ratio * a; }

}  // namespace

std::span<const double> KnotsAround(std::span<const double> knots, const Dtk_Range& range) {
  constexpr ptrdiff_t kFewestSpans = 3;
  auto first = std::ranges::lower_bound(knots, range.start);
  auto last = std::ranges::upper_bound(knots, range.end);
  if (first != knots.begin()) --first;
  if (last == knots.end()) --last;
  return last - first < kFewestSpans ? std::span<const double>() : std::span(first, last + 1);
}

std::vector<SpacingJump> SpacingJumps(std::span<const double> knots, double ratio) {
  const std::vector<Dtk_Range> spans = SpansOf(knots);
  std::vector<SpacingJump> jumps;
  for (size_t i = 1; i < spans.size(); ++i) {
    const SpacingJump jump{spans[i].start, spans[i - 1].Length(), spans[i].Length()};
    if (DifferBy(ratio, jump.before, jump.after)) jumps.push_back(jump);
  }
  return jumps;
}

std::vector<double> CurvatureJumps(const CDtk3d_Surf& surface, Along along, double across,
                                   Along bending, std::span<const double> knots, double ratio) {
  constexpr double kSlight = 0.01;  // per millimetre
  const std::vector<Dtk_Range> spans = SpansOf(knots);
  std::vector<double> jumps;
  double previous = 0;
  for (size_t i = 0; i < spans.size(); ++i) {
    const double curvature =
        std::abs(surface.GetIsoCurvature(Uv(along, spans[i].Middle(), across), bending).curvature);
    if (i > 0 && std::max(previous, curvature) > kSlight && DifferBy(ratio, previous, curvature))
      jumps.push_back((spans[i - 1].Middle() + spans[i].Middle()) / 2);
    previous = curvature;
  }
  return jumps;
}

}  // namespace cdtk

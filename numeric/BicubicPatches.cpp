#include "numeric/BicubicPatches.h"

#include <algorithm>
#include <utility>

#include "numeric/KnotVector.h"
#include "numeric/PowerBasis.h"

namespace {

constexpr size_t kSpace = 3;
constexpr size_t kCorners = 4;

using Numbers = std::span<const double>;

// The grid as lines that run along one direction.
struct Lines {
  Lines(const GridSamples& samples, Along direction)
      : parameters(direction == Along::kU ? samples.uValues : samples.vValues),
        count((direction == Along::kU ? samples.vValues : samples.uValues).size()),
        lineStep(direction == Along::kU ? kSpace : kSpace * parameters.size()),
        nodeStep(direction == Along::kU ? kSpace * count : kSpace) {}

  size_t At(size_t line, size_t node) const { return line * lineStep + node * nodeStep; }

  // Between a list for all nodes and the entries of one line.
  std::vector<double> Read(Numbers list, size_t line) const {
    std::vector<double> entries;
    for (size_t node = 0; node < parameters.size(); ++node) {
      const Numbers entry = list.subspan(At(line, node), kSpace);
      entries.insert(entries.end(), entry.begin(), entry.end());
    }
    return entries;
  }
  void Write(std::span<double> list, size_t line, size_t node, const double* entry) const {
    std::copy_n(entry, kSpace, &list[At(line, node)]);
  }

  Numbers parameters;
  size_t count, lineStep, nodeStep;
};

bool IsGrid(const GridSamples& samples) {
  const auto rise = [](Numbers values) {
    return values.size() >= 2 &&
           AreInOrder({.dimension = 1, .points = values, .parameters = values});
  };
  return rise(samples.uValues) && rise(samples.vValues) &&
         samples.points.size() == kSpace * samples.uValues.size() * samples.vValues.size();
}

bool CoversAllNodes(const GridSamples& samples, Numbers list) {
  return list.size() >= samples.points.size();
}

// For all nodes.
std::optional<std::vector<double>> Derivatives(const GridSamples& samples, Along direction) {
  const bool alongU = direction == Along::kU;
  const Numbers given = alongU ? samples.uDerivatives : samples.vDerivatives;
  if (CoversAllNodes(samples, given)) return std::vector(given.begin(), given.end());
  const Lines lines(samples, direction);
  if (!given.empty() && given.size() != 2 * kSpace * lines.count) return std::nullopt;

  std::vector<CubicSegments> splines;
  for (size_t line = 0; line < lines.count; ++line) {
    const auto ends = line_end_derivatives(given, line);
    const std::vector<double> points = lines.Read(samples.points, line);
    const SplineSamples along{kSpace, points, given.empty() ? Numbers() : ends, lines.parameters,
                              alongU ? samples.uPeriodic : samples.vPeriodic};
    splines.push_back(FitCubicSpline(along, TangentRepair::kOff).value());
  }
  std::vector<double> derivatives =
      alongU ? grid_node_derivatives(splines) : grid_node_derivatives_by_line(splines);
  for (size_t line = 0; line < lines.count && !given.empty(); ++line) {
    const auto ends = line_end_derivatives(given, line);
    lines.Write(derivatives, line, 0, &ends[0]);
    lines.Write(derivatives, line, lines.parameters.size() - 1, &ends[kSpace]);
  }
  return derivatives;
}

Bicubic Transposed(Bicubic bicubic) {
  for (size_t k = 0; k < bicubic.size(); ++k) {
    for (size_t l = 0; l < k; ++l) std::swap(bicubic[k][l], bicubic[l][k]);
  }
  return bicubic;
}

// Replaces each of the four cubics that run along the direction.
template <class Change>
Bicubic Changed(Bicubic bicubic, Along direction, const Change& change) {
  if (direction == Along::kU) return Transposed(Changed(Transposed(bicubic), Along::kV, change));
  for (Cubic& cubic : bicubic) cubic = change(cubic);
  return bicubic;
}

Bicubic HermiteBicubic(const GridSamples& samples, size_t i, size_t j, size_t axis) {
  const size_t columns = samples.vValues.size();
  const auto alongV = [&](Numbers values, Numbers slopes, size_t row) {
    const size_t at = (row * columns + j) * kSpace + axis;
    return Cubic{values[at], values[at + kSpace], slopes[at], slopes[at + kSpace]};
  };
  const Bicubic data{alongV(samples.points, samples.vDerivatives, i),
                     alongV(samples.points, samples.vDerivatives, i + 1),
                     alongV(samples.uDerivatives, samples.twists, i),
                     alongV(samples.uDerivatives, samples.twists, i + 1)};
  const auto over = [](double length) {
    return [length](const Cubic& ends) {
      return HermiteCubic(ends[0], ends[1], ends[2], ends[3], length);
    };
  };
  return Changed(Changed(data, Along::kV, over(samples.vValues[j + 1] - samples.vValues[j])),
                 Along::kU, over(samples.uValues[i + 1] - samples.uValues[i]));
}

std::vector<double> TripleKnots(const std::vector<double>& values) {
  DistinctKnots knots{values, std::vector<int>(values.size(), 3)};
  knots.multiplicities.front() = knots.multiplicities.back() = 4;
  return ToFullKnots(knots);
}

}  // namespace

std::optional<PatchGrid> bicubic_spline_patches(const GridSamples& samples) {
  if (!IsGrid(samples)) return std::nullopt;
  if (!samples.twists.empty() && samples.twists.size() < kCorners * kSpace) return std::nullopt;
  const std::optional<std::vector<double>> alongU = Derivatives(samples, Along::kU);
  const std::optional<std::vector<double>> alongV = Derivatives(samples, Along::kV);
  if (!alongU || !alongV) return std::nullopt;
  GridSamples complete = samples;
  complete.uDerivatives = *alongU;
  complete.vDerivatives = *alongV;
  std::vector<double> twists;
  if (!CoversAllNodes(samples, samples.twists)) {
    twists = compute_grid_twists(complete);
    complete.twists = twists;
  }
  return hermite_patch_coefficients(complete);
}

std::optional<PatchGrid> hermite_patch_coefficients(const GridSamples& samples) {
  if (!IsGrid(samples) || !CoversAllNodes(samples, samples.uDerivatives) ||
      !CoversAllNodes(samples, samples.vDerivatives) || !CoversAllNodes(samples, samples.twists)) {
    return std::nullopt;
  }
  PatchGrid grid{{samples.uValues.begin(), samples.uValues.end()},
                 {samples.vValues.begin(), samples.vValues.end()},
                 {}};
  for (size_t i = 0; i + 1 < grid.uValues.size(); ++i) {
    for (size_t j = 0; j + 1 < grid.vValues.size(); ++j) {
      BicubicPatch& patch = grid.patches.emplace_back();
      for (size_t axis = 0; axis < kSpace; ++axis)
        patch[axis] = HermiteBicubic(samples, i, j, axis);
    }
  }
  return grid;
}

void extend_patch_grid_range(PatchGrid& grid, Along direction, double start, double end) {
  std::vector<double>& values = direction == Along::kU ? grid.uValues : grid.vValues;
  values.back() = std::max(values.back(), end);
  if (!(start < values.front())) return;
  const size_t columns = grid.vValues.size() - 1;
  for (size_t cell = 0; cell < grid.patches.size(); ++cell) {
    if ((direction == Along::kU ? cell / columns : cell % columns) != 0) continue;
    for (Bicubic& bicubic : grid.patches[cell]) {
      bicubic = shift_patch(bicubic, direction, start - values.front());
    }
  }
  values.front() = start;
}

BSplineSurface ToBSplineSurface(const PatchGrid& grid) {
  BSplineSurface surface{3, 3, kSpace, TripleKnots(grid.uValues), TripleKnots(grid.vValues), {}};
  surface.points.resize(surface.UCount() * surface.VCount() * kSpace);
  const size_t columns = grid.vValues.size() - 1;
  for (size_t cell = 0; cell < grid.patches.size(); ++cell) {
    const size_t i = cell / columns;
    const size_t j = cell % columns;
    const BicubicPatch net =
        bicubic_patch_to_bezier(grid.patches[cell], grid.uValues[i + 1] - grid.uValues[i],
                                grid.vValues[j + 1] - grid.vValues[j]);
    for (size_t k = 0; k < 4; ++k) {
      double* point = &surface.points[((3 * i + k) * surface.VCount() + 3 * j) * kSpace];
      for (size_t l = 0; l < 4; ++l) {
        for (const Bicubic& axis : net) *point++ = axis[k][l];
      }
    }
  }
  return surface;
}

std::vector<double> compute_grid_twists(const GridSamples& samples) {
  std::vector<double> twists(samples.points.size());
  const size_t lastU = samples.uValues.size() - 1;
  const size_t lastV = samples.vValues.size() - 1;
  const Lines rows(samples, Along::kV);
  for (size_t corner = 0; corner < kCorners && !samples.twists.empty(); ++corner) {
    rows.Write(twists, corner / 2 * lastU, corner % 2 * lastV, &samples.twists[corner * kSpace]);
  }
  for (const size_t j : {size_t{0}, lastV}) grid_twists_along(samples, Along::kU, j, twists);
  for (const size_t i : {size_t{0}, lastU}) grid_twists_along(samples, Along::kV, i, twists);
  for (size_t j = 1; j < lastV; ++j) grid_twists_along(samples, Along::kU, j, twists);
  return twists;
}

// The twists are the slopes of the spline through the derivatives across the line.
void grid_twists_along(const GridSamples& samples, Along direction, size_t line,
                       std::span<double> twists) {
  const Lines lines(samples, direction);
  const std::vector<double> across =
      lines.Read(direction == Along::kU ? samples.vDerivatives : samples.uDerivatives, line);
  std::array<double, 2 * kSpace> ends;
  std::copy_n(&twists[lines.At(line, 0)], kSpace, &ends[0]);
  std::copy_n(&twists[lines.At(line, lines.parameters.size() - 1)], kSpace, &ends[kSpace]);
  const std::vector<double> slopes =
      SlopesAtBreaks(ClampedSpline({kSpace, across, ends, lines.parameters}).value());
  for (size_t node = 1; node + 1 < lines.parameters.size(); ++node) {
    lines.Write(twists, line, node, &slopes[node * kSpace]);
  }
}

std::vector<double> grid_node_derivatives(std::span<const CubicSegments> lines) {
  if (lines.empty()) return {};
  return TransposedGrid(grid_node_derivatives_by_line(lines), lines.size(), lines[0].breaks.size());
}

std::vector<double> grid_node_derivatives_by_line(std::span<const CubicSegments> lines) {
  std::vector<double> derivatives;
  for (const CubicSegments& line : lines) {
    const std::vector<double> slopes = SlopesAtBreaks(line);
    derivatives.insert(derivatives.end(), slopes.begin(), slopes.end());
  }
  return derivatives;
}

std::array<double, 6> line_end_derivatives(std::span<const double> derivatives, size_t line) {
  std::array<double, 2 * kSpace> ends{};
  if (derivatives.empty()) return ends;
  std::copy_n(&derivatives[line * kSpace], kSpace, &ends[0]);
  std::copy_n(&derivatives[derivatives.size() / 2 + line * kSpace], kSpace, &ends[kSpace]);
  return ends;
}

Bicubic shift_patch(const Bicubic& bicubic, Along direction, double shift) {
  return Changed(bicubic, direction, [shift](const Cubic& cubic) { return Shifted(cubic, shift); });
}

BicubicPatch bicubic_patch_to_bezier(const BicubicPatch& patch, double uLength, double vLength) {
  const auto over = [](double length) {
    return [length](Cubic cubic) {
      PowerToBezier(cubic, length);
      return cubic;
    };
  };
  BicubicPatch net;
  std::ranges::transform(patch, net.begin(), [&](const Bicubic& axis) {
    return Changed(Changed(axis, Along::kV, over(vLength)), Along::kU, over(uLength));
  });
  return net;
}

#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "numeric/BSplineSurface.h"
#include "numeric/CubicSpline.h"

// A surface through a rectangular grid of points in space: one bicubic patch for each cell, joined
// with continuous derivatives. What isn't given of them comes from cubic splines along the grid's
// lines.

// A list for all nodes holds x, y, z of node (i, j) from 3 * (i * vValues.size() + j) on.
struct GridSamples {
  std::span<const double> uValues, vValues;  // strictly rising, two at least
  std::span<const double> points;
  // For all nodes; or those at the start of each line and then those at its end; or none.
  std::span<const double> uDerivatives{}, vDerivatives{};
  // For all nodes; or for the four corners, in the order of the nodes; or none: 0 at the corners.
  std::span<const double> twists{};
  // Lines whose ends meet are closed smoothly.
  bool uPeriodic = false, vPeriodic = false;
};

// One coordinate of a patch: [k][l] belongs to s^k r^l, with s and r counted from the cell's first
// u and v.
using Bicubic = std::array<Cubic, 4>;
using BicubicPatch = std::array<Bicubic, 3>;  // x, y, z

struct PatchGrid {
  std::vector<double> uValues, vValues;
  std::vector<BicubicPatch> patches;  // cell (i, j) at i * (vValues.size() - 1) + j
};

// Nothing for values that don't rise, and for lists of other lengths than the above.
std::optional<PatchGrid> bicubic_spline_patches(const GridSamples& samples);
// The same for samples that have everything for all nodes.
std::optional<PatchGrid> hermite_patch_coefficients(const GridSamples& samples);

// Continues the outer patches so that the range is covered. Nothing is cut off.
void extend_patch_grid_range(PatchGrid& grid, Along direction, double start, double end);

// The same surface, with triple inner knots.
BSplineSurface ToBSplineSurface(const PatchGrid& grid);

// The parts of the above.

// The twists of all nodes, from valid samples with derivatives for all nodes and corner twists.
std::vector<double> compute_grid_twists(const GridSamples& samples);
// Fills the inner nodes of one line that runs along the direction, from the twists at its ends.
void grid_twists_along(const GridSamples& samples, Along direction, size_t line,
                       std::span<double> twists);

// The derivatives at the breaks of equally long splines: all lines for each node in turn, or all
// nodes for each line.
std::vector<double> grid_node_derivatives(std::span<const CubicSegments> lines);
std::vector<double> grid_node_derivatives_by_line(std::span<const CubicSegments> lines);

// Of a list with the starts of all lines and then their ends, those of one line.
std::array<double, 6> line_end_derivatives(std::span<const double> derivatives, size_t line);

inline std::vector<double> transpose_point_grid(std::span<const double> points, size_t rows,
                                                size_t columns) {
  return TransposedGrid(points, rows, columns);
}

// The same polynomial, counted from an origin that lies `shift` farther along the direction.
Bicubic shift_patch(const Bicubic& bicubic, Along direction, double shift);

// [axis][k][l] becomes the Bezier point k along u and l along v.
BicubicPatch bicubic_patch_to_bezier(const BicubicPatch& patch, double uLength, double vLength);

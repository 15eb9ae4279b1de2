// A coarse picture of a surface: its points, in single precision, where columns of constant u cross
// rows of constant v. A cell (i, j) has two triangles: (i, j), (i+1, j), (i, j+1), and then
// (i+1, j), (i+1, j+1), (i, j+1). A grid never changes.
#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "cdtk/surfaces/CDtkTools_FloatPnt.h"
#include "cdtk/surfaces/SurfaceValues.h"
#include "numeric/BoxTree.h"

// Where the columns or the rows lie. They are evenly spaced but for the first and the last step:
// what a range has beyond the knots is one interval, and the last line lies on the range's end.
struct GridLines {
  // Of a finite range.
  static GridLines Of(const CDtk3d_ParamRange& range, const std::optional<Dtk_Range>& knotDomain);

  size_t Intervals() const { return params.size() - 1; }

  std::vector<double> params;  // at least two
};

class SampleGrid {
 public:
  using Index = std::array<size_t, 2>;  // column and row, by Along

  SampleGrid(std::array<GridLines, 2> lines, std::vector<CDtkTools_FloatPnt> points);

  const std::array<GridLines, 2>& Lines() const { return m_lines; }
  const GridLines& Lines(Along along) const { return m_lines[along]; }
  std::span<const CDtkTools_FloatPnt> Points() const { return m_points; }  // u runs fastest
  const CDtkTools_FloatPnt& At(const Index& index) const {
    return m_points[index[kV] * m_lines[kU].params.size() + index[kU]];
  }
  Dtk_2dpnt ParamsAt(const Index& index) const {
    return {m_lines[kU].params[index[kU]], m_lines[kV].params[index[kV]]};
  }

  struct Nearest {
    Index index{};
    Dtk_pnt point;
    double distance = kUnbounded;
  };
  // Row by row, the first cell that comes within the tolerance of the point, else the nearest and
  // the first of equals. None when no triangle has an area.
  std::optional<Nearest> NearestCell(const Dtk_pnt& point, double tolerance) const;
  Nearest NearestNode(const Dtk_pnt& point, double tolerance) const;  // by the same rule
  // All cells whose triangles the line meets, and some around them.
  std::vector<Index> CellsNear(const Dtk_Axis& line) const;

 private:
  struct Block {
    Index first, end;  // of cells
  };
  size_t BlockCount(Along along) const;
  Block BlockAt(size_t index) const;
  std::vector<AxisBox> BlockBoxes() const;

  std::array<GridLines, 2> m_lines;
  std::vector<CDtkTools_FloatPnt> m_points;
  BoxTree m_blocks;
};

// The numbers name the corners 0, 1, 2.
enum class TriangleRegion {
  kInside = 1,
  kCornerA = 10,
  kCornerB = 11,
  kCornerC = 12,
  kEdgeAB = 201,
  kEdgeAC = 202,
  kEdgeBC = 212
};
struct CDtkTools_TriangleFoot {
  TriangleRegion region = TriangleRegion::kInside;
  Dtk_pnt point;
  double distance = 0;
};
// Within 1e-4 of the triangle's size, a foot moves onto its edges and corners. None for a triangle
// without area, unless the point lies within 0.001 of A.
std::optional<CDtkTools_TriangleFoot> CDtkTools_ClosestPointOnFloatTriangle(
    const Dtk_pnt& point, const CDtkTools_FloatPnt& a, const CDtkTools_FloatPnt& b,
    const CDtkTools_FloatPnt& c);

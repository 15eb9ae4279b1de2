// Samples of a surface in rows and columns, from which Dtk_SNURBS_Projector takes its starts.
#pragma once

#include <vector>

#include "sources/util/projection/ParameterPlane.h"

namespace Dtk_GeometricalTools {

struct ProjectorSample {
  Dtk_2dVector Place;
  Dtk_pnt Point{};     // with the projector's offset
  Dtk_dir Du{}, Dv{};  // without it
  Dtk_dir Normal{};
  bool HasPoint = false;  // one that couldn't be evaluated is no start
};

// Row i has the i-th value of u, column j the j-th value of v.
class ProjectorGrid {
 public:
  struct Cell {  // between (i, j) and (i + 1, j + 1)
    size_t i = 0, j = 0;
  };

  // Calls make(place) for each sample.
  template <class Make>
  ProjectorGrid(const std::vector<double>& us, const std::vector<double>& vs, const Make& make)
      : m_rows(us.size()), m_columns(vs.size()) {
    m_samples.reserve(m_rows * m_columns);
    for (const double u : us)
      for (const double v : vs) m_samples.push_back(make(Dtk_2dVector{u, v}));
  }

  size_t Count(Along along) const { return along == Along::kU ? m_rows : m_columns; }
  const ProjectorSample& At(size_t i, size_t j) const { return m_samples[i * m_columns + j]; }

  // Row by row, those that have all four points.
  std::vector<Cell> Cells() const {
    std::vector<Cell> cells;
    for (size_t i = 0; i + 1 < m_rows; ++i)
      for (size_t j = 0; j + 1 < m_columns; ++j)
        if (At(i, j).HasPoint && At(i + 1, j).HasPoint && At(i, j + 1).HasPoint &&
            At(i + 1, j + 1).HasPoint)
          cells.push_back({i, j});
    return cells;
  }
  Dtk_Domain BoxOf(const Cell& cell) const {
    const Dtk_2dVector &low = At(cell.i, cell.j).Place, &high = At(cell.i + 1, cell.j + 1).Place;
    return {low.u, high.u, low.v, high.v};
  }

 private:
  size_t m_rows, m_columns;
  std::vector<ProjectorSample> m_samples;
};

}  // namespace Dtk_GeometricalTools

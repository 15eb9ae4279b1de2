// The orientation matrices of a part, for records that share them.
#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "ugw/om/geometry/Datums.h"
#include "ugw/om/part/RM_part.h"

namespace Dtk_Ugw {

// Knows the matrices that the part has when it is made, and those that it lists itself. A search
// takes the same time however many there are.
class OrientationMatrices {
 public:
  // Two orientations are the same when none of the six values of X and Y differs by more.
  static constexpr double kTolerance = 1e-9;

  explicit OrientationMatrices(UGS::RM_part& part);

  // One with the X and Y of the frame. A new one is listed in the part.
  ShaPtr<UGS::MATRIX> FindOrCreateMatrix(const Dtk_transfo& frame);

 private:
  using Cell = std::array<int64_t, 6>;  // the values, rounded
  struct CellHash {
    size_t operator()(const Cell& cell) const;
  };

  static std::vector<Cell> CellsWithinTolerance(const UGS::MATRIX& matrix);
  ShaPtr<UGS::MATRIX> Find(const UGS::MATRIX& wanted) const;  // null when there is none
  void Remember(ShaPtr<UGS::MATRIX> matrix);

  UGS::RM_part& m_part;
  std::unordered_map<Cell, std::vector<ShaPtr<UGS::MATRIX>>, CellHash> m_matrices;  // no two alike
};

}  // namespace Dtk_Ugw

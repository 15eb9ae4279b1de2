// What the point marcher and the general search of two surfaces pass from stage to stage.
#pragma once

#include <bitset>
#include <cstdint>
#include <vector>

#include "cdtk/surfaces/SurfaceValues.h"

// A common point of two surfaces.
struct CDtkIntSf_MarchPoint {
  enum Flag : uint32_t {
    kTransversal = 0x1,  // the surfaces cut at an angle
    kOnBoundary = 0x2,   // a parameter is at an end of its range
    kSharpTurn = 0x4,    // this point and a neighbour have very different directions
    kCrossing = 0x8,     // two branches pass, and both tangents count
    kContact = 0x200,    // the surfaces touch, so their normals give no direction
  };
  // The point marcher's own account. kEndOfMarch is added to one of the others.
  enum Status : uint32_t { kCutting = 1, kTouching = 2, kBranching = 4, kEndOfMarch = 2 };

  uint32_t flags = 0;
  uint32_t status = 0;
  double sine = 1;  // of the angle between the normals; 0 at a contact
  CDtk3d_ParamPair uv{};
  Dtk_pnt point{};
  std::array<Dtk_dir, 2> tangent{};  // of length 1

  bool Has(Flag flag) const { return (flags & flag) != 0; }
  bool IsCrossing() const { return Has(kCrossing); }
  // At a crossing, the tangent that is more nearly parallel to the direction comes first.
  void OrderDirections(const Dtk_dir& direction) {
    if (IsCrossing() &&
        std::abs(tangent[0].DotProduct(direction)) < std::abs(tangent[1].DotProduct(direction)))
      std::swap(tangent[0], tangent[1]);
  }
};

// The points of one branch, in order.
struct CDtkIntSf_MarchChain {
  std::vector<CDtkIntSf_MarchPoint> points;
  bool closed = false;
};

// Where the intersection roughly enters and leaves a cell of the sample grids.
struct CDtkIntSf_SeedSegment {
  struct End {
    CDtk3d_ParamPair uv{};
    CDtk3d_PairParam fixed{};  // what is constant along the cell's edge on which the end lies
  };
  End start, end;

  CDtkIntSf_SeedSegment Reversed() const { return {end, start}; }
};

namespace cdtk::search {

using Point = CDtkIntSf_MarchPoint;
using Chain = CDtkIntSf_MarchChain;
using Seed = CDtkIntSf_SeedSegment;
using Param = CDtk3d_PairParam;

// Surfaces whose normals make an angle with a smaller sine touch.
inline constexpr double kTouchingSine = 1e-4;
// A branch whose ends are closer is a loop.
inline constexpr double kLoopGap = 1e-4;

inline double Gap(const Point& a, const Point& b) { return Distance(a.point, b.point); }
inline Dtk_dir Heading(const Point& from, const Point& to) {
  return (to.point - from.point).GetNormalized();
}
template <class Pnt>
Pnt Between(const Pnt& a, const Pnt& b, double share = 0.5) {
  return a + share * (b - a);
}

// Some of the four parameters.
class ParamSet {
 public:
  void Add(Param param) { m_bits.set(Bit(param)); }
  bool Has(Param param) const { return m_bits.test(Bit(param)); }
  bool HasAnyOf(size_t surface) const { return Has({surface, kU}) || Has({surface, kV}); }
  size_t Count() const { return m_bits.count(); }

 private:
  static size_t Bit(Param param) { return 2 * param.surface + param.along; }

  std::bitset<4> m_bits;
};

}  // namespace cdtk::search

// What intersections of two surfaces hand back.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "cdtk/curves/CDtk3d_Curve.h"
#include "cdtk/curves2d/CDtk2d_Curve.h"

// Directions whose angle has a smaller sine are parallel.
inline constexpr double CDtkIntSf_AngularTolerance = 0.001;
// How closely common points of two surfaces are refined.
inline constexpr double CDtkIntSf_PointTolerance = 1e-10;

enum class CDtkIntSf_Status : int32_t {
  kUnanswered = -1,  // there is no closed form, and the search wasn't allowed
  kDone = 0,         // the results are there, though a closed form may have none
  kCoincident = 1,
  kParallel = 2,  // two planes
  kNone = 3,      // no curve; also when a surface collapses under its own offset
  kOffsetRefused = 4,
};

// One branch as three curves that have the same sense, but each its own parameters.
struct CDtkIntSf_Result {
  enum Flag : uint32_t {
    kContact = 1,              // the surfaces touch along it
    kStartsAtDoublePoint = 2,  // where branches touch or cross
    kEndsAtDoublePoint = 4,
    kStartsAtCut = 8,  // the branch goes on beyond this end
    kEndsAtCut = 16,
    kBetweenDoublePoints = kStartsAtDoublePoint | kEndsAtDoublePoint,
    kClosed = kStartsAtCut | kEndsAtCut,
  };

  std::unique_ptr<CDtk3d_Curve> curve;
  std::array<std::unique_ptr<CDtk2d_Curve>, 2> pcurves;  // in the order of the surfaces
  uint32_t flags = 0;

  bool IsComplete() const { return curve && pcurves[0] && pcurves[1]; }
  // These two need all three curves. The flags stay as they are.
  CDtkIntSf_Result Clone() const {
    return {curve->Clone(), {pcurves[0]->Clone(), pcurves[1]->Clone()}, flags};
  }
  void Reverse() {
    curve->Reverse();
    for (const auto& pcurve : pcurves) pcurve->Reverse();
  }
};

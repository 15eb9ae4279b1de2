/*
 * Halves Bezier segments by repeated averaging of neighbouring poles, and keeps a counter and a
 * pointer for the whole program.
 */
#include "sources/tslib/geometry/SegmentHalving.h"

#include "sources/tslib/my_nurbs/gw_hpoint.h"

namespace {

std::uint32_t evaluations = 0;
void* globalPointer = nullptr;

template <size_t kCount>
std::array<gw_hpoint, 2 * kCount - 1> Halved(std::array<gw_hpoint, kCount> poles) {
  std::array<gw_hpoint, 2 * kCount - 1> halves;
  for (size_t level = 0; level < kCount; ++level) {
    const size_t last = kCount - 1 - level;
    // Each level leaves its first pole to the left half and its last to the right one. For a
    // cubic, the levels fill places 0 and 6, 1 and 5, 2 and 4, and finally the shared 3. The poles
    // are a copy and may be overwritten.
    halves[level] = poles[0];
    halves[kCount - 1 + last] = poles[last];
    for (size_t i = 0; i < last; ++i)
      poles[i] = gw_hpoint_combine(0.5, poles[i], 0.5, poles[i + 1]);
  }
  return halves;
}

}  // namespace

std::array<gw_hpoint, 7> IwHalveCubicSegment(const std::array<gw_hpoint, 4>& poles) {
  return Halved(poles);
}

std::array<gw_hpoint, 5> IwHalveQuadraticSegment(const std::array<gw_hpoint, 3>& poles) {
  return Halved(poles);
}

void IwCountEvaluation() { ++evaluations; }
std::uint32_t IwGetEvaluationCount() { return evaluations; }

void* IwGetGlobalPointer() { return globalPointer; }
void IwSetGlobalPointer(void* pointer) { globalPointer = pointer; }

// What intersections say about each of their results. Topology and trimming read them too.
#pragma once

#include <cstdint>

// A common point of two curves: where it lies on the first and on the second.
enum CurveHit : uint32_t {
  kInside1 = 1,
  kInside2 = 2,
  kStart1 = 4,
  kEnd1 = 8,
  kStart2 = 0x10,
  kEnd2 = 0x20,
  kOverlap = 0x40,  // an end of a common stretch
  kClosest1 = 0x80,
  kClosest2 = 0x100,
};

// How a pcurve meets a line of constant u or v.
enum IsoHit : uint32_t {
  kCrosses = 1,
  kAtStart = 2,
  kAtEnd = 4,
  kRunsAlong = 8,
  kTouches = 0x10,
  kLeft = 0x20,
  kRight = 0x40,
};

// How an intersection of curves ended.
enum class CDtkIntCv_Status : int32_t {
  kRefused = -1,    // a curve without length, or without ends where they are needed
  kDone = 0,        // the results are there, though there may be none
  kOneCarrier = 1,  // two unbounded lines that are one, or arcs of one circle that don't meet
  kParallel = 2,
  kNone = 3,
};

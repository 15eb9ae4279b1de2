// Whether the loops of a face close, and how.
#pragma once

#include "cdtk/faces/PeriodPlacement.h"

// One bit for each way in which some loop of the face ends.
using LoopStatus = uint32_t;
struct LoopEnds {
  enum : LoopStatus {
    kOpen = 0x1,
    kClosed = kSameParams,
    kAcrossUSeam = kPeriodsApartInU,  // closes only there
    kAcrossVSeam = kPeriodsApartInV,
    kBetweenPolesPeriodicV = 0x20,  // open, together with kOpen
    kBetweenPolesPeriodicU = 0x40,
    kThroughPole = 0x80,  // from a vertex to itself, and open in (u, v); on a face of two loops

    kAcrossSeam = kAcrossUSeam | kAcrossVSeam,
    kBetweenPoles = kBetweenPolesPeriodicV | kBetweenPolesPeriodicU,
    kAny = 0xFFFFFFFF,  // for a face whose loops weren't classified
  };
};

// Moves the pcurves of each loop into common periods and sets the wires' flags.
LoopStatus ClassifyLoops(CDtkTopo_Face& face, double gapTolerance, double tolerance,
                         AtPoles atPoles = AtPoles::kAlign);

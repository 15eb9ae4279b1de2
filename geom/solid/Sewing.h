// Loose faces whose free edges lie on each other are joined there.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

struct SewingOption {
  enum : uint32_t {
    kInSteps = 0x1,          // else nothing is sewn, and only the finishing steps run
    kVisibleFaces = 0x2,     // else those that the caller has selected
    kMergeEdges = 0x4,       // see EdgeConsolidation; with kInSteps
    kRecogniseShapes = 0x8,  // see SimplifyFaceSurfaces
    kMergeFaces = 0x10,      // neighbours on one plane
    kRecognisePlanes = 0x20,
    kKeepSeparate = 0x40,  // open shells from closed ones; neighbours come to agree in their senses
    // Among equally near faces a body's own come together, and none that folds back flat.
    kByAngle = 0x80,
  };
};
struct SewingTolerances {
  double smallest = 0.001, largest = 0.01;
  uint64_t steps = 1;  // from the one to the other, each larger by the same factor
};
// False when nothing is left of the solid, which then has SolidFlag::kEmptied, or when there was
// nothing to sew: a single face on a surface without seams.
bool SewFreeEdges(CDtkTopo_Solid& solid, const SewingTolerances& tolerances, uint32_t options);

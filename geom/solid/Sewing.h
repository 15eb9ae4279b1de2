// Loose faces whose free edges lie on each other are joined there.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

struct SewingOptions {
  bool inSteps = false;           // else nothing is sewn, and only the finishing steps run
  bool visibleFaces = false;      // else those that the caller has selected
  bool mergesEdges = false;       // see EdgeConsolidation; with inSteps
  bool mergesFaces = false;       // neighbours on one plane
  bool recognisesShapes = false;  // see SimplifyFaceSurfaces
  bool recognisesPlanes = false;
  bool keepsSeparate = false;  // open shells from closed ones; neighbours come to agree in senses
  // Among equally near faces a body's own come together, and none that folds back flat.
  bool byAngle = false;
};
struct SewingTolerances {
  double smallest = 0.001, largest = 0.01;
  uint64_t steps = 1;  // from the one to the other, each larger by the same factor
};
// False when nothing is left of the solid, which then has SolidFlag::kEmptied, or when there was
// nothing to sew: a single face on a surface without seams.
bool SewFreeEdges(CDtkTopo_Solid& solid, const SewingTolerances& tolerances,
                  const SewingOptions& options);

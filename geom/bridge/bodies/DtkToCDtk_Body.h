// A body of the model on its way through all repairs: into the geometry library, and back as a new
// body.
#pragma once

#include <vector>

#include "geom/bridge/ConversionOptions.h"
#include "sources/util/topology/Dtk_Body.h"

struct BodyRepair {
  ConversionOptions options = 0;
  HealingOptions healing = 0;
  double smallestTolerance = 0.001, tolerance = 0.01;
  int steps = 3;  // of sewing
};

struct RepairedBody {
  Dtk_BodyPtr body;   // null when nothing is left, unless the options have kUVCurveMode
  int lostFaces = 0;  // of the source, also in part; each has status 214, and a line in the log
  // Of the source: they are marked as closed, but a piece of them has free edges now.
  std::vector<Dtk_ShellPtr> openedShells{};
};

// The source keeps its geometry; the new body shares its attribute set, and has its wires, too. One
// that came from transmit data is returned as it is.
RepairedBody DtkToCDtk_Body(const Dtk_BodyPtr& source, const BodyRepair& how);

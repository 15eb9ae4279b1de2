// Whether the faces of a shell that were worked on have kept sound loops.
#pragma once

#include "cdtk/topology/CDtkTopo_Shell.h"

// Looks for loops that cross themselves in faces with kModified; those get kInvalidLoops. True when
// there is none, but false for an empty shell.
bool CheckModifiedFaces(CDtkTopo_Shell& shell, double tolerance);

// Which way the faces of a shell look.
#pragma once

#include "cdtk/topology/CDtkTopo_Shell.h"

// A guess from two boxes beside the edges: positive when the normals point out of the shell. It
// costs little, and can be wrong where the boxes hardly differ. 1 when a face has no such boxes.
double GetSignedBoxVolume(const CDtkTopo_Shell& shell);
// The EnclosedVolume of a closed shell; that guess where it isn't known.
double GetSignedVolume(const CDtkTopo_Shell& shell);

double GetVolume(const CDtkTopo_Shell& shell);  // always 0: see EnclosedVolume

// Checks and small changes of one face.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/Handles.h"

class Dtk_transfo;

// What a face lacks: its surface, its 3-D curves or an end. 0 when it lacks nothing.
int dtk_CheckFace(const Dtk_Face& face);

// Marks coedges that stand for nothing: their parameter curve is a point.
void Dtk_CheckLoopCoedges(const Dtk_Loop& loop);

// Takes the parameter curves and the box of a face from one parameter box of its surface to
// another.
void dtk_RemapFaceParameters(Dtk_Face& face, const Dtk_Domain& from, const Dtk_Domain& to);

// Moves the points that a modelling kernel left with the parameter curves.
void dtk_TransformFaceKernelData(const Dtk_Face& face, const Dtk_transfo& transform);

// Checks and small changes of one face.
#pragma once

#include <functional>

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

// Gives the directions of the face's plane, extrusion or surface of revolution the length 1, under
// wrappers too. Its box and parameter curves follow, so no point of the face moves. A surface that
// has to change is copied first.
void dtk_PrepareFaceForScaling(Dtk_Face& face);

// Whether a face on a mesh surface uses the edge. False for null.
bool Dtk_EdgeTouchesMeshFace(const Dtk_EdgePtr& edge);

// Puts what `change` makes of each parameter curve in its place, once for a curve that coedges
// share. It gets a copy: other faces may hold the curve too.
void dtk_ReplaceUVCurves(const Dtk_Face& face,
                         const std::function<Dtk_CurvePtr(const Dtk_CurvePtr&)>& change);

// In every shell that uses the face, its other side comes to face outwards.
void dtk_FlipFaceInShells(Dtk_Face& face);

// Each surface of the body gets curves and bases that no edge or other surface holds.
void dtk_UnshareSurfaceGeometry(const Dtk_Body& body);

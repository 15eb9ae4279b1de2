// Surfaces of the model become nodes, with those of their profiles and bases.
#pragma once

#include "xt/convert/CurveConversion.h"

// Null when the surface, or what it is built on, can't be written. What transmit data have no
// record for becomes a B-surface. The node reads its entity until it is written, the box too.
DtkXtNode* ConvertSurface(DtkParasolidWriteContext& context, const Dtk_SurfacePtr& surface,
                          XtSharing sharing);

// How a surface and the node that was made of it lie on each other.
struct XtSurfaceParameters {
  Dtk_transfo map;          // takes (u, v, 0) on the surface to the parameters of the record
  bool turnsSense = false;  // their normals are opposite
  // The surface, its base or its profile was replaced by a NURBS form. That may have other
  // parameters, of which the map knows nothing.
  bool isReplaced = false;
  // The surface on whose parameters the map acts: the given one, or what was written in its place.
  // Curves in (u, v) that are made anew belong on this.
  Dtk_SurfacePtr written;
};

// To be asked before the nodes let go of their entities.
XtSurfaceParameters ParametersOf(const DtkParasolidWriteContext& context,
                                 const Dtk_SurfacePtr& surface, const DtkXtNode& node);

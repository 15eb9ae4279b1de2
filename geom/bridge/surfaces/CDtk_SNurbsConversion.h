// NURBS surfaces between the model and the geometry library. The given surface stays as it is.
#pragma once

#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"
#include "sources/util/Handles.h"

// Over the knots' whole domain, after the repairs of NetRepair.h. With `normalise` the parameters
// may be scaled, as the mapping then says, and a boundary patch that folds back on its neighbour is
// cut off. Null for what those repairs or CDtk3d_SNurbs::Make refuse.
CDtk3d_SNurbs::Ptr CDtk_SNurbsFromDtkSurface(const Dtk_NurbsSurface& surface, bool normalise);

// The carrier, clamped, with the same parameters. A direction is closed when it has a period.
Dtk_NurbsSurfacePtr CDtk_SNurbsToDtkSurface(const CDtk3d_SNurbs& surface);

// Such a seam a receiver takes for the end of the surface.
bool CDtk_ClosesWithCorner(const CDtk3d_SNurbs& surface, Along along);

// When the first line of the surface in that direction makes three whole turns or more, as far as
// the domain has a share in it, the target gets their number as the attribute "#dtk_needusplit" or
// "#dtk_needvsplit".
void CDtk_MarkNurbsSurfaceForSplit(const Dtk_NurbsSurface& surface, Along along,
                                   Dtk_Entity& target);

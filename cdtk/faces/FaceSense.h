// Which way a face looks, judged by its neighbours. True when that turned it: only the face's sense
// is turned, not its loops.
#pragma once

#include "cdtk/faces/FaceNormals.h"

// For a face whose loops came out with a negative area. The first edge that tells decides. Without
// any neighbour, a face on a cylinder, cone or surface of revolution is turned, but for a ring.
bool OrientByNeighbours(CDtkTopo_Face& face);

// First makes the loops run against the neighbours' along common edges. Neighbours of doubtful
// sense aren't asked. The tolerance is one on the cosine between the normals. Once the sense is
// decided the face has kSenseSettled.
bool SettleOrientation(CDtkTopo_Face& face, double tolerance);

// On the coedge's face, at a point of its edge. It needs a pcurve.
FaceSide GetSideAtPoint(const CDtkTopo_CoEdge& coedge, const Dtk_pnt& point);

// Pairs of coedges of one edge or seam that bound nothing between them. An edge that loses its
// coedges here stays in its solid, but for slits.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// Anew, from its first two coedges, after these have changed.
void Reclassify(CDtkTopo_Edge& edge);

// Neighbours in the loop that run out and back over one edge and one pcurve.
void RemoveCancellingPairs(CDtkTopo_Wire& wire);
// Those that are the only two of their edge. Returns the number of coedges.
int RemovePartnerPairs(CDtkTopo_Wire& wire);
// The two sides of a seam: lines across which the surface closes, on one edge or on two that lie on
// each other. Returns the number of coedges; 0 when an edge lacks its curve.
int RemoveSeamPairs(CDtkTopo_Wire& wire, double tolerance);
// Coedges of one edge, each alone in its ring, become partners. But opposite ones go, when they are
// alone or the only two of their edge; with kRun only those whose pcurves start within 0.1 of each
// other, so that seams stay.
enum class DistanceTest { kRun, kSkip };
void ResolveEdgePairs(CDtkTopo_Wire& wire, DistanceTest test);

// The coedges that lack a flag of the mask, as they are stored, in a new reversed wire that belongs
// to no face. Null when there are none. The wire is in a face.
std::unique_ptr<CDtkTopo_Wire> SplitOffUnflagged(CDtkTopo_Wire& wire, uint32_t mask);

// Edges that the face uses twice in one place of (u, v) go, with both coedges. What they connected
// stays in one wire until the loops are rebuilt. With kMerge, edges that go on smoothly where such
// an edge ended become one.
enum class EdgesAtSlits { kKeep, kMerge };
void RemoveSlitEdges(CDtkTopo_Face& face, EdgesAtSlits edges);

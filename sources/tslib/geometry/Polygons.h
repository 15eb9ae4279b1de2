// Weights, areas and planes of small polygons. The last vertex joins the first.
#pragma once

#include <span>
#include <vector>

#include "include/tslib/IwAxis2Placement.h"
#include "include/tslib/IwExtent.h"

// Of the angle at b; 1 when the points lie on a line.
double IwCotangentAt(const IwVector3d& a, const IwVector3d& b, const IwVector3d& c);

// The weights with which the vertices of a convex polygon make a point inside it (Wachspress
// coordinates). None for more than four vertices.
std::optional<std::vector<double>> IwPolygonWeights(const IwVector3d& point,
                                                    std::span<const IwVector3d> vertices);

// Of its shadow along the normal; positive when it runs counter-clockwise round that.
double IwPolygonArea(std::span<const IwVector3d> vertices, const IwVector3d& normal);

struct IwPolygonPlane {
  IwAxis2Placement placement;  // at the mean of the vertices
  IwExtent2d box;              // in that frame
  double deviation = 0;        // of the farthest vertex from the plane
};
// The box and the deviation grow from those given.
IwResult<IwPolygonPlane> IwPlanarFrameOfPolygon(std::span<const IwVector3d> vertices,
                                                const IwVector3d& normal, IwExtent2d box = {},
                                                double deviation = 0);

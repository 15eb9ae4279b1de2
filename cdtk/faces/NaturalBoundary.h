// The loop round the whole rectangle of a surface's ranges.
#pragma once

#include <array>
#include <memory>

#include "cdtk/topology/CDtkTopo_Face.h"

// Which way the sides run, and in which order they come. The bottom lies at the least v.
enum class BoxLines {
  kCounterClockwise,  // bottom, right, top, left
  kAwayFromBottom,    // the same, with bottom and left turned
  kFromTop,  // top and bottom to the right, left and right downwards: top, left, bottom, right
  kRisingFromLeft,    // all rising: left, bottom, right, top
  kRisingFromBottom,  // all rising: bottom, left, top, right
};

// With the surface's periods. A side without length is null.
std::array<std::unique_ptr<CDtk2d_Curve>, 4> CDtkTopo_MakeParamBoxLines(const CDtk3d_Surf& surface,
                                                                        BoxLines order = {});

// Adds that loop to the face, and its edges and vertices to the solid. A side that is a point gets
// an edge without a curve. The two sides of a seam share an edge, but the corners there aren't
// linked yet. Unless `faceId` is negative, each edge gets the source ids, and one more made of
// `faceId` and a number from 12 on.
//
// False, and nothing changed, for a face without solid or surface, or with a range that has no end.
bool BuildNaturalBoundary(CDtkTopo_Face& face, int32_t faceId = 0,
                          const CDtkTools_Ref& sourceIds = {});

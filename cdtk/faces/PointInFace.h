// Whether a (u, v) belongs to a face, by the crossings of its loops with a ray along u or v. Only
// coedges with kInLoop count. The point may lie whole periods away.
#pragma once

#include <optional>

#include "cdtk/faces/FaceNormals.h"

enum class PointPlace { kInside = 1, kOnEdge = 2, kOnVertex = 3, kOutside = 6 };

struct PointClass {
  PointPlace place = PointPlace::kOutside;
  // On the boundary only. At a vertex, `inwards` is the mean of both coedges'.
  CDtkTopo_CoEdge* coedge = nullptr;
  FaceSide side{};
};

// The tolerance is a length; beside free-form pcurves it is 0.001. A face without wires holds all.
PointClass ClassifyPoint(const CDtkTopo_Face& face, const Dtk_2dpnt& uv, double tolerance);

// Where the face passes a point in space, inside its edges. None when both are a reach apart, or
// the face has kInvalidTrim.
std::optional<Dtk_2dpnt> FindFootInFace(const CDtkTopo_Face& face, const Dtk_pnt& point,
                                        double reach);

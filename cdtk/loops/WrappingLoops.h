// Loops that go round a closed surface, or from pole to pole. They bound a face only together with
// others.
#pragma once

#include <vector>

#include "cdtk/topology/CDtkTopo_Face.h"

struct WrappingLoop {
  CDtkTopo_Wire* wire = nullptr;
  Along runs = kU;           // the parameter that changes on the way round
  double area = 0;           // in (u, v), between it and the line through the origin
  bool faceIsBelow = false;  // the face lies where the other parameter is smaller

  void Reverse();
};

// Those with a flag of the mask, from the one next to the origin to the farthest. Flags are
// kAcrossUSeam and kAcrossVSeam, or kBetweenPoles... .
std::vector<WrappingLoop> FindWrappingLoops(const CDtkTopo_Face& face, uint32_t mask,
                                            const Dtk_2dpnt& origin = {});
// An origin from which no pcurve has a negative parameter.
Dtk_2dpnt OriginBelow(const CDtkTopo_Face& face);

// Whether the face runs on over the seam, from the last loop to the first, or has a cap beyond each
// of them. There are some.
bool LiesOverSeam(const std::vector<WrappingLoop>& loops);
// Only between poles does a surface have room for two such caps. The range is that across the
// loops.
bool IsBetweenPoles(const CDtk3d_ParamRange& range);

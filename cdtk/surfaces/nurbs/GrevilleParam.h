// Where each pole of a NURBS surface has the most say. What holds at all of these places holds
// between them: no dent can hide there.
#pragma once

#include <numeric>

#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"

namespace cdtk {

// The direction has to be clamped.
inline double GrevilleParam(const CDtk3d_NurbsNet& net, Along along, int pole) {
  if (pole == 0) return net.Domain(along).start;
  if (pole + 1 == net.PoleCount(along)) return net.Domain(along).end;
  const auto knots = net.Knots(along).subspan(static_cast<size_t>(pole) + 1,
                                              static_cast<size_t>(net.Order(along)) - 1);
  return std::accumulate(knots.begin(), knots.end(), 0.0) / static_cast<double>(knots.size());
}

// Those inside the range.
inline std::vector<double> GrevilleParamsInUse(const CDtk3d_SNurbs& surface, Along along) {
  const CDtk3d_NurbsNet net = surface.Net().Clamped(along);
  const Dtk_Range window = surface.Window(along);
  std::vector<double> params;
  for (int pole = 0; pole < net.PoleCount(along); ++pole) {
    const double t = GrevilleParam(net, along, pole);
    if (window.start < t && t < window.end) params.push_back(t);
  }
  return params;
}

}  // namespace cdtk

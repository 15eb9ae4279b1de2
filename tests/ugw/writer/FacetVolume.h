// What the stored triangles of a mesh enclose.
#pragma once

#include "ugw/om/facet/FacetData.h"

namespace Dtk_Ugw {

inline Dtk_dir PointAt(const JLTab<float>& coordinates, uint32_t i) {
  return {coordinates[3 * i], coordinates[3 * i + 1], coordinates[3 * i + 2]};
}

// In cubic metres; negative when the triangles face inwards.
inline double SignedVolume(const UGS::FACET_float_model_data& mesh) {
  const JLTab<uint32_t>& corners = mesh.topology.GetTarget()->points;
  double sixfold = 0;
  for (size_t i = 0; i + 2 < corners.size(); i += 3) {
    sixfold += Dtk_dir::TripleProduct(PointAt(mesh.points, corners[i]),
                                      PointAt(mesh.points, corners[i + 1]),
                                      PointAt(mesh.points, corners[i + 2]));
  }
  return sixfold / 6;
}

}  // namespace Dtk_Ugw

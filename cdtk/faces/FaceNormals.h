// Directions at a face, in the face's own sense. It needs a surface.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// Of length 1.
inline Dtk_dir GetNormal(const CDtkTopo_Face& face, const Dtk_2dpnt& uv) {
  const Dtk_dir normal = face.Surface()->Normal(uv);
  return face.IsSameSense() ? normal : -normal;
}

// Positive where the face bends towards its normal; of size kUnbounded where there is none.
inline CDtk3d_NormalCurvature GetNormalCurvature(const CDtkTopo_Face& face, const Dtk_2dpnt& uv,
                                                 const Dtk_dir& direction) {
  const auto [curvature, normal] = face.Surface()->GetNormalCurvature(uv, direction);
  if (face.IsSameSense()) return {curvature, normal};
  return {-curvature, -normal};
}

struct FaceSide {
  Dtk_dir inwards, normal;  // of length 1; `inwards` is zero where the coedge has no tangent
};

// At that parameter of the coedge's pcurve.
inline FaceSide GetSideDirection(const CDtkTopo_Face& face, const CDtkTopo_CoEdge& coedge,
                                 double t) {
  const Dtk_2dpnt uv = coedge.PCurve()->PointAt(t);
  const Dtk_2ddir step = coedge.PCurve()->TangentAt(t);
  const auto backwards =
      face.Surface()->TangentFromParamDir(coedge.IsReversed() ? step : -step, uv);
  const Dtk_dir normal = GetNormal(face, uv);
  return {normal.CrossProduct(backwards.value_or(Dtk_dir())).GetNormalized(), normal};
}

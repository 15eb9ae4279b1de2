/*
 * Answers questions of direction and position by going from a coedge or edge to its loop, curve or
 * face. Missing links lead to a default or an empty result.
 */
#include "sources/util/topology/EdgeQueries.h"

#include "sources/util/curves/CurveMiddle.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"

namespace Dtk_TopologyTools {

Dtk_Orientation GetCoedgeSenseInLoop(const Dtk_CoedgePtr& coedge) {
  const Dtk_LoopPtr loop = coedge ? coedge->GetLoop() : nullptr;
  if (!loop) return Dtk_Orientation::kForward;
  const Dtk_Result<size_t> index = loop->FindCoedge(coedge);
  // The sense belongs to the loop's entry, not to the coedge, so the position in the loop is
  // looked up first.
  return index ? loop->GetCoedgeId(*index)->orientation : Dtk_Orientation::kForward;
}

Dtk_dir GetEdgeEndDirection(const Dtk_Edge& edge, EdgeEnd end) {
  const Dtk_CurvePtr curve = edge.GetCurve(Dtk_Edge::Trim::kAsStored);
  if (!curve) return {};
  const double first = curve->GetParamMin(), last = curve->GetParamMax();
  const bool isStart = end == EdgeEnd::kStart;
  const Dtk_dir tangent = curve->EvaluatePointAndTangent(isStart ? first : last)->tangent;
  // At the start a tangent along the curve already points inwards, at the end it has to be turned.
  // For parameters 0 to 1 the end tangent is negated; if they run from 1 to 0, the start tangent
  // is negated instead.
  return isStart == (first <= last) ? tangent : -tangent;
}

std::optional<Dtk_pnt> MiddleInFace(const Dtk_Coedge& coedge) {
  const Dtk_FacePtr face = coedge.GetUVCurve() ? coedge.GetFace().value : nullptr;
  const Dtk_SurfacePtr surface = face ? face->GetSurface(Dtk_Face::Bounds::kAsStored) : nullptr;
  if (!surface) return std::nullopt;
  // The middle is taken on the parameter curve and then mapped through the surface, so it needn't
  // coincide with the middle of the edge's own curve.
  const Dtk_pnt uv = MiddlePointOf(*coedge.GetUVCurve());
  const Dtk_Result<Dtk_pnt> point = surface->EvaluatePoint(uv.x, uv.y);
  return point ? std::optional(*point) : std::nullopt;
}

}  // namespace Dtk_TopologyTools

// The curves that fins have in the parameters of their face's surface, where an edge is too
// tolerant for one curve in space.
#pragma once

#include "xt/convert/TopologyWalks.h"
#include "xt/model/DtkParasolidWriteContext.h"

// A curve in (u, v) of the face that is being converted, running with the fin: the coedge's own, or
// one made from the edge where that has none or it misses the surface as it is written. Null when
// there is none to be had. In a body with kept data it is the coedge's own, as it runs.
Dtk_CurvePtr UVCurveOfFin(const DtkParasolidWriteContext& context, const XtCoedgeUse& use);

// Whether such a curve ends more than a millimetre from the fin's vertices. A surface swings far out
// beyond its domain.
bool EndsElsewhere(const DtkParasolidWriteContext& context, const XtCoedgeUse& use,
                   const Dtk_Curve& uvCurve);

// An SP-curve with its B-curve in the written parameters, under a trimmed curve if asked. The
// caller gives it its surface. Null leaves no node behind. The curve isn't changed.
DtkXtNode* ConvertUVCurve(DtkParasolidWriteContext& context, const Dtk_CurvePtr& curve,
                          bool withTrimmed);

// A coedge becomes a fin, linked to the nodes of its edge and of the vertex where it ends.
//
// Either an edge has its curve and none of its fins has one, or each fin has its own: the first fin
// that reaches the edge decides. Only edges of mesh faces leave that to each fin.
#pragma once

#include "xt/convert/TopologyWalks.h"
#include "xt/model/DtkParasolidWriteContext.h"

// The fin is in no loop yet. It must start where `context.face.loopEnd` is, and moves that on. Null
// when no fin can be made, and not always with a report.
DtkXtNode* ConvertCoedge(DtkParasolidWriteContext& context, const XtCoedgeUse& use,
                         DtkXtNode& surface);

// Whether the fin can do without a curve in (u, v).
bool EdgeCurveSuffices(const DtkParasolidWriteContext& context, const Dtk_Coedge& coedge);

// Whether the edge starts and ends in one vertex, and goes nowhere in between.
bool ShrinksToVertex(const XtCoedgeUse& use);

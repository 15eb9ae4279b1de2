// The nodes of one shell of wire edges, whatever kind of wire it is made from.
#pragma once

#include <span>

#include "xt/convert/CurveConversion.h"

// What becomes one edge. Its curve runs from vertex to vertex.
struct XtWirePiece {
  Dtk_EntityPtr source;  // gives its id and attributes
  Dtk_CurvePtr curve;    // null for a piece that can only be reported
  XtCurveEnds ends;
  Dtk_VertexPtr start, end;
  double tolerance = 0;
};

Dtk_VertexPtr MakeWireVertex(const Dtk_pnt& point);  // in no body

// Each answers the SHELL node; null when no edge could be made. A piece that is left out is
// reported. A vertex becomes as tolerant as the curves that end there need it.

// The pieces follow each other: each begins on the vertex where the last written one ends. The
// chain is closed when the last one ends on the very vertex on which the first begins.
DtkXtNode* ConvertWireChain(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                            std::span<const XtWirePiece> pieces);

// The pieces meet where they have a vertex in common, also with the faces of the body.
DtkXtNode* ConvertWireNet(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                          std::span<const XtWirePiece> pieces);

// Curves and points of the model become nodes. Nothing is reported here: null says that there is no
// node, and the caller knows what is lost with it.
#pragma once

#include <optional>

#include "xt/model/DtkParasolidWriteContext.h"

// Where the ends of a curve are to lie, in its direction.
struct XtCurveEnds {
  Dtk_pnt start, end;
};

// Whether a node that was made for the same entity may be answered again.
enum class XtSharing { kShared, kOwnNode };

// The curve itself, or for a spline that isn't clamped a copy that is, with its trim. Only then are
// its outer control points its ends. Null for null.
Dtk_CurvePtr Clamped(const Dtk_CurvePtr& curve);

// Lines, circles and ellipses stay what they are, polylines in bodies of meshes or with kept data;
// all else becomes a B-curve. With ends, a clamped B-curve is cut to its trim and its outer control
// points are put there, which may change the given curve. A curve whose range falls gets the
// negative sense. Only bodies with kept data share nodes.
DtkXtNode* ConvertCurve(DtkParasolidWriteContext& context, const Dtk_CurvePtr& curve,
                        const std::optional<XtCurveEnds>& ends, XtSharing sharing);

// The piece of a converted curve that an edge uses: that between the ends of the curve's trim.
DtkXtNode& CreateTrimmedCurveNode(DtkParasolidWriteContext& context, const Dtk_CurvePtr& curve,
                                  DtkXtNode& basis);

DtkXtNode& CreatePointNode(DtkParasolidWriteContext& context, const Dtk_PointPtr& point);

// Whether geometry of this type is to be replaced by a spline. The tens of the level count for
// curves: 1 ellipses, 2 circles too, 3 lines too. Its units count for surfaces: 1 offsets, 2 swept
// and spun ones too, 3 all but planes, 4 all.
bool IsApproximatedType(int level, XMT_NodeType type);

// Gives a trimmed curve these ends. True when it has a trim then that its NURBS form must follow.
bool FitCurveTrimToPoints(const DtkParasolidWriteContext& context, Dtk_Curve& curve,
                          const XtCurveEnds& ends);

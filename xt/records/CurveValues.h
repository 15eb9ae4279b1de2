// What the records of points and curves say, found from the entities of their nodes and from the
// data that a kernel left with those.
#pragma once

#include <span>

#include "xt/model/DtkParasolidWriteContext.h"
#include "xt/model/GeometryValues.h"

// Millimetres: ends this close make a curve closed, and a receiver takes these for one point.
inline constexpr double kXtSamePoint = 1e-8, kXtResolution = 1e-5;

// Each for a node whose entity is of its kind.
Dtk_pnt PointValues(const DtkXtNode& node);
Dtk_Axis LineValues(const DtkXtNode& node);
XtConicValues ConicValues(const DtkXtNode& node);
XtBCurveValues BCurveValues(const DtkXtNode& node);
XtIntersectionValues IntersectionValues(const DtkXtNode& node);
// Needs the basis as its partner. Under that of a fin, the SP-curve needs its surface.
XtTrimmedCurveValues TrimmedCurveValues(const DtkParasolidWriteContext& context,
                                        const DtkXtNode& node);

// From a parameter of the curve to that of its record: a line is written with a unit direction, an
// ellipse with its longer axis first.
struct XtParameterChange {
  double factor = 1, shift = 0;

  double operator()(double t) const { return factor * t + shift; }
};
XtParameterChange ParameterChangeOf(const DtkParasolidWriteContext& context,
                                    const Dtk_Curve& curve);

// Its start or its end. An endless line has them at -10 and 10.
Dtk_pnt EndOfCurve(const Dtk_Curve& curve, bool isAtEnd);

// With unit directions, X square to the axis.
XtFrame SquareFrame(const XtFrame& frame);

// Of a spline, without its closure.
XtKnots KnotsOf(uint32_t degree, std::span<const double> fullKnotVector);

// Rounding leaves a closed spline with a gap at its seam, or a corner there. Ends that a receiver
// can't tell apart become one point, without a corner when that moves no point any farther.
void CloseSeam(Dtk_NurbsCurve& curve);

// The control points on both sides of it.
struct XtSeamPoints {
  void Close();

  Dtk_pnt first, second, lastButOne, last;
};
inline constexpr size_t kXtFewestLegsRound = 3;  // of a control polygon that closes

// Of the whole curve, whatever its trim.
bool DtkXt_IsClosedNurbsCurve(const Dtk_NurbsCurve& curve);
XtClosure ClosureOf(const Dtk_NurbsCurve& curve);

// A kept parameter of a point on the curve. Those of a line are lengths, which no longer hold once
// its body has grown: then the point's own.
double KeptParameterOn(const DtkParasolidWriteContext& context, const Dtk_Curve& curve,
                       double parameter, const Dtk_pnt& point);

// What the solvers do with a candidate: measure it against a reference, decide whether it counts,
// and guess from the osculating circles where its twin lies when a curve only grazes.
#pragma once

#include "sources/tslib/solvers/LeafSpan.h"

// The change of parameter that follows a displacement best.
double IwParameterStep(const IwVector3d& derivative, const IwVector3d& displacement);

// A measure between a point and a curve has a sign, which depends on where it starts.
enum class IwMeasureFrom { kPoint, kCurve };

// Between the curve's point and the line through the point along the reference's direction, which
// has length 1. Positive towards the side; the modes for nearest and farthest get its size.
IwResult<double> IwSignedDistanceToLine(const IwCurve& curve, double t, const IwVector3d& point,
                                        const IwReference& reference, IwMeasureFrom from,
                                        IwSolveMode mode);
// From a to b about the reference's axis. kIwHuge when one lies at the reference's point, or when
// b doesn't lie towards the side.
double IwAngleAboutApex(const IwVector3d& a, const IwVector3d& b, const IwReference& axis);

// An end of the first span whose solutions belong to its neighbour.
enum class IwYieldedEnd : std::uint32_t { kNone = 0, kStart = 1, kEnd = 2 };

// Whether a pair within the tolerance counts: the curves meet or come closest there, or one ends.
IwResult<bool> IwValidateIntersection(const IwCurvePart& a, const IwCurvePart& b,
                                      const std::array<IwSpanJoints, 2>& joints,
                                      IwYieldedEnd yielded, const IwSolutionEnd& solution);

// Where two curves that cross at a flat angle probably cross again.
IwResult<std::optional<IwParameterPair>> IwRefineTangentialIntersection(const IwCurvePart& a,
                                                                        const IwCurvePart& b,
                                                                        IwParameterPair at);
// The same for a curve and a plane with this normal.
IwResult<std::optional<double>> IwRefinePerpendicularCrossing(const IwCurvePart& part,
                                                              const IwVector3d& normal, double t);
// Where the span's control polygon crosses the plane normal . X + offset = 0, as parameters.
std::vector<double> IwPlaneCrossingSeeds(const IwCurveSpan& span, double offset,
                                         const IwVector3d& normal);

// Two curves of a plane that are being intersected: how near two points are to each other, and how
// a rough common point becomes an exact one. For the intersector only.
#pragma once

#include "cdtk/intersect/CDtkIntCv2d_CurveCurve.h"

namespace cdtk::in_plane {

using Hit = CDtkIntCv2d_Result;
using Hits = std::vector<Hit>;
using Outcome = CDtkIntCv2d_CurveCurve::Outcome;
using Status = CDtkIntCv_Status;

// kDone with hits, else kNone.
Outcome OutcomeOf(Hits hits, double residual = 0);
// The places on the first curve become those on the second, and the other way round.
uint32_t OnOtherCurve(uint32_t flags);

// A place on each curve.
struct Approach {
  double t1 = 0, t2 = 0;
  Dtk_2dpnt P1{}, P2{};
  double distance = kUnbounded;
};

struct CurvePair {
  const CDtk2d_Curve &curve1, &curve2;
  double tolerance;
  const CDtk3d_Surf* surface;
  Dtk_2ddir toSurface{1, 1};  // the factors that make the surface's (u, v) of the curves' points

  const Dtk_2ddir& Periods() const { return curve1.Periods(); }
  bool IsInKindOrder() const { return curve1.Kind() <= curve2.Kind(); }
  const CDtk2d_Curve& LowerKind() const { return IsInKindOrder() ? curve1 : curve2; }
  const CDtk2d_Curve& HigherKind() const { return IsInKindOrder() ? curve2 : curve1; }
  void PutInCallersOrder(Hits& hits) const;  // hits whose first curve is the lower kind

  // In the plane, across the periods. Points within 0.5 are measured on the surface instead, unless
  // that makes them one, as on a pole.
  double Distance(const Dtk_2dpnt& p, const Dtk_2dpnt& q) const;

  // The curves have met when the distance is below the tolerance; else these are their closest
  // points that were seen. NewtonPair looks for a crossing, and then for parallel tangents.
  Approach NewtonPair(double t1, double t2) const;
  Approach NewtonTangent(double t1, double t2) const;
  // Each candidate solved for, from its parameters, and placed on both curves; or dropped.
  Outcome RefineResults(const Hits& candidates) const;
};

bool IsFreeForm(const CDtk2d_Curve& curve);  // defined by poles or nodes

}  // namespace cdtk::in_plane

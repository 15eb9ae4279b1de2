// The common points of two curves in a plane, mostly pcurves of one surface. The constructor does
// all the work; the curves aren't changed, and aren't needed afterwards.
//
// Points that lie whole periods of the first curve apart are one point. With a surface, points that
// are near each other are compared on it, in space. Lines and conics meet in closed form, and where
// they share a carrier the results are the ends of their common stretch. A polygon meets an
// unbounded line or a circle by its chords. All other pairs are searched along samples, and their
// results are sorted by t1. The closed forms take a curve that lacks an end for its whole carrier.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "cdtk/curves2d/CDtk2d_Curve.h"
#include "cdtk/intersect/HitFlags.h"

struct CDtkIntCv2d_Result {
  Dtk_2dpnt point;
  double t1 = 0, t2 = 0;
  uint32_t flags = 0;  // CurveHit: a place on each curve, and perhaps kOverlap

  [[nodiscard]] CDtkIntCv2d_Result Swapped() const;  // for the curves in the other order
};

class CDtkIntCv2d_CurveCurve {
 public:
  CDtkIntCv2d_CurveCurve(const CDtk2d_Curve& curve1, const CDtk2d_Curve& curve2, double tolerance,
                         const CDtk3d_Surf* surface = nullptr);
  // One common point near a pair of parameters; it may lie outside the ranges.
  CDtkIntCv2d_CurveCurve(const CDtk2d_Curve& curve1, double start1, const CDtk2d_Curve& curve2,
                         double start2, double tolerance, const CDtk3d_Surf* surface = nullptr);

  CDtkIntCv_Status Status() const { return m_outcome.status; }
  int Count() const { return static_cast<int>(Results().size()); }
  const std::vector<CDtkIntCv2d_Result>& Results() const { return m_outcome.hits; }
  // Where sampled curves come closest when their boxes meet but they don't: a point of the first
  // with kClosest1 and one of the second with kClosest2. Else empty.
  const std::vector<CDtkIntCv2d_Result>& Closest() const { return m_outcome.closest; }
  // Between parallel unbounded lines, or what the last refinement left between the curves.
  double Residual() const { return m_outcome.residual; }

  void SortResults();  // by t1, then by falling flags

  struct Outcome {
    CDtkIntCv_Status status = CDtkIntCv_Status::kNone;
    std::vector<CDtkIntCv2d_Result> hits{}, closest{};
    double residual = 0;
  };

 private:
  Outcome m_outcome;
};

// The common points of two curves in space. The constructors do all the work; the curves aren't
// changed, and have to live as long as the operations under "Refining" are used.
//
// Lines and conics meet in closed form, but for two hyperbolas and for conics other than circles
// that have an offset. There a line's limits count only when it lies in the conic's plane. All
// other pairs need ends, are searched along samples, and their results are sorted by t1. Common
// stretches aren't reported as such.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "cdtk/curves/CDtk3d_Curve.h"
#include "cdtk/intersect/HitFlags.h"

// A curve in space, or the image of a pcurve on its surface.
class CDtkIntCv_Operand {
 public:
  CDtkIntCv_Operand(const CDtk3d_Curve& curve) : m_curve(&curve) {}
  CDtkIntCv_Operand(const CDtk2d_Curve& pcurve, const CDtk3d_Surf& surface)
      : m_pcurve(&pcurve), m_surface(&surface) {}

  const CDtk3d_Curve* Curve() const { return m_curve; }  // null for a pcurve
  std::optional<Dtk_pnt> EvaluatePoint(double t) const;
  std::optional<CDtk3d_CurvePoint> EvaluateD2(double t) const;
  std::optional<double> ProjectPoint(const Dtk_pnt& point, double start) const;

 private:
  const CDtk3d_Curve* m_curve = nullptr;
  const CDtk2d_Curve* m_pcurve = nullptr;
  const CDtk3d_Surf* m_surface = nullptr;
};

struct CDtkIntCv_Result {
  Dtk_pnt point;
  double t1 = 0, t2 = 0;
};

class CDtkIntCv_CurveCurve {
 public:
  // With `unbounded` the closed forms take the whole carriers.
  CDtkIntCv_CurveCurve(const CDtk3d_Curve& curve1, const CDtk3d_Curve& curve2, double tolerance,
                       bool unbounded = false);
  // One common point near a pair of parameters, or near a point; it may lie outside the ranges.
  // GetParameter(0, ...) gives the best pair that was reached, also when there is no result.
  CDtkIntCv_CurveCurve(const CDtkIntCv_Operand& curve1, double start1,
                       const CDtkIntCv_Operand& curve2, double start2, double tolerance);
  CDtkIntCv_CurveCurve(const CDtk3d_Curve& curve1, const CDtk3d_Curve& curve2, const Dtk_pnt& near,
                       double tolerance);

  CDtkIntCv_Status Status() const { return m_outcome.status; }
  int Count() const { return static_cast<int>(Results().size()); }
  const std::vector<CDtkIntCv_Result>& Results() const { return m_outcome.hits; }
  // Found: the curves were compared with a usable outcome, which may be that they don't meet.
  // Nearest: without results, the indices 0 and 1 stand for where they come closest.
  bool Found() const { return m_outcome.found; }
  bool Nearest() const { return m_outcome.nearest; }
  Dtk_pnt GetPoint(int index) const { return At(index).point; }
  double GetParameter(int index, int which) const {
    return which == 0 ? At(index).t1 : At(index).t2;
  }
  // Between two lines, or what the last refinement left between the curves.
  double Gap() const { return m_outcome.gap; }

  // Refining

  struct Refined {
    bool met = false;  // within the tolerance, 1e-4 at least; within 0.005 where they touch
    double gap = kUnbounded;
    double t1 = 0, t2 = 0;
    std::array<Dtk_pnt, 2> points{};  // on each curve; the first is their middle when they met
  };
  Refined RefinePoint(double start1, double start2) const;
  void RefineAll();

  // Whether the first pcurve runs along the second, measured on the surface, and touches it.
  static bool AreCoincidentOnSurface(const CDtk2d_Curve& a, const CDtk2d_Curve& b,
                                     const CDtk3d_Surf* surface, double tolerance);

  struct Outcome {
    CDtkIntCv_Status status = CDtkIntCv_Status::kNone;
    std::vector<CDtkIntCv_Result> hits{};
    bool found = false, nearest = false;
    std::array<CDtkIntCv_Result, 2> closest{};
    double gap = 0;
  };

 private:
  const CDtkIntCv_Result& At(int index) const;
  Outcome Compute(bool unbounded) const;
  Outcome IntersectNear(double start1, double start2) const;
  Outcome IntersectNumeric() const;

  CDtkIntCv_Operand m_curve1, m_curve2;
  double m_tolerance;
  Outcome m_outcome;
};

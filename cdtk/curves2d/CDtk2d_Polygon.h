// A curve through points of a plane: the segment between two, and through more a smooth blend of
// parabolas. It has no points outside its range; a parameter there means the nearest end.
#pragma once

#include <memory>
#include <span>

#include "cdtk/curves2d/NodeCurve.h"

class CDtk2d_Polygon final : public CDtk2d_NodeCurve, public CDtk2d_Copies<CDtk2d_Polygon> {
 public:
  static constexpr CDtk2d_Kind kKind = CDtk2d_Kind::kPolygon;

  // Points on their predecessor are dropped; the others get the parameters 0, 1, 2 ... Null unless
  // two are left.
  static std::unique_ptr<CDtk2d_Polygon> Make(std::span<const Dtk_2dpnt> points);
  static std::unique_ptr<CDtk2d_Polygon> MakeChord(const CDtk2d_Curve& curve);  // over [0, 1]

  // For a closed polygon: its range becomes the period.
  void MakePeriodic() {
    m_periodic = true;
    m_period = m_end - m_start;
  }

  CDtk2d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk2d_Curve> Clone() const override;

  void Restrict(double t1, const Dtk_2dpnt& first, double t2, const Dtk_2dpnt& last) override;

  std::array<Dtk_2ddir, 4> GetSpanCoefficients(int span) const override;
  bool Evaluate(CDtk2d_CurvePoint& at, double t, int order, Beyond beyond = {}) const override;
  bool EvaluateDerivsRaw(CDtk2d_CurvePoint& at, double t, int order,
                         Beyond beyond = {}) const override;
  double ApproxParamOfPoint(const Dtk_2dpnt& point) const override;
  std::unique_ptr<CDtk3d_Curve> Make3d() const override;  // straight from node to node

 private:
  CDtk2d_Polygon() = default;
  static std::unique_ptr<CDtk2d_Polygon> Through(std::span<const Node> nodes, bool keepParams);
  std::unique_ptr<CDtk2d_Curve> MakeOfNodes(std::span<const Node> nodes,
                                            bool keepParams) const override;
};

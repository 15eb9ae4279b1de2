// A curve of cubic spans through points with directions. N nodes run over [0, N - 1], spaced like
// their chords. An open curve goes on for a hundredth of its range beyond its ends.
#pragma once

#include <array>
#include <memory>
#include <span>

#include "cdtk/curves2d/NodeCurve.h"

class CDtk2d_Hermite final : public CDtk2d_NodeCurve, public CDtk2d_Copies<CDtk2d_Hermite> {
 public:
  static constexpr CDtk2d_Kind kKind = CDtk2d_Kind::kHermite;

  // Points on their predecessor are dropped, and a zero tangent is taken from the neighbours. Null
  // unless there is a tangent for each point, and two points are left.
  static std::unique_ptr<CDtk2d_Hermite> Make(std::span<const Dtk_2dpnt> points,
                                              std::span<const Dtk_2ddir> tangents);
  // Through 50 points of the curve, or the poles of a NURBS curve of order 2.
  static std::unique_ptr<CDtk2d_Hermite> Resample(const CDtk2d_Curve& curve);
  static std::unique_ptr<CDtk2d_Hermite> MakeChord(const CDtk2d_Curve& curve);  // over [0, 1]

  // An index outside the nodes means the first.
  const Node& GetNode(int index) const {
    return m_nodes[index > 0 && index < GetPointCount() ? static_cast<size_t>(index) : 0];
  }

  std::array<Dtk_2ddir, 4> GetSpanCoefficients(int span) const override;
  // Close to the span, and the same where the tangents lie along the chord.
  std::array<Dtk_2dpnt, 4> GetSpanBezier(int span) const;
  void ComputeParameters();  // anew, by the chords

  CDtk2d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk2d_Curve> Clone() const override;

  // These two give the nodes new parameters.
  void ScaleAxes(double sx, double sy) override;
  void Restrict(double t1, const Dtk_2dpnt& first, double t2, const Dtk_2dpnt& last) override;

  bool Evaluate(CDtk2d_CurvePoint& at, double t, int order, Beyond beyond = {}) const override;
  bool EvaluateDerivsRaw(CDtk2d_CurvePoint& at, double t, int order,
                         Beyond beyond = {}) const override;
  double ApproxParamOfPoint(const Dtk_2dpnt& point) const override;
  std::unique_ptr<CDtk3d_Curve> Make3d() const override;

 private:
  CDtk2d_Hermite() = default;
  static std::unique_ptr<CDtk2d_Hermite> Through(std::span<const Node> nodes);
  static void CompleteTangents(std::span<Node> nodes);
  void CloseSeam(const Dtk_2ddir& atStart, const Dtk_2ddir& atEnd);
  std::unique_ptr<CDtk2d_Curve> MakeOfNodes(std::span<const Node> nodes,
                                            bool keepParams) const override;
};

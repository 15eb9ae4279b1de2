// The intersection of two surfaces, as a modelling kernel left it.
#pragma once

#include <utility>

#include "sources/util/KernelGeometry.h"
#include "sources/util/curves/Dtk_Curve.h"

// Without the surfaces there are no points on it but those of its chart, and no NURBS form: every
// evaluation is dtkErrorCannotCompute.
class Dtk_IntersectCurve : public Dtk_Curve {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_INTERSECTION_CURVE;

  // Null without a chart.
  static Dtk_SmartPtr<Dtk_IntersectCurve> Create(Dtk_IntersectionData data) {
    return data.chart.empty() ? nullptr : new Dtk_IntersectCurve(std::move(data));
  }

  const Dtk_IntersectionData& GetData() const { return m_data; }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Curve::IsOfType(id); }
  Dtk_EntityPtr Clone() const override { return new Dtk_IntersectCurve(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;

  Dtk_Result<Dtk_Range> GetDomain() const override { return {dtkErrorCannotCompute}; }
  Dtk_Result<Dtk_pnt> EvaluatePoint(double) const override { return {dtkErrorCannotCompute}; }
  Dtk_Result<double> GetParameterOfPoint(const Dtk_pnt&) const override {
    return {dtkErrorCannotCompute};
  }
  Dtk_pnt GetStartPoint() const override { return m_data.chart.front(); }
  Dtk_pnt GetEndPoint() const override { return m_data.chart.back(); }
  Dtk_NurbsCurvePtr ToNurbs() const override { return nullptr; }
  void Reverse() override;

 private:
  explicit Dtk_IntersectCurve(Dtk_IntersectionData data) : m_data(std::move(data)) {}

  Dtk_IntersectionData m_data;
};

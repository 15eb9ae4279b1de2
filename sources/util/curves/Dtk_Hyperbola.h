// One branch of a hyperbola: center + a sqrt(1 + (t/b)^2) X + t Y.
#pragma once

#include "sources/util/curves/Dtk_Conic.h"

class Dtk_Hyperbola : public Dtk_Conic {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_HYPERBOLA;

  static Dtk_HyperbolaPtr Create(const Dtk_ConicPlacement& placement, double semiAxis,
                                 double semiImageAxis);
  static Dtk_HyperbolaPtr CreateCopy(const Dtk_Hyperbola& other) {
    return new Dtk_Hyperbola(other);
  }

  double GetSemiAxis() const { return m_semiAxis; }
  double GetSemiImageAxis() const { return m_semiImageAxis; }
  void SetSemiAxes(double semiAxis, double semiImageAxis);

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Conic::IsOfType(id); }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return CreateCopy(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;

  Dtk_Result<Dtk_Range> GetDomain() const override;
  Dtk_Result<Dtk_pnt> EvaluatePoint(double t) const override;
  Dtk_Result<Dtk_dir> EvaluateDerivative(double t, int order, Dtk_Extension) const override;
  Dtk_Result<double> GetParameterOfPoint(const Dtk_pnt& point) const override;
  Dtk_pnt GetStartPoint() const override;
  Dtk_pnt GetEndPoint() const override;

 private:
  Dtk_Hyperbola(const Dtk_ConicPlacement& placement, double semiAxis, double semiImageAxis)
      : Dtk_Conic(placement), m_semiAxis(semiAxis), m_semiImageAxis(semiImageAxis) {}

  Dtk_NurbsCurvePtr Convert(const Dtk_Range& rising) const override;

  double m_semiAxis, m_semiImageAxis;
};

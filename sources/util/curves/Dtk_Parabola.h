// A parabola, opening along X: y^2 = 4 f x, with x(t) = t^2 / sqrt((4 f)^2 + t^2).
#pragma once

#include "sources/util/curves/Dtk_Conic.h"

class Dtk_Parabola : public Dtk_Conic {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_PARABOLA;

  static Dtk_ParabolaPtr Create(const Dtk_ConicPlacement& placement, double focalDistance);
  static Dtk_ParabolaPtr CreateCopy(const Dtk_Parabola& other) { return new Dtk_Parabola(other); }

  double GetFocalDistance() const { return m_focalDistance; }
  void SetFocalDistance(double focalDistance);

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
  Dtk_Parabola(const Dtk_ConicPlacement& placement, double focalDistance)
      : Dtk_Conic(placement), m_focalDistance(focalDistance) {}

  Dtk_NurbsCurvePtr Convert(const Dtk_Range& rising) const override;

  double m_focalDistance;
};

// A straight line: origin + t * direction. The direction's length is the speed of the parameter.
#pragma once

#include "sources/util/curves/Dtk_Curve.h"

class Dtk_Line : public Dtk_Curve {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_LINE;

  static Dtk_LinePtr Create(const Dtk_pnt& start, const Dtk_pnt& end);  // the segment, from 0 to 1
  static Dtk_LinePtr CreateFromPointDirection(const Dtk_Axis& line);    // untrimmed
  static Dtk_LinePtr CreateCopy(const Dtk_Line& other) { return new Dtk_Line(other); }

  const Dtk_pnt& GetOrigin() const { return m_line.point; }
  const Dtk_dir& GetDirection() const { return m_line.direction; }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Curve::IsOfType(id); }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return CreateCopy(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;

  Dtk_Result<Dtk_Range> GetDomain() const override;
  Dtk_Result<Dtk_pnt> EvaluatePoint(double t) const override;
  Dtk_Result<Dtk_dir> EvaluateTangent(double t) const override;
  Dtk_Result<Dtk_dir> EvaluateDerivative(double t, int order, Dtk_Extension) const override;
  Dtk_Result<double> GetParameterOfPoint(const Dtk_pnt& point) const override;
  Dtk_pnt GetStartPoint() const override;
  Dtk_pnt GetEndPoint() const override;
  bool IsStraight() const override { return true; }
  Dtk_Result<Dtk_Box> GetBoundingBox(bool fromDiscretisation) const override;
  Dtk_NurbsCurvePtr ToNurbs() const override;
  Dtk_PolylinePtr Discretize(int samples, double tolerance) const override;
  void Reverse() override;
  void NormalizeParametrization() override;

 private:
  explicit Dtk_Line(const Dtk_Axis& line) : m_line(line) {}

  Dtk_Axis m_line;
};

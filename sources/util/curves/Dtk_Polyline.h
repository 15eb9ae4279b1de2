// A chain of points. Point i has the parameter i.
#pragma once

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/curves/Dtk_Curve.h"

class Dtk_Polyline : public Dtk_Curve {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_POLYLINE;

  static Dtk_PolylinePtr Create(Dtk_tab<Dtk_pnt> points);  // null without points
  static Dtk_PolylinePtr Create(const Dtk_pnt& start, const Dtk_pnt& end);
  static Dtk_PolylinePtr CreateCopy(const Dtk_Polyline& other) { return new Dtk_Polyline(other); }

  size_t GetNumPoints() const { return m_points.Count(); }
  const Dtk_pnt& GetPoint(size_t i) const;  // throws "Out Of Range"
  const Dtk_tab<Dtk_pnt>& GetPoints() const { return m_points; }
  void SetPoint(size_t i, const Dtk_pnt& point);
  void AddPoint(const Dtk_pnt& point);

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Curve::IsOfType(id); }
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
  bool IsStraight() const override;
  Dtk_Result<Dtk_Box> GetBoundingBox(bool fromDiscretisation) const override;
  Dtk_NurbsCurvePtr ToNurbs() const override;
  Dtk_PolylinePtr Discretize(int samples, double tolerance) const override;
  void Reverse() override;

 private:
  explicit Dtk_Polyline(Dtk_tab<Dtk_pnt> points) : m_points(std::move(points)) {}

  Dtk_tab<double> TrimmedParameters() const;
  Dtk_tab<Dtk_pnt> TrimmedPoints() const;

  Dtk_tab<Dtk_pnt> m_points;
};

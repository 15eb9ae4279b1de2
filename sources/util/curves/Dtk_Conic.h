// The base of ellipses, hyperbolas and parabolas: their placement.
#pragma once

#include "sources/util/curves/Dtk_Curve.h"

struct Dtk_ConicPlacement {
  Dtk_pnt center;  // the vertex of a parabola
  Dtk_dir normal;  // Z
  Dtk_dir xDirection;
};

// Both directions are brought to length 1; Y is always Z x X.
class Dtk_Conic : public Dtk_Curve {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_CONIC;

  const Dtk_pnt& GetCenterPoint() const { return m_placement.center; }
  const Dtk_dir& GetXDirection() const { return m_placement.xDirection; }
  Dtk_dir GetYDirection() const { return GetZDirection().CrossProduct(GetXDirection()); }
  const Dtk_dir& GetZDirection() const { return m_placement.normal; }
  void SetCenterPoint(const Dtk_pnt& center);
  void SetXDirection(const Dtk_dir& x);
  void SetZDirection(const Dtk_dir& z);
  void CopyPlacement(const Dtk_Conic& other);
  double GetAuxiliaryValue() const { return m_auxiliaryValue; }  // stored, without a meaning here
  void SetAuxiliaryValue(double value) { m_auxiliaryValue = value; }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Curve::IsOfType(id); }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;
  Dtk_NurbsCurvePtr ToNurbs() const override;

 protected:
  explicit Dtk_Conic(const Dtk_ConicPlacement& placement);
  Dtk_Conic(const Dtk_Conic&) = default;

  const Dtk_ConicPlacement& Placement() const { return m_placement; }
  void SetPlacement(const Dtk_ConicPlacement& placement);

 private:
  Dtk_ConicPlacement m_placement;
  double m_auxiliaryValue = 0;
};

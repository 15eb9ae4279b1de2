// A cylinder: origin + r (cos u X + sin u Y) + v axis.
#pragma once

#include "sources/util/surfaces/Dtk_AnalyticSurface.h"

// The axis keeps the length that it is given: that is the unit of v.
class Dtk_CylindricalSurface : public Dtk_AnalyticSurface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_CYLINDRICAL_SURFACE;

  // Null for a frame that can't be normalized, and for a radius below 1e-10 in size.
  static Dtk_CylindricalSurfacePtr Create(const Dtk_RevolutionFrame& frame, double radius);
  static Dtk_CylindricalSurfacePtr Create(const Dtk_CylindricalSurface& other) {
    return new Dtk_CylindricalSurface(other);
  }

  double GetRadius() const { return m_radius; }
  double LengthOfV() const { return GetAxisDirection().Norm(); }  // from v to v + 1

  bool IsOfType(Dtk_TypeId id) const override {
    return id == kTypeId || Dtk_RevolutionSurface::IsOfType(id);
  }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return Create(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;

  Dtk_Result<Dtk_Domain> GetNaturalDomain() const override { return {dtkNoError, EndlessDomain()}; }
  Dtk_Result<Dtk_dir> EvaluateDerivative(double u, double v, int uOrder, int vOrder,
                                         Dtk_Extension extension = {}) const override;

 private:
  Dtk_CylindricalSurface(const Dtk_RevolutionFrame& frame, double radius);

  Meridian MeridianAt(double v) const override;

  double m_radius;
};

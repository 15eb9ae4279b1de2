// A sphere: centre + r cos v (cos u X + sin u Y) + r sin v axis, with v from -pi/2 to pi/2.
#pragma once

#include "sources/util/surfaces/Dtk_AnalyticSurface.h"

class Dtk_SphericalSurface : public Dtk_AnalyticSurface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_SPHERICAL_SURFACE;

  // Null for a frame that can't be normalized, and for a radius below 1e-10 in size.
  static Dtk_SphericalSurfacePtr Create(const Dtk_RevolutionFrame& frame, double radius);
  static Dtk_SphericalSurfacePtr Create(const Dtk_SphericalSurface& other) {
    return new Dtk_SphericalSurface(other);
  }

  double GetRadius() const { return m_radius; }

  bool IsOfType(Dtk_TypeId id) const override {
    return id == kTypeId || Dtk_RevolutionSurface::IsOfType(id);
  }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return Create(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;

  Dtk_Result<Dtk_Domain> GetNaturalDomain() const override;
  bool IsVClosed() const override { return false; }

 private:
  Dtk_SphericalSurface(const Dtk_RevolutionFrame& frame, double radius);

  Meridian MeridianAt(double v) const override { return MeridianOf({0, m_radius}, v); }
  Dtk_dir MovedAxis(const Dtk_transfo& transform) const override {
    return Dtk_AnalyticSurface::MovedAxis(transform).GetNormalized();
  }

  double m_radius;
};

// A torus: centre + (R + r cos v) (cos u X + sin u Y) + r sin v axis.
#pragma once

#include "sources/util/surfaces/Dtk_AnalyticSurface.h"

struct Dtk_TorusRadii {
  double major = 0, minor = 0;  // R and r; the tube may reach over the axis
};

class Dtk_ToroidalSurface : public Dtk_AnalyticSurface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_TOROIDAL_SURFACE;

  // Null for a frame that can't be normalized, and when both radii are below 1e-10 in size.
  static Dtk_ToroidalSurfacePtr Create(const Dtk_RevolutionFrame& frame,
                                       const Dtk_TorusRadii& radii);
  static Dtk_ToroidalSurfacePtr Create(const Dtk_ToroidalSurface& other) {
    return new Dtk_ToroidalSurface(other);
  }

  double GetMajorRadius() const { return m_radii.major; }
  double GetMinorRadius() const { return m_radii.minor; }

  bool IsOfType(Dtk_TypeId id) const override {
    return id == kTypeId || Dtk_RevolutionSurface::IsOfType(id);
  }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return Create(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;

  bool IsVClosed() const override { return true; }

 private:
  Dtk_ToroidalSurface(const Dtk_RevolutionFrame& frame, const Dtk_TorusRadii& radii);

  static bool IsTorus(const Dtk_TorusRadii& radii);
  Meridian MeridianAt(double v) const override {
    return MeridianOf({m_radii.major, m_radii.minor}, v);
  }
  Dtk_dir MovedAxis(const Dtk_transfo& transform) const override {
    return Dtk_AnalyticSurface::MovedAxis(transform).GetNormalized();
  }

  Dtk_TorusRadii m_radii;
};

// A surface of revolution whose u is the angle; v is the parameter of the profile.
#pragma once

#include "sources/util/surfaces/Dtk_TurnedSurface.h"

// Also the base of cylinders, cones, spheres and tori.
class Dtk_RevolutionSurface : public Dtk_TurnedSurface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_REVOLUTION_SURFACE;

  // Null without a curve, and for a frame that can't be normalized.
  static Dtk_RevolutionSurfacePtr Create(const Dtk_CurvePtr& profile,
                                         const Dtk_RevolutionFrame& frame);
  static Dtk_RevolutionSurfacePtr Create(const Dtk_RevolutionSurface& other) {
    return new Dtk_RevolutionSurface(other);
  }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Surface::IsOfType(id); }
  Dtk_EntityPtr Clone() const override { return Create(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }

  Along AngleDirection() const final { return Along::kU; }
  bool IsUClosed() const override { return true; }
  bool IsVClosed() const override;

 protected:
  using Dtk_TurnedSurface::Dtk_TurnedSurface;
};

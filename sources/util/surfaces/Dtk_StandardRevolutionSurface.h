// A surface of revolution whose v is the angle; u is the parameter of the profile.
#pragma once

#include "sources/util/surfaces/Dtk_TurnedSurface.h"

class Dtk_StandardRevolutionSurface : public Dtk_TurnedSurface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_STANDARD_REVOLUTION_SURFACE;

  // Null without a curve, and for a frame that can't be normalized.
  static Dtk_StandardRevolutionSurfacePtr Create(const Dtk_CurvePtr& profile,
                                                 const Dtk_RevolutionFrame& frame);
  static Dtk_StandardRevolutionSurfacePtr Create(const Dtk_StandardRevolutionSurface& other) {
    return new Dtk_StandardRevolutionSurface(other);
  }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Surface::IsOfType(id); }
  Dtk_EntityPtr Clone() const override { return Create(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;

  Along AngleDirection() const final { return Along::kV; }
  bool IsUClosed() const override;  // a closed profile, all of it within the domain
  bool IsVClosed() const override { return true; }

 private:
  using Dtk_TurnedSurface::Dtk_TurnedSurface;
};

// A cone: origin + (r + v k sin a) (cos u X + sin u Y) + v cos a axis, with k the axis's length.
#pragma once

#include "sources/util/surfaces/Dtk_AnalyticSurface.h"

struct Dtk_ConeShape {
  double radius = 0;     // at the origin
  double halfAngle = 0;  // in radians, from the axis
};

// The length of the X that it is given becomes that of its axis, and the unit of v along the side.
// The cone goes on beyond its apex.
class Dtk_ConicalSurface : public Dtk_AnalyticSurface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_CONICAL_SURFACE;

  // Null for a frame that can't be normalized.
  static Dtk_ConicalSurfacePtr Create(const Dtk_RevolutionFrame& frame, const Dtk_ConeShape& shape);
  static Dtk_ConicalSurfacePtr Create(const Dtk_ConicalSurface& other) {
    return new Dtk_ConicalSurface(other);
  }

  double GetRadius() const { return m_shape.radius; }
  double GetSemiAngle() const { return m_shape.halfAngle; }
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

 private:
  Dtk_ConicalSurface(const Dtk_RevolutionFrame& frame, const Dtk_ConeShape& shape);

  Meridian MeridianAt(double v) const override;

  Dtk_ConeShape m_shape;
};

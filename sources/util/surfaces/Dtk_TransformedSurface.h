// A base surface seen through a transform, which may also stretch and shear it.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/surfaces/Dtk_WrappingSurface.h"

// Moving the surface changes its transform, never its base.
class Dtk_TransformedSurface : public Dtk_WrappingSurface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_TRANSFORMED_SURFACE;

  static Dtk_TransformedSurfacePtr Create(const Dtk_SurfacePtr& base,
                                          const Dtk_transfo& transform);  // null without a base
  static Dtk_TransformedSurfacePtr Create(const Dtk_TransformedSurface& other) {
    return new Dtk_TransformedSurface(other);
  }

  const Dtk_transfo& GetTransfo() const { return m_transform; }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Surface::IsOfType(id); }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return Create(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;

  Dtk_Result<Dtk_pnt> EvaluatePoint(double u, double v) const override;
  Dtk_Result<Dtk_dir> EvaluateDerivative(double u, double v, int uOrder, int vOrder,
                                         Dtk_Extension extension = {}) const override;

 private:
  Dtk_TransformedSurface(const Dtk_SurfacePtr& base, const Dtk_transfo& transform)
      : Dtk_WrappingSurface(base), m_transform(transform) {}

  Dtk_NurbsSurfacePtr MakeNurbs(const std::optional<Dtk_Domain>& box) const override;

  Dtk_transfo m_transform;
};

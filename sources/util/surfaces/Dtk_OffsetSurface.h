// The points at a distance from a base surface, along its normal.
#pragma once

#include "sources/util/surfaces/Dtk_WrappingSurface.h"

// Points and first derivatives are exact; higher derivatives are those of the NURBS form. The
// normal is the base's. An offset of an offset is one offset. A transform that changes angles is
// refused with dtkErrorCannotCompute.
class Dtk_OffsetSurface : public Dtk_WrappingSurface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_OFFSET_SURFACE;

  // Null without a base, and when the whole distance is below 1e-10 in size.
  static Dtk_OffsetSurfacePtr Create(const Dtk_SurfacePtr& base, double distance);
  static Dtk_OffsetSurfacePtr Create(const Dtk_OffsetSurface& other) {
    return new Dtk_OffsetSurface(other);
  }

  double GetDistance() const { return m_distance; }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Surface::IsOfType(id); }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return Create(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;
  int ResetTransformedFlag() override;  // the base's too: a marked base moves only once
  void ReverseStoredNormals() override { GetBaseSurface()->ReverseStoredNormals(); }

  Dtk_Result<Dtk_pnt> EvaluatePoint(double u, double v) const override;
  Dtk_Result<Dtk_dir> EvaluateNormal(double u, double v) const override;
  Dtk_Result<Dtk_dir> EvaluateDerivative(double u, double v, int uOrder, int vOrder,
                                         Dtk_Extension extension = {}) const override;
  int EvaluateDerivatives(double u, double v, const DerivativeOrders& orders,
                          std::span<Dtk_dir> table, Dtk_Extension extension = {}) const override;
  Dtk_Result<Dtk_Box> GetBoundingBox() const override;

 private:
  Dtk_OffsetSurface(const Dtk_SurfacePtr& base, double distance)
      : Dtk_WrappingSurface(base), m_distance(distance) {}

  int EvaluateFromBase(double u, double v, const DerivativeOrders& orders, std::span<Dtk_dir> table,
                       Dtk_Extension extension) const;
  Dtk_NurbsSurfacePtr MakeNurbs(const std::optional<Dtk_Domain>& box) const override;

  double m_distance;
};

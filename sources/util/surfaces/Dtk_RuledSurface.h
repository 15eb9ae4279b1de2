// Straight lines between two rails: v runs from 0 on the first to 1 on the second.
#pragma once

#include "sources/util/surfaces/Dtk_Surface.h"

// u is the parameter of the first rail; the range of the second is stretched to fit. The surface
// holds the caller's curves; a copy of it has curves of its own.
class Dtk_RuledSurface : public Dtk_Surface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_RULED_SURFACE;

  static Dtk_RuledSurfacePtr Create(const Dtk_CurvePtr& first,
                                    const Dtk_CurvePtr& second);  // null without both
  static Dtk_RuledSurfacePtr Create(const Dtk_RuledSurface& other) {
    return new Dtk_RuledSurface(other);
  }

  const Dtk_CurvePtr& GetFirstCurve() const { return m_first; }
  const Dtk_CurvePtr& GetSecondCurve() const { return m_second; }
  // Where the line at u meets the second rail, and how fast that parameter grows with u.
  struct RailParameter {
    double value, speed;
  };
  RailParameter OnSecondCurve(double u) const;

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Surface::IsOfType(id); }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return Create(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;
  void UnshareGeometry() override;

  Dtk_Result<Dtk_Domain> GetNaturalDomain() const override;
  Dtk_Result<Dtk_pnt> EvaluatePoint(double u, double v) const override;
  Dtk_Result<Dtk_dir> EvaluateDerivative(double u, double v, int uOrder, int vOrder,
                                         Dtk_Extension extension = {}) const override;
  int EvaluateDerivatives(double u, double v, const DerivativeOrders& orders,
                          std::span<Dtk_dir> table, Dtk_Extension extension = {}) const override;

 private:
  Dtk_RuledSurface(const Dtk_CurvePtr& first, const Dtk_CurvePtr& second)
      : m_first(first), m_second(second) {}
  Dtk_RuledSurface(const Dtk_RuledSurface& other);

  struct OnRails {
    Dtk_dir first, second;
  };
  Dtk_Result<OnRails> EvaluateRails(double u, int order, Dtk_Extension extension) const;
  Dtk_NurbsSurfacePtr MakeNurbs(const std::optional<Dtk_Domain>& box) const override;

  Dtk_CurvePtr m_first, m_second;
};

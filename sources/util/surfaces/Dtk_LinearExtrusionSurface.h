// A curve swept along a direction: C(u) + v D.
#pragma once

#include "sources/util/surfaces/Dtk_Surface.h"

// The direction keeps its length, which is the unit of v. The surface holds the caller's curve; a
// copy of it has a curve of its own. Without a domain there is no NURBS form.
class Dtk_LinearExtrusionSurface : public Dtk_Surface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_LINEAR_EXTRUSION_SURFACE;

  // Null without a curve, and for a direction shorter than 1e-8.
  static Dtk_LinearExtrusionSurfacePtr Create(const Dtk_CurvePtr& curve, const Dtk_dir& direction);
  static Dtk_LinearExtrusionSurfacePtr Create(const Dtk_LinearExtrusionSurface& other) {
    return new Dtk_LinearExtrusionSurface(other);
  }

  const Dtk_CurvePtr& GetCurve() const { return m_curve; }
  const Dtk_dir& GetDirection() const { return m_direction; }
  // The direction, and that of a swept line, get length 1; the bounded region stays.
  void NormalizeDirection();

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Surface::IsOfType(id); }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return Create(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;
  void UnshareGeometry() override;

  Dtk_Result<Dtk_Domain> GetNaturalDomain() const override;
  bool IsUClosed() const override;
  Dtk_Result<Dtk_pnt> EvaluatePoint(double u, double v) const override;
  Dtk_Result<Dtk_dir> EvaluateDerivative(double u, double v, int uOrder, int vOrder,
                                         Dtk_Extension extension = {}) const override;

 private:
  Dtk_LinearExtrusionSurface(const Dtk_CurvePtr& curve, const Dtk_dir& direction)
      : m_curve(curve), m_direction(direction) {}
  Dtk_LinearExtrusionSurface(const Dtk_LinearExtrusionSurface& other);

  Dtk_NurbsSurfacePtr MakeNurbs(const std::optional<Dtk_Domain>& box) const override;

  Dtk_CurvePtr m_curve;
  Dtk_dir m_direction;
};

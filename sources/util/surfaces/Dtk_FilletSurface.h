// The surface that a ball sweeps while it rolls between two others.
#pragma once

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/surfaces/Dtk_Surface.h"

struct Dtk_FilletDefinition {
  Dtk_CurvePtr spine{};                    // the ball's centre; its parameter is u
  double sectionSpan = 0;                  // v on the second adjacent curve; it is 0 on the first
  double secondSpan = 0;                   // kept, without a meaning here
  Dtk_tab<Dtk_CurvePtr> adjacentCurves{};  // where the ball touches, at the same u
  Dtk_tab<Dtk_SurfacePtr> supportSurfaces{};
  Dtk_tab<double> firstValues{}, secondValues{};  // kept, without a meaning here
  double upperVBound = kUnbounded;                // unbounded: the section span
  Dtk_NurbsSurfacePtr nurbs{};                    // an approximation, or null
};

// Points lie on the arcs between the first two adjacent curves. Outside a session with exactFillets
// they come from the approximation, if there is one, as derivatives and the NURBS form always do. A
// transform that changes angles is refused with dtkErrorCannotCompute.
class Dtk_FilletSurface : public Dtk_Surface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_FILLET_SURFACE;

  // Null for a section span below 1e-10 in size, without a spine, and for a null among the adjacent
  // curves. The surface holds the caller's curves and supports, and a copy of the approximation.
  static Dtk_FilletSurfacePtr Create(Dtk_FilletDefinition definition);
  static Dtk_FilletSurfacePtr Create(const Dtk_FilletSurface& other) {
    return new Dtk_FilletSurface(other);
  }

  const Dtk_CurvePtr& GetSpineCurve() const { return m_fillet.spine; }
  size_t GetNumAdjacentCurves() const { return m_fillet.adjacentCurves.Count(); }
  Dtk_CurvePtr GetAdjacentCurve(size_t i) const;  // null beyond the end
  size_t GetNumSupportSurfaces() const { return m_fillet.supportSurfaces.Count(); }
  Dtk_SurfacePtr GetSupportSurface(size_t i) const;  // null beyond the end
  double GetSectionSpan() const { return m_fillet.sectionSpan; }
  double GetSecondSpan() const { return m_fillet.secondSpan; }
  double GetUpperVBound() const { return m_fillet.upperVBound; }
  const Dtk_tab<double>& GetFirstValues() const { return m_fillet.firstValues; }
  const Dtk_tab<double>& GetSecondValues() const { return m_fillet.secondValues; }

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
  const Dtk_NurbsSurface* ReadNurbs() const override;

 private:
  explicit Dtk_FilletSurface(Dtk_FilletDefinition definition) : m_fillet(std::move(definition)) {}
  Dtk_FilletSurface(const Dtk_FilletSurface& other);

  Dtk_Result<Dtk_pnt> PointOnArc(double u, double v) const;
  Dtk_NurbsSurfacePtr MakeNurbs(const std::optional<Dtk_Domain>& box) const override;

  Dtk_FilletDefinition m_fillet;
};

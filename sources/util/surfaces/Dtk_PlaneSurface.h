// A plane: origin + u U + v V.
#pragma once

#include "sources/util/surfaces/Dtk_Surface.h"

// The directions keep the lengths that they are given: they are the speeds of the parameters.
class Dtk_PlaneSurface : public Dtk_Surface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_PLANE;

  // U must lie in the plane, else null. A zero V asks for the one that completes the frame.
  static Dtk_PlaneSurfacePtr Create(const Dtk_Plane& plane, const Dtk_dir& u,
                                    const Dtk_dir& v = Dtk_dir());
  static Dtk_PlaneSurfacePtr CreateCopy(const Dtk_PlaneSurface& other) {
    return new Dtk_PlaneSurface(other);
  }

  // Origin, normal and directions; domain and attributes stay.
  void CopyFrom(const Dtk_PlaneSurface& other);

  const Dtk_pnt& GetOrigin() const { return m_plane.point; }
  const Dtk_dir& GetNormal() const { return m_plane.normal; }
  const Dtk_dir& GetUDirection() const { return m_u; }
  const Dtk_dir& GetVDirection() const { return m_v; }
  void NormalizeDirections();  // to length 1; the bounded region stays

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Surface::IsOfType(id); }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return CreateCopy(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;
  void ReverseStoredNormals() override { m_plane.normal.Reverse(); }

  Dtk_Result<Dtk_Domain> GetNaturalDomain() const override;
  Dtk_Result<Dtk_pnt> EvaluatePoint(double u, double v) const override;
  Dtk_Result<Dtk_dir> EvaluateNormal(double u, double v) const override;
  Dtk_Result<Dtk_dir> EvaluateDerivative(double u, double v, int uOrder, int vOrder,
                                         Dtk_Extension = {}) const override;
  Dtk_Result<Dtk_Box> GetBoundingBox() const override;

 private:
  Dtk_PlaneSurface(const Dtk_Plane& plane, const Dtk_dir& u, const Dtk_dir& v)
      : m_plane(plane), m_u(u), m_v(v) {}

  Dtk_NurbsSurfacePtr MakeNurbs(const std::optional<Dtk_Domain>& box) const override;

  Dtk_Plane m_plane;
  Dtk_dir m_u, m_v;
};

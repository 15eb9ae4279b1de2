// A point of the model, with attributes.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/entities/Dtk_Entity.h"

class Dtk_Point : public Dtk_Entity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_POINT;

  static Dtk_PointPtr Create(const Dtk_pnt& point) { return new Dtk_Point(point); }
  static Dtk_PointPtr Create(double x, double y, double z) { return Create({x, y, z}); }
  static Dtk_PointPtr CreateCopy(const Dtk_Point& other) { return new Dtk_Point(other); }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Entity::IsOfType(id); }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return CreateCopy(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;

  const Dtk_pnt& GetPoint() const { return m_point; }
  void SetPoint(const Dtk_pnt& point) { m_point = point; }

 private:
  explicit Dtk_Point(const Dtk_pnt& point) : m_point(point) {}

  Dtk_pnt m_point;
};

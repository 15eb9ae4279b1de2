// A coordinate system of the model.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/entities/Dtk_Entity.h"

// The constructors are private, so objects come from Create or Clone, on the heap and held by a
// smart pointer.
class Dtk_AxisSystem : public Dtk_Entity {
 public:
  static Dtk_SmartPtr<Dtk_AxisSystem> Create() { return new Dtk_AxisSystem(); }

  const Dtk_transfo& GetTransfo() const { return m_placement; }
  void SetTransfo(const Dtk_transfo& placement) { m_placement = placement; }
  bool IsDefault() const { return m_isDefault; }
  void SetDefault(bool isDefault) { m_isDefault = isDefault; }

  // The base's copy constructor gives the clone a new id and its own copy of the attribute set;
  // the placement and the default flag are copied as they are.
  Dtk_EntityPtr Clone() const override { return new Dtk_AxisSystem(*this); }
  Dtk_TypeId GetType() const override { return DTK_TYPE_AXIS_SYSTEM; }
  int Transform(const Dtk_transfo& transform) override;

 private:
  Dtk_AxisSystem();  // with an empty attribute set
  Dtk_AxisSystem(const Dtk_AxisSystem&) = default;

  Dtk_transfo m_placement;
  bool m_isDefault = false;
};

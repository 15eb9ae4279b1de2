// The base of annotations that stand at a place and may have leaders.
#pragma once

#include "sources/util/DrawingPmi/Dtk_2dEntity.h"
#include "sources/util/DrawingPmi/Dtk_Leader.h"

// Copies share the leaders.
class Dtk_Annotation : public Dtk_2dEntity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_ANNOTATION;

  bool IsOfType(Dtk_TypeId id) const override {
    return id == kTypeId || Dtk_2dEntity::IsOfType(id);
  }

  void AddLeader(const Dtk_LeaderPtr& leader);  // null changes nothing
  size_t GetNumLeaders() const { return m_leaders.Count(); }
  const Dtk_LeaderPtr& GetLeader(size_t i) const { return m_leaders[i]; }

  const Dtk_pnt& GetLocation() const { return m_location; }
  void SetLocation(const Dtk_pnt& location) { m_location = location; }
  Dtk_anchor_type GetAnchor() const { return m_anchor; }
  void SetAnchor(Dtk_anchor_type anchor) { m_anchor = anchor; }
  const Dtk_dir& GetXAxis() const { return m_x; }
  const Dtk_dir& GetYAxis() const { return m_y; }
  virtual int SetRotationAngle(double angle);  // in the XY plane
  virtual int MoveTo(const Dtk_pnt& location) = 0;
  void Flip();  // half a turn in its plane: the anchor changes sides
  double GetAuxiliaryDouble() const { return m_auxiliary; }
  void SetAuxiliaryDouble(double value) { m_auxiliary = value; }
  uint32_t GetAuxiliaryValue() const { return m_auxiliaryValue; }

  struct Fields {
    Dtk_pnt location{};
    Dtk_InfoPtr info{};  // is copied
    Dtk_tab<Dtk_LeaderPtr> leaders{};
    double angle = 0;  // in the XY plane
    double auxiliaryDouble = 0;
    Dtk_anchor_type anchor = DTK_ANCHOR_BOTTOM_LEFT;
    uint32_t auxiliaryValue = 0;
  };

 protected:
  Dtk_Annotation() = default;
  explicit Dtk_Annotation(Fields fields);
  Dtk_Annotation(const Dtk_Annotation&) = default;

  void TransformAnnotation(const Dtk_transfo& transform);  // the location stays

 private:
  Dtk_pnt m_location;
  Dtk_anchor_type m_anchor = DTK_ANCHOR_BOTTOM_LEFT;
  Dtk_tab<Dtk_LeaderPtr> m_leaders;
  Dtk_dir m_x{1, 0, 0}, m_y{0, 1, 0};
  double m_auxiliary = 0;
  uint32_t m_auxiliaryValue = 0;
};

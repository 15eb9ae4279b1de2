// The base of drawn annotations: texts and geometry beside the annotation itself.
#pragma once

#include <iosfwd>

#include "sources/util/DrawingPmi/Dtk_CompositeText.h"
#include "sources/util/entities/Dtk_Entity.h"

// A copy shares the attribute set; texts and geometry are copied.
class Dtk_2dEntity : public Dtk_Entity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_2D_ENTITY;

  Dtk_2dEntity& operator=(const Dtk_2dEntity&) = delete;  // copies are made by Clone

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Entity::IsOfType(id); }
  virtual std::ostream& DumpToStream(std::ostream& stream) const;

  const Dtk_CompositeText& GetAdditionnalTexts() const { return m_texts; }
  const Dtk_tab<Dtk_EntityPtr>& GetAdditionnalGeometries() const { return m_geometries; }
  void AddAdditionnalTexts(const Dtk_CompositeText& texts) { m_texts.AddTexts(texts); }
  void AddAdditionnalGeometries(const Dtk_tab<Dtk_EntityPtr>& geometries);  // without null ones

 protected:
  Dtk_2dEntity() = default;
  Dtk_2dEntity(const Dtk_2dEntity& other);

  void TransformContents(const Dtk_transfo& transform);  // the last step of each Transform

 private:
  Dtk_CompositeText m_texts;
  Dtk_tab<Dtk_EntityPtr> m_geometries;
};

// The base of all parts of a body: lump, volume, shell, face, loop, coedge, edge, vertex.
#pragma once

#include <cstdint>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/Dtk_Entity.h"

// How an element is used: against its own direction, or in it.
enum class Dtk_Orientation : uint8_t { kReversed = 0, kForward = 1, kUnset = 255 };

// A mark that may never have been set.
enum class Dtk_Mark : uint8_t { kNo = 0, kYes = 1, kUnset = 255 };

// The id of an entity in its body: an index into the body's table. Entities name each other by it.
using Dtk_ID = uint32_t;
inline constexpr Dtk_ID kNoEntity = 0;

// The body holds its entities; an entity knows its body without holding it. Whatever links two
// entities answers dtkTopologyInvalidId when they don't belong to one body. Navigation gives null
// handles and status codes, never exceptions.
class Dtk_TopologicalEntity : public Dtk_Entity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_TOPOLOGICAL_REPRESENTATION_ITEM;

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Entity::IsOfType(id); }
  Dtk_EntityPtr Clone() const override;                  // null: copies live in a body
  int Transform(const Dtk_transfo& transform) override;  // dtkTypeNotSupported: move the body

  // A copy with the same ids for another body, which the caller enters there.
  virtual Dtk_TopologicalEntityPtr CloneInBody(Dtk_Body& body) const = 0;

  Dtk_ID GetID() const { return m_id; }
  Dtk_Body* Body() const { return m_body; }
  void SetBody(Dtk_Body* body) { m_body = body; }
  Dtk_BodyPtr GetBody() const;

  // A mark on entities that stand for nothing: the attribute "Dtk_Use" is -1.
  bool HasUseMark() const;
  void InitUseAttribute();

 protected:
  Dtk_TopologicalEntity() = default;
  Dtk_TopologicalEntity(const Dtk_TopologicalEntity&) = default;

  bool IsInBodyOf(const Dtk_TopologicalEntity& other) const;

  // The entity of class T under this id in the own body, else null.
  template <class T>
  Dtk_SmartPtr<T> Find(Dtk_ID id) const;

  int SerializeId(Dtk_SerialFile& file);  // the entity's own record, then the id

 private:
  friend class Dtk_Body;  // gives out the ids

  Dtk_Body* m_body = nullptr;
  Dtk_ID m_id = kNoEntity;
};

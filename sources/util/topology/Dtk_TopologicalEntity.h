// The base of all parts of a body: lump, volume, shell, face, loop, coedge, edge, vertex.
#pragma once

#include <cstdint>
#include <optional>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/entities/Dtk_Entity.h"
#include "sources/util/topology/Dtk_IdList.h"

// How an element is used: against its own direction, or in it.
enum class Dtk_Orientation : uint8_t { kReversed = 0, kForward = 1, kUnset = 255 };

// One that was never set counts as forward.
inline bool IsForward(Dtk_Orientation orientation) {
  return orientation != Dtk_Orientation::kReversed;
}

inline Dtk_Orientation OrientationOf(bool isForward) {
  return isForward ? Dtk_Orientation::kForward : Dtk_Orientation::kReversed;
}

// A mark that may never have been set.
enum class Dtk_Mark : uint8_t { kNo = 0, kYes = 1, kUnset = 255 };

// How far geometry may stray: a default until somebody sets it.
struct Dtk_Tolerance {
  double value = 1e-8;
  bool isSet = false;

  Dtk_Result<double> Get() const { return {isSet ? dtkNoError : dtkWarningDefaultValue, value}; }
  void Set(double tolerance) { *this = {tolerance, true}; }
};

struct Dtk_OrientedId {
  Dtk_ID id = 0;
  Dtk_Orientation orientation = Dtk_Orientation::kUnset;
};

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
  Dtk_TopologicalEntityPtr CloneInBody(Dtk_Body& body) const;

  Dtk_ID GetID() const { return m_id; }
  Dtk_Body* Body() const { return m_body; }
  void SetBody(Dtk_Body* body) { m_body = body; }
  Dtk_BodyPtr GetBody() const;
  // The entity forgets its body, and one that holds others forgets them. Its id and geometry stay.
  virtual void Reset() { m_body = nullptr; }

  // A mark on entities that stand for nothing: the attribute "Dtk_Use" is -1.
  bool HasUseMark() const;
  void InitUseAttribute();

 protected:
  Dtk_TopologicalEntity() = default;
  Dtk_TopologicalEntity(const Dtk_TopologicalEntity&) = default;
  Dtk_TopologicalEntity& operator=(const Dtk_TopologicalEntity&) = delete;

  virtual Dtk_TopologicalEntityPtr Copy() const = 0;  // with geometry of its own

  template <class T>
  static Dtk_SmartPtr<T> Enter(const Dtk_SmartPtr<T>& entity, const Dtk_BodyPtr& body);

  // Whether the own body holds the other entity. It doesn't hold null.
  bool SharesBodyWith(const Dtk_TopologicalEntity* other) const;

  // The entity of class T under this id in the own body, else null or the status.
  template <class T>
  Dtk_SmartPtr<T> Find(Dtk_ID id) const;
  template <class T>
  Dtk_Result<Dtk_SmartPtr<T>> FindOr(int missing, Dtk_ID id) const;
  template <class T>
  Dtk_Result<Dtk_SmartPtr<T>> FindAt(size_t index, const Dtk_IdList& ids,
                                     int outOfRange = dtkErrorOutOfRange,
                                     int missing = dtkErrorUnspecified) const;

  static Dtk_Result<Dtk_ID> IdAt(size_t index, const Dtk_IdList& ids,
                                 int outOfRange = dtkErrorOutOfRange);
  static std::optional<size_t> IndexOf(Dtk_ID id, const Dtk_IdList& ids);
  static void RemoveId(Dtk_ID id, Dtk_IdList& ids);  // the last one moves into its place

  size_t SizeOf(size_t ownClass, const Dtk_IdList& ids, const Dtk_Entity* geometry = nullptr) const;
  void SerializeId(Dtk_SerialFile& file);  // the entity's own record, then the id

 private:
  friend class Dtk_Body;  // gives out the ids

  Dtk_Body* m_body = nullptr;
  Dtk_ID m_id = kNoEntity;
};

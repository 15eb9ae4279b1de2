/*
 * Supplies what the parts of a body share: the link to the body, the test that two parts belong
 * together, and the handling of id lists. Parts refer to each other by id, so a lookup depends on
 * the body the entity currently points to.
 */
#include "sources/util/topology/Dtk_TopologicalEntity.h"

#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/topology/Dtk_Body.h"

namespace {

constexpr int32_t kStandsForNothing = -1;

}  // namespace

Dtk_EntityPtr Dtk_TopologicalEntity::Clone() const { return nullptr; }

int Dtk_TopologicalEntity::Transform(const Dtk_transfo&) { return dtkTypeNotSupported; }

Dtk_TopologicalEntityPtr Dtk_TopologicalEntity::CloneInBody(Dtk_Body& body) const {
  // The copy keeps its own id and the ids it lists. Only the body pointer changes, so those ids
  // are looked up in the new body from then on.
  const Dtk_TopologicalEntityPtr copy = Copy();
  copy->m_body = &body;
  return copy;
}

Dtk_BodyPtr Dtk_TopologicalEntity::GetBody() const { return m_body; }

bool Dtk_TopologicalEntity::HasUseMark() const {
  return GetInfo() && GetInfo()->GetUse() == kStandsForNothing;
}

void Dtk_TopologicalEntity::InitUseAttribute() { EditInfo().SetUse(kStandsForNothing); }

bool Dtk_TopologicalEntity::SharesBodyWith(const Dtk_TopologicalEntity* other) const {
  // An entity without a body shares it with nobody, so linking fails after Reset.
  return m_body && m_body->Holds(other);
}

Dtk_Result<Dtk_ID> Dtk_TopologicalEntity::IdAt(size_t index, const Dtk_IdList& ids,
                                               int outOfRange) {
  if (index >= ids.Count()) return {outOfRange};
  return {dtkNoError, ids[index]};
}

std::optional<size_t> Dtk_TopologicalEntity::IndexOf(Dtk_ID id, const Dtk_IdList& ids) {
  const auto found = std::find(ids.begin(), ids.end(), id);
  if (found == ids.end()) return std::nullopt;
  return static_cast<size_t>(found - ids.begin());
}

void Dtk_TopologicalEntity::RemoveId(Dtk_ID id, Dtk_IdList& ids) {
  if (const std::optional<size_t> index = IndexOf(id, ids)) {
    // Doesn't keep the order: removing 4 from 4, 7, 9 gives 9, 7. Lists kept parallel to this one
    // must move their last entry the same way. Only the first match goes, and an absent id changes
    // nothing.
    ids[*index] = ids[ids.Count() - 1];
    ids.PopBack();
  }
}

size_t Dtk_TopologicalEntity::SizeOf(size_t ownClass, const Dtk_IdList& ids,
                                     const Dtk_Entity* geometry) const {
  // ownClass already contains the Dtk_Entity part, so that part's size is taken off again. Three
  // ids add three times sizeof(Dtk_ID).
  return Dtk_Entity::GetSize() + ownClass - sizeof(Dtk_Entity) + ids.Count() * sizeof(Dtk_ID) +
         (geometry ? geometry->GetSize() : 0);
}

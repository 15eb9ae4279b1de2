#include "sources/util/topology/Dtk_Body.h"

#include <unordered_set>

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Lump.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Volume.h"
#include "sources/util/topology/FaceTools.h"

namespace {

// What the attributes of a lump say that only carries an open shell or a wire.
constexpr int32_t kVisible = 0, kCarriesOpenShell = -999, kCarriesWire = -888;

// The body, its entities and the curves of its edges, as far as their attribute sets have this id.
Dtk_tab<Dtk_EntityPtr> WithInfoId(int32_t id, const Dtk_Body& body, Dtk_Edge::Trim trim) {
  Dtk_tab<Dtk_EntityPtr> matches;
  const auto add = [&](const Dtk_EntityPtr& entity) {
    if (entity && entity->GetInfo() && entity->GetInfo()->GetId() == id) matches.PushBack(entity);
  };
  add(const_cast<Dtk_Body*>(&body));
  for (const Dtk_TopologicalEntityPtr& entity : body.GetEntities<Dtk_TopologicalEntity>()) {
    add(entity);
    if (const auto* edge = dtk_Cast<Dtk_Edge>(entity.get())) add(edge->GetCurve(trim));
  }
  return matches;
}

}  // namespace

Dtk_BodyPtr Dtk_Body::Create() { return new Dtk_Body(); }

Dtk_BodyPtr Dtk_Body::CreateCopy(const Dtk_Body& other) {
  const Dtk_BodyPtr copy = new Dtk_Body(other);
  for (Dtk_TopologicalEntityPtr& entity : copy->m_entities)
    if (entity) entity = entity->CloneInBody(*copy);
  return copy;
}

Dtk_Body::~Dtk_Body() { DisownEntities(); }

void Dtk_Body::DisownEntities() {
  for (const Dtk_TopologicalEntityPtr& entity : m_entities)
    if (entity && entity->m_body == this) entity->m_body = nullptr;
}

void Dtk_Body::Reset() {
  DisownEntities();
  m_entities.Resize(1);
  m_types.Resize(1);
  m_countByType.clear();
  m_lumps.Clear();
  m_openShells.Clear();
  m_streams.Clear();
  m_topologyStatus = m_bodyStatus = dtkErrorUnspecified;
}

Dtk_ID Dtk_Body::AddEntity(const Dtk_TopologicalEntityPtr& entity) {
  if (!entity) return kNoEntity;
  if (entity->m_id == kNoEntity) {
    entity->m_body = this;
    entity->m_id = static_cast<Dtk_ID>(m_entities.Count());
    m_entities.PushBack(entity);
    m_types.PushBack(entity->GetType());
    ++m_countByType[entity->GetType()];
  }
  return Holds(entity.get()) ? entity->m_id : kNoEntity;
}

Dtk_TopologicalEntityPtr Dtk_Body::GetEntityById(Dtk_ID id) const {
  return id < m_entities.Count() ? m_entities[id] : nullptr;
}

bool Dtk_Body::Holds(const Dtk_TopologicalEntity* entity) const {
  return entity && entity->m_id < m_entities.Count() && m_entities[entity->m_id] == entity;
}

Dtk_ID Dtk_Body::GetLastId() const { return static_cast<Dtk_ID>(m_entities.Count() - 1); }

size_t Dtk_Body::GetNumEntities(Dtk_TypeId type) const {
  if (type == 0) return GetTableSize();
  const auto count = m_countByType.find(type);
  return count == m_countByType.end() ? 0 : count->second;
}

Dtk_tab<Dtk_EntityPtr> Dtk_Body::FindEntitiesByInfoId(int32_t id) const {
  return WithInfoId(id, *this, Dtk_Edge::Trim::kAsStored);
}

Dtk_EntityPtr Dtk_Body::FindEntityByInfoId(int32_t id) const {
  const Dtk_tab<Dtk_EntityPtr> matches = WithInfoId(id, *this, Dtk_Edge::Trim::kAtVertices);
  return matches.IsEmpty() ? nullptr : matches[0];
}

size_t Dtk_Body::GetNumLumps() const { return GetLumps().Count(); }

Dtk_Result<Dtk_ID> Dtk_Body::GetLumpId(size_t index) const {
  const Dtk_tab<Dtk_LumpPtr> lumps = GetLumps();
  if (index >= lumps.Count()) return {dtkErrorOutOfRange};
  return {dtkNoError, lumps[index]->GetID()};
}

Dtk_Result<Dtk_LumpPtr> Dtk_Body::GetLump(size_t index) const {
  const Dtk_tab<Dtk_LumpPtr> lumps = GetLumps();
  if (index >= lumps.Count()) return {dtkErrorUnspecified};
  return {dtkNoError, lumps[index]};
}

Dtk_tab<Dtk_LumpPtr> Dtk_Body::GetLumps() const {
  Dtk_tab<Dtk_LumpPtr> lumps;
  for (const Dtk_ID id : m_lumps) {
    const auto lump = Dtk_LumpPtr::DynamicCastFrom(GetEntityById(id));
    if (lump && !lump->IsHidden()) lumps.PushBack(lump);
  }
  return lumps;
}

size_t Dtk_Body::GetNumOpenShells() const { return m_openShells.Count(); }

Dtk_Result<Dtk_ShellPtr> Dtk_Body::GetOpenShell(size_t index) const {
  if (index >= m_openShells.Count()) return {dtkErrorOutOfRange};
  const auto shell = Dtk_ShellPtr::DynamicCastFrom(GetEntityById(m_openShells[index]));
  return {shell ? dtkNoError : dtkErrorNullPointer, shell};
}

Dtk_tab<Dtk_ShellPtr> Dtk_Body::GetShells() const {
  Dtk_tab<Dtk_ShellPtr> shells;
  std::unordered_set<Dtk_ID> known;
  const auto add = [&](const Dtk_Result<Dtk_ShellPtr>& shell) {
    if (shell && known.insert(shell.value->GetID()).second) shells.PushBack(*shell);
  };
  for (const Dtk_LumpPtr& lump : GetLumps())
    for (size_t i = 0; i < lump->GetNumVolumes(); ++i)
      if (const Dtk_Result<Dtk_VolumePtr> volume = lump->GetVolume(i))
        for (size_t j = 0; j < volume.value->GetNumShells(); ++j) add(volume.value->GetShell(j));
  for (size_t i = 0; i < GetNumOpenShells(); ++i) add(GetOpenShell(i));
  return shells;
}

int Dtk_Body::AddLump(const Dtk_LumpPtr& lump) {
  if (!Holds(lump.get())) return dtkTopologyInvalidId;
  m_lumps.PushBack(lump->GetID());
  return dtkNoError;
}

Dtk_VolumePtr Dtk_Body::AddVolume(int32_t lumpFlag) {
  const Dtk_LumpPtr lump = Dtk_Lump::Create(this);
  if (lumpFlag != kVisible) lump->EditInfo().SetFormFlag(lumpFlag);
  const Dtk_VolumePtr volume = Dtk_Volume::Create(this);
  AddLump(lump);
  lump->AddVolume(volume);
  return volume;
}

int Dtk_Body::AddOpenShell(const Dtk_ShellPtr& shell) {
  if (!shell) return dtkErrorNullPointer;
  Dtk_VolumePtr volume;
  return AddOpenShell(shell, volume);
}

int Dtk_Body::AddOpenShell(const Dtk_ShellPtr& shell, Dtk_VolumePtr& volume) {
  if (!Holds(shell.get()) || (volume && !Holds(volume.get()))) return dtkTopologyInvalidId;
  if (!volume) volume = AddVolume(kCarriesOpenShell);
  m_openShells.PushBack(shell->GetID());
  return volume->AddOpenShell(shell);
}

int Dtk_Body::AddClosedShell(const Dtk_ShellPtr& shell, Dtk_Mark outer, Dtk_Mark closed) {
  if (closed == Dtk_Mark::kNo) return AddOpenShell(shell);
  if (!Holds(shell.get())) return dtkTopologyInvalidId;
  const Dtk_VolumePtr volume = AddVolume(kVisible);
  return outer == Dtk_Mark::kYes ? volume->AddOuterShell(shell) : volume->AddClosedShell(shell);
}

int Dtk_Body::AddWireShell(const Dtk_ShellPtr& shell) {
  if (!Holds(shell.get())) return dtkTopologyInvalidId;
  shell->SetClosed(Dtk_Mark::kNo);
  m_openShells.PushBack(shell->GetID());
  return AddVolume(kCarriesWire)->AddShell(shell);
}

int Dtk_Body::CheckFaces() const {
  int last = dtkNoError;
  for (const Dtk_FacePtr& face : GetEntities<Dtk_Face>())
    if (const int finding = dtk_CheckFace(*face)) last = finding;
  return last;
}

bool Dtk_Body::IsFromKernel() const {
  const Dtk_Val* mark = GetInfo() ? GetInfo()->GetAttributePtr("_dtk_read_xtgeom") : nullptr;
  return mark && mark->GetInt().value_or(0) != 0;
}

void Dtk_Body::AddStream(const Dtk_StreamPtr& stream) { m_streams.PushBack(stream); }

size_t Dtk_Body::GetNumStreams() const { return m_streams.Count(); }

Dtk_StreamPtr Dtk_Body::GetStream(size_t index) const {
  return index < m_streams.Count() ? m_streams[index] : nullptr;
}

size_t Dtk_Body::GetSize() const {
  size_t size = Dtk_Entity::GetSize() + sizeof(Dtk_Body) - sizeof(Dtk_Entity) +
                m_entities.Count() * sizeof(Dtk_TopologicalEntityPtr);
  for (const Dtk_TopologicalEntityPtr& entity : m_entities)
    if (entity) size += entity->GetSize();
  return size;
}

int Dtk_Body::Serialize(Dtk_SerialFile&) { return dtkErrorNotYetImplemented; }

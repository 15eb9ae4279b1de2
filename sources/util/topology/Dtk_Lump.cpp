/*
 * Keeps a lump's list of volume ids and resolves them through the body that both belong to. Adding
 * a volume writes the link on both sides, so the volume must already be in the lump's body.
 */
#include "sources/util/topology/Dtk_Lump.h"

#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Volume.h"

Dtk_LumpPtr Dtk_Lump::Create(const Dtk_BodyPtr& body) {
  return Enter<Dtk_Lump>(new Dtk_Lump(), body);
}

Dtk_Result<Dtk_ID> Dtk_Lump::GetVolumeId(size_t index) const {
  return IdAt(index, m_volumes, dtkErrorUnspecified);
}

Dtk_Result<Dtk_VolumePtr> Dtk_Lump::GetVolume(size_t index) const {
  return FindAt<Dtk_Volume>(index, m_volumes, dtkErrorUnspecified);
}

int Dtk_Lump::AddVolume(const Dtk_VolumePtr& volume) {
  // Null fails this test too, so the volume can be dereferenced below. Nothing has been changed
  // when it fails.
  if (!SharesBodyWith(volume.get())) return dtkTopologyInvalidId;
  volume->SetLump(GetID());
  m_volumes.PushBack(volume->GetID());
  return dtkNoError;
}

// A lump without attributes counts as visible.
bool Dtk_Lump::IsHidden() const { return GetInfo() && GetInfo()->GetFormFlag() != 0; }

void Dtk_Lump::Reset() {
  Dtk_TopologicalEntity::Reset();
  m_volumes.Clear();
  m_status = dtkErrorUnspecified;
}

size_t Dtk_Lump::GetSize() const { return SizeOf(sizeof *this, m_volumes); }

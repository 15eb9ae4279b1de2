/*
 * Collects the shells of a volume by id and keeps the body's open or closed status in step as
 * shells of a known kind come in. The methods for open, closed and outer shells go through
 * AddShellAs, which links the shell first and then updates the body and the shell's marks. Plain
 * AddShell does the linking alone, so the status and marks stay as they were.
 */
#include "sources/util/topology/Dtk_Volume.h"

#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Lump.h"
#include "sources/util/topology/Dtk_Shell.h"

namespace {

// Open or closed, as long as all shells are: the body's status with one more shell of this kind.
void AddToStatus(Dtk_Body& body, int kind) {
  const int other = kind == dtkTopologyBodyIsOpen ? dtkTopologyBodyIsClosed : dtkTopologyBodyIsOpen;
  const int status = body.GetBodyStatus();
  // Once mixed, a body stays mixed. A closed body that gets an open shell becomes mixed, while a
  // status that is neither open, closed nor mixed is simply replaced by the new kind.
  const bool isMixed = status == other || status == dtkTopologyBodyHasClosedandOpenShell;
  body.SetBodyStatus(isMixed ? dtkTopologyBodyHasClosedandOpenShell : kind);
}

}  // namespace

Dtk_VolumePtr Dtk_Volume::Create(const Dtk_BodyPtr& body) {
  return Enter<Dtk_Volume>(new Dtk_Volume(), body);
}

Dtk_Result<Dtk_ID> Dtk_Volume::GetShellId(size_t index) const { return IdAt(index, m_shells); }

Dtk_Result<Dtk_ShellPtr> Dtk_Volume::GetShell(size_t index) const {
  return FindAt<Dtk_Shell>(index, m_shells);
}

int Dtk_Volume::AddShell(const Dtk_ShellPtr& shell) {
  if (!SharesBodyWith(shell.get())) return dtkTopologyInvalidId;
  shell->SetVolume(GetID());
  m_shells.PushBack(shell->GetID());
  return dtkNoError;
}

int Dtk_Volume::AddShellAs(const Dtk_ShellPtr& shell, Dtk_Mark outer, Dtk_Mark closed) {
  if (const int status = AddShell(shell)) return status;
  // Body() can't be null here, because AddShell only succeeds when the volume has a body.
  AddToStatus(*Body(), closed == Dtk_Mark::kYes ? dtkTopologyBodyIsClosed : dtkTopologyBodyIsOpen);
  shell->SetOpen(outer);
  shell->SetClosed(closed);
  return dtkNoError;
}

int Dtk_Volume::AddOpenShell(const Dtk_ShellPtr& shell) {
  // The outer mark also stands for open, hence kYes for a shell that isn't closed.
  return AddShellAs(shell, Dtk_Mark::kYes, Dtk_Mark::kNo);
}

int Dtk_Volume::AddClosedShell(const Dtk_ShellPtr& shell) {
  return AddShellAs(shell, Dtk_Mark::kNo, Dtk_Mark::kYes);
}

// A second outer shell is added all the same. In a body that has open shells too it isn't reported.
int Dtk_Volume::AddOuterShell(const Dtk_ShellPtr& shell) {
  // Both answers have to be taken before the shell is added. Afterwards the new shell would find
  // its own outer mark, and the very first outer shell of a new body would be reported as a second
  // one.
  const bool isAllClosed = Body() && Body()->GetBodyStatus() == dtkTopologyBodyIsClosed;
  const bool hasOuter = std::any_of(m_shells.begin(), m_shells.end(), [this](Dtk_ID id) {
    const Dtk_ShellPtr other = Find<Dtk_Shell>(id);
    return other && other->IsOpen() == Dtk_Mark::kYes;
  });
  if (const int status = AddShellAs(shell, Dtk_Mark::kYes, Dtk_Mark::kYes)) return status;
  return isAllClosed && hasOuter ? dtkErrorOnlyOneOuterSupported : dtkNoError;
}

Dtk_Result<Dtk_LumpPtr> Dtk_Volume::GetLump() const {
  return FindOr<Dtk_Lump>(dtkErrorUnspecified, m_lump);
}

int Dtk_Volume::SetLump(const Dtk_LumpPtr& lump) {
  return SharesBodyWith(lump.get()) ? SetLump(lump->GetID()) : dtkTopologyInvalidId;
}

int Dtk_Volume::SetLump(Dtk_ID lump) {
  // The lump must be found in the volume's body, or the former link stays.
  if (!Find<Dtk_Lump>(lump)) return dtkTopologyInvalidId;
  m_lump = lump;
  return dtkNoError;
}

void Dtk_Volume::Reset() {
  Dtk_TopologicalEntity::Reset();
  m_shells.Clear();
  m_lump = kNoEntity;
  m_status = dtkErrorUnspecified;
}

size_t Dtk_Volume::GetSize() const { return SizeOf(sizeof *this, m_shells); }

/*
 * Splits a body along its shells into new bodies. SeparationOf first decides whether a split is
 * needed and of what kind. SeparateVolume then walks the shells of each volume, starts pieces for
 * the outer and the open ones, and adds the voids last, copying faces shell by shell. An empty
 * result means that nothing was split, which is also the answer for a null body.
 */
#include "xt/writer/BodySeparation.h"

#include <vector>

#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Volume.h"
#include "sources/util/topology/TopologyCopy.h"

namespace {

enum class Separation { kNone, kByShell, kMerged };

// A shell without faces doesn't count as open, but a closed one counts in any case. Two open
// shells alone give kMerged if they are kept together; one closed and one open shell give kByShell
// even then.
Separation SeparationOf(const Dtk_Body& body, bool keepsOpenShellsTogether) {
  if (body.GetNumEntities(DTK_TYPE_VOLUME) != 1) return Separation::kByShell;
  size_t closed = 0, open = 0;
  for (const Dtk_ShellPtr& shell : body.GetEntities<Dtk_Shell>()) {
    closed += shell->IsClosed();
    open += !shell->IsClosed() && shell->GetNumFaces() > 0;
  }
  if (keepsOpenShellsTogether && closed == 0)
    return open < 2 ? Separation::kNone : Separation::kMerged;
  return open == 0 ? Separation::kNone : Separation::kByShell;
}

void CopyFaces(const Dtk_Shell& source, Dtk_Shell& target) {
  // The map lasts for one call, so the faces of a shell share it and the next shell starts with an
  // empty one.
  TopologyCopyMap copies;
  for (size_t i = 0; i < source.GetNumFaces(); ++i) {
    const Dtk_Result<Dtk_OrientedFace> use = source.GetFace(i);
    if (!use) continue;
    const Dtk_FacePtr copy = Dtk_TopologyTools::CopyFace(target.GetBody(), *use->face, copies);
    if (const Dtk_Result<Dtk_Domain> box = use->face->GetDomain()) copy->SetDomain(*box);
    copy->EditInfo();
    target.AddFace(copy, use->orientation);
  }
}

// The shell of a new body, with the marks of the source and without faces yet.
Dtk_ShellPtr BeginPiece(const Dtk_Volume& volume, const Dtk_Shell& source,
                        Dtk_tab<Dtk_BodyPtr>& pieces) {
  const Dtk_BodyPtr piece = Dtk_Body::Create();
  piece->CopyInfo(*volume.Body());
  piece->EditInfo();
  const Dtk_ShellPtr shell = Dtk_Shell::Create(piece);
  piece->AddClosedShell(shell, source.IsOpen(), source.IsClosed() ? Dtk_Mark::kYes : Dtk_Mark::kNo);
  shell->CopyInfo(source);
  if (const Dtk_VolumePtr own = shell->GetVolume().value) own->CopyInfo(volume);
  pieces.PushBack(piece);
  return shell;
}

void AddVoid(const Dtk_Shell& source, const Dtk_Shell& outer) {
  const Dtk_ShellPtr inner = Dtk_Shell::Create(outer.GetBody());
  inner->CopyInfo(source);
  outer.GetVolume().value->AddClosedShell(inner);
  CopyFaces(source, *inner);
}

void SeparateVolume(const Dtk_Volume& volume, Separation separation, Dtk_tab<Dtk_BodyPtr>& pieces) {
  Dtk_ShellPtr latest, outer;
  std::vector<Dtk_ShellPtr> voids;
  for (size_t i = 0; i < volume.GetNumShells(); ++i) {
    const Dtk_ShellPtr source = volume.GetShell(i).value;
    if (!source || source->GetNumFaces() == 0) continue;
    // IsOpen carries the mark of the outer shell here and is not the opposite of IsClosed. Voids
    // wait until the loop is over, because their outer shell may come after them.
    if (source->IsClosed() && source->IsOpen() != Dtk_Mark::kYes) {
      voids.push_back(source);
      continue;
    }
    // kMerged stays with the first piece, so open shells of 2 and 3 faces end as one shell of 5.
    if (!latest || separation == Separation::kByShell) latest = BeginPiece(volume, *source, pieces);
    // The first outer shell takes all voids of the volume, even if others follow.
    if (!outer && source->IsClosed()) outer = latest;
    CopyFaces(*source, *latest);
  }
  for (const Dtk_ShellPtr& source : voids) {
    if (outer) {
      AddVoid(*source, *outer);
    } else {  // no shell is marked as the outer one, so the first is
      outer = BeginPiece(volume, *source, pieces);
      CopyFaces(*source, *outer);
    }
  }
}

}  // namespace

Dtk_tab<Dtk_BodyPtr> SeparateBodyByShells(const Dtk_BodyPtr& body, bool keepsOpenShellsTogether) {
  Dtk_tab<Dtk_BodyPtr> pieces;
  const Separation separation =
      body ? SeparationOf(*body, keepsOpenShellsTogether) : Separation::kNone;
  if (separation == Separation::kNone) return pieces;
  for (const Dtk_VolumePtr& volume : body->GetEntities<Dtk_Volume>())
    SeparateVolume(*volume, separation, pieces);
  return pieces;
}

/*
 * Converts the faces of a shell into SHELL nodes, either all into one or split into sets that are
 * connected by shared edges. For the split, a table indexed by face id holds the faces still to be
 * tried; a depth-first walk takes them out one by one, and whatever is left when it ends seeds the
 * next set. The table's storage belongs to the context and passes from shell to shell, so its
 * entries are cleared when a shell is done. A node that got no face is removed again.
 */
#include "xt/convert/ShellConversion.h"

#include <vector>

#include "xt/convert/BodyNodeLists.h"
#include "xt/convert/EntityAttributes.h"
#include "xt/convert/FaceConversion.h"
#include "xt/convert/ShellWires.h"
#include "xt/convert/TopologyWalks.h"
#include "xt/records/KeptValues.h"

namespace {

const Dtk_string kChangedGeometry = "_dtk_geometrychange";

// The faces of one shell that haven't been tried yet, found by their ids. The table is the
// context's, so that a body of many shells sizes it once.
class FaceShellTable {
 public:
  FaceShellTable(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell)
      : m_table(context.body.faceShells), m_faces(CollectShellFaces(*shell)) {
    // Only ever grows, because a smaller body may follow a larger one.
    m_table.resize(std::max(m_table.size(), shell->Body()->GetTableSize()));
    for (const auto& [face, orientation] : m_faces)
      m_table[face->GetID()] = {shell, IsForward(orientation)};
  }
  // The destructor of a copy would clear entries that the first table still needs.
  FaceShellTable(const FaceShellTable&) = delete;
  FaceShellTable& operator=(const FaceShellTable&) = delete;
  // Without this, the next shell to use the storage would take these faces for its own.
  ~FaceShellTable() {
    for (const Dtk_OrientedFace& face : m_faces) m_table[face.face->GetID()] = {};
  }

  const std::vector<Dtk_OrientedFace>& Faces() const { return m_faces; }
  bool Holds(Dtk_ID face) const { return face < m_table.size() && m_table[face].shell; }
  // Needs Holds(face), since the shell of the entry is used unchecked. The entry is emptied at
  // once, so a face is tried once even if it is reached over several edges.
  Dtk_OrientedFace Take(Dtk_ID face) {
    const auto [shell, isForward] = std::exchange(m_table[face], {});
    return {Dtk_FacePtr::DynamicCastFrom(shell->Body()->GetEntityById(face)),
            OrientationOf(isForward)};
  }

 private:
  std::vector<XtBodyState::FaceInShell>& m_table;
  std::vector<Dtk_OrientedFace> m_faces;
};

// A face that already has a node isn't converted twice, and one marked as failed isn't tried or
// reported again.
bool IsEligible(const DtkParasolidWriteContext& context, const Dtk_Face& face) {
  return !context.model.FindNodeByEntityId(face) && !MarkOf(face, kXtFailedFaceMark);
}

DtkXtNode& CreateShell(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell) {
  DtkXtNode& node = context.model.CreateNode(kXmtShell, shell);
  // The list is made even before there is a face, because AddFace looks it up without a check.
  node.FindOrAddAttribute(XtChain::kMember, XtList::kFaces);
  return node;
}

// Null, and the node is removed, when it got no face.
DtkXtNode* UnlessEmpty(DtkXtNode& shell) {
  if (shell.FirstOf(XtList::kFaces)) return &shell;
  shell.Remove();
  return nullptr;
}

// Null for a face that isn't eligible, or is lost.
DtkXtNode* AddFace(DtkParasolidWriteContext& context, DtkXtNode& shell,
                   const Dtk_OrientedFace& face, size_t position) {
  if (!IsEligible(context, *face.face)) return nullptr;
  DtkXtNode* const node = ConvertFace(context, face);
  if (!node) {
    // This mark is what makes IsEligible refuse the face from now on.
    context.MarkFailedFace(*face.face);
    context.Report(XtReport::kFaceNotWritten, *face.face);
    return nullptr;
  }
  shell.FindAttribute(XtList::kFaces)->Append(node);
  CopyFaceAttributes(context, *node, position);
  if (context.body.hasKeptData) {
    // Replaces the sense that ConvertFace gave the node. Only the low byte counts: 256 reads as
    // negative, 1 as positive. Without a kept value the sense stays as it was.
    if (const auto sense = GetKeptKernelInt(face.face->GetInfo(), kKeptSense))
      node->isPositive = static_cast<uint8_t>(*sense) != 0;
  } else if (context.options.attributeLevel >= kXtIds && MarkOf(*face.face, kChangedGeometry)) {
    node->GetAttributes().isChanged = true;
  }
  return node;
}

// Keeps the stored order and doesn't ask whether the faces are connected. The position also
// advances past faces that aren't written.
DtkXtNode* ConvertAllFaces(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell) {
  DtkXtNode& node = CreateShell(context, shell);
  size_t position = 0;
  for (const Dtk_OrientedFace& face : CollectShellFaces(*shell))
    AddFace(context, node, face, position++);
  return UnlessEmpty(node);
}

void PushNeighbours(const Dtk_Face& face, const FaceShellTable& table, std::vector<Dtk_ID>& stack) {
  for (const Dtk_Loop* loop : LoopsOf(face)) {
    for (const XtCoedgeUse& use : StoredCoedges(*loop)) {
      for (size_t i = 0; use.edge && i < use.edge->GetNumCoedges(); ++i) {
        const Dtk_CoedgePtr coedge = use.edge->GetCoedge(i).value;
        if (!coedge || coedge == use.coedge) continue;
        const Dtk_LoopPtr other = coedge->GetLoop();
        // Faces of other shells aren't in the table, so the walk stays within this one. Nor is the
        // face itself, already taken, which may come up again through a seam.
        if (other && table.Holds(other->GetFaceId())) stack.push_back(other->GetFaceId());
      }
    }
  }
}

// The face at that position, and all that can be reached from it over faces that are written.
DtkXtNode* ConvertConnectedFaces(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                                 FaceShellTable& table, size_t seed) {
  DtkXtNode& node = CreateShell(context, shell);
  std::vector<Dtk_ID> stack = {table.Faces()[seed].face->GetID()};
  while (!stack.empty()) {
    const Dtk_ID id = stack.back();
    stack.pop_back();
    // A face can be pushed once for each edge it shares, and all but the first are dropped here.
    if (!table.Holds(id)) continue;
    const Dtk_OrientedFace face = table.Take(id);
    // A lost face doesn't lead on to its neighbours. In a strip of faces 0, 1 and 2 where 1 fails,
    // the walk from 0 ends there, and 2 becomes the seed of a second shell.
    if (AddFace(context, node, face, seed)) PushNeighbours(*face.face, table, stack);
  }
  return UnlessEmpty(node);
}

}  // namespace

size_t ConvertShell(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                    DtkXtNodeList& shells) {
  const XtColourScope colour(context, *shell);
  if (context.body.isNoSeparate) {
    DtkXtNode* const node = ConvertAllFaces(context, shell);
    shells.Append(node);
    return node ? 1 : 0;
  }
  size_t count = 0;
  FaceShellTable table(context, shell);
  for (size_t seed = 0; seed < table.Faces().size(); ++seed) {
    if (!table.Holds(table.Faces()[seed].face->GetID())) continue;
    DtkXtNode* const node = ConvertConnectedFaces(context, shell, table, seed);
    shells.Append(node);
    if (node) ++count;
  }
  return count + ConvertShellWires(context, shell, &shells, XtWireForm::kChains);
}

void ConvertMeshShell(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                      const Dtk_EntityPtr& region) {
  const XtColourScope colour(context, *shell);
  FaceShellTable table(context, shell);
  for (size_t seed = 0; seed < table.Faces().size(); ++seed) {
    if (!table.Holds(table.Faces()[seed].face->GetID())) continue;
    const XtBodyFrame frame = StartBodyWithRegion(context, shell->GetBody(), region);
    frame.Shells().Append(ConvertConnectedFaces(context, shell, table, seed));
    // No face of the set was written, so the nodes of the body just begun go too. The faces have
    // left the table, and the loop moves on.
    if (frame.Shells().IsEmpty()) {
      DiscardNodesFrom(context, frame.First());
      continue;
    }
    // A set that closes on itself is still written as a sheet body; only the kind of its region
    // tells the two apart.
    const bool isOpen = CheckBodyTopology(context, frame.First()).BodyType() == XtBodyType::kSheet;
    context.body.nodes.push_back(
        &FinishBody(context, frame, XtBodyType::kSheet,
                    isOpen ? XtRegionKind::kVoid : XtRegionKind::kClosedSheet));
  }
}

size_t ConvertKeptShell(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                        DtkXtNodeList* behind, DtkXtNodeList& before) {
  const XtColourScope colour(context, *shell);
  DtkXtNode* const node = shell->GetNumFaces() > 0 ? ConvertAllFaces(context, shell) : nullptr;
  if (node) {
    // One node goes into both lists, and the flag records whether there is a solid region behind
    // it. The wires below join only the shells before.
    if (behind) behind->Append(node);
    before.Append(node);
    SetBoundsSolid(*node, behind != nullptr);
  }
  return (node ? 1 : 0) + ConvertShellWires(context, shell, &before, XtWireForm::kAsKept);
}

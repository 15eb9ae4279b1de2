#include "geom/solid/FaceGroups.h"

namespace {

struct FaceRule {
  uint32_t mask = 0;
  Crossing crossing = Crossing::kOppositeOnly;

  bool Admits(const CDtkTopo_Face& face) const { return mask == 0 || face.Has(mask); }
  bool Connects(const CDtkTopo_CoEdge& coedge, const CDtkTopo_Face& beyond) const {
    return Admits(beyond) && (crossing == Crossing::kAnySense || !coedge.RunsLikePartner());
  }
};

bool IsOpenAt(const CDtkTopo_CoEdge& coedge) {
  if (!coedge.Curve()) return false;
  const CDtkTopo_Face* beyond = FaceAcross(coedge);
  return coedge.IsAlone() || (beyond && beyond->Shell() != coedge.Face()->Shell());
}

void MarkClosedOrOpen(CDtkTopo_Shell& shell) {
  bool isOpen = false;
  shell.Flood([&](const CDtkTopo_CoEdge& coedge) { isOpen |= IsOpenAt(coedge); });
  shell.Set(ShellFlag::kOpen, isOpen);
  for (CDtkTopo_Face& face : shell.Faces()) face.Set(FaceFlag::kInClosedShell, !isOpen);
}

CDtkTopo_Shell& GrowShell(CDtkTopo_Solid& solid, CDtkTopo_Face& seed, const FaceRule& rule) {
  CDtkTopo_Shell& shell = solid.AddShell();
  shell.Set(ShellFlag::kMade);
  shell.TakeFace(seed);
  shell.Flood([&](const CDtkTopo_CoEdge& coedge) {
    CDtkTopo_Face* beyond = FaceAcross(coedge);
    if (beyond && beyond->Shell() != &shell && rule.Connects(coedge, *beyond))
      shell.TakeFace(*beyond);
  });
  return shell;
}

}  // namespace

CDtkTopo_Face* FaceAcross(const CDtkTopo_CoEdge& coedge) {
  const CDtkTopo_CoEdge* partner = coedge.OnlyPartner();
  return partner && coedge.Curve() && partner->Has(CoEdgeFlag::kInLoop) ? partner->Face() : nullptr;
}

int SplitShellsIntoComponents(CDtkTopo_Solid& solid) {
  std::vector<CDtkTopo_Shell*> oldShells, newShells;
  for (CDtkTopo_Shell& shell : solid.Shells()) oldShells.push_back(&shell);
  int count = 0;
  for (CDtkTopo_Shell* old : oldShells) {
    for (bool isFirst = true; !old->Faces().IsEmpty(); isFirst = false) {
      newShells.push_back(&GrowShell(solid, *old->Faces().First(), {}));
      if (isFirst) newShells.back()->sourceEntityId = old->sourceEntityId;
      count += !isFirst;
    }
    solid.RemoveShell(*old);
  }
  for (CDtkTopo_Shell* shell : newShells) MarkClosedOrOpen(*shell);
  return count;
}

bool CollectFaceComponent(CDtkTopo_Solid& solid, CDtkTopo_Face& seed, uint32_t mask,
                          Crossing crossing) {
  if (!seed.Shell()) return false;
  MarkClosedOrOpen(GrowShell(solid, seed, {mask, crossing}));
  return true;
}

int RegroupFaces(CDtkTopo_Solid& solid, uint32_t mask, Crossing crossing) {
  solid.MergeShells();
  CDtkTopo_Shell* all = solid.Shells().First();
  if (!all) return 0;
  const FaceRule rule{mask, crossing};
  std::vector<CDtkTopo_Shell*> newShells;
  CDtkTopo_Shell* others = nullptr;
  while (CDtkTopo_Face* face = all->Faces().First()) {
    if (rule.Admits(*face)) {
      newShells.push_back(&GrowShell(solid, *face, rule));
      continue;
    }
    if (!others) {
      others = &solid.AddShell();
      others->Set(ShellFlag::kMade | ShellFlag::kOpen);
    }
    others->TakeFace(*face);
  }
  for (CDtkTopo_Shell* shell : newShells) MarkClosedOrOpen(*shell);
  return static_cast<int>(std::ssize(newShells)) + (others ? 1 : 0);
}

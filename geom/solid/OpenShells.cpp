#include "geom/solid/OpenShells.h"

#include <algorithm>

#include "cdtk/faces/PointInFace.h"
#include "geom/solid/EdgeConsolidation.h"
#include "geom/solid/FaceGroups.h"
#include "numeric/BoxPairs.h"

namespace {

bool LacksSecondFace(const CDtkTopo_CoEdge& coedge) {
  const CDtkTopo_CoEdge& partner = coedge.Partner();
  return !partner.Has(CoEdgeFlag::kInLoop) || (&partner == &coedge && coedge.Curve());
}

bool IsAtFreeEdge(const CDtkTopo_Face& face) {
  return std::ranges::any_of(face.CoEdges(),
                             [](const auto* coedge) { return LacksSecondFace(*coedge); });
}

// Unless one of them keeps its sense by a mark that the other lacks.
bool ShouldTurn(const CDtkTopo_CoEdge& coedge, const CDtkTopo_Face& beyond) {
  return coedge.RunsLikePartner() &&
         coedge.Face()->Has(FaceFlag::kPreferred) == beyond.Has(FaceFlag::kPreferred);
}

void GrowShellFrom(CDtkTopo_Face& seed, FaceSenses senses) {
  CDtkTopo_Shell& shell = seed.GetSolid()->AddShell();
  shell.TakeFace(seed);
  shell.Flood([&](const CDtkTopo_CoEdge& coedge) {
    if (LacksSecondFace(coedge)) shell.Set(ShellFlag::kOpen);
    CDtkTopo_Face* beyond = FaceAcross(coedge);
    if (!beyond || beyond->Shell() == &shell) return;
    shell.TakeFace(*beyond);
    if (senses == FaceSenses::kAgree && ShouldTurn(coedge, *beyond)) beyond->Reverse();
  });
}

void MarkClosedShells(CDtkTopo_Solid& solid) {
  solid.Set(SolidFlag::kNoClosedShell);
  for (CDtkTopo_Shell& shell : solid.Shells()) {
    const bool isClosed = shell.IsClosedByFlag();
    for (CDtkTopo_Face& face : shell.Faces()) face.Set(FaceFlag::kInClosedShell, isClosed);
    if (isClosed) solid.Clear(SolidFlag::kNoClosedShell);
  }
}

// --- Free edges in faces ---

constexpr double kOnFace = 0.01;  // how near a point counts as lying on a face

std::vector<Dtk_pnt> MiddlesOfFreeEdges(const CDtkTopo_Solid& solid) {
  std::vector<Dtk_pnt> middles;
  for (const CDtkTopo_Edge& edge : solid.Edges()) {
    const CDtk3d_Curve* const curve = edge.Curve();
    if (curve && edge.CountCoEdges() == 1)
      middles.push_back(curve->PointAt(curve->Range().Middle()));
  }
  return middles;
}

AxisBox BoxOfSurface(const CDtkTopo_Face& face) {
  const CDtk3d_Box box = face.Surface() ? face.Surface()->GetBoundingBox() : CDtk3d_Box();
  if (!box.valid)
    return {{-kUnbounded, -kUnbounded, -kUnbounded}, {kUnbounded, kUnbounded, kUnbounded}};
  return {{box.min.x - kOnFace, box.min.y - kOnFace, box.min.z - kOnFace},
          {box.max.x + kOnFace, box.max.y + kOnFace, box.max.z + kOnFace}};
}

}  // namespace

int SeparateOpenShells(CDtkTopo_Solid& solid, FaceSenses senses) {
  if (solid.Edges().IsEmpty() || solid.Shells().IsEmpty()) return 0;
  solid.MergeShells();
  CDtkTopo_Shell& rest = *solid.Shells().First();
  std::vector<CDtkTopo_Face*> faces;
  for (CDtkTopo_Face& face : rest.Faces()) faces.push_back(&face);
  const auto growFrom = [&](const auto& isSeed) {
    for (CDtkTopo_Face* face : faces) {
      if (face->Shell() == &rest && isSeed(*face)) GrowShellFrom(*face, senses);
    }
  };
  const bool agree = senses == FaceSenses::kAgree;
  if (agree) growFrom([](const auto& face) { return !face.Has(FaceFlag::kSelected); });
  growFrom(IsAtFreeEdge);

  if (rest.Faces().IsEmpty()) {
    solid.RemoveShell(rest);
  } else if (agree) {
    SplitIntoConnectedShells(rest);
  } else {
    rest.Clear(ShellFlag::kOpen);
  }
  if (agree && SeparateSameSenseCoEdges(solid) > 0) RegroupFaces(solid, 0, Crossing::kAnySense);
  MarkClosedShells(solid);
  return solid.CountShells();
}

bool HasFreeEdgeInFace(const CDtkTopo_Solid& solid) {
  const std::vector<Dtk_pnt> middles = MiddlesOfFreeEdges(solid);
  std::vector<AxisBox> points, boxes;
  std::vector<const CDtkTopo_Face*> faces;
  for (const Dtk_pnt& middle : middles)
    points.push_back({{middle.x, middle.y, middle.z}, {middle.x, middle.y, middle.z}});
  for (const CDtkTopo_Face& face : solid.Faces()) {
    faces.push_back(&face);
    boxes.push_back(BoxOfSurface(face));
  }
  return std::ranges::any_of(BoxPairs(points, boxes), [&](const BoxPair& pair) {
    return FindFootInFace(*faces[pair.second], middles[pair.first], kOnFace).has_value();
  });
}

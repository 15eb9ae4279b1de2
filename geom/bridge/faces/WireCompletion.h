// What follows the walk over a loop's coedges: the new wire is closed and oriented, or taken back.
#pragma once

#include "geom/bridge/faces/FaceConversion.h"
#include "sources/util/topology/Dtk_Loop.h"

// A loop of the model, and what the walk made of it.
struct WalkedLoop {
  FaceConversion& conversion;
  const Dtk_LoopPtr& source;
  CDtkTopo_Wire* wire = nullptr;
  int lostCoedges = 0;          // those that the loop needs
  int droppedDuplicates = 0;    // that used an edge again
  bool pcurveComputed = false;  // some coedge didn't bring its own
  bool hasForeignEdge = false;  // some edge is also used by another face, or by nobody knows whom

  bool Has(ConversionOptions options) const { return (conversion.options & options) != 0; }
  CDtkTopo_Face& Face() const { return conversion.face; }
  CDtkTopo_Solid& Solid() const { return *Face().GetSolid(); }
  const CDtk3d_Surf& Surface() const { return *Face().Surface(); }
  bool IsOnSphere() const { return Surface().Kind() == CDtk3d_Kind::kSphere; }
  int CountSourceCoedges() const { return static_cast<int>(source->GetNumCoedges()); }
};

// False when the wire was taken back.
bool CompleteWire(WalkedLoop& loop);

void TakeBackWire(WalkedLoop& loop);  // and deletes it

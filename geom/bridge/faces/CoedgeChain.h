// The coedges of a loop that stand for one coedge of the model: one, or the pieces that it was cut
// into. They are turned and moved together.
#pragma once

#include <vector>

#include "cdtk/topology/CDtkTopo_Solid.h"

// What becomes of the other coedge of an edge when both have come to run the same way.
enum class SameSensePartner {
  kLeave,         // it gets a copy of the edge
  kTurnInLoop,    // the same, but in the same loop it is turned
  kDeleteInLoop,  // the same, but in the same loop it goes, and the log says so
};

struct CoedgeChain {
  std::vector<CDtkTopo_CoEdge*> coedges;  // in the order of the loop; at least one
  Dtk_2dpnt start, end;                   // in (u, v)

  static CoedgeChain StartingWith(CDtkTopo_CoEdge& first);
  static CoedgeChain EndingWith(CDtkTopo_CoEdge& last);

  CDtkTopo_CoEdge& First() const { return *coedges.front(); }
  CDtkTopo_CoEdge& Last() const { return *coedges.back(); }
  bool IsSingle() const { return coedges.size() == 1; }
  int Count() const { return static_cast<int>(coedges.size()); }
  // A single circle or ellipse runs as its curve does.
  bool IsClosedConic() const;

  void UpdateEnds();
  void Shift(const Dtk_2ddir& vector);
  void Reverse(CDtkTopo_Solid& solid, SameSensePartner rule);  // it keeps its place in the loop
};

// The coedge runs the other way from now on; its partner keeps the edge when only one can.
void TurnOnCopyOfEdge(CDtkTopo_CoEdge& coedge, CDtkTopo_Solid& solid);

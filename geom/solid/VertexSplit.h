// A vertex whose edges part: some of them move to copies of it. Whatever way they were chosen, the
// loops that pass the vertex stay whole in the end.
#pragma once

#include <vector>

#include "cdtk/topology/CDtkTopo_Solid.h"

class VertexSplit {
 public:
  VertexSplit(CDtkTopo_Solid& solid, CDtkTopo_Vertex& vertex) : m_solid(solid), m_vertex(vertex) {}

  CDtkTopo_Vertex& Vertex() const { return m_vertex; }
  CDtkTopo_Vertex& AddCopy();
  void Move(CDtkTopo_Edge& edge, CDtkTopo_Vertex& copy);  // with each end that lies at the vertex
  void Refuse() { m_refused = true; }                     // the choice turned out wrong

  // When the split was refused, a loop is torn or a closed edge open, all ends return to the
  // vertex, and it is split by loops.
  // False when it came to that.
  bool Settle();

  // The edges that follow each other at the vertex in a loop stay together, and each further group
  // gets a copy.
  void SplitByLoops();

 private:
  struct Joint {
    CDtkTopo_CoEdge *before, *after;
  };

  void NoteWhatHoldsTogether();
  bool IsSound() const;
  void TakeBack();
  std::vector<CDtkTopo_Edge*> JoinedByLoops(CDtkTopo_Edge& first) const;

  CDtkTopo_Solid& m_solid;
  CDtkTopo_Vertex& m_vertex;
  std::vector<CDtkTopo_Vertex*> m_copies;
  std::vector<Joint> m_joints;
  std::vector<const CDtkTopo_Edge*> m_closedEdges;
  bool m_refused = false;
};

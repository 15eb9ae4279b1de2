// One conversion's shapes and settings. It owns all shapes that are made in it and is used by one
// thread at a time. Geometry doesn't know it: a setting reaches an operation as an argument.
#pragma once

#include "cdtk/base/CurveValues.h"
#include "cdtk/topology/CDtkTopo_List.h"

class CDtkTopo_CoEdge;
class CDtkTopo_Edge;
class CDtkTopo_Face;
class CDtkTopo_Shell;
class CDtkTopo_Solid;
class CDtkTopo_Vertex;
class CDtkTopo_Wire;

struct CDtkTopo_Model {
  // The order matters: they are emptied from the shells up to the coedges.
  CDtkTopo_List<CDtkTopo_CoEdge> coedges;
  CDtkTopo_List<CDtkTopo_Wire> wires;
  CDtkTopo_List<CDtkTopo_Solid> solids;
  CDtkTopo_List<CDtkTopo_Vertex> vertices;
  CDtkTopo_List<CDtkTopo_Edge> edges;
  CDtkTopo_List<CDtkTopo_Face> faces;
  CDtkTopo_List<CDtkTopo_Shell> shells;

  bool approximate = true;  // lists of points may be fitted by curves of fewer poles
  Beyond beyond = Beyond::kStraight;
  double tolerance = 0.002;  // the gap up to which a NURBS surface counts as closed
};

// What a part takes in while it is open, and what the steps of closing it tell one another.
//
// Plain data. The write calls fill it; the record manager's content makes a record of each item and
// leaves it in the item's links, where the content of the next block finds it. A link stays null
// for what got no record. Add what your step has to remember.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <map>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/Dtk_LayerInfosSet.h"
#include "sources/util/Handles.h"
#include "ugw/writer/SAnalyse.h"

class Dtk_AxisSystem;

namespace Dtk_Ugw {

class StandardBloc;

namespace UGS {
struct CSYSTEM;
struct DAXIS;
struct DPLANE;
struct FACET_model;
struct FACET_topology;
struct MATRIX;
struct POINT;
struct RM_entity;
namespace Facet::JT {
struct Body;
}
namespace WireFrame {
struct Curve;
}
}  // namespace UGS

// --- Free curves and points ---

struct WireCurveItem {
  Dtk_CurvePtr curve;  // as it is stored: a line, an ellipse or a NURBS curve
  Dtk_InfoPtr info;    // of the curve that came in
  int32_t recordCode = 0;
  ShaPtr<UGS::WireFrame::Curve> record;
  ShaPtr<UGS::MATRIX> orientation;  // of arcs and ellipses
};

struct WirePointItem {
  Dtk_PointPtr point;
  Dtk_InfoPtr info;
  ShaPtr<UGS::POINT> record;
};

struct Wire {
  std::vector<WireCurveItem> curves;
  std::vector<WirePointItem> points;
  Dtk_InfoPtr info;  // of the whole body
};

// --- Work geometry ---

struct AxisSystemItem {
  Dtk_SmartPtr<Dtk_AxisSystem> axisSystem;
  ShaPtr<UGS::CSYSTEM> csys;
  ShaPtr<UGS::POINT> origin;
  std::array<ShaPtr<UGS::DPLANE>, 3> planes;  // XY, YZ, ZX
  std::array<ShaPtr<UGS::DAXIS>, 3> axes;
};

struct DatumPlaneItem {
  Dtk_BodyPtr body;
  ShaPtr<UGS::DPLANE> plane;
  Dtk_transfo placement;  // the plane is its XY plane
  bool isBounded = false;
};

struct DatumAxisItem {
  Dtk_BodyPtr body;
  ShaPtr<UGS::DAXIS> axis;
  Dtk_pnt start, end;
};

struct DatumPointItem {
  Dtk_BodyPtr body;
  ShaPtr<UGS::POINT> point;
};

// --- Meshes ---

// One for each face of a mesh. Its triangles are in the block already.
struct FacetBodyItem {
  StandardBloc* block = nullptr;
  Dtk_InfoPtr info;  // of the mesh
  Dtk_Box box;       // of the mesh, in metres
  ShaPtr<UGS::FACET_topology> topology;
  ShaPtr<UGS::FACET_model> model;
};

struct JtBodyItem {
  ShaPtr<UGS::Facet::JT::Body> record;
  Dtk_InfoPtr info;
};

struct FileAccum {
  std::vector<Parasolid::SAnalyse::Body> bodies;  // in the order of their blocks
  std::vector<FacetBodyItem> facetBodies;         // likewise
  std::vector<JtBodyItem> jtBodies;
  std::vector<Wire> wires;
  std::vector<AxisSystemItem> axisSystems;
  std::vector<DatumPlaneItem> datumPlanes;
  std::vector<DatumAxisItem> datumAxes;
  std::vector<DatumPointItem> datumPoints;

  Dtk_tab<Dtk_MetaDataPtr> metaData;  // user attributes of the part
  std::map<Dtk_string, Dtk_InfoPtr> groups;
  Dtk_LayerInfosSetPtr layers;         // null when the host gave none
  using LayerMask = std::bitset<257>;  // by layer number; 0 isn't used
  LayerMask visibleLayers = LayerMask().set(), selectableLayers = LayerMask().set();

  std::map<Dtk_string, std::vector<ShaPtr<UGS::RM_entity>>> referenceSets;  // see ReferenceSet.h
};

}  // namespace Dtk_Ugw

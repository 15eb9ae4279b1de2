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
#include <set>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/Handles.h"
#include "sources/util/entities/Dtk_LayerInfosSet.h"
#include "ugw/writer/part/AnalysedBody.h"
#include "ugw/writer/part/Wire.h"

class Dtk_AxisSystem;

namespace Dtk_Ugw {

class StandardBloc;

namespace UGS {
struct CSYSTEM;
struct DAXIS;
struct DPLANE;
struct FACET_model;
struct FACET_topology;
struct POINT;
struct RM_entity;
namespace Facet::JT {
struct Body;
}
}  // namespace UGS

// --- Work geometry ---

struct AxisSystemItem {
  Dtk_SmartPtr<Dtk_AxisSystem> axisSystem;
  ShaPtr<UGS::CSYSTEM> csys;
  ShaPtr<UGS::POINT> origin;
  std::array<ShaPtr<UGS::DPLANE>, 3> planes;  // XY, YZ, ZX
  std::array<ShaPtr<UGS::DAXIS>, 3> axes;
};

// The attributes of these three are those of the body that brought them.
struct DatumPlaneItem {
  Dtk_PlaneSurfacePtr surface;
  Dtk_InfoPtr info;
  ShaPtr<UGS::DPLANE> record;
};

struct DatumAxisItem {
  Dtk_LinePtr line;
  Dtk_InfoPtr info;
  ShaPtr<UGS::DAXIS> record;
};

struct DatumPointItem {
  Dtk_PointPtr point;
  Dtk_InfoPtr info;
  ShaPtr<UGS::POINT> record;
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
  std::set<int32_t> bodyTags;                     // of their features and body references
  std::vector<FacetBodyItem> facetBodies;         // in the order of their blocks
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

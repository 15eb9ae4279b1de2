// What the records of a body need to know of its transmit data.
#pragma once

#include <cstdint>

#include "sources/util/BaseTypes/LargePages.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"
#include "sources/util/Handles.h"
#include "ugw/om/solid/SolidRecords.h"

// Filled from the transmit data while the part is open. The records of the part come when it is
// closed, the features that name them after those.
namespace Dtk_Ugw::Parasolid::SAnalyse {

struct Common {
  ParasolidNID nodeId = 0;
  int32_t dtkId = 0;  // of the model's entity that it was made from; 0 when unknown
  Dtk_InfoPtr info;   // attributes of the entity; may be null
};

struct Face : Common {
  UGS::Solid::SurfaceKind kind = UGS::Solid::SurfaceKind::kOther;
  int32_t faceNumber = 0;                 // from 1 on
  Dtk_RGB colour;                         // undefined unless the transmit data has one
  double translucency = -1;               // 0 to 1; -1 when unknown
  UGS::Solid::Face* solidFace = nullptr;  // held by the record of the body
};

struct Edge : Common {
  UGS::Solid::CurveKind kind = UGS::Solid::CurveKind::kOther;
  int32_t edgeNumber = 0;                 // from 1 on
  UGS::Solid::Edge* solidEdge = nullptr;  // likewise
};

struct Body : Common {
  UGBLOCID block;  // with the transmit data
  UGS::Solid::BodyKind kind = UGS::Solid::BodyKind::kSolid;
  Dtk_Box box;                                 // in metres; empty when the data don't tell it
  int32_t featureId = 0, bodyReferenceId = 0;  // tags of its feature and body reference
  ParasolidNID groupNodeId = 0;                // of the group that stands for the feature
  Dtk_LargeVector<Face> faces;
  Dtk_LargeVector<Edge> edges;
  ShaPtr<UGS::Solid::Body> solidBody;
};

}  // namespace Dtk_Ugw::Parasolid::SAnalyse

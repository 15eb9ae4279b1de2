// How records name what lies in the transmit data of a body: its block, its node there and its
// type.
#pragma once

#include "ugw/serial/Flux.h"

namespace Dtk_Ugw {

// The number of a block of the same part file, or 0.
struct UGBLOCID {
  uint32_t ugid = 0;

  // A number that the part file doesn't list is read as 0.
  void Serialize(Flux& f) {
    f(ugid);
    if (f.IsReading() && !f.block().HasBlock(ugid)) ugid = 0;
  }
};

using ParasolidNID = int32_t;  // node ID

enum class ParasolidType : int16_t {
  kNone = 0,
  kEdge = 5002,
  kFace = 5004,
  kBody = 5006,
  kBrepData = 6005,
};

struct ParasolidIdentity {
  UGBLOCID block;
  ParasolidNID nodeId = 0;
  ParasolidType type = ParasolidType::kNone;

  void Serialize(Flux& f) { f(block, nodeId, type); }
};

}  // namespace Dtk_Ugw

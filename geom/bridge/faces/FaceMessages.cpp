#include "geom/bridge/faces/FaceMessages.h"

#include "sources/util/BaseTypes/text/Messages.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/topology/Dtk_Face.h"

int32_t MessageIdOf(const Dtk_FacePtr& face) {
  if (!face) return 0;
  return face->GetInfo() ? face->GetInfo()->GetId() : static_cast<int32_t>(face->GetId());
}

int32_t InfoIdOf(const Dtk_FacePtr& face) {
  return face && face->GetInfo() ? face->GetInfo()->GetId() : 0;
}

void TraceFace(const std::string& text, int32_t id) { dtk_TraceMessage(text + std::to_string(id)); }

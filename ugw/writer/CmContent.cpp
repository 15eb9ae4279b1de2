#include "ugw/writer/CmContent.h"

#include "ugw/file/StandardBloc.h"
#include "ugw/om/feature/CM_part.h"
#include "ugw/writer/CmBodyRecords.h"
#include "ugw/writer/WireRecords.h"
#include "ugw/writer/WorkGeometry.h"

namespace Dtk_Ugw {
namespace {

using UGS::CM_object;

void SetFirstReference(UGS::CM_part& part, const ShaPtr<CM_object>& reference) {
  if (auto face = std::dynamic_pointer_cast<UGS::FACE_REFERENCE>(reference)) {
    part.firstFaceReference = std::move(face);
  } else if (auto edge = std::dynamic_pointer_cast<UGS::EDGE_REFERENCE>(reference)) {
    part.firstEdgeReference = std::move(edge);
  } else {
    part.firstBodyReference = std::dynamic_pointer_cast<UGS::BREF>(reference);
  }
}

}  // namespace

int CmContent::Build(StandardBloc&) {
  BuildAxisSystemFeatures(m_part);
  for (const auto& body : m_part.accum.bodies) BuildCMBodyRecords(m_part, body);
  BuildWireFeatures(m_part);
  BuildDatumFeatures(m_part);
  return 0;
}

// The references of one class stand side by side.
int CmContent::Complete(StandardBloc& block) {
  ShaPtr<CM_object> previous;
  for (const auto& object : block.GetObjects()) {
    auto reference = std::dynamic_pointer_cast<CM_object>(object);
    if (!reference) continue;
    if (previous && previous->GetClassName() == reference->GetClassName()) {
      previous->next = reference;
      reference->previous = previous;
    } else {
      SetFirstReference(*m_part.features, reference);
    }
    previous = std::move(reference);
  }
  return 0;
}

}  // namespace Dtk_Ugw

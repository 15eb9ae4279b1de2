/*
 * Turns what the part has gathered into features, then links the reference objects of the block
 * into lists. Build needs the gathered content; Complete works from the block and the part's
 * feature object alone.
 */
#include "ugw/writer/session/CmContent.h"

#include "ugw/file/StandardBloc.h"
#include "ugw/om/feature/CM_part.h"
#include "ugw/writer/bodies/CmBodyRecords.h"
#include "ugw/writer/curves/WireRecords.h"
#include "ugw/writer/curves/WorkGeometry.h"

namespace Dtk_Ugw {
namespace {

// Chains the objects of a class in the order of the block, and answers the first.
template <class Reference>
ShaPtr<Reference> ChainObjectsOfClass(const StandardBloc& block) {
  const auto objects = block.FindObjectsByClass(Reference::kClassName);
  const auto at = [&](size_t i) { return static_cast<Reference*>(objects[i].get()); };
  // For objects a, b, c the first round links a with b, the second b with c. The outer ends are
  // left as they are. A single object is its own list, and none gives null.
  for (size_t i = 1; i < objects.size(); ++i) {
    at(i - 1)->next = objects[i];
    at(i)->previous = objects[i - 1];
  }
  return ShaPtr(objects.empty() ? nullptr : at(0));
}

}  // namespace

int CmContent::Build(StandardBloc&) {
  BuildAxisSystemFeatures(m_part);
  for (const auto& body : m_part.accum.bodies) BuildCMBodyRecords(m_part, body);
  BuildWireFeatures(m_part);
  BuildDatumFeatures(m_part);
  return 0;
}

void CmContent::Complete(StandardBloc& block) {
  UGS::CM_part& part = *m_part.features;
  part.firstFaceReference = ChainObjectsOfClass<UGS::FACE_REFERENCE>(block);
  part.firstEdgeReference = ChainObjectsOfClass<UGS::EDGE_REFERENCE>(block);
  part.firstBodyReference = ChainObjectsOfClass<UGS::BREF>(block);
}

}  // namespace Dtk_Ugw

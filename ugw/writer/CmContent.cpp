/*
 * Fills the feature block in two steps. Build makes the features from what the part has gathered,
 * and Complete then chains the face, edge and body references and notes the first of each in the
 * part's main object. Complete finds them in the block's object table, so they must be listed
 * there before it is called.
 */
#include "ugw/writer/CmContent.h"

#include <algorithm>

#include "ugw/file/StandardBloc.h"
#include "ugw/om/feature/CM_part.h"
#include "ugw/writer/CmBodyRecords.h"
#include "ugw/writer/WireRecords.h"
#include "ugw/writer/WorkGeometry.h"

namespace Dtk_Ugw {
namespace {

// Chains the objects of a class, which stand side by side in the block, and answers the first.
template <class Reference>
ShaPtr<Reference> ChainObjectsOfClass(const StandardBloc& block) {
  const auto isOfClass = [](const auto& object) {
    return object->GetClassName() == Reference::kClassName;
  };
  const StandardBloc::ObjectTable& objects = block.GetObjects();
  ShaPtr<Reference> first, previous;
  // The walk ends at the first object of another class. With F1, F2, E1 in the table and F's class
  // wanted, F1 and F2 are linked both ways and F1 is returned. Without a match the result is null.
  for (auto object = std::ranges::find_if(objects, isOfClass);
       object != objects.end() && isOfClass(*object); ++object) {
    auto reference = std::static_pointer_cast<Reference>(*object);
    if (previous) {
      previous->next = reference;
      reference->previous = previous;
    } else {
      first = reference;
    }
    previous = std::move(reference);
  }
  return first;
}

}  // namespace

int CmContent::Build(StandardBloc&) {
  BuildAxisSystemFeatures(m_part);
  for (const auto& body : m_part.accum.bodies) BuildCMBodyRecords(m_part, body);
  BuildWireFeatures(m_part);
  BuildDatumFeatures(m_part);
  return 0;
}

int CmContent::Complete(StandardBloc& block) {
  UGS::CM_part& part = *m_part.features;
  part.firstFaceReference = ChainObjectsOfClass<UGS::FACE_REFERENCE>(block);
  part.firstEdgeReference = ChainObjectsOfClass<UGS::EDGE_REFERENCE>(block);
  part.firstBodyReference = ChainObjectsOfClass<UGS::BREF>(block);
  return 0;
}

}  // namespace Dtk_Ugw

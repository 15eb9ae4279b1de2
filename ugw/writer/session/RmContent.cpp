/*
 * Makes the records of a part from what it gathered, one kind after the other, all through the
 * part and not through the block that is passed in. The body records come early because sets and
 * later steps refer to them.
 */
#include "ugw/writer/session/RmContent.h"

#include "ugw/om/part/ParameterRecords.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/writer/bodies/SolidBodyRecords.h"
#include "ugw/writer/curves/WireRecords.h"
#include "ugw/writer/curves/WorkGeometry.h"
#include "ugw/writer/meshes/FacetBodies.h"
#include "ugw/writer/part/RecordAttributes.h"
#include "ugw/writer/structure/GroupData.h"
#include "ugw/writer/structure/LayerData.h"
#include "ugw/writer/structure/ModelReferenceSets.h"
#include "ugw/writer/structure/ReferenceSet.h"

namespace Dtk_Ugw {
namespace {

// NX opens the part in this application.
void SetApplicationName(NewPart& part) {
  // Changes a record that the part must already have; none is made here.
  part.records->Find<UGS::ACOM_parameter>()->applicationName = "UG_APP_MODELING";
}

void BuildBodyRecords(NewPart& part) {
  for (auto& body : part.accum.bodies) {
    BuildSolidBodyRecords(part, body);
    // Needs the body's solidBody, so it has to follow the step that builds the solid records.
    AddToReferenceSets(part, body.info, body.solidBody);
  }
  for (const FacetBodyItem& body : part.accum.facetBodies) LinkRecordsToFacetData(part, body);
}

void WriteUserAttributes(NewPart& part) {
  // All user attributes of the part go on the first record of this list, which has to exist.
  const auto carrier = part.records->GetFirstInPartTab(UGS::PartList::kPartAttributes);
  SetUserAttributes(*carrier, part.accum.metaData, part.format());
}

}  // namespace

// The order of the steps is that of the records in the lists that they share.
int RmContent::Build(StandardBloc&) {
  SetApplicationName(m_part);
  BuildAxisSystemRecords(m_part);
  BuildBodyRecords(m_part);
  BuildModelReferenceSets(m_part);
  WriteUserAttributes(m_part);
  BuildLayerRecords(m_part);
  BuildWireRecords(m_part);
  BuildDatumRecords(m_part);
  // Has to stay behind the body records, which are added to their sets as they are built.
  WriteReferenceSets(m_part);
  BuildGroups(m_part);
  return dtkNoError;
}

}  // namespace Dtk_Ugw

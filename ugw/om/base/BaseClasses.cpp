/*
 * Lists the classes at the foundation of the object model: storable objects, optional values,
 * record areas, complex records and some system records. An entry names its class as a template
 * argument, so an undeclared class stops the build. The list is kept by hand: a record class added
 * to one of the headers does not get into it by itself. The templates OptValue, RecordArea and
 * ComplexRecord have no entries, as they take their stored name from the class that uses them.
 */
#include "ugw/om/base/RootObject.h"
#include "ugw/om/base/SmallBases.h"
#include "ugw/om/base/SystemRecords.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> BaseClasses() {
  // RM_complex_record has to be a base, because its GetRecordCode is pure virtual; the records
  // below it supply a code. OptPointerValue and OptPointerValues are both needed: the first holds
  // a stack, the second a table, under different stored names.
  static constexpr ClassEntry kClasses[] = {
      BaseOnly<OM::MethodicObject>(),
      BaseOnly<OM::SubObject>(),
      BaseOnly<OM::StorableObject>(),
      BaseOnly<OM::TaggedObject>(),
      BaseOnly<OM::VersionedObject>(),
      Creatable<OM::RootObject>(),
      Creatable<OM::SaveAuditTrail>(),
      Creatable<OM::SaveAuditTrailEntry>(),

      BaseOnly<RM_entity>(),
      BaseOnly<RM_displayable_entity>(),
      BaseOnly<SO>(),
      Creatable<ES_part_attribute>(),
      BaseOnly<ES_base_parameter>(),

      BaseOnly<OM::OptAttValue>(),
      Creatable<OM::OptBoolValue>(),
      Creatable<OM::OptShortValue>(),
      Creatable<OM::OptIntValue>(),
      Creatable<OM::OptDoubleValue>(),
      Creatable<OM::OptDoubleValues>(),
      Creatable<OM::OptStringValue>(),
      Creatable<OM::OptUtf8StringValue>(),
      Creatable<OM::OptPointerValue>(),
      Creatable<OM::OptPointerValues>(),

      BaseOnly<RM_record_area>(),
      Creatable<RM_one_int_record_area>(),
      Creatable<RM_one_double_record_area>(),
      Creatable<RM_one_string_record_area>(),
      Creatable<RM_one_link_record_area>(),
      Creatable<RM_one_one_way_flink_ra>(),
      Creatable<RM_one_complex_record_area>(),
      Creatable<RM_int_record_area>(),
      Creatable<RM_double_record_area>(),
      Creatable<RM_string_record_area>(),
      Creatable<RM_link_record_area>(),
      Creatable<RM_complex_record_area>(),

      BaseOnly<RM_complex_record>(),
      Creatable<ANASOC>(),
      Creatable<ARWBLK>(),
      Creatable<ATTDIS>(),
      Creatable<ATTRBF>(),
      Creatable<ATTRBI>(),
      Creatable<ATTRBT>(),
      Creatable<BBOXVL>(),
      Creatable<BCSAPR>(),
      Creatable<BSSAPR>(),
      Creatable<CAATTR>(),
      Creatable<CLRDEF>(),
      Creatable<EDTEXT>(),
      Creatable<FTE>(),
      Creatable<HTCHNG>(),
      Creatable<LIGHT>(),
      Creatable<LINEBK>(),
      Creatable<MASSPR>(),
      Creatable<NAMREC>(),
      Creatable<PBDIMR>(),
      Creatable<PBFMDP>(),
      Creatable<PBLBL4>(),
      Creatable<PBNOT3>(),
      Creatable<TXTBL1>(),

      BaseOnly<System::NativeVersioningService>(),
      Creatable<System::NativeVersion>(),
      Creatable<Modl::NXParasolidVersioningService>(),
      Creatable<ModlUtils::CachedWaveLinkData>(),
      Creatable<RM_creation_display_data>(),
      BaseOnly<BaseTypes::ExtendedObject>(),
  };
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS

/*
 * Lists the classes of the part family with the functions that make their objects. AllClasses
 * copies the entries into the catalogue, where FindClass looks them up by stored name.
 * ASSY_reference_set has no maker, as it serves as a base.
 */
#include "ugw/om/part/GROUP.h"
#include "ugw/om/part/LayerRecords.h"
#include "ugw/om/part/ParameterRecords.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/om/part/ReferenceSets.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> PartClasses() {
  // Static because the returned span only points to the array and must not outlive it.
  static constexpr ClassEntry kClasses[] = {
      Creatable<RM_part>(),
      Creatable<ACOM_parameter>(),
      Creatable<LAYER_parameter>(),
      Creatable<LAYER_category>(),
      Creatable<GROUP>(),

      Creatable<ES_base_reference_set>(),
      BaseOnly<ASSY_reference_set>(),
      Creatable<ASSY_reference_design>(),
      Creatable<ASSY_reference_design_model>(),
      Creatable<ASSY_reference_design_lw>(),
      Creatable<Assy::ReferenceSet>(),
      Creatable<Assy::ReferenceSetContents>(),
      Creatable<MNT_navigation_data>(),
      Creatable<CSET>(),
  };
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS

/*
 * Gives the class catalogue its entries for the feature record, part and feature parameter
 * classes, among others. FeatureClasses returns one constant table in which Creatable entries
 * stand for classes an object can be made of, and BaseOnly entries for classes that appear only
 * beneath others, as FEATURE_PARMS does beneath BREP_PARMS.
 */
#include "ugw/om/feature/CM_part.h"
#include "ugw/om/feature/ESS_part.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> FeatureClasses() {
  static constexpr ClassEntry kClasses[] = {
      Creatable<FEATURE_RECORD>(),
      Creatable<CM_part>(),
      Creatable<ESS_part>(),

      BaseOnly<FEATURE_PARMS>(),
      BaseOnly<FEATURE_CURVE_PARMS>(),
      Creatable<ABC_feature_parms>(),
      Creatable<BCURVE_feature_parms>(),
      Creatable<BREP_PARMS>(),
      Creatable<CM_STUB_PARMS>(),
      Creatable<KF_feature_parms>(),
      BaseOnly<FORM_PARMS>(),
      Creatable<BOSS_PARMS>(),
      BaseOnly<OPERATION_PARMS>(),
      Creatable<CHAMFER_PARMS>(),
      BaseOnly<PRIMITIVE_PARMS>(),
      Creatable<CYLINDER_PARMS>(),

      BaseOnly<DATUM_PARMS>(),
      Creatable<ABS_DAXIS_PARMS>(),
      Creatable<ABS_DPLANE_PARMS>(),
      Creatable<DATUM_CSYS_PARMS>(),
      Creatable<DATUM_PLANE_PARMS>(),
      Creatable<DPLANE_CONSTR_PARMS>(),
      Creatable<CYL_ANGLE_DPLANE_PARMS>(),
      Creatable<CYL_DATUM_PLANE_PARMS>(),
      Creatable<TAN_PAR_DPLANE_PARMS>(),

      BaseOnly<CM_RECIPE>(),
      BaseOnly<CM_RECIPE_tags>(),
      Creatable<CM::SplitTrackingData>(),
      Creatable<CM_guid_table_elem>(),
  };
  // The table is static, so the returned span stays valid after the call.
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS

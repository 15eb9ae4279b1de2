/*
 * Gives the class catalogue its entries for geometry records, the definitions they carry and
 * expressions. GeometryClasses returns one constant table and builds nothing per call. Base
 * classes have entries beside the classes derived from them, so SO_parms, POINT_parms and
 * POINT_offset_parms are all listed.
 */
#include "ugw/om/geometry/Curves.h"
#include "ugw/om/geometry/Datums.h"
#include "ugw/om/geometry/Expressions.h"
#include "ugw/om/geometry/GeometryParms.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> GeometryClasses() {
  // A member typed by a base, such as the definition of POINT, can hold one of the creatable
  // classes derived from it, here POINT_extract_parms to POINT_three_scalars_parms.
  static constexpr ClassEntry kClasses[] = {
      Creatable<MATRIX>(),
      Creatable<POINT>(),
      Creatable<SCALAR>(),
      Creatable<XFORM>(),
      Creatable<CSYSTEM>(),
      Creatable<DAXIS>(),
      Creatable<DIRR>(),
      Creatable<DPLANE>(),

      BaseOnly<WireFrame::Curve>(),
      Creatable<WireFrame::Line>(),
      BaseOnly<CONIC>(),
      Creatable<ARC>(),
      Creatable<ELLIPSE>(),
      Creatable<BCURVE>(),

      BaseOnly<SO_parms>(),
      BaseOnly<CSYSTEM_parms>(),
      Creatable<CSYSTEM_xform_parms>(),
      BaseOnly<DIRR_parms>(),
      Creatable<DIRR_plane_parms>(),
      BaseOnly<DPLANE_parms>(),
      Creatable<DPLANE_CONSTRAINT_parms>(),
      BaseOnly<XFORM_parms>(),
      BaseOnly<XformPlaneAxisPointParms>(),
      Creatable<XformPlaneXaxisPointParms>(),
      BaseOnly<SCALAR_parms>(),
      Creatable<SCALAR_exp_parms>(),
      BaseOnly<POINT_parms>(),
      Creatable<POINT_extract_parms>(),
      Creatable<POINT_csys_3_scalars_parms>(),
      Creatable<POINT_offset_parms>(),
      Creatable<POINT_on_surface_parms>(),
      Creatable<POINT_three_scalars_parms>(),

      BaseOnly<WireFrame::CurveParms>(),
      Creatable<CURVE_ABC_parms>(),
      BaseOnly<BCURVE_parms>(),
      Creatable<BCURVE_general_parms>(),
      Creatable<CONSTRAINT>(),
      Creatable<PLANE_DATA>(),
      BaseOnly<CONSTR_PARMS>(),
      Creatable<CONSTR_COIN_PARMS>(),
      Creatable<CONSTR_TGT_PARMS>(),

      BaseOnly<EXP_generic>(),
      Creatable<EXP_expression>(),
      Creatable<ExpKf::ExpGroupManager>(),
  };
  // The span points into the static table; a table local to one call would leave it dangling.
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS

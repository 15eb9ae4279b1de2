/*
 * Reads and writes the records that lead to a mesh's triangles and points. The link follows the
 * base class part, in FACET_topology among fixed values that differ by format.
 */
#include "ugw/om/facet/FacetRecords.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void FACET_topology::Serialize(Flux& f) {
  FACET_body::Serialize(f);
  if (f.format() == 45) {
    f(view, constant<int32_t>(0), facetData, constant<int32_t>(0));
  } else {
    f(constant<int32_t>(9), constants<int32_t>(0, 4), facetData, constant<int8_t>(0));
  }
}

void FACET_model::Serialize(Flux& f) {
  RM_entity::Serialize(f);
  f(facetData);
}

}  // namespace Dtk_Ugw::UGS

/*
 * Lists the mesh classes for the class catalogue: the records of a mesh, the data with its
 * triangles and points, and the JT bodies. Four of them are entered with BaseOnly, the others with
 * Creatable.
 */
#include "ugw/om/facet/FacetData.h"
#include "ugw/om/facet/FacetRecords.h"
#include "ugw/om/facet/JtBody.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> FacetClasses() {
  static constexpr ClassEntry kClasses[] = {
      BaseOnly<FACET_body>(),
      Creatable<FACET_topology>(),
      Creatable<FACET_model>(),

      BaseOnly<FACET_topology_data>(),
      Creatable<FACET_int_topology_data>(),
      BaseOnly<FACET_model_data>(),
      Creatable<FACET_float_model_data>(),

      BaseOnly<Facet::DisplayBodyBase>(),
      Creatable<Facet::JT::Body>(),
      Creatable<Facet::JT::BodyLOD>(),
  };
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS

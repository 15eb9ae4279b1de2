/*
 * Lists the classes of bodies, faces, edges, their references and list nodes for the class
 * catalogue, telling those that can be created from those that serve as bases.
 */
#include "ugw/om/registry/ClassCatalogue.h"
#include "ugw/om/solid/FaceEdgeReferences.h"
#include "ugw/om/solid/NodeLists.h"
#include "ugw/om/solid/SolidRecords.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> SolidClasses() {
  // Static, since the returned span just points to the array and is used after the call.
  static constexpr ClassEntry kClasses[] = {
      BaseOnly<Solid::Topol>(),    Creatable<Solid::Body>(),    BaseOnly<Solid::SubBody>(),
      Creatable<Solid::Face>(),    Creatable<Solid::Edge>(),    Creatable<Solid::Parameter>(),

      BaseOnly<CM_object>(),       Creatable<BREF>(),           Creatable<CM_BREF_DATA>(),
      BaseOnly<CM_reference>(),    Creatable<FACE_REFERENCE>(), Creatable<EDGE_REFERENCE>(),

      BaseOnly<CM_GENERIC_NODE>(), Creatable<CM_NODE>(),        Creatable<CM_KI_NODE>(),
      Creatable<CM_EID_NODE>(),    Creatable<CM_LIST>(),
  };
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS

/*
 * Lists the set and map classes for the class catalogue and tells those that can be created from
 * those that serve only as bases. A base stands before the classes derived from it.
 */
#include "ugw/om/collections/Maps.h"
#include "ugw/om/collections/Oset.h"
#include "ugw/om/collections/Sets.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> CollectionClasses() {
  // Static, since the returned span only points to the array and must outlive this call.
  static constexpr ClassEntry kClasses[] = {
      BaseOnly<OM::Set>(),
      Creatable<OM::HashSet>(),
      Creatable<OM::OldHashSet>(),
      Creatable<OM::Oset>(),

      BaseOnly<OM_index_for_map>(),
      BaseOnly<OM_index_for_int_map>(),
      Creatable<OM_int_map>(),
      Creatable<OM_int_object_map>(),
      Creatable<OM_int_string_map>(),
      BaseOnly<OM_index_for_string_map>(),
      Creatable<OM_string_int_map>(),
      Creatable<OM_string_object_map>(),
      Creatable<OM::SafeStringObjectMap>(),
      BaseOnly<OM_index_for_tag_map>(),
      Creatable<OM_tag_int_map>(),
      Creatable<OM_tag_object_map>(),
      Creatable<OM::IntIntToObjectMap>(),
  };
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS

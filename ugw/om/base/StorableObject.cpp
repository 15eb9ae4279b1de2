/*
 * Stores an object's lowest and highest version; its tag isn't stored here.
 */
#include "ugw/om/base/StorableObject.h"

namespace Dtk_Ugw::UGS::OM {

void VersionedObject::Serialize(Flux& f) {
  TaggedObject::Serialize(f);
  f(versionMin, versionMax);
}

}  // namespace Dtk_Ugw::UGS::OM

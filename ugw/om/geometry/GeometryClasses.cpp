#include "ugw/om/geometry/Datums.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> GeometryClasses() {
  static constexpr ClassEntry kClasses[] = {
      Creatable<DPLANE>(),
  };
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS

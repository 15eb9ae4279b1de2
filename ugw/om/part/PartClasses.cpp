#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> PartClasses() { return {}; }

}  // namespace Dtk_Ugw::UGS

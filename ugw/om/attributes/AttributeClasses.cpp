#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> AttributeClasses() { return {}; }

}  // namespace Dtk_Ugw::UGS

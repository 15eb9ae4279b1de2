#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> AnnotationClasses() { return {}; }

}  // namespace Dtk_Ugw::UGS

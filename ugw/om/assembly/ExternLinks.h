// How the records of an assembly name what lies in the part files of its components.
#pragma once

#include "ugw/om/base/StorableObject.h"

namespace Dtk_Ugw::UGS {

// Some links lead to an extern link node or to an object of the assembly's own block. The latter
// gets into the file by another way, and at another place.
inline void AddExternLink(ReferencedObjects& objects, const AnyLink& link) {
  constexpr std::string_view kExternLinkNode = "ExternLinkNodes";
  if (link && link.Target()->GetClassName() == kExternLinkNode) objects.Add(link);
}

}  // namespace Dtk_Ugw::UGS

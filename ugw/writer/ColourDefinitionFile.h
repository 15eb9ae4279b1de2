// A host's own palette, from a colour definition file.
#pragma once

#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "ugw/writer/NewPart.h"

namespace Dtk_Ugw {

// 0 or a status code. A file that is refused changes nothing.
int ReadColorDefinitionFile(NewPart& part, const Dtk_string& path);

}  // namespace Dtk_Ugw

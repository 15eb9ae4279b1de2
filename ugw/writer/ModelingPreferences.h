// The host's entries for the tolerances and the density of a part.
#pragma once

#include "sources/util/Dtk_MetaData.h"
#include "ugw/file/File.h"

namespace Dtk_Ugw {

// False for an entry of another category than "Modeling Preferences", which changes nothing.
bool ReadModelingPreferences(PartPreferences& preferences, const Dtk_MetaData& entry);

}  // namespace Dtk_Ugw

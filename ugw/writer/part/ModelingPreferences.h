// The host's entries for the tolerances and the density of a part.
#pragma once

#include "sources/util/entities/Dtk_MetaData.h"
#include "ugw/file/File.h"

// False for an entry of another category than "Modeling Preferences". That changes nothing, nor do
// unknown titles and unknown units. A value that is no number is 0.
bool DtkUgw_ReadModelingPreferences(Dtk_Ugw::ModelingPreferences& preferences,
                                    const Dtk_MetaData& entry);

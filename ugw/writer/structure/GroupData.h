// Groups: declared by name, and named by their members.
//
// An entity names its groups in the attribute "NXGROUPS": names from the outermost group inwards,
// each ended by a backslash; a second backslash begins another such chain. A name is one group
// wherever it stands. Bodies, meshes and curves can be members; points and work geometry can't.
#pragma once

#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Declares a group, or declares it anew. Its attributes give its display, and their chains make
// groups as those of an entity do. 0 or a status code.
int SetGroups(NewPart& part, const Dtk_string& name, const Dtk_InfoPtr& attributes);

// Makes every group that a chain names. None comes to contain itself, not even through others: the
// link that would close such a ring is left out. To be called once, when all records are there.
void BuildGroups(NewPart& part);

}  // namespace Dtk_Ugw

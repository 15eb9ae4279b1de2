// Groups: declared by name, and named by their members.
#pragma once

#include "ugw/writer/NewPart.h"

namespace Dtk_Ugw {

// 0 or a status code.
int SetGroups(NewPart& part, const Dtk_string& name, const Dtk_InfoPtr& attributes);

// Makes the groups that have members. To be called once, when all records are there.
void BuildGroups(NewPart& part);

}  // namespace Dtk_Ugw

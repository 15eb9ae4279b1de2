// One thing in a body that is not as it should be, as a faulty reader or a damaged file would leave
// it.
#pragma once

#include <string>

#include "sources/util/topology/Dtk_Body.h"

// The same number does the same. Answers what was done.
std::string DoDamage(const Dtk_Body& body, unsigned number);

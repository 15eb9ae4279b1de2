// Files named on the command line, whose data go into the model as they are.
#pragma once

#include <string>
#include <vector>

#include "framework/MemoryModel.h"

// An assembly with a part for each file of Parasolid transmit data (.x_t, .x_b). Throws
// std::runtime_error for a file that can't be read or holds something else.
ZEK::MemoryModel ModelOfBodies(const std::vector<std::string>& transmitFiles);

// Has the framework take this file's bytes for the JT form of the mesh of this name.
void UseJtFile(const std::string& file, const ZEK::UTF16String& meshName);

// The stream of a part file of format 60 that lists the associated files of all blocks.
#pragma once

#include "ugw/serial/Flux.h"

namespace Dtk_Ugw {

class File;

void WriteExternalReferences(const File& file, WFlux& f);

// Gives the blocks of the file their associated files. 0 or a status code. Entries that name no
// block or no text are left out.
int ReadExternalReferences(File& file, RFlux f);

}  // namespace Dtk_Ugw

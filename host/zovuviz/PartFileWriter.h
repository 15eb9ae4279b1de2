// Writes the part files of a model: drives the writer through its components.
#pragma once

#include "host/zovuviz/CollectedModel.h"

namespace ZEK {

// Everything that the file's root component leads to. Throws a FileException when a part file can't
// be written; other failures are losses of the model.
void NXDTKWriteFile(CollectedModel& model, const IFile& file);

}  // namespace ZEK

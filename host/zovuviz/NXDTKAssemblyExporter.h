// The content of an assembly: placed components, and maybe geometry of its own.
#pragma once

#include "host/zovuviz/NXDTKComponentExporter.h"

namespace ZEK {

class NXDTKAssemblyExporter : public NXDTKComponentExporter {
 public:
  NXDTKAssemblyExporter(CollectedModel& model, const IAssembly& assembly);
};

}  // namespace ZEK

#include "host/zovuviz/NXDTKAssemblyExporter.h"

namespace ZEK {

NXDTKAssemblyExporter::NXDTKAssemblyExporter(CollectedModel& model, const IAssembly& assembly)
    : NXDTKComponentExporter(model, assembly) {
  for (size_t i = 0; i < assembly.ChildCount(); ++i) {
    const UTF8String& id = assembly.ChildAt(i);
    if (const NXDTKInstance* instance = model.InstanceRecord(id)) {
      instances_.push_back(instance);
    } else {
      childIds_.push_back(id);
    }
  }
}

}  // namespace ZEK

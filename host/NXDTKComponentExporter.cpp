/*
 * Works out the path, name and tolerances that a component's exporter starts with.
 */
#include "host/NXDTKComponentExporter.h"

namespace ZEK {

// The name is cut from filePath_, which must therefore stay declared before fileName_.
NXDTKComponentExporter::NXDTKComponentExporter(CollectedModel& model, const IComponent& component)
    : model_(model),
      component_(component),
      filePath_(model.FileNames().PathFor(component)),
      fileName_(StringUtil::ExtractFileNameNoExtension(filePath_)),
      tolerances_(model.TakeTolerances()) {}

}  // namespace ZEK

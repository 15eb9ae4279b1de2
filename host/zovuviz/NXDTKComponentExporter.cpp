#include "host/zovuviz/NXDTKComponentExporter.h"

#include <unordered_set>

namespace ZEK {

NXDTKComponentExporter::NXDTKComponentExporter(CollectedModel& model, const IComponent& component)
    : model_(model),
      component_(component),
      filePath_(model.FileNames().PathFor(component)),
      fileName_(StringUtil::ExtractFileNameNoExtension(filePath_)),
      tolerances_(model.TakeTolerances()) {}

void NXDTKComponentExporter::Write() const {
  const UTF8String colours = model_.Options().CDFPath();
  NXDTKWriteSettings(colours.IsEmpty() ? colours : model_.FileNames().Locate(colours), tolerances_,
                     fileName_, model_);

  std::unordered_set<const NXDTKGeometryProxy*> written;
  for (const UTF8String& id : childIds_) {
    model_.CheckIsNoComponent(component_, id);
    for (const NXDTKGeometryProxyPtr& proxy : model_.GeometryProxies(id)) {
      if (!written.insert(proxy.get()).second) continue;
      const Dtk_string name = proxy->Info().GetName();
      Check(proxy->Write(), name.IsEmpty() ? id : name.ToUtf8());
    }
  }
}

void NXDTKComponentExporter::Check(int status, const UTF8String& name) const {
  model_.CheckWritten(status, name, fileName_);
}

}  // namespace ZEK

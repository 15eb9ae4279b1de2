#include "host/zovuviz/NXDTKPartExporter.h"

#include "host/zovuviz/EntityAttributes.h"

namespace ZEK {

NXDTKPartExporter::NXDTKPartExporter(CollectedModel& model, const IPart& part)
    : NXDTKComponentExporter(model, part) {
  for (size_t i = 0; i < part.ChildCount(); ++i) {
    const UTF8String& id = part.ChildAt(i);
    childIds_.push_back(id);
    if (model.IsGeometricSet(id)) continue;
    for (const NXDTKGeometryProxyPtr& proxy : model.GeometryProxies(id)) {
      NXDTKApplyRenderStyleColorIfUndefined(proxy->Info(), part.RenderStyles(),
                                            model.RenderStyles());
    }
  }
}

}  // namespace ZEK

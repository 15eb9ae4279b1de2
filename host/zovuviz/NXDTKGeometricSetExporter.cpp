#include "host/zovuviz/NXDTKGeometricSetExporter.h"

namespace ZEK {

NXDTKGeometryProxyList NXDTKGeometricSetExporter::Export() const {
  NXDTKGeometryProxyList content;
  for (size_t i = 0; i < set_.ChildCount(); ++i) {
    model_.CheckIsNoComponent(set_, set_.ChildAt(i));
    const NXDTKGeometryProxyList& proxies = model_.GeometryProxies(set_.ChildAt(i));
    content.insert(content.end(), proxies.begin(), proxies.end());
  }

  const NXGroupConversionSettings& wanted = *model_.Options().GroupConversionSettings();
  if (wanted.WantConvertGeometricSetToGroup()) {
    NXDTKGroup group(model_, set_);
    group.Propagate(model_);
    if (wanted.WantEmptyGroup() || !group.IsEmpty()) model_.AddGroup(set_.Id(), std::move(group));
  }
  return content;
}

}  // namespace ZEK

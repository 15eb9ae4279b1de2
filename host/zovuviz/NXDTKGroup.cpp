#include "host/zovuviz/NXDTKGroup.h"

#include "host/zovuviz/CollectedModel.h"

namespace ZEK {

NXDTKGroup::NXDTKGroup(const CollectedModel& model, const IGeometricSet& set)
    : GroupPath(std::u16string_view(set.Name().Value())) {
  info->SetBlankedStatus(!set.IsVisible());
  for (size_t i = 0; i < set.ChildCount(); ++i) {
    const UTF8String& id = set.ChildAt(i);
    if (!model.IsGeometricSet(id)) {
      members.insert(id);
    } else if (model.Groups().contains(id)) {
      subsets.insert(id);
    }
  }
}

void NXDTKGroup::Propagate(CollectedModel& model) {
  const int32_t isBlanked = info->GetBlankedStatus();
  for (const UTF8String& id : members) {
    for (const NXDTKGeometryProxyPtr& proxy : model.GeometryProxies(id)) {
      proxy->Info().SetBlankedStatus(isBlanked);
    }
  }
  for (const UTF8String& id : subsets) {
    NXDTKGroup& subset = *model.Group(id);
    if (isBlanked) subset.info->SetBlankedStatus(isBlanked);
    subset.SetOuterPath(path);
    subset.Propagate(model);
  }
}

}  // namespace ZEK

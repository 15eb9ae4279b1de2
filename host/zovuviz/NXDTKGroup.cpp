#include "host/zovuviz/NXDTKGroup.h"

#include "host/zovuviz/CollectedModel.h"

namespace ZEK {

NXDTKGroup::NXDTKGroup(const CollectedModel& model, const IGeometricSet& set)
    : name(set.Name().Value()), info(Dtk_Info::Create()) {
  name.replace(u'\\', u'_');
  SetPath("");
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

void NXDTKGroup::SetPath(const Dtk_string& outerPath) {
  path = name.IsEmpty() ? outerPath : outerPath + name + "\\";
  info->AddAttribute("NXGROUPS", path);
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
    subset.SetPath(path);
    subset.Propagate(model);
  }
}

}  // namespace ZEK

#include "host/zovuviz/NXDTKInstance.h"

#include "host/common/Placements.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

namespace ZEK {

NXDTKInstance::NXDTKInstance(const IInstance& instance)
    : info(Dtk_Info::Create()), componentId(instance.ComponentId()) {
  if (const Matrix3d* transform = instance.Transform()) placement = NXDTKMakePlacement(*transform);
  if (!instance.Name().IsEmpty()) info->SetName(Dtk_string(instance.Name().Value()));
}

}  // namespace ZEK

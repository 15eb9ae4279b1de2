// Which layer everything lies on.
#pragma once

#include "host/zovuviz/CollectedModel.h"

namespace ZEK {

// Tells all collected geometry and the groups their layers. Members of the layer without number go
// to the last one that is free. The answer holds for all part files of the model.
LayerStates NXDTKAssignLayers(CollectedModel& model);

}  // namespace ZEK

// Which layer everything lies on.
#pragma once

#include <cstdint>

#include "host/zovuviz/CollectedModel.h"
#include "sources/util/BaseTypes/Dtk_tab.h"

namespace ZEK {

// By layer number, 1 for yes.
struct LayerStates {
  Dtk_tab<int32_t> visible, selectable;
};

// Tells all collected geometry and the groups their layers. Members of the layer without number go
// to the last one that is free. The answer holds for all part files of the model.
LayerStates NXDTKAssignLayers(CollectedModel& model);

}  // namespace ZEK

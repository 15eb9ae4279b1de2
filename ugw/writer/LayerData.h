// The layers of a part: which are visible and selectable, the work layer, the categories.
#pragma once

#include "ugw/writer/NewPart.h"

namespace Dtk_Ugw {

// 0 or a status code. The set may be null; both tables go by layer number, 1 for yes.
int SetLayers(NewPart& part, const Dtk_LayerInfosSetPtr& layers, const Dtk_tab<int32_t>& visible,
              const Dtk_tab<int32_t>& selectable);

void BuildLayerRecords(NewPart& part);

}  // namespace Dtk_Ugw

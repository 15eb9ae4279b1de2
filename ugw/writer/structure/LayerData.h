// The layers of a part: which are visible and selectable, the work layer, the categories.
//
// Until the host says otherwise all 256 layers are visible and selectable, and 1 is the work layer.
#pragma once

#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// 0 or a status code. Both tables go by layer number, 1 for yes; layers behind the end of a table
// stay as they were. The set gives the work layer and, by its filters, the categories; a null one
// leaves the set of an earlier call.
int SetLayers(NewPart& part, const Dtk_LayerInfosSetPtr& layers, const Dtk_tab<int32_t>& visible,
              const Dtk_tab<int32_t>& selectable);

// The entries of both tables for a layer with these attributes.
struct LayerState {
  int32_t visible = 1, selectable = 1;
};
LayerState GetLayerState(const Dtk_Info& layer);

// To be called once, when the part is closed.
void BuildLayerRecords(NewPart& part);

}  // namespace Dtk_Ugw

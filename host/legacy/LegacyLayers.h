// Layers and their categories, through the toolkit.
#pragma once

#include "host/legacy/LegacyModel.h"

namespace ZEK {

// Moves the objects of all parts onto their layers, and tells every part which can be seen. Members
// of the layer without number go to the last one that no part uses; groups don't.
void ApplyLayers(LegacyModel& model);

// Those that a component, or the file, carries.
void ApplyLayerCategories(const IEntity& holder, UGW_PART& part, LossReport& losses);

}  // namespace ZEK

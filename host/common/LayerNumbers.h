// Layers and layer categories as part files have them.
#pragma once

#include <vector>

#include "framework/ExtensionData.h"

namespace ZEK {

inline constexpr int kLastLayer = 256;
inline constexpr int kWorkLayer = 1;  // of all parts; it can always be seen

// Parts have the layers from 1 to 256; other numbers are wrapped around, their sign doesn't count.
int NXDTKNormalizeLayer(int number);

// Those that the file, or a component, carries. Their names hold only what NX takes. "All" stays
// out: every part has it.
std::vector<LayerCategoryExtensionData::Category> NXDTKLayerCategories(const IEntity& holder);

}  // namespace ZEK

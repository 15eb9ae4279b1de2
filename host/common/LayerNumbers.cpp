#include "host/common/LayerNumbers.h"

#include <cstdint>
#include <cstdlib>
#include <utility>

namespace ZEK {

int NXDTKNormalizeLayer(int number) {
  const int64_t positive = std::abs(int64_t{number});
  return static_cast<int>((positive + kLastLayer - 1) % kLastLayer) + 1;
}

std::vector<LayerCategoryExtensionData::Category> NXDTKLayerCategories(const IEntity& holder) {
  using namespace LayerCategoryExtensionData;
  std::vector<Category> categories;
  const auto* given = FindExtensionData<CategoryExtensionData>(holder);
  if (!given) return categories;
  for (Category category : given->categories) {
    if (category.name.ToUpper() == "ALL") continue;
    category.name =
        StringUtil::ReplaceUnsupportCharacters(category.name, '_', "!\"$%&'()*+,:;<=>?@[\\]^`{|}~");
    for (int& number : category.layerNumbers) number = NXDTKNormalizeLayer(number);
    categories.push_back(std::move(category));
  }
  return categories;
}

}  // namespace ZEK

/*
 * Turns an instance of the framework into a placement, a name and the id of its component.
 */
#include "host/NXDTKInstance.h"

#include "sources/util/BaseTypes/text/Dtk_string.h"

namespace ZEK {
namespace {

// The upper three rows of columns 0 to 3 become the four vectors, and element (3, 3) is passed on
// as the last value.
Dtk_transfo ToPlacement(const Matrix3d& matrix) {
  const auto column = [&](size_t i) { return Dtk_dir(matrix(0, i), matrix(1, i), matrix(2, i)); };
  return {column(0), column(1), column(2), column(3), matrix(3, 3)};
}

}  // namespace

NXDTKInstance::NXDTKInstance(const IInstance& instance)
    : info(Dtk_Info::Create()), componentId(instance.ComponentId()) {
  // Without a transform the placement keeps its default.
  if (const Matrix3d* transform = instance.Transform()) placement = ToPlacement(*transform);
  if (!instance.Name().IsEmpty()) info->SetName(Dtk_string(instance.Name().Value()));
}

}  // namespace ZEK

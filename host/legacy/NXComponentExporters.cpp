#include "host/legacy/NXComponentExporters.h"

#include "host/legacy/LegacyLayers.h"

namespace ZEK {
namespace {

bool TakesColourOfPart(const IEntity& child) {
  return dynamic_cast<const IGeometry*>(&child) && !dynamic_cast<const IPoint*>(&child) &&
         child.RenderStyles().IsEmpty();
}

}  // namespace

void NXPartExporter::ExportChildren() {
  for (size_t i = 0; i < component_.ChildCount(); ++i) {
    const UTF8String& id = component_.ChildAt(i);
    const EntityObjects* objects = ExportChild(component_, id);
    if (objects && TakesColourOfPart(*model_.entities.at(id.Value()))) {
      objects->ApplyRenderStyle(component_.RenderStyles());
    }
  }
  ApplyLayerCategories(component_, part_, model_.losses);
}

void NXAssemblyExporter::ExportChildren() {
  for (size_t i = component_.ChildCount(); i-- > 0;) ExportChild(component_, component_.ChildAt(i));
  ApplyLayerCategories(component_, part_, model_.losses);
}

void NXAssemblyExporter::Visit(const IInstance& instance) {
  const auto file = model_.componentFiles.find(instance.ComponentId().Value());
  if (file == model_.componentFiles.end()) {
    return model_.losses.ReportLoss(
        instance, "places an unknown component, " + instance.ComponentId().Value());
  }
  const Matrix3d placement = instance.Transform() ? *instance.Transform() : Matrix3d();
  const auto added =
      part_.AddComponent(file->second.Value(), UTF8String(instance.Name()).Value(), placement);
  CheckToolkit(added.code, "the component in this placement", instance, model_.losses);
}

}  // namespace ZEK

#include "framework/Translation.h"

#include <algorithm>
#include <string>
#include <unordered_set>
#include <utility>

#include "framework/ExtensionData.h"

namespace ZEK {
namespace {

constexpr double kMillimetresPerInch = 25.4;

void Prepare(MemoryModel& model, const ModelingServiceSettings& settings) {
  const UnitScaleSettings scale = settings.unitScale.value_or(UnitScaleSettings());
  if (scale.wantUnitScale && scale.unitScaleType == UnitScaleSettings::Type::kConstantTargetUnit &&
      scale.constantTargetUnit == LengthUnit::kInch) {
    model.MeasureIn(kMillimetresPerInch);
  }
  if (settings.flatten && settings.flatten->flattenGeometryContainer) model.FlattenGeometricSets();
}

bool WantsChildrenFirst(const ModelingServiceSettings& settings) {
  return settings.wantMixedObjectDispatchOrder &&
         settings.mixedObjectDispatchOrder.allLevelDispatchOrderType ==
             MixedObjectDispatchOrderSettings::Type::kChildrenFirst;
}

template <class Kind>
bool Is(const MemoryEntity& entity) {
  return dynamic_cast<const Kind*>(&entity);
}

// Hands entities over, each one once.
class Dispatcher {
 public:
  Dispatcher(const MemoryModel& model, IConsumer& consumer, bool childrenFirst,
             const EventManager& events)
      : model_(model),
        consumer_(consumer),
        events_(events),
        childrenFirst_(childrenFirst),
        wantsCallouts_(consumer.SupportedExtensions().Contains(
            PMI3DAExtensionData::AnnotationLabelExtensionData::kExtensionDataTypeId)),
        componentCount_(static_cast<size_t>(std::ranges::count_if(
            model.Entities(), [](const auto& e) { return Is<IComponent>(*e); }))) {}

  template <class Kind>
  void DispatchAll() {
    for (const auto& entity : model_.Entities()) {
      if (Is<Kind>(*entity)) entity->HandTo(consumer_);
    }
  }

  // Instantiated components come first, so that a component's own content is next to it.
  void DispatchContent(const MemoryContainer& container) {
    for (const UTF8String& id : container.children) {
      const auto* instance = dynamic_cast<const IInstance*>(&model_.Get(id));
      if (instance) Dispatch(instance->ComponentId());
    }
    for (const UTF8String& id : container.children) Dispatch(id);
  }

 private:
  void Dispatch(const UTF8String& id) {
    if (!seen_.insert(id.Value()).second) return;
    const MemoryEntity& entity = model_.Get(id);
    if (!childrenFirst_) HandOver(entity);
    if (const auto* container = dynamic_cast<const MemoryContainer*>(&entity)) {
      DispatchContent(*container);
    }
    if (childrenFirst_) HandOver(entity);
  }

  void HandOver(const MemoryEntity& entity) {
    if (Is<IAnnotationCallout>(entity) && !wantsCallouts_) return;
    entity.HandTo(consumer_);
    if (Is<IComponent>(entity)) {
      events_.ReportProgress("Reading components", ++componentsDone_, componentCount_);
    }
  }

  const MemoryModel& model_;
  IConsumer& consumer_;
  const EventManager& events_;
  const bool childrenFirst_;
  const bool wantsCallouts_;
  const size_t componentCount_;
  size_t componentsDone_ = 0;
  std::unordered_set<std::string> seen_;
};

}  // namespace

bool Translation::Run(MemoryModel model, std::unique_ptr<IConsumer> consumer,
                      const EventManager& events) {
  const std::unique_ptr<IConsumer> driven = std::move(consumer);  // goes before the model does
  const ModelingServiceSettings* asked = driven->CustomizedServices();
  const ModelingServiceSettings settings = asked ? *asked : ModelingServiceSettings();
  Prepare(model, settings);

  Dispatcher dispatcher(model, *driven, WantsChildrenFirst(settings), events);
  driven->BeginProcess(&events, nullptr, nullptr);
  dispatcher.DispatchAll<IRenderStyle>();
  dispatcher.DispatchContent(model.File());
  dispatcher.DispatchAll<ILayer>();
  const bool isSaved = model.File().HandTo(*driven) == kConsumed;
  driven->EndProcess();
  return isSaved;
}

}  // namespace ZEK

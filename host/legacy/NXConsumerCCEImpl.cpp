#include "host/legacy/NXConsumerCCEImpl.h"

#include <utility>

#include "host/common/RequestedServices.h"
#include "host/common/WriterCalls.h"
#include "host/legacy/LegacyLayers.h"
#include "host/legacy/NXComponentExporters.h"

namespace ZEK {

NXConsumerCCEImpl::NXConsumerCCEImpl(const UTF8String& outputPath, const NXConsumerOptions& options,
                                     std::unique_ptr<UGW> toolkit,
                                     std::shared_ptr<LossReport> losses)
    : services_(RequestedServices(options)),
      losses_(std::move(losses)),
      toolkit_(std::move(toolkit)),
      fileNames_(outputPath),
      model_{.options = options, .toolkit = *toolkit_, .losses = *losses_} {
  if (!options.CDFPath().IsEmpty()) model_.defaultsPath = fileNames_.Locate(options.CDFPath());
}

void NXConsumerCCEImpl::BeginProcess(const EventManager* events) {
  model_.events = events;
  sessions_.emplace();
  const PS_COMPONENT functions{&ParasolidBridgePSComponent::PS_PART_transmit_b,
                               &ParasolidBridgePSComponent::PS_MEMORY_block_f};
  if (toolkit_->RegisterPSComponent(functions) != 0)
    ThrowCannotStart("Fail registering PS component.");
}

void NXConsumerCCEImpl::EndProcess() {
  toolkit_.reset();
  sessions_.reset();
}

IdSet NXConsumerCCEImpl::SupportedExtensions() const { return RequestedExtensions(model_.options); }

bool NXConsumerCCEImpl::Register(const IEntity* entity) {
  if (entity) model_.entities.try_emplace(entity->Id().Value(), entity);
  return !entity;
}

bool NXConsumerCCEImpl::Consume(const ILayer* layer) {
  if (layer) model_.layers.push_back(layer);
  return !layer;
}

bool NXConsumerCCEImpl::Consume(const IPoint* point) {
  Register(point);
  return true;
}

bool NXConsumerCCEImpl::Consume(const IRenderStyle* style) {
  if (!style) return true;
  if (style->Id().IsEmpty()) return false;
  model_.renderStyles.ConvertAndCache(*style);
  return true;
}

template <class Exporter, class Component>
bool NXConsumerCCEImpl::Export(const Component* component) {
  if (!component) return true;
  const UTF8String path = fileNames_.PathFor(*component);
  Exporter(model_, *component, path).ExportChildren();
  model_.componentFiles.try_emplace(component->Id().Value(), path);
  return true;
}

bool NXConsumerCCEImpl::Consume(const IPart* part) { return Export<NXPartExporter>(part); }

bool NXConsumerCCEImpl::Consume(const IAssembly* assembly) {
  return Export<NXAssemblyExporter>(assembly);
}

bool NXConsumerCCEImpl::Consume(const IFile* file) {
  if (!file) return true;
  if (!model_.rootPart) ThrowCannotWrite(fileNames_.RootPath());
  ApplyLayers(model_);
  ApplyLayerCategories(*file, *model_.rootPart, *losses_);

  model_.rootPart = nullptr;
  model_.parts.clear();
  model_.objects.clear();
  const auto [code, failedPath] = toolkit_->CloseAllParts();
  if (code != 0) ThrowCannotWrite(failedPath);
  return !losses_->HasLosses();
}

}  // namespace ZEK

/*
 * Stands between the framework and one of two back ends, which is chosen once, when the consumer
 * is built. After that each call goes straight to the back end, and the bool it answers for an
 * entity becomes one of the two values the framework expects. The back end is the only state kept
 * here, so anything that must last from one call to the next lives there.
 */
#include "host/NXConsumer.h"

#include "host/legacy/NXConsumerCCEImpl.h"
#include "host/legacy/toolkit/WriterToolkit.h"
#include "host/zovuviz/NXConsumerDTKImpl.h"

namespace ZEK {
namespace {

std::unique_ptr<NXConsumerImpl> CreateBackEnd(const UTF16String& outputPath,
                                              const NXConsumerOptions& options) {
  // Read only at this point: a later change of the switch leaves an existing consumer with the
  // back end it has.
  if (NXConsumerOptions::UseLegacyToolkit()) {
    // One report for both the toolkit and the back end, so they share what is noted in it. It
    // lives until the last of them lets go.
    const auto losses = std::make_shared<LossReport>();
    return std::make_unique<NXConsumerCCEImpl>(outputPath, options,
                                               std::make_unique<WriterToolkit>(losses), losses);
  }
  return std::make_unique<NXConsumerDTKImpl>(outputPath, options);
}

ConsumptionReturnTypeEnum Answer(bool isConsumed) { return isConsumed ? kConsumed : kNotConsumed; }

}  // namespace

// The pointer is dereferenced at once and so must not be null.
NXConsumer::NXConsumer(const UTF16String& outputPath, const NXConsumerOptions* options)
    : NXConsumer(CreateBackEnd(outputPath, *options)) {}

// Takes a ready back end without asking the switch. It must not be null, since the calls below use
// it unchecked.
NXConsumer::NXConsumer(std::unique_ptr<NXConsumerImpl> backEnd) : backEnd_(std::move(backEnd)) {}

// Defined here because the header only declares NXConsumerImpl, and the unique_ptr needs the
// complete type to delete it.
NXConsumer::~NXConsumer() = default;

IdSet NXConsumer::SupportedExtensions() const { return backEnd_->SupportedExtensions(); }

const ModelingServiceSettings* NXConsumer::CustomizedServices() const {
  return backEnd_->CustomizedServices();
}

// The universe and the parameters stop here; a back end gets only the events.
void NXConsumer::BeginProcess(const EventManager* events, const Universe*, ParameterUtility*) {
  backEnd_->BeginProcess(events);
}

void NXConsumer::EndProcess() { backEnd_->EndProcess(); }

// In this and the overloads below, the static type of the pointer picks the back end's overload.
ConsumptionReturnTypeEnum NXConsumer::Consume(const IPart* part) {
  return Answer(backEnd_->Consume(part));
}
ConsumptionReturnTypeEnum NXConsumer::Consume(const IAssembly* assembly) {
  return Answer(backEnd_->Consume(assembly));
}
ConsumptionReturnTypeEnum NXConsumer::Consume(const IInstance* instance) {
  return Answer(backEnd_->Consume(instance));
}
ConsumptionReturnTypeEnum NXConsumer::Consume(const IFile* file) {
  return Answer(backEnd_->Consume(file));
}
ConsumptionReturnTypeEnum NXConsumer::Consume(const ILayer* layer) {
  return Answer(backEnd_->Consume(layer));
}
ConsumptionReturnTypeEnum NXConsumer::Consume(const IGeometricSet* set) {
  return Answer(backEnd_->Consume(set));
}
ConsumptionReturnTypeEnum NXConsumer::Consume(const IRenderStyle* style) {
  return Answer(backEnd_->Consume(style));
}
ConsumptionReturnTypeEnum NXConsumer::Consume(const IBrep* body) {
  return Answer(backEnd_->Consume(body));
}
ConsumptionReturnTypeEnum NXConsumer::Consume(const ICurve* curve) {
  return Answer(backEnd_->Consume(curve));
}
ConsumptionReturnTypeEnum NXConsumer::Consume(const IPoint* point) {
  return Answer(backEnd_->Consume(point));
}
ConsumptionReturnTypeEnum NXConsumer::Consume(const IPolygonMesh* mesh) {
  return Answer(backEnd_->Consume(mesh));
}
ConsumptionReturnTypeEnum NXConsumer::Consume(const IWorkPlane* plane) {
  return Answer(backEnd_->Consume(plane));
}
ConsumptionReturnTypeEnum NXConsumer::Consume(const IWorkAxis* axis) {
  return Answer(backEnd_->Consume(axis));
}
ConsumptionReturnTypeEnum NXConsumer::Consume(const IWorkPoint* point) {
  return Answer(backEnd_->Consume(point));
}
ConsumptionReturnTypeEnum NXConsumer::Consume(const IAnnotationCallout* callout) {
  return Answer(backEnd_->Consume(callout));
}

}  // namespace ZEK

// Saves a model as NX part files: what a host program gives to its framework.
//
//   ZEK::NXConsumerOptions options;
//   auto consumer = std::make_unique<ZEK::NXConsumer>(u"out/gearbox.prt", &options);
//   const bool isWhole = ZEK::Translation::Run(std::move(model), std::move(consumer));
#pragma once

#include <memory>

#include "framework/IConsumer.h"
#include "host/Export.h"
#include "host/NXConsumerOptions.h"

namespace ZEK {

class NXConsumerImpl;

// The root component goes into the output file, the others into files beside it that have their
// names. `Consume` of the file writes them all. It answers kNotConsumed when something could not be
// saved, and throws a FileException when a part file can't be written.
class NXPW_API NXConsumer : public IConsumer {
 public:
  // The options are not copied: they outlive the consumer.
  NXConsumer(const UTF16String& outputPath, const NXConsumerOptions* options);
  explicit NXConsumer(std::unique_ptr<NXConsumerImpl> backEnd);
  ~NXConsumer() override;

  IdSet SupportedExtensions() const override;
  const ModelingServiceSettings* CustomizedServices() const override;

  void BeginProcess(const EventManager* events, const Universe*, ParameterUtility*) override;
  void EndProcess() override;

  using IConsumer::Consume;  // the kinds that are not taken; the hooks too stay as they are
  ConsumptionReturnTypeEnum Consume(const IPart* part) override;
  ConsumptionReturnTypeEnum Consume(const IAssembly* assembly) override;
  ConsumptionReturnTypeEnum Consume(const IInstance* instance) override;
  ConsumptionReturnTypeEnum Consume(const IFile* file) override;
  ConsumptionReturnTypeEnum Consume(const ILayer* layer) override;
  ConsumptionReturnTypeEnum Consume(const IGeometricSet* set) override;
  ConsumptionReturnTypeEnum Consume(const IRenderStyle* style) override;
  ConsumptionReturnTypeEnum Consume(const IBrep* body) override;
  ConsumptionReturnTypeEnum Consume(const ICurve* curve) override;
  ConsumptionReturnTypeEnum Consume(const IPoint* point) override;
  ConsumptionReturnTypeEnum Consume(const IPolygonMesh* mesh) override;
  ConsumptionReturnTypeEnum Consume(const IWorkPlane* plane) override;
  ConsumptionReturnTypeEnum Consume(const IWorkAxis* axis) override;
  ConsumptionReturnTypeEnum Consume(const IWorkPoint* point) override;
  ConsumptionReturnTypeEnum Consume(const IAnnotationCallout* callout) override;

 private:
  const std::unique_ptr<NXConsumerImpl> backEnd_;
};

}  // namespace ZEK

// What a writer plug-in implements to receive a model.
#pragma once

#include <cstddef>
#include <functional>
#include <string_view>

#include "framework/Components.h"
#include "framework/Export.h"
#include "framework/Geometry.h"
#include "framework/ServiceSettings.h"

namespace ZEK {

// Takes progress from the framework and the consumer to the host program.
class ZEK_API EventManager {
 public:
  using Listener = std::function<void(std::string_view step, size_t done, size_t total)>;

  explicit EventManager(Listener listener = nullptr) : listener_(std::move(listener)) {}
  void ReportProgress(std::string_view step, size_t done, size_t total) const {
    if (listener_) listener_(step, done, total);
  }

 private:
  Listener listener_;
};

class Universe;          // the host's other models; nothing here reads them
class ParameterUtility;  // the host's parameters; nothing here reads them
// What a host may hand to consumers that keep a journal or work from snapshots.
class AnalyticsWorkdata;
class EntityAttributes;
class SnapshotStream;
class TranslationListener;

enum ConsumptionReturnTypeEnum { kNotConsumed = 0, kConsumed = 1 };

// The framework calls, on one thread: `SupportedExtensions` and `CustomizedServices`,
// `BeginProcess`, `Consume` for each entity, the file last, `EndProcess`, the destructor. After an
// exception only the destructor follows. Entities live until then.
class ZEK_API IConsumer {
 public:
  virtual ~IConsumer() = default;

  virtual IdSet SupportedExtensions() const { return {}; }
  virtual const ModelingServiceSettings* CustomizedServices() const { return nullptr; }

  virtual void BeginProcess(const EventManager*, const Universe*, ParameterUtility*) {}
  virtual void EndProcess() {}

  // Kinds that a consumer doesn't take count as consumed.
  virtual ConsumptionReturnTypeEnum Consume(const IPart*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const IAssembly*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const IInstance*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const IFile*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const ILayer*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const IGeometricSet*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const IRenderStyle*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const IBrep*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const ICurve*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const IPoint*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const IPolygonMesh*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const IWorkPlane*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const IWorkAxis*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const IWorkPoint*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const IAnnotationCallout*) { return kConsumed; }
  virtual ConsumptionReturnTypeEnum Consume(const IEntity*) { return kConsumed; }  // all others

  // Hooks of hosts that watch a translation, repeat it or continue an earlier one.
  virtual TranslationListener* TranslationEventListener() { return nullptr; }
  virtual AnalyticsWorkdata* WorkdataForAnalytics() { return nullptr; }
  virtual void WorkflowId(const UTF8String&) {}
  virtual void Consume(const UTF8String&, const EntityAttributes&) {}
  virtual ConsumptionReturnTypeEnum Consume(const SnapshotStream*) { return kConsumed; }
  virtual void EndContainerObjectConsume(const UTF8String&) const {}
  virtual const SnapshotStream* PreviousSnapshot() const { return nullptr; }
  virtual void Delete(const UTF8String&) {}  // an entity of the previous snapshot, by its id
  virtual IdSet ExcludedOccurrencePathCollection() const { return {}; }
  virtual UTF8String SerializedJournalString() const { return {}; }
  virtual void ParseSerializedJournalString(const UTF8String&) {}
};

}  // namespace ZEK

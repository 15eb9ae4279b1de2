#include "host/zovuviz/NXConsumerDTKImpl.h"

#include "host/common/FrameworkSessions.h"
#include "host/common/RequestedServices.h"
#include "host/common/StorableNumbers.h"
#include "host/common/ZovuvizApiGuard.h"
#include "host/zovuviz/NXDTKAnnotationExporter.h"
#include "host/zovuviz/NXDTKAssemblyExporter.h"
#include "host/zovuviz/NXDTKBrepExporter.h"
#include "host/zovuviz/NXDTKCurveExporter.h"
#include "host/zovuviz/NXDTKGeometricSetExporter.h"
#include "host/zovuviz/NXDTKJTMeshExporter.h"
#include "host/zovuviz/NXDTKMeshExporter.h"
#include "host/zovuviz/NXDTKPartExporter.h"
#include "host/zovuviz/NXDTKPointExporter.h"
#include "host/zovuviz/PartFileWriter.h"
#include "host/zovuviz/WorkGeometryExporters.h"

namespace ZEK {
namespace {

// Reports the loss of an entity that isn't.
template <class Entity>
bool CheckIsStorable(CollectedModel& model, const Entity& entity) {
  if (IsStorable(entity)) return true;
  model.ReportLoss(entity, kNotStorable);
  return false;
}

// For the kinds that become one piece of geometry.
template <class Exporter, class Entity>
bool Collect(CollectedModel& model, const Entity* entity) {
  if (!entity || !CheckIsStorable(model, *entity)) return true;
  model.AddGeometryProxy(entity->Id(), Exporter(model, *entity).Export());
  return true;
}

}  // namespace

// Started in this order and stopped backwards.
struct NXConsumerDTKImpl::Sessions {
  FrameworkSessions framework;
  NXDTKZovuvizApiScope api;
};

NXConsumerDTKImpl::NXConsumerDTKImpl(const UTF8String& outputPath, const NXConsumerOptions& options)
    : services_(RequestedServices(options)),
      extensions_(RequestedExtensions(options)),
      model_(std::in_place, outputPath, options) {}

NXConsumerDTKImpl::~NXConsumerDTKImpl() = default;

void NXConsumerDTKImpl::BeginProcess(const EventManager* events) {
  if (events) model_->SetEvents(*events);
  sessions_ = std::make_unique<const Sessions>();
}

void NXConsumerDTKImpl::EndProcess() {
  model_.reset();
  sessions_.reset();
}

bool NXConsumerDTKImpl::Consume(const IPart* part) {
  if (part) {
    model_->AddComponentExporter(part->Id(), std::make_unique<NXDTKPartExporter>(*model_, *part));
  }
  return true;
}

bool NXConsumerDTKImpl::Consume(const IAssembly* assembly) {
  if (assembly) {
    model_->AddComponentExporter(assembly->Id(),
                                 std::make_unique<NXDTKAssemblyExporter>(*model_, *assembly));
  }
  return true;
}

bool NXConsumerDTKImpl::Consume(const IInstance* instance) {
  if (instance) model_->AddInstance(instance->Id(), NXDTKInstance(*instance));
  return true;
}

bool NXConsumerDTKImpl::Consume(const IBrep* body) {
  if (!body) return true;
  model_->AddGeometryProxies(body->Id(), NXDTKBrepExporter(*model_, *body).Export());
  model_->UpdateTolerances(*body);
  return true;
}

bool NXConsumerDTKImpl::Consume(const ICurve* curve) {
  if (!curve) return true;
  const NXDTKCurveExporter exporter(*model_, *curve);
  model_->AddGeometryProxies(curve->Id(), exporter.Export(curve->Segments()));
  return true;
}

bool NXConsumerDTKImpl::Consume(const IPoint* point) {
  return Collect<NXDTKPointExporter>(*model_, point);
}
bool NXConsumerDTKImpl::Consume(const IWorkPlane* plane) {
  return Collect<NXDTKWorkPlaneExporter>(*model_, plane);
}
bool NXConsumerDTKImpl::Consume(const IWorkAxis* axis) {
  return Collect<NXDTKWorkAxisExporter>(*model_, axis);
}
bool NXConsumerDTKImpl::Consume(const IWorkPoint* point) {
  return Collect<NXDTKWorkPointExporter>(*model_, point);
}
bool NXConsumerDTKImpl::Consume(const IAnnotationCallout* callout) {
  return Collect<NXDTKAnnotationExporter>(*model_, callout);
}

bool NXConsumerDTKImpl::Consume(const IPolygonMesh* mesh) {
  if (!mesh || !CheckIsStorable(*model_, *mesh)) return true;
  NXDTKGeometryProxyPtr proxy;
  if (model_->Settings().wantsJtMeshes) proxy = NXDTKJTMeshExporter(*model_, *mesh).Export();
  if (!proxy) proxy = NXDTKMeshExporter(*model_, *mesh).Export();
  model_->AddGeometryProxy(mesh->Id(), std::move(proxy));
  return true;
}

bool NXConsumerDTKImpl::Consume(const IGeometricSet* set) {
  if (!set) return true;
  model_->AddGeometryProxies(set->Id(), NXDTKGeometricSetExporter(*model_, *set).Export());
  model_->AddGeometricSet(set->Id());
  return true;
}

bool NXConsumerDTKImpl::Consume(const ILayer* layer) {
  if (!layer) return true;
  model_->AddLayer(*layer);
  return false;
}

bool NXConsumerDTKImpl::Consume(const IRenderStyle* style) {
  if (!style) return true;
  if (style->Id().IsEmpty()) return false;
  model_->RenderStyles().ConvertAndCache(*style);
  return true;
}

bool NXConsumerDTKImpl::Consume(const IFile* file) {
  if (!file || !file->IsWriteWanted()) return true;
  NXDTKWriteFile(*model_, *file);
  return !model_->HasLosses();
}

}  // namespace ZEK

// What stands behind an NXConsumer: a back end that saves the model.
#pragma once

#include "framework/IConsumer.h"

namespace ZEK {

// `Consume` answers false for what was not taken, and for a file that lost something on the way.
// Null entities are taken without effect.
class NXConsumerImpl {
 public:
  virtual ~NXConsumerImpl() = default;

  virtual void BeginProcess(const EventManager* events) = 0;
  virtual void EndProcess() = 0;

  virtual bool Consume(const IAnnotationCallout* callout) = 0;
  virtual bool Consume(const ILayer* layer) = 0;
  virtual bool Consume(const IGeometricSet* set) = 0;
  virtual bool Consume(const IWorkPlane* plane) = 0;
  virtual bool Consume(const IWorkAxis* axis) = 0;
  virtual bool Consume(const IWorkPoint* point) = 0;
  virtual bool Consume(const ICurve* curve) = 0;
  virtual bool Consume(const IRenderStyle* style) = 0;
  virtual bool Consume(const IPolygonMesh* mesh) = 0;
  virtual bool Consume(const IPoint* point) = 0;
  virtual bool Consume(const IBrep* body) = 0;
  virtual bool Consume(const IFile* file) = 0;
  virtual bool Consume(const IAssembly* assembly) = 0;
  virtual bool Consume(const IInstance* instance) = 0;
  virtual bool Consume(const IPart* part) = 0;

  virtual IdSet SupportedExtensions() const = 0;
  virtual const ModelingServiceSettings* CustomizedServices() const = 0;
};

}  // namespace ZEK

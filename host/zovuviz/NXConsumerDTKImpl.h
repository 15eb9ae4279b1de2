// The default back end: collects the model through one exporter for each kind of entity, and writes
// it when the file comes.
//
// How this folder works
//
//   CollectedModel    what has come so far, by the ids of the entities, and what was lost.
//
// While entities come
//   NXDTK...Exporter  turn each into geometry proxies with its name, visibility and colour, or into
//                     the content of a part or assembly. Content comes before what holds it.
//
// When the file comes
//   PartFileWriter    goes through the components from the root on and opens each in the writer
//   NXDTKComponentExporter, NXDTKGeometryProxy
//                     write what is in it
#pragma once

#include <memory>
#include <optional>

#include "host/NXConsumerImpl.h"
#include "host/zovuviz/CollectedModel.h"

namespace ZEK {

class NXConsumerDTKImpl : public NXConsumerImpl {
 public:
  // The options outlive the back end.
  NXConsumerDTKImpl(const UTF8String& outputPath, const NXConsumerOptions& options);
  ~NXConsumerDTKImpl() override;

  // Starts the sessions that a translation needs, and leaves none behind when it throws.
  void BeginProcess(const EventManager* events) override;
  void EndProcess() override;  // without it the destructor stops them

  bool Consume(const IAnnotationCallout* callout) override;
  bool Consume(const ILayer* layer) override;  // answers false, though it takes the layer
  bool Consume(const IGeometricSet* set) override;
  bool Consume(const IWorkPlane* plane) override;
  bool Consume(const IWorkAxis* axis) override;
  bool Consume(const IWorkPoint* point) override;
  bool Consume(const ICurve* curve) override;
  bool Consume(const IRenderStyle* style) override;
  bool Consume(const IPolygonMesh* mesh) override;
  bool Consume(const IPoint* point) override;
  bool Consume(const IBrep* body) override;
  bool Consume(const IFile* file) override;
  bool Consume(const IAssembly* assembly) override;
  bool Consume(const IInstance* instance) override;
  bool Consume(const IPart* part) override;

  IdSet SupportedExtensions() const override { return extensions_; }
  const ModelingServiceSettings* CustomizedServices() const override { return &services_; }

 private:
  struct Sessions;

  const ModelingServiceSettings services_;
  const IdSet extensions_;
  std::unique_ptr<const Sessions> sessions_;
  std::optional<CollectedModel> model_;  // until the end of the process; goes before the sessions
};

}  // namespace ZEK

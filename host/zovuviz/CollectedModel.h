// What the framework has handed over so far, and what the exporters need to know to turn it into
// part files.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "framework/Geometry.h"
#include "framework/IConsumer.h"
#include "framework/ParasolidBridge.h"
#include "host/NXConsumerOptions.h"
#include "host/common/LossReport.h"
#include "host/common/NXDTKGeometryProxy.h"
#include "host/common/PartFileNames.h"
#include "host/common/PartFileSettings.h"
#include "host/common/WriterCalls.h"
#include "host/zovuviz/NXDTKGroup.h"
#include "host/zovuviz/NXDTKInstance.h"

namespace ZEK {

class NXDTKComponentExporter;

// Objects are kept under the id of the entity that they come from, until the model goes. A second
// one under the same id is dropped. References and pointers to them stay good; a look-up answers
// null when there is none.
class CollectedModel : public LossReport {
 public:
  // The options outlive the model.
  CollectedModel(const UTF8String& outputPath, const NXConsumerOptions& options);
  ~CollectedModel();

  const NXConsumerOptions& Options() const { return options_; }
  const PartFileSettings& Settings() const { return settings_; }
  PartFileNames& FileNames() { return fileNames_; }

  // Takes progress to the host; silent until the host has said where to.
  const EventManager& Events() const { return *events_; }
  void SetEvents(const EventManager& events) { events_ = &events; }

  // --- Geometry; a geometric set has that of its content ---
  void AddGeometryProxies(const UTF8String& id, NXDTKGeometryProxyList proxies);
  void AddGeometryProxy(const UTF8String& id, NXDTKGeometryProxyPtr proxy);   // null: adds nothing
  const NXDTKGeometryProxyList& GeometryProxies(const UTF8String& id) const;  // may be empty

  // --- Geometric sets, and groups made of them ---
  void AddGeometricSet(const UTF8String& id) { geometricSets_.insert(id.Value()); }
  bool IsGeometricSet(const UTF8String& id) const { return geometricSets_.contains(id.Value()); }
  void AddGroup(const UTF8String& id, NXDTKGroup group);
  NXDTKGroup* Group(const UTF8String& id);
  const std::map<UTF8String, NXDTKGroup>& Groups() const { return groups_; }

  // --- Components and their places in assemblies ---
  void AddComponentExporter(const UTF8String& id, std::unique_ptr<NXDTKComponentExporter> exporter);
  NXDTKComponentExporter* ComponentExporter(const UTF8String& id) const;
  size_t ComponentCount() const { return components_.size(); }
  void AddInstance(const UTF8String& id, NXDTKInstance instance);
  const NXDTKInstance* InstanceRecord(const UTF8String& id) const;
  // For a child of which only geometry is saved: it is a loss when it is an instance or a
  // component.
  void CheckIsNoComponent(const IContainer& parent, const UTF8String& childId);

  // --- Layers and colours ---
  void AddLayer(const ILayer& layer) { layers_.push_back(&layer); }
  const std::vector<const ILayer*>& Layers() const { return layers_; }
  ParasolidBridgeRenderStyleCache& RenderStyles() { return renderStyles_; }
  const ParasolidBridgeRenderStyleCache& RenderStyles() const { return renderStyles_; }

  // --- Tolerances: of the first bodies since the last component, for the next one to take ---
  void UpdateTolerances(const IBrep& body);
  ModelingTolerances TakeTolerances();

 private:
  template <class Object>
  using Registry = std::unordered_map<std::string, Object>;

  const NXConsumerOptions& options_;
  const PartFileSettings settings_;
  PartFileNames fileNames_;
  const EventManager* events_;
  Registry<NXDTKGeometryProxyList> geometry_;
  std::unordered_set<std::string> geometricSets_;
  std::map<UTF8String, NXDTKGroup> groups_;  // in the order in which their members name them
  Registry<std::unique_ptr<NXDTKComponentExporter>> components_;
  Registry<NXDTKInstance> instances_;
  std::vector<const ILayer*> layers_;
  ParasolidBridgeRenderStyleCache renderStyles_;
  ModelingTolerances tolerances_;
};

}  // namespace ZEK

// What one part or assembly puts into its part file.
#pragma once

#include <vector>

#include "framework/Components.h"
#include "host/zovuviz/CollectedModel.h"

namespace ZEK {

// Parts and assemblies fill the two lists in their constructors. All content has been collected by
// then, and the model outlives the exporter.
class NXDTKComponentExporter {
 public:
  virtual ~NXDTKComponentExporter() = default;

  const IComponent& Component() const { return component_; }
  const UTF8String& FilePath() const { return filePath_; }
  const UTF8String& FileName() const { return fileName_; }  // without folder and extension
  const ModelingTolerances& Tolerances() const { return tolerances_; }

  const std::vector<UTF8String>& ChildIds() const { return childIds_; }  // geometry, sets
  const std::vector<const NXDTKInstance*>& Instances() const { return instances_; }

  // Colours, tolerances and geometry into the part that the writer has open. Each piece of geometry
  // goes in once, however often it is listed.
  void Write() const;
  // Takes an answer of the writer about something in this part: what it refused is a loss.
  void Check(int status, const UTF8String& name) const;

 protected:
  NXDTKComponentExporter(CollectedModel& model, const IComponent& component);

  CollectedModel& model_;
  std::vector<UTF8String> childIds_;
  std::vector<const NXDTKInstance*> instances_;

 private:
  const IComponent& component_;
  const UTF8String filePath_;
  const UTF8String fileName_;
  const ModelingTolerances tolerances_;
};

}  // namespace ZEK

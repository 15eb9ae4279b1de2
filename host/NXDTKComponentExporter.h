// What one part or assembly puts into its part file.
#pragma once

#include <memory>
#include <vector>

#include "framework/Components.h"
#include "host/CollectedModel.h"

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

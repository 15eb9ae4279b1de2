// Work planes, axes and points, each as a body with one open shell.
#pragma once

#include "host/zovuviz/CollectedModel.h"

namespace ZEK {

// The three exporters share one pattern: each borrows the model and a single entity, which must
// outlive it, and Export makes the proxy.
class NXDTKWorkAxisExporter {
 public:
  NXDTKWorkAxisExporter(CollectedModel& model, const IWorkAxis& axis)
      : model_(model), axis_(axis) {}

  NXDTKGeometryProxyPtr Export() const;

 private:
  CollectedModel& model_;
  const IWorkAxis& axis_;
};

class NXDTKWorkPlaneExporter {
 public:
  NXDTKWorkPlaneExporter(CollectedModel& model, const IWorkPlane& plane)
      : model_(model), plane_(plane) {}

  // Null when no body can be made from the plane, so callers have to test the result.
  NXDTKGeometryProxyPtr Export() const;

 private:
  CollectedModel& model_;
  const IWorkPlane& plane_;
};

class NXDTKWorkPointExporter {
 public:
  NXDTKWorkPointExporter(CollectedModel& model, const IWorkPoint& point)
      : model_(model), point_(point) {}

  NXDTKGeometryProxyPtr Export() const;

 private:
  CollectedModel& model_;
  const IWorkPoint& point_;
};

}  // namespace ZEK

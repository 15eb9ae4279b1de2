// Free points.
#pragma once

#include "host/zovuviz/CollectedModel.h"

namespace ZEK {

// Exports one point as a geometry proxy, and borrows the model and the point, which must outlive
// it.
class NXDTKPointExporter {
 public:
  NXDTKPointExporter(CollectedModel& model, const IPoint& point) : model_(model), point_(point) {}

  NXDTKGeometryProxyPtr Export() const;

 private:
  CollectedModel& model_;
  const IPoint& point_;
};

}  // namespace ZEK

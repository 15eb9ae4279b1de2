// Geometric sets: what they hold, and the groups that they may become.
#pragma once

#include "host/zovuviz/CollectedModel.h"

namespace ZEK {

// The geometry of all that the set lists. The group, if the options ask for one, goes into the
// model.
class NXDTKGeometricSetExporter {
 public:
  NXDTKGeometricSetExporter(CollectedModel& model, const IGeometricSet& set)
      : model_(model), set_(set) {}

  NXDTKGeometryProxyList Export() const;

 private:
  CollectedModel& model_;
  const IGeometricSet& set_;
};

}  // namespace ZEK

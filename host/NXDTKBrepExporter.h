// Bodies: as Parasolid transmit data, or edge by edge.
#pragma once

#include "host/CollectedModel.h"

namespace ZEK {

class NXDTKBrepExporter {
 public:
  NXDTKBrepExporter(CollectedModel& model, const IBrep& body) : model_(model), body_(body) {}

  NXDTKGeometryProxyList Export() const;

 private:
  CollectedModel& model_;
  const IBrep& body_;
};

}  // namespace ZEK

// Bodies: as Parasolid transmit data, or edge by edge.
#pragma once

#include "host/zovuviz/CollectedModel.h"

namespace ZEK {

// What can't be exported is reported as a loss.
class NXDTKBrepExporter {
 public:
  NXDTKBrepExporter(CollectedModel& model, const IBrep& body) : model_(model), body_(body) {}

  NXDTKGeometryProxyList Export() const;

 private:
  NXDTKGeometryProxyList ExportParasolidBodies() const;
  NXDTKGeometryProxyList ExportEdges() const;

  CollectedModel& model_;
  const IBrep& body_;
};

}  // namespace ZEK

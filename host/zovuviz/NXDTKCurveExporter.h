// Free curves, and the edges of bodies that have no transmit data.
#pragma once

#include <span>

#include "host/zovuviz/CollectedModel.h"

namespace ZEK {

// The curves carry the name, visibility and colour of the entity that they belong to. What can't be
// turned is reported as a loss; segments without a curve are passed over.
class NXDTKCurveExporter {
 public:
  NXDTKCurveExporter(CollectedModel& model, const IEntity& owner) : model_(model), owner_(owner) {}

  NXDTKGeometryProxyList Export(std::span<const ICurveData> segments) const;
  NXDTKGeometryProxyList Export(std::span<const Edge> edges) const;  // in their directions

 private:
  // Adds the curve, or the piece of it that an edge uses.
  void Export(const ICurveData& data, const Edge* edge, NXDTKGeometryProxyList& proxies) const;

  CollectedModel& model_;
  const IEntity& owner_;
};

}  // namespace ZEK

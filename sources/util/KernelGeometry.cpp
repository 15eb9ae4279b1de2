#include "sources/util/KernelGeometry.h"

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

namespace {

double GrowthOf(const Dtk_transfo& transform) { return transform.TransformDir({1, 0, 0}).Norm(); }

void Move(std::vector<Dtk_pnt>& points, const Dtk_transfo& transform) {
  for (Dtk_pnt& point : points) point = transform.TransformPoint(point);
}

void Move(Dtk_Limits& limits, const Dtk_transfo& transform) {
  for (std::optional<Dtk_Limit>& limit : limits) {
    if (limit) Move(limit->points, transform);
  }
}

}  // namespace

void Dtk_IntersectionData::Transform(const Dtk_transfo& transform) {
  baseParameter *= GrowthOf(transform);
  chordalError *= GrowthOf(transform);
  Move(chart, transform);
  Move(limits, transform);
}

void Dtk_BlendData::Transform(const Dtk_transfo& transform) {
  for (double& radius : radii) radius *= GrowthOf(transform);
  Move(limits, transform);
}

#include "host/zovuviz/NXDTKCurveExporter.h"

#include <variant>

#include "host/common/ModelCurves.h"
#include "host/zovuviz/EntityAttributes.h"

namespace ZEK {

NXDTKGeometryProxyList NXDTKCurveExporter::Export(std::span<const ICurveData> segments) const {
  NXDTKGeometryProxyList proxies;
  for (const ICurveData& segment : segments) {
    if (!std::holds_alternative<std::monostate>(segment)) Export(segment, nullptr, proxies);
  }
  return proxies;
}

NXDTKGeometryProxyList NXDTKCurveExporter::Export(std::span<const Edge> edges) const {
  NXDTKGeometryProxyList proxies;
  for (const Edge& edge : edges) Export(edge.curve, &edge, proxies);
  return proxies;
}

void NXDTKCurveExporter::Export(const ICurveData& data, const Edge* edge,
                                NXDTKGeometryProxyList& proxies) const {
  const CurveOrFault made = NXDTKMakeCurve(data, edge);
  if (const auto* curve = std::get_if<Dtk_CurvePtr>(&made)) {
    proxies.push_back(NXDTKMakeProxy(*curve, NXDTKEntityAttributes(owner_), model_.RenderStyles()));
  } else {
    model_.ReportLoss(owner_, std::get<const char*>(made));
  }
}

}  // namespace ZEK

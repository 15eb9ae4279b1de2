#include "host/zovuviz/NXDTKBrepExporter.h"

#include "host/common/BodyForms.h"
#include "host/zovuviz/EntityAttributes.h"
#include "host/zovuviz/NXDTKCurveExporter.h"

namespace ZEK {

NXDTKGeometryProxyList NXDTKBrepExporter::Export() const {
  switch (FormOf(body_)) {
    case BodyForm::kParasolid:
      return ExportParasolidBodies();
    case BodyForm::kEdges: {
      const bool hasData = body_.Kind() != BodyKind::kUnknown && !body_.ParasolidBodies().empty();
      return hasData ? ExportParasolidBodies() : ExportEdges();
    }
    case BodyForm::kNone:
      break;
  }
  model_.ReportLoss(body_, kUnknownBody);
  return {};
}

NXDTKGeometryProxyList NXDTKBrepExporter::ExportParasolidBodies() const {
  const std::vector<int> bodies =
      ExportThroughBridge(body_, model_.RenderStyles(), model_.Options(), &model_.Events());
  if (bodies.empty()) model_.ReportLoss(body_, kNoParasolidBody);

  const int version = model_.Settings().transmitVersion;
  NXDTKGeometryProxyList proxies;
  for (const int& body : bodies) {
    ZEKParaSolidBufferWrapper buffer;
    const int error = ParasolidBridgePSComponent::PS_PART_transmit_b(
        1, &body, ParasolidBridgePSComponent::kTransmitFormat, 10 * version, buffer.records.get());
    if (error == 0) {
      proxies.push_back(
          NXDTKMakeProxy(std::move(buffer), NXDTKEntityAttributes(body_), model_.RenderStyles()));
    } else {
      model_.ReportLoss(body_, "no transmit data of version " + std::to_string(version) +
                                   " or older (Parasolid error " + std::to_string(error) + ")");
    }
  }
  return proxies;
}

NXDTKGeometryProxyList NXDTKBrepExporter::ExportEdges() const {
  if (body_.Edges().empty()) model_.ReportLoss(body_, kNoEdges);
  return NXDTKCurveExporter(model_, body_).Export(body_.Edges());
}

}  // namespace ZEK

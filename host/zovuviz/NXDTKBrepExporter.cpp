#include "host/zovuviz/NXDTKBrepExporter.h"

#include "host/zovuviz/EntityAttributes.h"
#include "host/zovuviz/NXDTKCurveExporter.h"

namespace ZEK {
namespace {

enum class Form { kNone, kParasolid, kEdges };

Form FormOf(BodyContent content) {
  switch (content) {
    case BodyContent::kSolids:
    case BodyContent::kSheets:
    case BodyContent::kSolidsAndSheets:
      return Form::kParasolid;
    case BodyContent::kWires:
      return Form::kEdges;
    case BodyContent::kNone:
      break;
  }
  return Form::kNone;
}

Form FormOf(const IBrep& body) {
  switch (body.Kind()) {
    case BodyKind::kSolid:
    case BodyKind::kSheet:
    case BodyKind::kSolids:
    case BodyKind::kSheets:
      return Form::kParasolid;
    case BodyKind::kWire:
    case BodyKind::kWires:
      return body.ParasolidBodies().empty() ? Form::kEdges : Form::kParasolid;
    case BodyKind::kUnknown:
      break;
  }
  return FormOf(body.Content());
}

}  // namespace

NXDTKGeometryProxyList NXDTKBrepExporter::Export() const {
  switch (FormOf(body_)) {
    case Form::kParasolid:
      return ExportParasolidBodies();
    case Form::kEdges:
      return ExportEdges();
    case Form::kNone:
      break;
  }
  model_.ReportLoss(body_, "a body of unknown kind");
  return {};
}

NXDTKGeometryProxyList NXDTKBrepExporter::ExportParasolidBodies() const {
  const NXConsumerOptions& options = model_.Options();
  const ParasolidBridgeBodyExporter bridge(body_, model_.RenderStyles(),
                                           options.ParasolidRepairType(),
                                           options.ParasolidRepairLevel(), &model_.Events());
  const std::vector<int> bodies = bridge.ExportBody();
  if (bodies.empty()) model_.ReportLoss(body_, "a body that can't be turned into a Parasolid body");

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
  if (body_.Edges().empty()) model_.ReportLoss(body_, "a wire body without edges");
  return NXDTKCurveExporter(model_, body_).Export(body_.Edges());
}

}  // namespace ZEK

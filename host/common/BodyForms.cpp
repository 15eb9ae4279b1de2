/*
 * Sorts bodies into those that go out as Parasolid data, those that go out as edges and those that
 * can't be taken, and fetches the Parasolid tags from the bridge.
 */
#include "host/common/BodyForms.h"

namespace ZEK {
namespace {

BodyForm FormOf(BodyContent content) {
  switch (content) {
    case BodyContent::kSolids:
    case BodyContent::kSheets:
    case BodyContent::kSolidsAndSheets:
      return BodyForm::kParasolid;
    case BodyContent::kWires:
      return BodyForm::kEdges;
    case BodyContent::kNone:
      break;
  }
  // Placed behind the switch instead of in a default, so that compilers can still warn about an
  // enumerator without a case.
  return BodyForm::kNone;
}

}  // namespace

BodyForm FormOf(const IBrep& body) {
  switch (body.Kind()) {
    case BodyKind::kSolid:
    case BodyKind::kSheet:
    case BodyKind::kSolids:
    case BodyKind::kSheets:
      return BodyForm::kParasolid;
    case BodyKind::kWire:
    case BodyKind::kWires:
      return BodyForm::kEdges;
    case BodyKind::kUnknown:
      break;
  }
  // Reached only when the kind tells nothing; a known kind is never checked against the content.
  return FormOf(body.Content());
}

std::vector<int> ExportThroughBridge(const IBrep& body,
                                     const ParasolidBridgeRenderStyleCache& styles,
                                     const NXConsumerOptions& options, const EventManager* events) {
  ParasolidBridgeBodyExporter bridge(body, styles, options.ParasolidRepairType(),
                                     options.ParasolidRepairLevel(), events);
  // Both must be set before ExportBody runs.
  bridge.SetWantBodyColor(false);
  bridge.SetWantDowngradeBodyColorToFace(false);
  return bridge.ExportBody();
}

}  // namespace ZEK

#include "host/zovuviz/NXDTKAnnotationExporter.h"

#include "framework/Exceptions.h"
#include "host/common/CalloutBuilder.h"
#include "host/common/CalloutPlane.h"
#include "host/common/FrameworkGeometry.h"
#include "host/zovuviz/EntityAttributes.h"

namespace ZEK {
namespace {

using namespace PMI3DAExtensionData;
using LabelData = AnnotationLabelExtensionData;

// Takes the items of a label one by one.
struct LabelReader {
  const CalloutPlane& plane;
  const bool hasTahoma;
  CalloutBuilder callout{};

  void operator()(const ALTextItem& item) {
    callout.AddText(plane.Settled(item), hasTahoma ? "Tahoma" : "blockfont");
  }

  void operator()(const ALLeaderItem& item) {
    constexpr size_t kMostPieces = 2;
    if (item.lineBreaks.size() > kMostPieces) {
      AssertOption::ReportFailure("A leader in more than two pieces; part files keep one bend");
    }
    for (const auto& piece : item.lineBreaks) {
      for (const auto& [first, second] : piece) {
        callout.AddLeaderSegment(NXDTKMakePoint(plane.ToPlane(first)),
                                 NXDTKMakePoint(plane.ToPlane(second)));
      }
    }
  }

  void operator()(const ALArrowItem& item) {
    constexpr double kUsualAngle = 28.648;  // degrees
    ALArrowItem arrow = plane.Settled(item);
    if (arrow.includedAngle == 0) arrow.includedAngle = kUsualAngle;
    callout.SetArrow(arrow);
  }
};

}  // namespace

NXDTKGeometryProxyPtr NXDTKAnnotationExporter::Export() const {
  const LabelData* label = FindExtensionData<LabelData>(callout_);
  if (label && label->items.empty()) return nullptr;
  const bool isNote = label && label->locatorType == LabelData::LocatorType::kNote;
  const bool isLabel = label && label->locatorType == LabelData::LocatorType::kLabel;
  if (!isNote && !isLabel) return Lose(kNeitherNoteNorLabel);
  if (isNote && model_.Settings().format == 45)
    return Lose("format 45 has no notes without leader");

  const CalloutPlane plane(*label, model_.Settings().isMetric);
  LabelReader reader{plane,
                     model_.Options().NXVersion() > NXConsumerOptions::NXVersionEnum::kFormat45};
  for (const ALDataItem& item : label->items) std::visit(reader, item);
  const CalloutBuilder& callout = reader.callout;
  if (!callout.HasText()) return Lose("has no text");
  if (isLabel && callout.HasFurtherTips()) model_.ReportLoss(callout_, kFurtherArrows);

  auto proxy =
      NXDTKMakeProxy(isLabel ? callout.MakeLabel(plane.Frame()) : callout.MakeNote(plane.Frame()),
                     NXDTKEntityAttributes(callout_), model_.RenderStyles());
  proxy->Info().SetColor({0, 0, 0});
  return proxy;
}

NXDTKGeometryProxyPtr NXDTKAnnotationExporter::Lose(const char* reason) const {
  model_.ReportLoss(callout_, reason);
  return nullptr;
}

}  // namespace ZEK

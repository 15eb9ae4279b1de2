#include "host/zovuviz/NXDTKAnnotationExporter.h"

#include <optional>
#include <vector>

#include "framework/Exceptions.h"
#include "framework/ExtensionData.h"
#include "host/common/AnnotationFrame.h"
#include "host/common/FrameworkGeometry.h"
#include "host/zovuviz/EntityAttributes.h"
#include "sources/util/BaseTypes/values/Dtk_LineTypeDefinition.h"
#include "sources/util/DrawingPmi/Dtk_Fdt.h"
#include "sources/util/DrawingPmi/Dtk_Symbol.h"
#include "sources/util/entities/Dtk_Info.h"

namespace ZEK {
namespace {

using namespace PMI3DAExtensionData;
using LabelData = AnnotationLabelExtensionData;

Dtk_terminator_type TerminatorType(ALArrowItem::ArrowType type) {
  using enum ALArrowItem::ArrowType;
  switch (type) {
    case kClosed:
      return TerminatorTypeClosedArrow;
    case kOpen:
      return TerminatorTypeOpenArrow;
    case kCross:
      return TerminatorTypeCrossArrow;
    case kNone:
      return TerminatorTypeNone;
  }
  return TerminatorTypeClosedArrow;
}

Dtk_TextStyle::Justification Justification(ALTextItem::TextJustification justification) {
  using enum ALTextItem::TextJustification;
  switch (justification) {
    case kLeft:
      return Dtk_TextStyle::JustificationLeft;
    case kCentre:
      return Dtk_TextStyle::JustificationCenter;
    case kRight:
      return Dtk_TextStyle::JustificationRight;
  }
  return Dtk_TextStyle::JustificationLeft;
}

Dtk_pnt ToModel(const Position& position, const LabelData& label) {
  return NXDTKMakePoint(position.TransformBy(label.transform));
}

Dtk_transfo FrameOf(const LabelData& label) {
  std::vector<Dtk_pnt> points;
  for (const ALDataItem& item : label.items) {
    const auto* leader = std::get_if<ALLeaderItem>(&item);
    if (!leader) continue;
    const bool isForward = leader->leaderDirection == ALLeaderItem::LeaderDirection::kForward;
    for (const auto& piece : leader->lineBreaks) {
      for (const auto& [first, second] : piece) {
        points.push_back(ToModel(isForward ? first : second, label));
        points.push_back(ToModel(isForward ? second : first, label));
      }
    }
  }
  return NXDTKAnnotationFrame(points);
}

// Takes the items of a label one by one, and what it makes of them lies in the label's frame.
class LabelReader {
 public:
  LabelReader(const LabelData& label, const CollectedModel& model)
      : label_(label), model_(model), frame_(FrameOf(label)), toFrame_(frame_) {
    toFrame_.Invert();
  }

  void operator()(const ALTextItem& item) {
    Dtk_Text::Content content;
    for (const UTF8String& line : item.lines) content.text += line.Value() + "\n";
    content.inner.PlaceMiddleLeftAt(LocationOf(item));
    content.outer = content.inner;
    content.style = StyleOf(item);
    content.type = dtk_text_type_value;

    const Dtk_InfoPtr info = Dtk_Info::Create();
    info->AddAttribute("NX_AlignmentPosition", item.textAlignment);
    info->AddAttribute("NX_FontGapFactor", item.gap);
    info->AddAttribute("NX_LineGapFactor", item.lineSpacing > 0 ? item.lineSpacing : 1.0);
    info->SetColor(NXDTKMakeColor(item.textColor));
    texts_.AddText(Dtk_Text(content, info));
  }

  void operator()(const ALLeaderItem& item) {
    constexpr size_t kMostPieces = 2;
    if (item.lineBreaks.size() > kMostPieces) {
      AssertOption::ReportFailure("A leader in more than two pieces; part files keep one bend");
    }
    for (const auto& piece : item.lineBreaks) {
      for (const auto& [first, second] : piece) {
        if (leaderPoints_.IsEmpty()) leaderPoints_.PushBack(ToFrame(first));
        leaderPoints_.PushBack(ToFrame(second));
      }
    }
  }

  void operator()(const ALArrowItem& item) {
    arrow_.type = TerminatorType(item.arrowType);
    arrow_.width = item.width == 0 ? FromMillimetres(1.87) : item.width;
    arrow_.angle = item.includedAngle == 0 ? 28.648 : item.includedAngle;
    const Dtk_pnt tip = ToFrame(item.origin);
    if (arrow_.tip && *arrow_.tip != tip) hasFurtherTips_ = true;
    arrow_.tip = tip;
  }

  const Dtk_transfo& Frame() const { return frame_; }
  const Dtk_CompositeText& Texts() const { return texts_; }

  bool HasFurtherTips() const { return hasFurtherTips_; }  // beside that of the leader

  Dtk_LeaderPtr Leader() const {
    constexpr double kThickness = 0.75;  // in millimetres
    const Dtk_pnt tip = arrow_.tip ? *arrow_.tip : FarEnd();
    const Dtk_LeaderPtr leader =
        Dtk_Leader::Create({.width = arrow_.width}, tip, arrow_.type, PointsBehind(tip));
    for (const Dtk_InfoPtr& info : {leader->GetInfo(), leader->GetArrowHead().info}) {
      info->SetCurveThicknessInMM(kThickness);
      info->SetCurveLineType(DTK_SOLIDLINE);
    }
    leader->GetInfo()->AddAttribute("NX_TextToLineGap", 0.0);
    leader->GetArrowHead().info->AddAttribute("NX_ArrowAngle", arrow_.angle);
    return leader;
  }

 private:
  struct Arrow {
    Dtk_terminator_type type = TerminatorTypeClosedArrow;
    double width = 0;
    double angle = 0;  // in degrees
    std::optional<Dtk_pnt> tip;
  };

  Dtk_pnt ToFrame(const Position& position) const {
    return toFrame_.TransformPoint(ToModel(position, label_));
  }

  double FromMillimetres(double length) const {
    constexpr double kMillimetresPerInch = 25.4;
    return model_.Settings().isMetric ? length : length / kMillimetresPerInch;
  }

  Dtk_pnt LocationOf(const ALTextItem& item) const {
    Dtk_pnt location = ToFrame(item.origin);
    location.y -= static_cast<double>(item.lines.size()) * FromMillimetres(0.5);
    return location;
  }

  Dtk_TextStyle StyleOf(const ALTextItem& item) const {
    const bool hasTahoma =
        model_.Options().NXVersion() > NXConsumerOptions::NXVersionEnum::kFormat45;
    Dtk_TextStyle style;
    style.font_name = hasTahoma ? "Tahoma" : "blockfont";
    style.char_height = item.size > 0 ? item.size : FromMillimetres(11);
    style.ratio = item.aspectRatio;
    style.justification = Justification(item.textJustification);
    return style;
  }

  // The end of the leader that is farther from the text; without one the text's place.
  Dtk_pnt FarEnd() const {
    const Dtk_pnt text = texts_[0].inner_box.bottom_left;
    if (leaderPoints_.IsEmpty()) return text;
    const Dtk_pnt& first = leaderPoints_[0];
    const Dtk_pnt& last = leaderPoints_[leaderPoints_.Count() - 1];
    return (first - text).Norm() > (last - text).Norm() ? first : last;
  }

  // At most two: more than one bend isn't kept.
  Dtk_tab<Dtk_pnt> PointsBehind(const Dtk_pnt& tip) const {
    Dtk_tab<Dtk_pnt> points = leaderPoints_;
    if (points.Count() <= 2) return points;
    points.Reverse();
    const size_t next = points[0] == tip ? 1 : 0;
    return {points[next], points[next + 1]};
  }

  const LabelData& label_;
  const CollectedModel& model_;
  const Dtk_transfo frame_;
  Dtk_transfo toFrame_;
  Dtk_CompositeText texts_;
  Dtk_tab<Dtk_pnt> leaderPoints_;
  Arrow arrow_;
  bool hasFurtherTips_ = false;
};

}  // namespace

NXDTKGeometryProxyPtr NXDTKAnnotationExporter::Export() const {
  const LabelData* label = FindExtensionData<LabelData>(callout_);
  if (label && label->items.empty()) return nullptr;
  const bool isNote = label && label->locatorType == LabelData::LocatorType::kNote;
  const bool isLabel = label && label->locatorType == LabelData::LocatorType::kLabel;
  if (!isNote && !isLabel) return Lose("is neither a note nor a label");
  if (isNote && model_.Settings().format == 45)
    return Lose("format 45 has no notes without leader");

  LabelReader reader(*label, model_);
  for (const ALDataItem& item : label->items) std::visit(reader, item);
  if (reader.Texts().GetNumTexts() == 0) return Lose("has no text");

  if (isLabel && reader.HasFurtherTips()) {
    model_.ReportLoss(callout_, "has several arrows, of which part files keep the last");
  }

  const Dtk_SymbolPtr symbol = Dtk_Symbol::Create();
  symbol->TextRef() = reader.Texts();
  if (isLabel) symbol->AddLeader(reader.Leader());
  auto proxy = NXDTKMakeProxy(Dtk_Fdt::Create(reader.Frame(), symbol),
                              NXDTKEntityAttributes(callout_), model_.RenderStyles());
  proxy->Info().SetColor({0, 0, 0});
  return proxy;
}

NXDTKGeometryProxyPtr NXDTKAnnotationExporter::Lose(const char* reason) const {
  model_.ReportLoss(callout_, reason);
  return nullptr;
}

}  // namespace ZEK

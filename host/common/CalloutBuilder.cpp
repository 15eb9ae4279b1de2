/*
 * Gathers the texts, leader points and last arrow of a callout, then makes a note or a label from
 * them. The Add and Set calls come first, since MakeNote and MakeLabel read what has been gathered
 * by then and change nothing. A label differs from a note only in its leader, whose tip and bend
 * points are worked out when it is made.
 */
#include "host/common/CalloutBuilder.h"

#include "host/common/FrameworkGeometry.h"
#include "sources/util/BaseTypes/values/Dtk_LineTypeDefinition.h"
#include "sources/util/DrawingPmi/Dtk_Fdt.h"
#include "sources/util/DrawingPmi/Dtk_Symbol.h"
#include "sources/util/entities/Dtk_Info.h"

namespace ZEK {
namespace {

using namespace PMI3DAExtensionData;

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
  // For a value outside the enumeration: the same type an Arrow starts with.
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

// A note passes a null leader.
Dtk_FdtPtr MakeAnnotation(const Dtk_transfo& frame, const Dtk_CompositeText& texts,
                          const Dtk_LeaderPtr& leader) {
  const Dtk_SymbolPtr symbol = Dtk_Symbol::Create();
  symbol->TextRef() = texts;
  symbol->AddLeader(leader);
  return Dtk_Fdt::Create(frame, symbol);
}

}  // namespace

void CalloutBuilder::AddText(const ALTextItem& item, const Dtk_string& font) {
  Dtk_Text::Content content;
  // The last line gets a line break too: "A" and "B" become "A\nB\n".
  for (const UTF8String& line : item.lines) content.text += line.Value() + "\n";
  content.inner.PlaceMiddleLeftAt(NXDTKMakePoint(item.origin));
  content.outer = content.inner;
  content.style.font.name = font;
  content.style.char_height = item.size;
  content.style.ratio = item.aspectRatio;
  content.style.justification = Justification(item.textJustification);
  content.type = dtk_text_type_value;

  const Dtk_InfoPtr info = Dtk_Info::Create();
  info->AddAttribute("NX_AlignmentPosition", item.textAlignment);
  info->AddAttribute("NX_FontGapFactor", item.gap);
  info->AddAttribute("NX_LineGapFactor", item.lineSpacing);
  info->SetColor(NXDTKMakeColor(item.textColor));
  texts_.AddText(Dtk_Text(content, info));
}

void CalloutBuilder::AddLeaderSegment(const Dtk_pnt& first, const Dtk_pnt& second) {
  // Only the first segment adds its start. Segments A-B and B-C give A, B, C; if a later one
  // starts elsewhere, that start is dropped.
  if (leaderPoints_.IsEmpty()) leaderPoints_.PushBack(first);
  leaderPoints_.PushBack(second);
}

void CalloutBuilder::SetArrow(const ALArrowItem& item) {
  const Dtk_pnt tip = NXDTKMakePoint(item.origin);
  // Several arrows at the same tip count as one. Once set, the flag stays, even if a later arrow
  // returns to an earlier tip.
  if (arrow_.tip && *arrow_.tip != tip) hasFurtherTips_ = true;
  arrow_ = {TerminatorType(item.arrowType), item.width, item.includedAngle, tip};
}

Dtk_FdtPtr CalloutBuilder::MakeNote(const Dtk_transfo& frame) const {
  return MakeAnnotation(frame, texts_, nullptr);
}

Dtk_FdtPtr CalloutBuilder::MakeLabel(const Dtk_transfo& frame) const {
  return MakeAnnotation(frame, texts_, Leader());
}

Dtk_LeaderPtr CalloutBuilder::Leader() const {
  constexpr double kThickness = 0.75;  // in millimetres
  // The tip of the arrow wins over the leader's own ends, even if it lies on neither of them.
  const Dtk_pnt tip = arrow_.tip ? *arrow_.tip : FarEnd();
  const Dtk_LeaderPtr leader =
      Dtk_Leader::Create({.width = arrow_.width}, tip, arrow_.type, PointsBehind(tip));
  // The line and the arrowhead each have an info of their own, so both need the thickness and line
  // type.
  for (const Dtk_InfoPtr& info : {leader->GetInfo(), leader->GetArrowHead().info}) {
    info->SetCurveThicknessInMM(kThickness);
    info->SetCurveLineType(DTK_SOLIDLINE);
  }
  leader->GetInfo()->AddAttribute("NX_TextToLineGap", 0.0);
  leader->GetArrowHead().info->AddAttribute("NX_ArrowAngle", arrow_.angle);
  return leader;
}

// The end of the leader that is farther from the text; without one the text's place.
Dtk_pnt CalloutBuilder::FarEnd() const {
  // Reads the first text without a check, which is why a label needs one.
  const Dtk_pnt text = texts_[0].inner_box.bottom_left;
  if (leaderPoints_.IsEmpty()) return text;
  const Dtk_pnt& first = leaderPoints_[0];
  const Dtk_pnt& last = leaderPoints_[leaderPoints_.Count() - 1];
  return (first - text).Norm() > (last - text).Norm() ? first : last;
}

// At most two: more than one bend isn't kept.
Dtk_tab<Dtk_pnt> CalloutBuilder::PointsBehind(const Dtk_pnt& tip) const {
  Dtk_tab<Dtk_pnt> points = leaderPoints_;
  // Segments add at least two points, so the list is empty here.
  if (points.Count() < 2) return points;
  if (points.Count() == 2) {  // a straight leader: its stub has no length
    // The end away from the tip, given twice. With points (0, 0) and (10, 0) and the tip at (0,
    // 0), the distances are 0 and 10, so (10, 0) is taken. Equal distances take the second point.
    const Dtk_pnt far = points[(points[0] - tip).Norm() > (points[1] - tip).Norm() ? 0 : 1];
    return {far, far};
  }
  points.Reverse();
  // Skips the tip if the reversed list starts with it. A, B, C with the tip at C turns into C, B,
  // A and gives B, A; with a tip off the leader it gives C, B. At least three points are left
  // here, so next + 1 stays in range.
  const size_t next = points[0] == tip ? 1 : 0;
  return {points[next], points[next + 1]};
}

}  // namespace ZEK

// The notes and labels of a CollectedPart. They lie in its work coordinate system; where they stand
// is said by their texts, not by their origin.
#include <algorithm>

#include "host/common/CalloutBuilder.h"
#include "host/common/FrameworkGeometry.h"
#include "host/legacy/toolkit/CollectedPart.h"

namespace ZEK {

using namespace PMI3DAExtensionData;

// A font's number is its index in fonts_ plus one. For a new name the index equals the old size,
// which is where push_back then puts it: with two fonts held, a third name gets index 2 and number
// 3, and asking again finds index 2 and answers 3.
UGW_RESULT<int> CollectedPart::FindFont(const std::string& name, bool) {
  const auto place = std::ranges::find(fonts_, name) - fonts_.begin();
  if (place == std::ssize(fonts_)) fonts_.push_back(name);
  return {kDone, static_cast<int>(place) + 1};
}

bool CollectedPart::AddText(const UGW_TEXT& text, CalloutBuilder& callout) const {
  // Numbers start at 1, so 0 and anything past the last font are refused before font - 1 is used
  // as an index.
  if (text.font < 1 || text.font > std::ssize(fonts_)) return false;
  callout.AddText(
      {.lines = {text.lines.begin(), text.lines.end()},
       .origin = text.origin,
       .size = text.size,
       .aspectRatio = text.aspectRatio,
       .gap = text.gap,
       .lineSpacing = text.lineSpacing,
       .textColor = text.colour,
       .textJustification = static_cast<ALTextItem::TextJustification>(text.justification),
       .textAlignment = text.alignment},
      fonts_[static_cast<size_t>(text.font - 1)]);
  return true;
}

UGW_RESULT<UGW_TAG> CollectedPart::CreateNote(const UGW_TEXT& text, const Position&) {
  if (format_ == 45) return {kNotInThisFormat};
  CalloutBuilder callout;
  if (!AddText(text, callout)) return {kBadArgument};
  // Dereferenced without a check: SetWorkCsys has to keep workCsys_ on a tag with a frame.
  return AddGeometry(callout.MakeNote(*FindFrame(workCsys_)));
}

UGW_RESULT<UGW_TAG> CollectedPart::CreateLabel(const UGW_TEXT& text,
                                               std::span<const UGW_LEADER> leaders,
                                               std::span<const UGW_ARROW> arrows, const Position&) {
  CalloutBuilder callout;
  if (!AddText(text, callout)) return {kBadArgument};
  for (const UGW_LEADER& leader : leaders) {
    for (const UGW_LEADER_BREAK& piece : leader.pieces) {
      // Leaders and pieces are flattened. The builder gets the segments in order, but not which
      // leader each belongs to.
      for (const auto& [start, end] : piece.segments) {
        callout.AddLeaderSegment(NXDTKMakePoint(start), NXDTKMakePoint(end));
      }
    }
  }
  for (const UGW_ARROW& arrow : arrows) {
    // The angle comes in radians and goes on in degrees: pi / 6 becomes 30.
    callout.SetArrow({.arrowType = static_cast<ALArrowItem::ArrowType>(arrow.arrowType),
                      .origin = arrow.origin,
                      .width = arrow.width,
                      .includedAngle = arrow.includedAngle * 180 / MathUtil::kPI});
  }
  // This is only reported; the label is still made. A text without lines is reported under an
  // empty name, since lines[0] wouldn't exist.
  if (callout.HasFurtherTips()) {
    toolkit_.losses->ReportLoss("The label \"" + (text.lines.empty() ? "" : text.lines[0]) + '"',
                                kFurtherArrows);
  }
  return AddGeometry(callout.MakeLabel(*FindFrame(workCsys_)));
}

}  // namespace ZEK

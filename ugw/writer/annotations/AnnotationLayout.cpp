/*
 * Works out from the settings of a callout where its text, its leader's stub and the box around
 * them lie. The size of the text block comes first, then its top left corner, from which the text
 * point and the stub are measured. Y points up, so steps down the text are negative.
 */
#include "ugw/writer/annotations/AnnotationLayout.h"

namespace Dtk_Ugw {
namespace {

using Leader = AnnotationSettings::Leader;

// There is one gap fewer than lines, each half a character high times the factor: 3 lines of
// height 10 with factor 1 give 10 * (3 + 2 * 0.5) = 40.
double GetTextHeight(const AnnotationSettings& settings) {
  const auto lines = static_cast<double>(settings.lines.size());
  if (lines == 0) return 0;
  return settings.charHeight * (lines + (lines - 1) * settings.lineGapFactor * 0.5);
}

// Of two middle lines the longer one.
size_t GetStubLine(const std::vector<AnnotationSettings::Line>& lines, int32_t textAlignment) {
  // Needs at least one line, or the subtraction would wrap around; GetStubIndent sees to that.
  if (textAlignment == Leader::kLastLine) return lines.size() - 1;
  if (textAlignment != Leader::kMiddleLine) return 0;
  const size_t middle = lines.size() / 2;
  const bool hasTwo = lines.size() % 2 == 0;
  // Of 4 lines the candidates are 1 and 2, counted from 0; at equal width it is 2.
  return hasTwo && lines[middle - 1].width > lines[middle].width ? middle - 1 : middle;
}

// From the left edge of the text block to the end of the line that the stub points at.
double GetStubIndent(const AnnotationSettings& settings, double textWidth) {
  if (settings.lines.empty()) return 0;
  const Leader& leader = *settings.leader;
  const double width = settings.lines[GetStubLine(settings.lines, leader.textAlignment)].width;
  // In a block 100 wide, a line of 60 starts at 0, 20 or 40 for justification 1, 2 or 3.
  const double left = (textWidth - width) * (settings.justification - 1) / 2;
  return leader.stubSide == Leader::kLeftOfText ? left : left + width;
}

// From the top of the text block down to the middle of that line, or of the block.
double GetStubDepth(const AnnotationSettings& settings, double textHeight) {
  const double halfLine = settings.charHeight / 2;
  switch (settings.leader->textAlignment) {
    case Leader::kMiddleLine:
      return textHeight / 2;
    case Leader::kLastLine:
      return textHeight - halfLine;
    default:
      return halfLine;
  }
}

}  // namespace

AnnotationLayout::AnnotationLayout(const AnnotationSettings& settings)
    : textWidth(settings.GetWidth()), textHeight(GetTextHeight(settings)) {
  const std::optional<Leader>& leader = settings.leader;
  // The symbol point lies at the foot of the first line, one character height below the top.
  const Dtk_pnt topLeft = settings.symbolPoint + Dtk_dir(0, settings.charHeight, 0);
  // Positions run from 1 to 9 in rows of three from the top left. Position 6 gives row 1 and
  // column 2: the right edge at half height.
  const int32_t row = (settings.alignmentPosition - 1) / 3;
  const int32_t column = (settings.alignmentPosition - 1) % 3;
  textPoint = topLeft + Dtk_dir(column * textWidth / 2, -row * textHeight / 2, 0);
  box.Merge(topLeft);
  box.Merge(topLeft + Dtk_dir(textWidth, -textHeight, 0));
  // The helpers below read the leader without asking whether there is one.
  if (!leader) return;

  textPoint.z = leader->tip.z;
  const Dtk_dir outwards(leader->stubSide == Leader::kLeftOfText ? -1 : 1, 0, 0);
  const Dtk_dir toLine(GetStubIndent(settings, textWidth), -GetStubDepth(settings, textHeight), 0);
  stubStart = topLeft + toLine + leader->textToLineGap * outwards;
  stubEnd = stubStart + leader->stubLength * outwards;
  for (const Dtk_pnt& point : {leader->tip, stubStart, stubEnd}) box.Merge(point);
}

}  // namespace Dtk_Ugw

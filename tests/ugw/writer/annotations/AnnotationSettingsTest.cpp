// What is read from a callout, and where its parts lie.
#include "ugw/writer/annotations/AnnotationSettings.h"

#include <gmock/gmock.h>

#include "sources/util/BaseTypes/values/Dtk_LineTypeDefinition.h"
#include "sources/util/DrawingPmi/Dtk_Symbol.h"
#include "sources/util/entities/Dtk_Info.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/writer/annotations/AnnotationLayout.h"

namespace Dtk_Ugw {
namespace {

using testing::ElementsAre;
using Leader = AnnotationSettings::Leader;

// Each Read() wraps the current symbol anew, so edits made to the symbol between two reads show up
// in the second.
struct Annotations : testing::Test {
  AnnotationSettings Read() {
    const auto read = ReadAnnotationSettings(*part, *Dtk_Fdt::Create(Dtk_transfo(), symbol));
    EXPECT_EQ(read.status, 0);
    return read.value;
  }
  AnnotationSettings ReadText(const char16_t* text) {
    symbol->TextRef()[0].text = text;
    return Read();
  }
  // Replaces the symbol, so references into the former one must not be used afterwards. points[0]
  // is the tip and two more points are required; the empty text keeps TextRef()[0] valid.
  void SetLeader(const Dtk_Leader::ArrowSize& size, Dtk_terminator_type type,
                 const Dtk_tab<Dtk_pnt>& points) {
    symbol = Dtk_Symbol::Create();
    symbol->TextRef().AddText({});
    symbol->AddLeader(Dtk_Leader::Create(size, points[0], type, {points[1], points[2]}));
  }

  TestPart part{45};
  Dtk_SymbolPtr symbol = Dtk_SymbolPtr::DynamicCastFrom(MakeSampleAnnotation()->GetObject());
};

TEST_F(Annotations, WidthOfLinesIsThatOfCharacters) {
  EXPECT_NEAR(ReadText(u"AB").GetWidth(), 20.528432, 1e-6);
  // An accented letter is exactly as wide as its base letter, hence no tolerance.
  EXPECT_EQ(ReadText(u"\u00E9\u00E9").GetWidth(), ReadText(u"ee").GetWidth());
  EXPECT_EQ(ReadText(u"").GetWidth(), 0);
}

TEST_F(Annotations, LinesOfAllTexts) {
  Dtk_Text second;
  second.text = u"C\n\nD\n";
  symbol->TextRef().AddText(second);
  std::vector<std::string> lines;
  // A break at the end of a text opens no further line, while the empty line between C and D
  // stays.
  for (const auto& line : ReadText(u"A\r\nB\r\n").lines) lines.push_back(line.text);
  EXPECT_THAT(lines, ElementsAre("A", "B", "C", "", "D"));
}

TEST_F(Annotations, Styles) {
  // Thin lines (0 and 0.25) get width 3, those of 0.5 and 1 get 1, and 1.4 gets 2. A negative
  // thickness gives 1, unlike 0. A break line shares the font of a solid one.
  const struct {
    double thickness;
    uint32_t lineType;
    int32_t width, font;
  } cases[] = {{-1, DTK_SOLIDLINE, 1, 1},  {0, DTK_DASHED, 3, 2},  {0.25, DTK_DOTTED_DASHED, 3, 7},
               {0.5, DTK_BREAKLINE, 1, 1}, {1, DTK_PHANTOM, 1, 3}, {1.4, DTK_DOTTED, 2, 5}};
  Dtk_Info& info = *symbol->GetLeader(0)->GetInfo();
  for (const auto& c : cases) {
    info.SetCurveThicknessInMM(c.thickness);
    info.SetCurveLineType(c.lineType);
    const AnnotationStyle style = Read().leader->lineStyle;
    EXPECT_EQ(style.width, c.width) << c.thickness;
    EXPECT_EQ(style.font, c.font) << c.lineType;
    EXPECT_EQ(style.color, Stored::CubeColor(0, 0, 5));
  }
  info.SetColor({});
  EXPECT_EQ(Read().leader->lineStyle.color, AnnotationStyle::kNoColor);
}

TEST_F(Annotations, ArrowHeads) {
  const std::pair<int, int32_t> types[] = {{0, 206},  {2, 201},  {3, 101},  {6, 104},
                                           {16, 212}, {25, 115}, {26, 206}, {40, 206}};
  // Types 0, 26 and 40 share code 206. The first size is the length, and the angle is atan(2 / 4)
  // = 26.565 degrees.
  for (const auto& [type, code] : types) {
    SetLeader({4, 2}, static_cast<Dtk_terminator_type>(type), {{0, 0}, {1, 1}, {2, 1}});
    const Leader leader = *Read().leader;
    EXPECT_EQ(leader.arrowType, code) << type;
    EXPECT_NEAR(leader.arrowLength, 4, 1e-12);
    EXPECT_NEAR(leader.arrowAngle, 26.565051, 1e-6);
  }
}

TEST_F(Annotations, LineOfTwoPiecesTellsTheStub) {
  const struct {
    double tip;
    Leader::StubSide side;
  } cases[] = {{40, Leader::kRightOfText}, {-15, Leader::kLeftOfText}};
  // Only the tip differs between the cases, so the side follows from where the tip lies relative
  // to the text. The stub runs from x = 30 to 12, which makes it 18 long.
  for (const auto& c : cases) {
    SetLeader({4, 2}, TerminatorTypeOpenArrow, {{c.tip, 0}, {30, 5}, {12, 5}});
    symbol->TextRef()[0].inner_box.bottom_left = {10, 0};
    symbol->TextRef()[0].text = u"AB";
    EXPECT_EQ(Read().leader->stubSide, c.side);
    EXPECT_EQ(Read().leader->stubLength, 18);
  }
  // The leader is still that of the last case, which gave left and 18; attributes win over what
  // the points tell.
  symbol->GetLeader(0)->GetInfo()->AddAttribute("NX_StubSide", 2);
  symbol->GetLeader(0)->GetInfo()->AddAttribute("NX_StubLength", 7.0);
  EXPECT_EQ(Read().leader->stubSide, Leader::kRightOfText);
  EXPECT_EQ(Read().leader->stubLength, 7);
}

TEST_F(Annotations, SizesThatAreNoneCountAsNotGiven) {
  SetLeader({0, 0}, TerminatorTypeOpenArrow, {{0, 0}, {1, 1}, {2, 1}});
  symbol->TextRef()[0].style.char_height = 0;
  const AnnotationSettings settings = Read();
  EXPECT_EQ(settings.charHeight, 11);
  EXPECT_EQ(settings.lineGapFactor, 1);
  EXPECT_EQ(settings.leader->arrowLength, 5);
  EXPECT_EQ(settings.leader->arrowAngle, 30.9637);

  symbol->TextRef()[0].style.char_height = 5;
  symbol->TextRef()[0].style.line_spacing = 3;
  // The factor counts the gap between lines in half heights: 3 / (5 / 2) = 1.2.
  EXPECT_DOUBLE_EQ(Read().lineGapFactor, 1.2);
}

TEST_F(Annotations, DefaultsAreMillimetresInAnInchPartToo) {
  const TestPart inches(60, false);
  SetLeader({0, 0}, TerminatorTypeOpenArrow, {{0, 0}, {1, 1}, {1, 2}});
  symbol->TextRef()[0].style.char_height = 0;
  const auto read = ReadAnnotationSettings(*inches, *Dtk_Fdt::Create(Dtk_transfo(), symbol));
  EXPECT_DOUBLE_EQ(read->charHeight, 11 / 25.4);
  EXPECT_DOUBLE_EQ(read->leader->textToLineGap, 10 / 25.4);
}

// --- Layout ---

struct Corners {
  double left, right, bottom, top;
};

// As a reader finds them: from the text point, whose place in the block the alignment tells.
std::vector<Corners> CornersOfLines(const AnnotationSettings& settings,
                                    const AnnotationLayout& layout) {
  // Positions 1 to 9 run row by row from the top left. Position 6 is column 2, row 1: the text
  // point lies on the right edge at half height, so left is x - width and top is y + height / 2.
  const int position = settings.alignmentPosition - 1;
  const double left = layout.textPoint.x - position % 3 * layout.textWidth / 2;
  double top = layout.textPoint.y + position / 3 * layout.textHeight / 2;
  std::vector<Corners> lines;
  for (const AnnotationSettings::Line& line : settings.lines) {
    // Justification 1, 2, 3 is left, centred, right: a centred line of width 2 in a block of 12
    // starts 5 from the left.
    const double start = left + (settings.justification - 1) * (layout.textWidth - line.width) / 2;
    lines.push_back({start, start + line.width, top - settings.charHeight, top});
    top -= settings.charHeight * (1 + settings.lineGapFactor / 2);
  }
  return lines;
}

TEST(AnnotationLayout, StubLiesBesideTheTextAtItsLine) {
  AnnotationSettings settings;
  settings.charHeight = 4;
  settings.symbolPoint = {20, 30};
  settings.leader.emplace();
  settings.leader->stubLength = 6;
  settings.leader->textToLineGap = 1.5;
  const std::vector<AnnotationSettings::Line> texts[] = {
      {{"", 9}}, {{"", 9}, {"", 3}}, {{"", 2}, {"", 12}, {"", 5}}};
  for (const auto& lines : texts) {
    // Each setting is one digit of the variant. Variant 100 gives alignment position 2,
    // justification 3, text alignment 1 and a stub on the right.
    for (int variant = 0; variant < 9 * 3 * 3 * 2; ++variant) {
      settings.lines = lines;
      settings.alignmentPosition = 1 + variant % 9;
      settings.justification = 1 + variant / 9 % 3;
      settings.leader->textAlignment = 1 + variant / 27 % 3;
      settings.leader->stubSide = variant / 81 == 0 ? Leader::kLeftOfText : Leader::kRightOfText;
      const AnnotationLayout layout(settings);
      const std::vector<Corners> corners = CornersOfLines(settings, layout);
      // The symbol point fixes the bottom of the first line, whatever the alignment or the number
      // of lines.
      EXPECT_NEAR(corners[0].bottom, 30, 1e-12);

      const bool isLeft = settings.leader->stubSide == Leader::kLeftOfText;
      // Stays this large if no line is near the height of the stub, and then the check below
      // fails.
      double nearest = 1e9;
      for (const Corners& line : corners) {
        const double y = layout.stubStart.y;
        if (y < line.bottom - 1.5 || y > line.top + 1.5) continue;  // also of two middle lines
        const double gap =
            isLeft ? line.left - layout.stubStart.x : layout.stubStart.x - line.right;
        // Where the stub lies between two lines of different width, the one that reaches closer to
        // it decides the gap.
        nearest = std::min(nearest, gap);
      }
      EXPECT_NEAR(nearest, 1.5, 1e-12) << variant;
      EXPECT_NEAR(layout.stubEnd.x - layout.stubStart.x, isLeft ? -6 : 6, 1e-12);
      EXPECT_EQ(layout.stubEnd.y, layout.stubStart.y);
    }
  }
}

}  // namespace
}  // namespace Dtk_Ugw

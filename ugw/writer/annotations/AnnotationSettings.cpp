/*
 * Turns an annotation into the settings that a callout is laid out with, or refuses it with a
 * reason. The order of reading matters: the text style first, then the lines, whose widths are
 * estimated from it, then the leader, whose side depends on the width of the text. Many values
 * come from an "NX_" attribute if there is one, else from the annotation's own data or a default.
 * Default lengths are given in millimetres and converted to the units of the part.
 */
#include "ugw/writer/annotations/AnnotationSettings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <sstream>

#include "sources/util/BaseTypes/values/Dtk_LineTypeDefinition.h"
#include "sources/util/DrawingPmi/Dtk_Symbol.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/entities/Dtk_Info.h"
#include "ugw/om/display/COLOR_table.h"
#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {
namespace {

using Leader = AnnotationSettings::Leader;

// --- Attributes ---

int32_t IntegerOr(const Dtk_Info& info, const char* key, int32_t otherwise) {
  // An attribute that is there but yields no integer counts like a missing one.
  const Dtk_Val* const value = info.GetAttributePtr(key);
  return value ? value->GetInt().value_or(otherwise) : otherwise;
}

double NumberOr(const Dtk_Info& info, const char* key, double otherwise) {
  const Dtk_Val* const value = info.GetAttributePtr(key);
  return value ? value->GetDouble().value_or(otherwise) : otherwise;
}

// Zero and negative sizes mean that none was given.
double SizeOr(double size, double otherwise) { return size > 0 ? size : otherwise; }

uint16_t GetPartColorIndex(const NewPart& part, const Dtk_Info& info) {
  const Dtk_RGB color = info.GetColor();
  // An undefined colour must not reach the search, which would pick some colour of the part for
  // it.
  return color.IsUndefined() ? AnnotationStyle::kNoColor : part.colors->FindNearestColor(color);
}

int32_t ToNxFont(uint32_t lineType) {
  // Line types outside this range are drawn solid.
  const bool isKnown = lineType >= DTK_SOLIDLINE && lineType <= DTK_DOTTED_DASHED;
  return static_cast<int32_t>(isKnown ? lineType : DTK_SOLIDLINE);
}

int32_t ToNxWidth(double millimetres) {
  enum { kNormal = 1, kThick = 2, kThin = 3 };
  if (millimetres > 1) return kThick;
  // 0.3 is thin, 0.5 and 1 are normal, 1.2 is thick. A negative thickness is normal as well, not
  // thin.
  return millimetres >= 0 && millimetres < 0.5 ? kThin : kNormal;
}

AnnotationStyle ReadStyle(const NewPart& part, const Dtk_Info& info) {
  return {GetPartColorIndex(part, info), ToNxFont(info.GetCurveLineType()),
          ToNxWidth(info.GetCurveThicknessInMM())};
}

// --- Text ---

int32_t ToNxJustification(Dtk_TextStyle::Justification justification) {
  if (justification == Dtk_TextStyle::JustificationCenter) return AnnotationSettings::kCentre;
  if (justification == Dtk_TextStyle::JustificationRight) return AnnotationSettings::kRight;
  return AnnotationSettings::kLeft;
}

// The first text speaks for all.
void ReadTextStyle(const NewPart& part, const Dtk_Text& text, AnnotationSettings& settings) {
  constexpr double kDefaultHeight = 11;  // mm

  const Dtk_Info& info = *text.GetInfo();
  const Dtk_TextStyle& style = text.style;
  const int32_t position = IntegerOr(info, "NX_AlignmentPosition", settings.alignmentPosition);
  // Other values are dropped and the default stays, since the layout computes a row and a column
  // from this number.
  if (position >= 1 && position <= 9) settings.alignmentPosition = position;
  // Set before the line spacing is read, which is divided by it: a height of zero is replaced
  // here.
  settings.charHeight = SizeOr(style.char_height, part.FromMillimetres(kDefaultHeight));
  settings.widthRatio = SizeOr(style.ratio, settings.widthRatio);
  settings.fontGapFactor = NumberOr(info, "NX_FontGapFactor", settings.fontGapFactor);
  // Expressed in half character heights, as the layout counts its gaps: a spacing of 5 at height
  // 10 gives the factor 1.
  const double lineSpacing = style.line_spacing / (settings.charHeight * 0.5);
  settings.lineGapFactor =
      NumberOr(info, "NX_LineGapFactor", SizeOr(lineSpacing, settings.lineGapFactor));
  settings.letteringAngle = NumberOr(info, "NX_LetteringAngle", settings.letteringAngle);
  settings.heightFactor = NumberOr(info, "NX_HeightFactor", settings.heightFactor);
  settings.justification = ToNxJustification(style.justification);
  settings.style = ReadStyle(part, info);
  settings.fontName = style.font.name.ToUtf8();
  settings.symbolPoint = text.inner_box.bottom_left;
}

// A line feed ends a line, behind the last one comes no empty line. Carriage returns go.
std::vector<std::string> SplitTextLines(const Dtk_string& text) {
  std::vector<std::string> lines;
  std::istringstream stream(text.ToUtf8());
  for (std::string line; std::getline(stream, line);) {
    // Only those at the end of the line go. If the line has nothing else, the search answers npos,
    // which plus 1 is 0, and the whole line is erased.
    line.erase(line.find_last_not_of('\r') + 1);
    lines.push_back(line);
  }
  return lines;
}

// Estimates without font metrics, from the number of characters and the gaps between them. Two
// characters of height 10 with ratio 1 and gap factor 0 give (0.1147 + 2 * 0.8757) * 10, about
// 18.7.
double EstimateLineWidth(const AnnotationSettings& settings, std::string_view line) {
  constexpr double kCharacter = 0.875749, kGap = 0.114723119, kExtraGap = 0.131;  // of the height

  // In UTF-8 the bytes that continue a character have the top bits 10. Leaving them out counts
  // characters, not bytes: an "é" of two bytes is one.
  const auto startsCharacter = [](char byte) { return (byte & 0xC0) != 0x80; };
  const auto count = static_cast<double>(std::ranges::count_if(line, startsCharacter));
  if (count == 0) return 0;
  return ((count - 1) * (settings.fontGapFactor * kExtraGap + kGap) +
          count * settings.widthRatio * kCharacter) *
         settings.charHeight;
}

// Puts the lines of all texts into one list, each measured with the style of the first text, which
// must have been read by now.
void ReadLines(const Dtk_CompositeText& texts, AnnotationSettings& settings) {
  for (size_t i = 0; i < texts.GetNumTexts(); ++i) {
    for (std::string& line : SplitTextLines(texts[i].text)) {
      // Measured before the line is moved away in the next statement.
      const double width = EstimateLineWidth(settings, line);
      settings.lines.push_back({std::move(line), width});
    }
  }
}

// --- Leader ---

// Filled ones begin with 1, the others with 2.
int32_t ToNxArrowType(Dtk_terminator_type type) {
  constexpr int32_t kNone = 206;
  constexpr std::array<int32_t, 27> kTypes = {
      kNone, 202, 201, 101, 203, 204, 104, 213, 113, 203, 205, 205, kNone, kNone,
      kNone, 203, 212, 205, 211, 209, 109, 109, 214, 215, 114, 115, kNone};
  // The type is the index, so one beyond the end of the table must be caught; it gets no arrow
  // head.
  return type < kTypes.size() ? kTypes[type] : kNone;
}

void ReadArrowHead(const NewPart& part, const Dtk_Leader::ArrowHead& arrow, Leader& leader) {
  constexpr double kDefaultLength = 5, kDefaultDot = 1.5;  // mm

  const Dtk_Info& info = *arrow.info;
  const double width = arrow.Width(), height = arrow.Height();
  leader.tip = arrow.location;
  leader.arrowType = ToNxArrowType(arrow.type);
  leader.arrowStyle = ReadStyle(part, info);
  leader.arrowLength = SizeOr(width, part.FromMillimetres(kDefaultLength));
  // Both sizes are needed for an angle, else the default stays. Width 5 and height 3 give about 31
  // degrees.
  if (width > 0 && height > 0) {
    leader.arrowAngle = std::atan(height / width) * 180 / std::numbers::pi;
  }
  // The attribute comes last and so outdoes the angle computed from the size.
  leader.arrowAngle = NumberOr(info, "NX_ArrowAngle", leader.arrowAngle);
  leader.dotDiameter = NumberOr(info, "NX_DotDiameter", part.FromMillimetres(kDefaultDot));
}

// A line of two pieces ends with the stub.
void ReadLeaderStub(const Dtk_Leader& from, const AnnotationSettings& settings, Leader& leader) {
  const Dtk_CurvePtr curve = from.GetLeaderCurve();
  const auto* const line = dtk_Cast<Dtk_Polyline>(curve.get());
  // Any other curve doesn't show where a stub begins, so the default length and side stay.
  if (!line || line->GetNumPoints() != 3) return;
  // Only the horizontal distance counts, as the layout draws the stub level: from x = -30 to x =
  // -10 it is 20 long.
  leader.stubLength = std::abs(line->GetPoint(1).x - line->GetPoint(2).x);
  const double middle = settings.symbolPoint.x + settings.GetWidth() / 2;
  // Point 0 is the arrow's end. If it lies to the right of the middle of the text, the stub leaves
  // on that side.
  if (line->GetPoint(0).x > middle) leader.stubSide = Leader::kRightOfText;
}

Leader ReadLeader(const NewPart& part, const Dtk_Leader& from, const AnnotationSettings& settings) {
  constexpr double kDefaultStub = 20, kDefaultGap = 10;  // mm

  Leader leader;
  ReadArrowHead(part, from.GetArrowHead(), leader);
  // The three sources of the length go from weak to strong: this default, then the curve, then the
  // attribute "NX_StubLength".
  leader.stubLength = part.FromMillimetres(kDefaultStub);
  ReadLeaderStub(from, settings, leader);

  const Dtk_Info& info = *from.GetInfo();
  leader.lineStyle = ReadStyle(part, info);
  leader.stubLength = NumberOr(info, "NX_StubLength", leader.stubLength);
  leader.textToLineGap = NumberOr(info, "NX_TextToLineGap", part.FromMillimetres(kDefaultGap));
  leader.textOverStubFactor = NumberOr(info, "NX_TextOverStubFactor", leader.textOverStubFactor);
  leader.textAlignment = IntegerOr(info, "NX_TextAlignment", leader.textAlignment);
  const int32_t side = IntegerOr(info, "NX_StubSide", leader.stubSide);
  // Any number but that for the left becomes the right side, so the layout meets just these two.
  leader.stubSide = side == Leader::kLeftOfText ? Leader::kLeftOfText : Leader::kRightOfText;
  return leader;
}

}  // namespace

// The width of the widest line, and 0 when there are no lines. The leader's side and the layout
// both build on it.
double AnnotationSettings::GetWidth() const {
  double widest = 0;
  for (const Line& line : lines) widest = std::max(widest, line.width);
  return widest;
}

Dtk_Result<AnnotationSettings> ReadAnnotationSettings(NewPart& part, const Dtk_Fdt& annotation) {
  const auto* const symbol = dtk_Cast<Dtk_Symbol>(annotation.GetObject().get());
  const auto refuse = [&](const char* why) { return part.Refuse(dtkErrorCannotCompute, why); };
  // This comes before the first text is read below, which must exist.
  if (!symbol || symbol->GetText().GetNumTexts() == 0) return {refuse("it has no text")};
  const size_t leaders = symbol->GetNumLeaders();
  if (leaders > 1) return {refuse("it has several leaders")};
  if (leaders == 0 && part.format() == 45)
    return {refuse("format 45 holds no note without a leader")};

  AnnotationSettings settings;
  ReadTextStyle(part, symbol->GetText()[0], settings);
  ReadLines(symbol->GetText(), settings);
  // Needs the lines in the settings already, because the side of the stub is judged by their
  // width.
  if (leaders == 1) settings.leader = ReadLeader(part, *symbol->GetLeader(0), settings);
  return {dtkNoError, std::move(settings)};
}

// Builds an annotation with text and exactly one leader, so that ReadAnnotationSettings accepts it
// in format 45 too. Three lines of text stand to the right of an arrow that points down to the
// left.
Dtk_FdtPtr MakeSampleAnnotation() {
  const Dtk_SymbolPtr symbol = Dtk_Symbol::Create();
  Dtk_Text text;
  text.text = u"SampleText\nsub1\nsub2";
  text.style.justification = Dtk_TextStyle::JustificationLeft;
  text.style.char_height = 11;
  text.style.ratio = 1;
  Dtk_Info& look = *text.GetInfo();
  // Row 1, column 0 in the layout: the left edge at half the height of the text.
  look.AddAttribute("NX_AlignmentPosition", 4);
  look.AddAttribute("NX_FontGapFactor", 0.0);
  look.AddAttribute("NX_LineGapFactor", 1.0);
  look.AddAttribute("NX_LetteringAngle", 0.0);
  look.AddAttribute("NX_HeightFactor", 2.0);
  look.SetColor({255, 0, 0});
  // The thicknesses 0.1 here, 0.7 for the line and 2 for the arrow cover thin, normal and thick.
  look.SetCurveThicknessInMM(0.1);
  symbol->TextRef().AddText(text);

  const Dtk_LeaderPtr leader = Dtk_Leader::Create({5, 3}, {-60, -40, 0}, TerminatorTypeClosedArrow,
                                                  {{-30, 0, 0}, {-10, 0, 0}});
  Dtk_Info& line = *leader->GetInfo();
  line.SetColor({0, 0, 255});
  line.SetCurveThicknessInMM(0.7);
  line.SetCurveLineType(DTK_PHANTOM);
  line.AddAttribute("NX_TextToLineGap", 10.0);
  line.AddAttribute("NX_TextOverStubFactor", 0.1);
  // Agrees with the points of the leader, whose last piece runs from x = -30 to x = -10.
  line.AddAttribute("NX_StubLength", 20.0);
  line.AddAttribute("NX_StubSide", 1);
  line.AddAttribute("NX_TextAlignment", 1);
  Dtk_Info& arrow = *leader->GetArrowHead().info;
  // Replaces the angle that would follow from the size of the arrow head.
  arrow.AddAttribute("NX_ArrowAngle", 30.0);
  arrow.AddAttribute("NX_DotDiameter", 1.5);
  arrow.SetColor({255, 0, 255});
  arrow.SetCurveThicknessInMM(2);
  arrow.SetCurveLineType(DTK_SOLIDLINE);
  symbol->AddLeader(leader);

  const Dtk_FdtPtr annotation = Dtk_Fdt::Create(Dtk_transfo(), symbol);
  annotation->SetName("MyAnnot");
  return annotation;
}

}  // namespace Dtk_Ugw

// The records of callouts, held against labels that NX made, and against what a reader needs.
#include "ugw/writer/annotations/AnnotationWriting.h"

#include <gmock/gmock.h>

#include <numbers>
#include <set>
#include <span>

#include "sources/util/DrawingPmi/Dtk_Symbol.h"
#include "sources/util/entities/Dtk_Info.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/om/annotation/AnnotationRecords.h"
#include "ugw/om/annotation/Fonts.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/writer/annotations/AnnotationSettings.h"

namespace Dtk_Ugw {
namespace {

using namespace Stored;
using namespace UGS;
using testing::ElementsAre;
using testing::ElementsAreArray;

constexpr int32_t kViewsOfAnnotation = 0x28010181;  // a record area

template <class Record>
ShaPtr<Record> TargetOf(const RM_complex_record& record) {
  // Follows the first link alone, so the record must have at least one.
  return DynamicCast<Record>(record.links[0].GetTarget());
}

ShaPtr<ANN_TEXT_dim_or_main_text> TextOf(const DRAFT_base& annotation) {
  // The annotation must have a TXTBL1 record, as the result of the lookup is dereferenced
  // unchecked.
  return TargetOf<ANN_TEXT_dim_or_main_text>(*RecordOf<TXTBL1>(annotation));
}

std::vector<double> PointsOf(const ANN_LINE& line) { return DoublesOf(line, 0xC100640); }

// Without a leader the callout is a note, with one it is a label; the writer treats the two
// differently.
Dtk_FdtPtr Callout(const Dtk_Text& text, const Dtk_LeaderPtr& leaderOrNull,
                   const Dtk_transfo& placement = {}) {
  const Dtk_SymbolPtr symbol = Dtk_Symbol::Create();
  symbol->TextRef().AddText(text);
  if (leaderOrNull) symbol->AddLeader(leaderOrNull);
  return Dtk_Fdt::Create(placement, symbol);
}

// Gives the tip but no further points, so no stub can be read from the course of the line.
Dtk_LeaderPtr ArrowAt(const Dtk_pnt& tip) {
  return Dtk_Leader::Create({1, 1}, tip, TerminatorTypeOpenArrow, {});
}

// --- Labels in part files of NX, in inches ---

struct NxLabel {
  const char* text;
  Dtk_pnt tip, symbolPoint;
  // 1 puts the stub on the left of the text, 2 on the right.
  int32_t stubSide;
  double textWidth;
  // What NX stored for them.
  double angle;
  // The stub starts beside the text, at half its height, and ends away from it. For HEIGHT_Z it
  // starts at 6.926964753 - 0.0625 = 6.864464753 and ends 0.25 further left. The text point is the
  // middle of the text.
  Dtk_pnt stubStart, stubEnd, textPoint;
  // Left, bottom, right and top of text and tip together. For HEIGHT_Z the tip sets left and
  // bottom, and the text sets right and top: 5.328988693 + 0.25 = 5.578988693.
  std::array<double, 4> box;
  // Width in 64ths of the character height, without the fraction: 2.154166667 / 0.25 * 64 = 551.47
  // gives 551.
  int32_t widthUnits;
};

const NxLabel kNxLabels[] = {
    {"HEIGHT_Z",
     {6.163547068, 5.134987764},
     {6.926964753, 5.328988693},
     1,
     2.154166667,
     0.6157073209,
     {6.864464753, 5.453988693},
     {6.614464753, 5.453988693},
     {8.004048347, 5.453988552},
     {6.163547039, 5.134987831, 9.081130981, 5.578988552},
     551},
    {"LENGHT_X",
     {3.943231775, 3.265210594},
     {1.045444843, 2.390331005},
     2,
     2.154166667,
     4.188790205,
     {3.260288593, 2.515331005},
     {3.510288593, 2.515331005},
     {2.122528076, 2.51533103},
     {1.045444846, 2.39033103, 3.943231821, 3.265210629},
     551},
    {"WIDTH_Y",
     {5.513008829, 3.240715696},
     {6.120720064, 2.69115892},
     1,
     1.881770833,
     5.319980458,
     {6.058220064, 2.81615892},
     {5.808220064, 2.81615892},
     {7.061605453, 2.81615901},
     {5.513008595, 2.69115901, 8.002490997, 3.240715742},
     481},
    {"HEIGHT",
     {6.164379524, 4.619305905},
     {7.139088094, 4.146890704},
     1,
     1.609375,
     5.800027552,
     {7.076588094, 4.271890704},
     {6.826588094, 4.271890704},
     {7.943775654, 4.27189064},
     {6.164379597, 4.14689064, 8.748462677, 4.619306087},
     412},
    {"DIAMETER",
     {5.788724468, 6.089305905},
     {2.899666408, 6.806611181},
     2,
     2.154166667,
     2.037347603,
     {5.114510158, 6.931611181},
     {5.364510158, 6.931611181},
     {3.976749659, 6.931611061},
     {2.899666309, 6.089305878, 5.788724422, 7.056611061},
     551},
};

// The label as a host would ask for it.
Dtk_FdtPtr AskFor(const NxLabel& label) {
  constexpr double kHeight = 0.25;

  const auto count = static_cast<double>(std::string_view(label.text).size());
  Dtk_Text text;
  text.text = label.text;
  // Solves width = height * (count * 0.875749 * ratio + (count - 1) * 0.245723119) for the ratio.
  // HEIGHT_Z is 8.6167 heights wide; less seven gaps that leaves 6.8966, or 0.8621 for each of
  // eight characters, so the ratio is about 0.984.
  text.style.char_height = kHeight;
  // Gives the text the width that it has in NX's own font.
  text.style.ratio = (label.textWidth / kHeight - (count - 1) * 0.245723119) / count / 0.875749;
  text.inner_box.bottom_left = label.symbolPoint;
  Dtk_Info& look = *text.GetInfo();
  // Position 5 is the middle of the block, which is why the expected text points are centres.
  look.AddAttribute("NX_AlignmentPosition", 5);
  look.AddAttribute("NX_FontGapFactor", 1.0);
  look.AddAttribute("NX_LineGapFactor", 1.0);
  look.SetColor({51, 102, 51});
  look.SetCurveThicknessInMM(1.4);

  const auto leader = Dtk_Leader::Create({0.125, 0.1}, label.tip, TerminatorTypeFillArrow, {});
  Dtk_Info& arrow = *leader->GetArrowHead().info;
  // Takes the place of the angle that the sizes would give, atan(0.1 / 0.125) = 38.7 degrees.
  arrow.AddAttribute("NX_ArrowAngle", 30.0);
  arrow.AddAttribute("NX_DotDiameter", 0.04);
  Dtk_Info& line = *leader->GetInfo();
  // The leader has no points besides its tip, so side and length of the stub have to come as
  // attributes.
  line.AddAttribute("NX_StubSide", label.stubSide);
  line.AddAttribute("NX_StubLength", 0.25);
  line.AddAttribute("NX_TextToLineGap", 0.0625);
  for (Dtk_Info* info : {&arrow, &line}) {
    info->SetColor({51, 51, 51});
    info->SetCurveThicknessInMM(0.35);
  }
  return Callout(text, leader);
}

TEST(AnnotationWriting, LabelsAreDrawnLikeThoseOfNX) {
  TestPart part(45, /*isMetric=*/false);
  for (const NxLabel& nx : kNxLabels) ASSERT_EQ(WriteAnnotation(*part, AskFor(nx)), 0);
  const SavedPart saved = part.Save();
  const auto labels = saved.All<ANN_LABEL>();
  // The loop pairs labels and table by index, which relies on labels being saved in the order of
  // writing.
  ASSERT_EQ(labels.size(), std::size(kNxLabels));
  for (size_t i = 0; i < labels.size(); ++i) {
    const NxLabel& nx = kNxLabels[i];
    const auto& label = labels[i];
    SCOPED_TRACE(nx.text);
    EXPECT_THAT(label->box, AreNear({nx.box.begin(), nx.box.end()}, 1e-6));
    EXPECT_EQ(label->stubTextFactor, 0.1);

    // Of a line's right end NX leaves out the gap behind the last character.
    const double exact = nx.stubSide == 1 ? 1e-7 : 2e-3;
    const auto arrow = RecordOf<ARWBLK>(*label);
    const double sixth = std::numbers::pi / 6;
    // Tip, direction of the leader, and last the angle of the arrow, which was asked for as 30
    // degrees and is stored in radians.
    EXPECT_THAT(std::span(arrow->doubles).first(5),
                AreNear({nx.tip.x, nx.tip.y, nx.angle, 0.002, sixth}, exact));
    EXPECT_NEAR(arrow->doubles[5], 0.04, 2e-4);
    EXPECT_THAT(arrow->ints, ElementsAre(1, 257, 3));

    // The order of the records matters: the stub comes first, then the leader line.
    const auto stub = RecordOf<LINEBK>(*label, 0), leader = RecordOf<LINEBK>(*label, 1);
    EXPECT_THAT(stub->ints, ElementsAre(261, 3));
    EXPECT_THAT(leader->ints, ElementsAre(260, 3));
    const auto stubLine = TargetOf<ANN_LINE_stub_line>(*stub);
    const auto leaderLine = TargetOf<ANN_LINE_dimension_line1>(*leader);
    // Stub and leader line meet at the end of the stub. On the right NX starts the stub a little
    // nearer: for LENGHT_X, 1.045444843 + 2.154166667 + 0.0625 = 3.262111510 against 3.260288593,
    // a difference of 0.0018 that the wider tolerance admits.
    EXPECT_THAT(PointsOf(*stubLine),
                AreNear({nx.stubStart.x, nx.stubStart.y, nx.stubEnd.x, nx.stubEnd.y}, exact));
    EXPECT_THAT(PointsOf(*leaderLine),
                AreNear({nx.tip.x, nx.tip.y, nx.stubEnd.x, nx.stubEnd.y}, exact));
    const auto& styles = label->FindValue<RM_int_record_area>(0x949C0)->value;
    EXPECT_THAT(std::span(styles).subspan(3), ElementsAre(173, 1, 3, 173, 1, 3));  // leader, arrow

    const auto sizes = RecordOf<PBLBL4>(*label);
    // The sizes asked for come back in inches as they were given; of them only the angle changes
    // its unit.
    EXPECT_THAT(sizes->doubles, AreNear({0.125, 0.25, 0.0625, 0.002, sixth, 0.04}, 1e-7));
    const auto& choices = sizes->ints;  // alignment position, shape of the arrow, side, filling
    EXPECT_THAT((std::array{choices[0], choices[3], choices[4], choices[20]}),
                ElementsAre(5, 1, nx.stubSide, 1));
    EXPECT_THAT(RecordOf<PBFMDP>(*label)->doubles, AreNear({2, 0.002, 0}));

    const auto block = RecordOf<TXTBL1>(*label);
    EXPECT_THAT(block->ints, ElementsAre(2, 1, 137, 1, 1));
    EXPECT_NEAR(block->doubles[4], nx.textWidth, 1e-7);
    EXPECT_THAT(std::span(block->doubles).first(2), AreNear({nx.symbolPoint.x, nx.symbolPoint.y}));
    const auto text = TextOf(*label);
    // For HEIGHT_Z the middle is 6.926964753 + 2.154166667 / 2 = 8.004048087, and NX stored
    // 8.004048347, so 1e-6 is as close as can be asked.
    EXPECT_NEAR(text->values[0], nx.textPoint.x, 1e-6);
    EXPECT_NEAR(text->values[1], nx.textPoint.y, 1e-6);
    const auto lines = GetTextLines(*text);
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_EQ(lines[0].text, nx.text);
    // One unit of leeway covers the fraction that is cut off.
    EXPECT_NEAR(lines[0].width, nx.widthUnits, 1);
  }
}

// Code and class of each.
std::set<std::pair<int32_t, std::string_view>> AreasOf(RM_entity& entity) {
  // A set, so an area that occurs several times counts once. The cast to a reference throws if an
  // item is no record area.
  std::set<std::pair<int32_t, std::string_view>> areas;
  for (const auto& item : entity.GetOptPointerValue().stack.items) {
    areas.emplace(dynamic_cast<const RM_record_area&>(*item).code, item->GetClassName());
  }
  return areas;
}

TEST(AnnotationWriting, LabelsHaveAllRecordAreasOfThoseInFilesOfNX) {
  TestPart part(45);
  ASSERT_EQ(WriteAnnotation(*part, MakeSampleAnnotation()), 0);
  const SavedPart saved = part.Save();
  const auto ours = AreasOf(*saved.All<ANN_LABEL>().at(0));

  size_t labels = 0;
  for (const auto& path : RealPartFiles("part-45-")) {
    File file("real", "", Header{});
    file.OpenFromFile(path.string());  // some of its other records can't be read
    for (const auto& object : file.GetBloc<StandardBloc>(BlocType::kRM)->GetObjects()) {
      const auto label = DynamicCast<ANN_LABEL>(object);
      if (!label) continue;
      auto theirs = AreasOf(*label);
      // They stand in one view only, and point at an object.
      for (const int32_t code : {kViewsOfAnnotation, 0x4015661}) {
        // Erases the pair of code and class, so an area of the same code but another class would
        // still be compared. Erasing a pair that is absent does nothing.
        theirs.erase({code, RM_one_link_record_area::kClassName});
      }
      // Compared in one direction: areas that only our label has are accepted, areas that only
      // theirs has are not.
      EXPECT_THAT(theirs, testing::IsSubsetOf(ours));
      ++labels;
    }
  }
  // Without this the test would pass with nothing compared.
  if (labels == 0) GTEST_SKIP() << "no labels that NX made";
}

// --- Files ---

TEST(AnnotationWriting, EachKindInEachFormatAndUnit) {
  // The first element spells out std::pair because the type of the list is deduced from it; the
  // others are converted.
  for (const auto& [format, isMetric] :
       {std::pair(45, true), {45, false}, {60, true}, {60, false}}) {
    SCOPED_TRACE(testing::Message() << format << (isMetric ? " mm" : " inch"));
    TestPart part(format, isMetric);
    EXPECT_EQ(WriteAnnotation(*part, MakeSampleAnnotation()), 0);
    Dtk_Text words;
    words.text = "AB";
    // Format 45 refuses a callout without a leader, so a part of that format ends up with one
    // callout instead of two.
    EXPECT_EQ(WriteAnnotation(*part, Callout(words, nullptr)),
              format == 45 ? dtkErrorCannotCompute : 0);
    const SavedPart saved = part.Save();
    if (isMetric) {
      EXPECT_EQ(saved.ForeignFindings(), "");
    }

    // Asks for the common base, as the class of a label depends on the format.
    const auto callouts = saved.All<DRAFT_base>();
    ASSERT_EQ(callouts.size(), format == 45 ? 1u : 2u);
    const DRAFT_base& label = *callouts[0];
    EXPECT_EQ(label.GetClassName(), format == 45 ? "UGS::ANN_LABEL" : "UGS::Annot::LabelObject");
    EXPECT_EQ(NameOf(label), "MyAnnot");
    std::vector<std::string> lines;
    for (const auto& line : GetTextLines(*TextOf(label))) lines.push_back(line.text);
    EXPECT_THAT(lines, ElementsAre("SampleText", "sub1", "sub2"));
    // There is one record for each line, counted from 0. A line with another after it ends in a
    // carriage return, the last one in character 3; GetTextLines gives the text without them.
    EXPECT_EQ(RecordOf<EDTEXT>(*TextOf(label), 1)->strings4[0].text, "sub1\r");
    EXPECT_EQ(RecordOf<EDTEXT>(*TextOf(label), 2)->strings4[0].text, "sub2\3");

    const auto views = saved.Listed(PartList::kViews);
    EXPECT_EQ(views.size(), 8u);
    // The links must agree in both directions and in order: the label points at each listed view,
    // and each view points back at the callouts.
    EXPECT_THAT(LinksOf(label, kViewsOfAnnotation), ElementsAreArray(views));
    for (const auto& view : views)
      EXPECT_THAT(LinksOf(*view, 0x8010181), ElementsAreArray(callouts));
    // The note checked below exists in format 60 alone.
    if (format == 45) continue;

    const DRAFT_base& note = *callouts[1];
    EXPECT_EQ(note.GetClassName(), "UGS::Annot::BasicNote");
    // The name given to a callout that brings none of its own.
    EXPECT_EQ(NameOf(note), "Annotation");
    // In 64ths of the height, and so the same in both units: a text of height 11 is 20.528432
    // wide, and 20.528432 / 11 * 64 = 119.4.
    EXPECT_EQ(GetTextLines(*TextOf(note)).at(0).width, 119);
    EXPECT_FALSE(RecordOf<ARWBLK>(note));
    // The same length in either unit: 0.125 * 25.4 = 3.175.
    EXPECT_NEAR(RecordOf<PBNOT3>(note)->doubles[0], isMetric ? 3.175 : 0.125, 1e-12);
  }
}

// --- Places ---

TEST(AnnotationWriting, TiltedPlanesKeepTheirPlaceInSpace) {
  // The third axis is the cross product of the first two, so this is a proper rotation with a
  // shift.
  const Dtk_transfo placement({0, 0.6, 0.8}, {1, 0, 0}, {0, 0.8, -0.6}, {5, 6, 7});
  // Both points have z = 2, off the plane of the placement. The check of the arrow below needs
  // their depths to be equal.
  const Dtk_pnt tip{-3, 4, 2}, foot{10, 1, 2};
  TestPart part;
  Dtk_Text text;
  text.inner_box.bottom_left = foot;
  ASSERT_EQ(WriteAnnotation(*part, Callout(text, nullptr, placement)), 0);
  ASSERT_EQ(WriteAnnotation(*part, Callout(text, ArrowAt(tip), placement)), 0);
  const SavedPart saved = part.Save();
  const auto callouts = saved.All<DRAFT_base>();
  ASSERT_EQ(callouts.size(), 2u);

  // The text has no line, so its point is the top of the first one.
  const Dtk_pnt top = placement.TransformPoint(foot + Dtk_dir(0, 3.5, 0));
  for (const auto& callout : callouts) {
    // Uses the orientation that was stored, not the placement asked for: the writer may choose its
    // own axes as long as the points end up in the same place in space.
    const Dtk_transfo toSpace = OrientationOf(*callout)->GetTransfo();
    EXPECT_THAT(callout->origin, AreNear({top.x, top.y, top.z}, 1e-6));
    const auto& values = TextOf(*callout)->values;
    EXPECT_TRUE(toSpace.TransformPoint({values[0], values[1], values[2]}).IsEqual(top, 1e-6));
    // The note has no arrow record and is passed over. The record holds x and y alone, so the
    // depth is borrowed from the text point.
    if (const auto arrow = RecordOf<ARWBLK>(*callout)) {
      EXPECT_TRUE(toSpace.TransformPoint({arrow->doubles[0], arrow->doubles[1], values[2]})
                      .IsEqual(placement.TransformPoint(tip), 1e-6));
    }
  }
}

TEST(AnnotationWriting, BoxOfANoteIsThatOfItsText) {
  TestPart part;
  Dtk_Text text;
  text.text = "AB";
  text.style.char_height = 11;
  text.inner_box.bottom_left = {100, 200, 0};
  ASSERT_EQ(WriteAnnotation(*part, Callout(text, nullptr)), 0);
  const SavedPart saved = part.Save();
  // The corner plus width and height: 100 + 20.528432 and 200 + 11.
  EXPECT_THAT(saved.All<DRAFT_base>().at(0)->box, AreNear({100, 200, 120.528432, 211}, 1e-4));
}

// --- What is refused, and what is missing ---

TEST(AnnotationWriting, OthersAreRefusedAndLeaveNoTrace) {
  // The second part gets no callout and shows how many entities a saved part has from the start.
  TestPart part, untouched;
  const Dtk_SymbolPtr withoutText = Dtk_Symbol::Create(), twoLeaders = Dtk_Symbol::Create();
  withoutText->AddLeader(ArrowAt({}));
  twoLeaders->TextRef().AddText({});
  for (int i = 0; i < 2; ++i) twoLeaders->AddLeader(ArrowAt({}));
  // The first two axes coincide and span no plane.
  const Dtk_transfo noPlane({1, 0, 0}, {1, 0, 0}, {0, 0, 1}, {});
  for (const Dtk_FdtPtr& callout :
       {Dtk_Fdt::Create({}, nullptr), Dtk_Fdt::Create({}, withoutText),
        Dtk_Fdt::Create({}, twoLeaders), Callout({}, nullptr, noPlane)}) {
    EXPECT_EQ(WriteAnnotation(*part, callout), dtkErrorCannotCompute);
  }
  // Compares the number of entities, so a refused callout must not leave behind a font, a style or
  // any other entity.
  EXPECT_EQ(part.Save().All<RM_entity>().size(), untouched.Save().All<RM_entity>().size());
}

TEST(AnnotationWriting, FontsAreFoundOrAddedToThoseOfTheSeed) {
  const struct {
    int format;
    std::vector<std::pair<const char*, int32_t>>
        places;  // in the order in which they are asked for
  } cases[] = {{45, {{"blockfont", 1}, {"", 1}, {"Arial", 2}, {"Tahoma", 3}, {"Arial", 2}}},
               {60, {{"Arial", 1}, {"", 1}, {"Tahoma", 4}, {"Tahoma", 4}, {"blockfont", 2}}}};
  // Places count from 1, and an empty name gives the first font. A name asked for again gets the
  // place it had before, as Arial does in format 45 and Tahoma in format 60.
  for (const auto& [format, places] : cases) {
    TestPart part(format);
    for (const auto& [name, place] : places) {
      Dtk_Text text;
      text.style.font.name = name;
      // The leader is needed because format 45 refuses notes.
      ASSERT_EQ(WriteAnnotation(*part, Callout(text, ArrowAt({}))), 0);
    }
    const SavedPart saved = part.Save();
    const auto labels = saved.All<DRAFT_base>();
    for (size_t i = 0; i < places.size(); ++i) {
      // The place of the font is the fifth number of the record in format 45 and the second in
      // format 60.
      EXPECT_EQ(RecordOf<TXTBL1>(*labels.at(i))->ints[format == 45 ? 4 : 1], places[i].second) << i;
    }
    const auto table = saved.All<UGFONT_table>().at(0);
    // Indices count from 0, so 2 and 3 are the places 3 and 4 expected for Tahoma above.
    EXPECT_EQ(format == 45 ? RecordOf<FTE>(*table, 2)->strings3[0].text
                           : table->entries.at(3).GetObject()->name.text,
              "Tahoma");
  }
}

}  // namespace
}  // namespace Dtk_Ugw

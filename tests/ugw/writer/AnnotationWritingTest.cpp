// The records of callouts, held against labels that NX made, and against what a reader needs.
#include "ugw/writer/AnnotationWriting.h"

#include <gmock/gmock.h>

#include <numbers>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/DrawingPmi/Dtk_Symbol.h"
#include "sources/util/Dtk_Info.h"
#include "tests/TemporaryFolder.h"
#include "tests/ugw/file/RealPartFiles.h"
#include "tests/ugw/file/StructureCheck.h"
#include "tests/ugw/writer/SettingsRecords.h"
#include "ugw/om/annotation/AnnotationRecords.h"
#include "ugw/om/geometry/Datums.h"
#include "ugw/writer/AnnotationSettings.h"

namespace Dtk_Ugw {
namespace {

using namespace UGS;
using testing::ElementsAre;
using testing::IsEmpty;

// Numbers of the part's lists in which the tests look for what was written.
constexpr int32_t kAnnotations = 25, kTextsAndLines = 42, kMatrices = 55, kViews = 60;

// An entity keeps the records of one code either in an area for a single record or in one for
// several. The index counts only in the second form. The result is null when there is no such area
// or the record is of another type, while an index past the end throws.
template <class Record>
ShaPtr<Record> RecordOf(const RM_entity& entity, size_t i = 0) {
  constexpr int32_t kCode = Record::kRecordCode;
  if (const auto one = entity.FindValue<RM_one_complex_record_area>(kCode)) {
    return std::dynamic_pointer_cast<Record>(one->value.GetObject());
  }
  const auto several = entity.FindValue<RM_complex_record_area>(kCode);
  return several ? std::dynamic_pointer_cast<Record>(several->value.at(i).GetObject()) : nullptr;
}

// Follows the first link only, so the record must have one. Gives null when the target is of
// another type.
template <class Record>
ShaPtr<Record> TargetOf(const RM_complex_record& record) {
  return std::dynamic_pointer_cast<Record>(record.links[0].GetTarget());
}

// Enough where a test writes a single annotation into a fresh part. Gives null when the first
// entry is of another type.
template <class Record>
ShaPtr<Record> FirstOf(const NewPart& part, int32_t list) {
  return std::dynamic_pointer_cast<Record>(part.records->GetFirstInPartTab(list));
}

// The x and y of one end, then those of the other. The line must have this area, since the result
// of the search isn't checked.
JLTab<double> PointsOf(const ANN_LINE& line) {
  return line.FindValue<RM_double_record_area>(0xC100640)->value;
}

// The members are made before SetUp and destroyed after TearDown, so the entry comes into being
// without a session. Each test gets its own folder and entry.
struct AnnotationWriting : testing::Test {
  // Colours and line types live in the session.
  void SetUp() override { ASSERT_EQ(Dtk_API::StartAPI(testing::TempDir()), 0); }
  void TearDown() override { Dtk_API::StopAPI(false); }

  const TemporaryFolder folder;
  const PartEntry entry = NewEntry("part");
};

// --- Labels in part files of NX, in inches ---

struct NxLabel {
  // The fields up to textWidth go into AskFor; the others are what the written records are
  // compared with.
  const char* text;
  Dtk_pnt tip, symbolPoint;
  // 1 puts the stub to the left of the text, 2 to the right. For HEIGHT_Z it starts at 6.926964753
  // - 0.0625 = 6.864464753 and ends 0.25 further left, at 6.614464753.
  int32_t stubSide;
  double textWidth;
  // What NX stored for them.
  double angle;
  // The stub runs at half the text's height: 5.328988693 + 0.25 / 2 = 5.453988693 for HEIGHT_Z.
  // The text point is the middle of the text, at 6.926964753 + 2.154166667 / 2 = 8.004048 in x.
  Dtk_pnt stubStart, stubEnd, textPoint;
  // The least x and y, then the greatest, around the text and the tip together. For HEIGHT_Z the
  // tip gives the lower left corner and the text the upper right one.
  std::array<double, 4> box;
  // The text width in 64ths of the text height, without the fraction: 1.881770833 / 0.25 * 64 =
  // 481.7 gives 481 for WIDTH_Y.
  int32_t widthUnits;
};

// For each side of the stub there is a tip above the text and one below it, so the leader's angle
// is tried in all four directions.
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

  // A text is count characters wide, scaled by the ratio, plus count - 1 gaps that the ratio
  // leaves alone. The formula below solves this for the ratio. HEIGHT_Z has 8 characters:
  // (8.616667 - 7 * 0.245723) / 8 / 0.875749 = 0.98439.
  const auto count = static_cast<double>(std::string_view(label.text).size());
  Dtk_Text text;
  text.text = label.text;
  text.style.char_height = kHeight;
  // Gives the text the width that it has in NX's own font.
  text.style.ratio = (label.textWidth / kHeight - (count - 1) * 0.245723119) / count / 0.875749;
  text.inner_box.bottom_left = label.symbolPoint;
  Dtk_Info& look = *text.GetInfo();
  look.AddAttribute("NX_AlignmentPosition", 5);
  look.AddAttribute("NX_FontGapFactor", 1.0);
  look.AddAttribute("NX_LineGapFactor", 1.0);
  look.SetColor({51, 102, 51});
  look.SetCurveThicknessInMM(1.4);

  const auto leader = Dtk_Leader::Create({0.125, 0.1}, label.tip, TerminatorTypeFillArrow, {});
  Dtk_Info& arrow = *leader->GetArrowHead().info;
  arrow.AddAttribute("NX_ArrowAngle", 30.0);
  arrow.AddAttribute("NX_DotDiameter", 0.04);
  Dtk_Info& line = *leader->GetInfo();
  line.AddAttribute("NX_StubSide", label.stubSide);
  line.AddAttribute("NX_StubLength", 0.25);
  line.AddAttribute("NX_TextToLineGap", 0.0625);
  for (Dtk_Info* info : {&arrow, &line}) {
    info->SetColor({51, 51, 51});
    info->SetCurveThicknessInMM(0.35);
  }

  const Dtk_SymbolPtr symbol = Dtk_Symbol::Create();
  symbol->TextRef().AddText(text);
  symbol->AddLeader(leader);
  return Dtk_Fdt::Create(Dtk_transfo(), symbol);
}

// Pointwise also fails when the counts differ, so no number can be missing or left over unnoticed.
auto AreNear(std::vector<double> expected, double tolerance = 1e-7) {
  return testing::Pointwise(testing::DoubleNear(tolerance), std::move(expected));
}

TEST_F(AnnotationWriting, LabelsAreThoseOfNX) {
  for (const NxLabel& nx : kNxLabels) {
    // Format 45 and inches, as in the labels of the table.
    BarePart part{entry, "/any.prt", 45, false};
    AddSettingsRecords(part);
    ASSERT_EQ(WriteAnnotation(part, AskFor(nx)), 0);
    const auto label = FirstOf<ANN_LABEL>(part, kAnnotations);
    EXPECT_THAT(label->box, AreNear({nx.box.begin(), nx.box.end()}, 1e-6));
    EXPECT_EQ(label->stubTextFactor, 0.1);

    // Of a line's right end NX leaves out the gap behind the last character.
    const double exact = nx.stubSide == 1 ? 1e-7 : 2e-3;
    // The third number is the direction from the tip to the far end of the stub. For HEIGHT_Z that
    // is atan2(0.319001, 0.450918) = 0.6157.
    const auto arrow = RecordOf<ARWBLK>(*label);
    // The 30 degrees asked for as NX_ArrowAngle, in radians.
    const double sixth = std::numbers::pi / 6;
    EXPECT_THAT(arrow->doubles, AreNear({nx.tip.x, nx.tip.y, nx.angle, 0.002, sixth, 0.04}, exact));
    EXPECT_THAT(arrow->ints, ElementsAre(1, 257, 3));

    // Both lines lie under the same code, so only their order tells them apart: first the stub,
    // then the leader.
    const auto stub = RecordOf<LINEBK>(*label, 0), leader = RecordOf<LINEBK>(*label, 1);
    EXPECT_THAT(stub->ints, ElementsAre(261, 3));
    EXPECT_THAT(leader->ints, ElementsAre(260, 3));
    const auto stubLine = TargetOf<ANN_LINE_stub_line>(*stub);
    const auto leaderLine = TargetOf<ANN_LINE_dimension_line1>(*leader);
    EXPECT_THAT(PointsOf(*stubLine),
                AreNear({nx.stubStart.x, nx.stubStart.y, nx.stubEnd.x, nx.stubEnd.y}, exact));
    EXPECT_THAT(PointsOf(*leaderLine),
                AreNear({nx.tip.x, nx.tip.y, nx.stubEnd.x, nx.stubEnd.y}, exact));
    EXPECT_EQ(leaderLine->number, 173);  // its colour

    const auto sizes = RecordOf<PBLBL4>(*label);
    EXPECT_THAT(sizes->doubles, AreNear({0.125, 0.25, 0.0625, 0.002, sixth, 0.04}));
    EXPECT_THAT(sizes->ints, ElementsAre(5, 5, 2, 1, nx.stubSide, 2, 1, 1, 0, 0, 0, 0, 0, 0, 0, 0,
                                         0, 0, 0, 0, 1, 137, 1));
    EXPECT_THAT(RecordOf<PBFMDP>(*label)->doubles, AreNear({2, 0.002, 0}));

    const auto block = RecordOf<TXTBL1>(*label);
    EXPECT_THAT(block->ints, ElementsAre(2, 1, 137, 1, 1));
    // The width asked for comes back, which confirms the ratio that AskFor worked out.
    EXPECT_NEAR(block->doubles[4], nx.textWidth, 1e-7);
    const auto text = TargetOf<ANN_TEXT_dim_or_main_text>(*block);
    EXPECT_NEAR(text->values[0], nx.textPoint.x, 1e-6);
    EXPECT_NEAR(text->values[1], nx.textPoint.y, 1e-6);
    const auto lines = GetTextLines(*text);
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_EQ(lines[0].text, nx.text);
    // Whole units, so a tiny difference in width may tip the stored number over to the next.
    EXPECT_NEAR(lines[0].width, nx.widthUnits, 1);
  }
}

// --- Files ---

TEST_F(AnnotationWriting, EachKindInEachFormatAndUnit) {
  for (const auto& [format, isMetric] :
       {std::pair(45, true), {45, false}, {60, true}, {60, false}}) {
    // Only the folder of this path counts: the file is named after the entry and is opened below
    // as part.prt.
    BarePart part{entry, folder / "any.prt", format, isMetric};
    AddSettingsRecords(part);
    const Dtk_FdtPtr sample = MakeSampleAnnotation();
    EXPECT_EQ(WriteAnnotation(part, sample), 0);
    // The sample's text without its leader, which makes it a note and not a label.
    const Dtk_SymbolPtr note = Dtk_Symbol::Create();
    note->TextRef() = dynamic_cast<Dtk_Symbol&>(*sample->GetObject()).GetText();
    // Format 45 refuses a text without a leader, and the part must still save properly with the
    // label alone.
    EXPECT_EQ(WriteAnnotation(part, Dtk_Fdt::Create({}, note)),
              format == 45 ? dtkErrorCannotCompute : 0);
    ASSERT_EQ(part.file.Save(), 0);
    // Checks the raw bytes first, so damage to the structure shows on its own before the records
    // are read.
    EXPECT_THAT(StructureFindings(FileBytes(folder / "part.prt")), IsEmpty());

    File file("part", "", Header{});
    ASSERT_EQ(file.OpenFromFile(folder / "part.prt"), 0);
    const auto& block = *file.GetBloc<StandardBloc>(BlocType::kRM);
    EXPECT_THAT(block.GetReadFaults(), IsEmpty());
    const auto records = block.GetPartObject<RM_part>();
    // The label's class differs between the formats, so it is taken by the base that both share.
    const auto label =
        std::dynamic_pointer_cast<DRAFT_base>(records->GetFirstInPartTab(kAnnotations));
    ASSERT_TRUE(label);
    EXPECT_EQ(label->GetClassName(), format == 45 ? "UGS::ANN_LABEL" : "UGS::Annot::LabelObject");
    EXPECT_EQ(RecordOf<NAMREC>(*label)->strings3[0].text, "MyAnnot");
    const auto text = TargetOf<ANN_TEXT_dim_or_main_text>(*RecordOf<TXTBL1>(*label));
    ASSERT_TRUE(text);
    std::vector<std::string> lines;
    for (const auto& line : GetTextLines(*text)) lines.push_back(line.text);
    EXPECT_THAT(lines, ElementsAre("SampleText", "sub1", "sub2"));
    for (const auto& view : part.records->GetPartTabList(kViews)) {
      const auto shown = view->FindValue<RM_one_link_record_area>(0x8010181);
      EXPECT_EQ(shown != nullptr, format == 45);  // else there are two
    }
    // The note was refused in this format, so there is no second annotation to look at.
    if (format == 45) continue;
    EXPECT_EQ(part.records->GetPartTabList(kAnnotations).at(1)->GetClassName(),
              "UGS::Annot::BasicNote");
  }
}

// --- Places ---

TEST_F(AnnotationWriting, TiltedPlanesKeepTheirPlaceInSpace) {
  // The three directions have length one and stand at right angles, and the third is the cross
  // product of the first two. So the placement turns and shifts but neither stretches nor mirrors.
  const Dtk_transfo placement({0, 0.6, 0.8}, {1, 0, 0}, {0, 0.8, -0.6}, {5, 6, 7});
  // Both points lie at z = 2, so the annotation's plane is not the placement's own plane through
  // its origin. A writer that dropped z would fail here.
  const Dtk_pnt tip{-3, 4, 2}, foot{10, 1, 2};
  const Dtk_SymbolPtr symbol = Dtk_Symbol::Create();
  Dtk_Text text;
  text.inner_box.bottom_left = foot;
  symbol->TextRef().AddText(text);
  for (const bool hasLeader : {false, true}) {
    // The second round adds a leader to the same symbol, so one text is checked both as a note and
    // as a label.
    if (hasLeader) symbol->AddLeader(Dtk_Leader::Create({1, 1}, tip, TerminatorTypeOpenArrow, {}));
    BarePart part{entry, "/any.prt", 60};
    AddSettingsRecords(part);
    ASSERT_EQ(WriteAnnotation(part, Dtk_Fdt::Create(placement, symbol)), 0);
    const auto annotation = FirstOf<DRAFT_base>(part, kAnnotations);
    // The records hold points in the annotation's own plane. This matrix must bring them back to
    // where the placement puts the given points.
    const auto toSpace = FirstOf<MATRIX>(part, kMatrices)->GetTransfo();

    // The text has no line, so its point is the top of the first one.
    const Dtk_pnt top = placement.TransformPoint(foot + Dtk_dir(0, 3.5, 0));
    EXPECT_THAT(annotation->origin, AreNear({top.x, top.y, top.z}, 1e-6));
    const auto& values =
        TargetOf<ANN_TEXT_dim_or_main_text>(*RecordOf<TXTBL1>(*annotation))->values;
    // The origin above is already in space, while these values need the matrix. Both must meet in
    // the same point.
    EXPECT_TRUE(toSpace.TransformPoint({values[0], values[1], values[2]}).IsEqual(top, 1e-6));
    if (!hasLeader) continue;
    // The arrow stores only x and y, so its z is borrowed from the text, which lies in the same
    // plane.
    const auto& arrow = RecordOf<ARWBLK>(*annotation)->doubles;
    EXPECT_TRUE(toSpace.TransformPoint({arrow[0], arrow[1], values[2]})
                    .IsEqual(placement.TransformPoint(tip), 1e-6));
  }
}

// --- What is refused, and what is missing ---

TEST_F(AnnotationWriting, OthersAreRefusedAndLeaveNoTrace) {
  const auto arrow = [] { return Dtk_Leader::Create({1, 1}, {}, TerminatorTypeOpenArrow, {}); };
  // One has a leader but no text, the other has a text but two leaders. The loop adds an
  // annotation with no object at all.
  const Dtk_SymbolPtr empty = Dtk_Symbol::Create(), twoLeaders = Dtk_Symbol::Create();
  empty->AddLeader(arrow());
  twoLeaders->TextRef().AddText({});
  for (int i = 0; i < 2; ++i) twoLeaders->AddLeader(arrow());
  BarePart part{entry, "/any.prt", 60};
  AddSettingsRecords(part);
  for (const Dtk_EntityPtr& object :
       {Dtk_EntityPtr(), Dtk_EntityPtr(empty), Dtk_EntityPtr(twoLeaders)}) {
    EXPECT_EQ(WriteAnnotation(part, Dtk_Fdt::Create({}, object)), dtkErrorCannotCompute);
  }
  // All three attempts share one part, so a record left behind by any of them would show in these
  // lists.
  for (const int32_t list : {kAnnotations, kTextsAndLines, kMatrices}) {
    EXPECT_THAT(part.records->GetPartTabList(list), IsEmpty());
  }
}

TEST_F(AnnotationWriting, Fonts) {
  // The order matters, since each part's table grows from case to case. A name that comes again
  // must get its earlier place, as Arial does with 2 in format 45. In format 60 Tahoma gets 4, so
  // three places are taken before any font is added, and both Arial and blockfont are among them.
  const struct {
    int format;
    const char* name;
    int32_t place;
  } cases[] = {{45, "blockfont", 1}, {45, "", 1},         {45, "Arial", 2}, {45, "Tahoma", 3},
               {45, "Arial", 2},     {60, "Arial", 1},    {60, "", 1},      {60, "Tahoma", 4},
               {60, "Tahoma", 4},    {60, "blockfont", 2}};
  // The table belongs to the part, so each format needs its own, which all of its cases share.
  BarePart old{entry, "/any.prt", 45}, current{entry, "/any.prt", 60};
  for (NewPart* part : {&old, &current}) AddSettingsRecords(*part);
  for (const auto& c : cases) {
    const auto table = (c.format == 45 ? old : current).records->Find<UGFONT_table>();
    EXPECT_EQ(FindOrAddFont(*table, c.name, c.format), c.place) << c.format << c.name;
  }
}

}  // namespace
}  // namespace Dtk_Ugw

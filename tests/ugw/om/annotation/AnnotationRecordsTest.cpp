// Notes and labels with their texts and lines.
#include "ugw/om/annotation/AnnotationRecords.h"

#include <gmock/gmock.h>

#include "tests/ugw/om/RecordFields.h"
#include "ugw/om/annotation/Fonts.h"

namespace Dtk_Ugw::UGS {
namespace {

using testing::ElementsAre;

// Fills annotation records with small distinct numbers and compares what their classes write
// behind the fields of their base with bytes spelled out by hand, for formats 45 and 60. Objects
// added to the fixture's block are numbered from 0 in the order of adding, and a link is written
// as that number, or as FF*4 if it is empty. An empty expected text means that the class adds
// nothing in that format.
struct AnnotationRecords : RecordFields {};

TEST_F(AnnotationRecords, FieldsOfAnAnnotation) {
  // Takes number 0, so that the point gets 1 and its link can't be mistaken for a field that is
  // zero.
  Add();
  DRAFT_base annotation;
  annotation.SetLayout({.origin = {5, 6, 7},
                        .assocPoint = Add<ASSOC_annotation_point>(),
                        .lowestCorner = {12, 13, 0},
                        .highestCorner = {14, 15, 0},
                        .horizontalBeforeGapFactor = 3,
                        .horizontalAfterGapFactor = 4,
                        .verticalAboveGapFactor = 1,
                        .verticalBelowGapFactor = 2});
  annotation.kindCode = 22;
  annotation.unitFactor = 8;
  annotation.reservedA = 9;
  annotation.reservedB = 10;
  annotation.symbolAspectRatio = 11;

  // The floats 1, 2, 3 and 4: the vertical factors are written before the horizontal ones, unlike
  // their order in the layout above.
  const std::string gaps = "00*2 80 3F 00*3 40 00*2 40 40 00*2 80 40 ";
  // The floats 12 to 15, which are x and y of the lowest corner, then of the highest.
  const std::string box = "00*2 40 41 00*2 50 41 00*2 60 41 00*2 70 41 ";
  // The origin 5, 6, 7 is written as floats in format 45 and as doubles in format 60. The numbers
  // 8 to 11 set above appear in format 60 only.
  ExpectFields(annotation,
               "16 00 00 01 00*3 FF*14 00*8 " + gaps + "FF*8 00*7 FF*4 " +
                   "00*2 A0 40 00*2 C0 40 00*2 E0 40 " + box + "01 00 FF*2 00*3",
               "16 00 01 00*3 FF*14 FF*4 FF*4 00*2 66*6 19 40 00 "
               "01 00 66*6 19 40 66*6 19 40 00*5 80 46 40 01 00 01 00 FF*4 00*8 " +
                   gaps + "00*3 41 00*4 FF*8 00*4 06 00*6 22 40 " +
                   "00*6 14 40 00*6 18 40 00*6 1C 40 FF*4 " + box + "01 00 FF*2 " +
                   "00*6 24 40 00*6 26 40 00*4");
  EXPECT_THAT(Referenced(annotation), ElementsAre(1));
}

// The annotation's own place is as exact as a float, that of its point isn't rounded.
TEST_F(AnnotationRecords, MoveWithTheirPoint) {
  constexpr double kRounded = 0.1F;
  const auto point = MakeShared<ASSOC_annotation_point>();
  Annot::BasicNote note;
  note.assocPoint = point;
  note.SetOriginPoint({0.1, 2, 3});

  EXPECT_THAT(note.origin, ElementsAre(kRounded, 2, 3));
  // The place is also kept as a value under the record code, and that one has to be rounded in the
  // same way.
  const auto place = note.FindValue<RM_one_complex_record_area>(ATTDIS::kRecordCode);
  ASSERT_TRUE(place);
  EXPECT_THAT(place->value.GetObject()->doubles, ElementsAre(kRounded, 2, 3));
  // 9A 99*5 B9 3F is the double 0.1. Rounded to a float first, it would be 00*3 A0 99*2 B9 3F.
  const std::string fields = "FF*8 9A 99*5 B9 3F 00*7 40 00*6 08 40 FF*4";
  ExpectFields(*point, fields, fields);
}

TEST_F(AnnotationRecords, LabelsKeepTheStubFactor) {
  ANN_LABEL label;
  Annot::LabelObject laterLabel;
  Annot::BasicNote note;
  ExpectFields(label, "9A 99*5 B9 3F", "9A 99*5 B9 3F");
  ExpectFields(laterLabel, "00*8", "00*8");
  // The call goes through the base class, so the note has to accept it too, though it writes no
  // factor.
  for (DRAFT_base* annotation : std::initializer_list<DRAFT_base*>{&label, &laterLabel, &note}) {
    annotation->SetStubTextFactor(2);
  }
  ExpectFields(label, "00*7 40", "00*7 40");
  ExpectFields(laterLabel, "00*7 40", "00*7 40");
  ExpectFields(note, "", "");
}

TEST_F(AnnotationRecords, FieldsOfSettingsAndFonts) {
  Annot::ForeshorteningSymbolSetting symbol;
  symbol.width = 1;
  symbol.height = 2;
  symbol.angle = 3;
  symbol.first = 4;
  symbol.second = 5;
  const std::string ofSymbol = Doubles({1, 2, 3}) + "04 00 05 00";
  ExpectFields(symbol, ofSymbol, ofSymbol);

  UGFONT_table fonts;
  fonts.entries = {MakeShared<UGFONT_entry>("Arial")};
  // The length of a text counts its closing zero, so Arial is written with length 6.
  ExpectFields(fonts, "", "01 01 00*3 00 00 " + Text(4, "Arial") + "01 00*3");
}

TEST_F(AnnotationRecords, LineFontsComeOutAsTheyWereRead) {
  UGFONT_table_parameter parameter;
  ExpectFields(parameter, "", "00*10560 00 00*22 00*10644");
  auto bytes = Written(parameter, 60, block);
  // The record was all zeros behind its base, so a 7 in the last byte can only come back if the
  // read stores it.
  bytes.back() = std::byte{7};
  RFlux(bytes, 60, &block)(parameter);
  EXPECT_EQ(Written(parameter, 60, block), bytes);
}

TEST_F(AnnotationRecords, FieldsOfTextsAndLines) {
  ANN_TEXT_dim_or_main_text text;
  text.style = {2, 0, 1, 0, 3};
  // Five style bytes, ten floats and two single bytes make 47 bytes.
  text.values = {1, 2, 3, 4, 5, 6, 7, 8, 12, 13};
  text.justification = 4;
  text.lineAlignment = 5;
  const std::string fields =
      "02 00 01 00 03 00*2 80 3F 00*3 40 00*2 40 40 00*2 80 40 00*2 A0 40 00*2 C0 40 00*2 E0 40 "
      "00*3 41 00*2 40 41 00*2 50 41 04 05";
  ExpectFields(text, fields, fields);

  ANN_LINE line;
  ExpectFields(line, "D8 00 01 00 01", "D8 00 01 00 01");
}

}  // namespace
}  // namespace Dtk_Ugw::UGS

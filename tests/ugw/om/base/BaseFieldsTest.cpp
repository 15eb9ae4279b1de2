// The bytes that all records begin with, and those of what they carry among their optional values.
#include <gtest/gtest.h>

#include "sources/util/BaseTypes/Clock.h"
#include "tests/ugw/om/RecordFields.h"
#include "ugw/om/base/RootObject.h"
#include "ugw/om/base/SmallBases.h"

namespace Dtk_Ugw::UGS {
namespace {

using BaseFields = RecordFields;

// Compares what records write in formats 45 and 60, dumped as hex, with expected bytes in a short
// notation where 00*3 means three zero bytes. Objects put into the block with Add() are numbered
// from 0 in that order, and a link is written as the number of its object, lowest byte first.
// Where a test starts with a bare Add(), that object takes number 0, so that the link under test
// stands out from zero bytes. ExpectFields takes the expectation for format 45 first and the one
// for 60 second.
TEST_F(BaseFields, RootObject) {
  Clock::Fix(7);
  Add();
  OM::RootObject root;
  root.partObject = Add();
  root.maxVersion = 5;
  for (const auto& [format, release] : {std::pair(45, "NX 5.0.0.25 "), {60, "NX 1980.1700 "}}) {
    // The same root gets a trail in both passes, yet the second dump still holds one trail, with
    // the release text of format 60. The 41 set below shows up as the last tag of the save, and
    // the root's own next ID is written as 42.
    root.AddSaveAuditTrail(format);
    root.SetNextID(41);
    EXPECT_EQ(WrittenHex(root, format, block),
              Bytes("01 00*3 00 00 00 " + Text(3, release) + "FF FF 01 00 " + Text(3, "ravo") +
                    "FF FF " + Ints({7, 0x100100, 41}) + "01 00 0F 00 " + Ints({42, 5})));
  }
  Clock::Fix({});
}

TEST_F(BaseFields, Entities) {
  Add();
  SO geometry;
  geometry.versionMin = 1;
  geometry.versionMax = 2;
  geometry.owner = Add<RM_entity>();
  geometry.SetRecordFlags(3, 4, 5);
  geometry.indexInRMPartTab = 6;
  geometry.color = 7;
  geometry.layer = 8;
  geometry.soValue = 9;

  const std::string start = "01 00 02 00 01 00*3 FF FF ";
  EXPECT_EQ(WrittenHex(geometry, 45, block),
            Bytes(start + "03 00 04 00 05 00 06 00 07 00 08 00 00 04"));
  // Format 60 puts the part table index, 6, before the record flags 3, 4 and 5, and moves colour
  // and layer behind the flags word. The 9 of soValue is written in this format only.
  EXPECT_EQ(WrittenHex(geometry, 60, block),
            Bytes(start + "06 00 03 00 04 00 05 00 00 04 40 00 07 00 08 00 FF FF 09 00*3"));

  ES_part_attribute attribute;
  ExpectFields(attribute, "", "00 00");
}

// The classes of the areas stand last one first, and get their numbers in that order.
TEST_F(BaseFields, RecordAreas) {
  Add();
  block.AttributeIndex("another attribute");
  OM::OptPointerValue values;
  values.AddRecordArea(1, 2);
  values.AddIntRecordArea(3, {4, 5});
  values.AddDoubleRecordArea(6, {7});
  values.AddStringRecordArea(8, {"A"});
  values.AddLinkRecord(9, Add());
  values.AddLinkRecord(10, Add());
  // Joins the area of the link before it, so code 10 is written once with a count of 2 and the
  // links 2 and 3. The lone link under code 9 has no count.
  values.AddLinkRecord(10, Add(), OM::OptPointerValue::kJoin);
  values.SetName("B");

  const std::string fields = "01 00*3 00 00 01 00 02 00 03 00 04 00 05 00 06 00 FF FF " +
                             Ints({1, 2}) +                              //
                             Ints({3}) + "01 " + Ints({2, 4, 5}) +       //
                             Ints({6}) + "01 01 00*3 " + Doubles({7}) +  //
                             Ints({8}) + "01 01 00*3 " + Text(3, "A") +  //
                             Ints({9, 1}) +                              //
                             Ints({10}) + "01 " + Ints({2, 2, 3}) +      //
                             "66 01 07 00 07 00 " + Text(3, "B") + Ints({1});
  for (int format : {45, 60}) EXPECT_EQ(WrittenHex(values, format, block), Bytes(fields));
}

TEST_F(BaseFields, ComplexRecords) {
  Add();
  const auto place = MakeShared<ATTDIS>();
  place->doubles = {2, 3, 4};
  place->links[0] = Add();
  place->ints = {5};
  const auto attribute = MakeShared<ATTRBT>();
  attribute->strings4 = {"A", "B"};
  attribute->ints = {3};
  const std::string identity = Doubles({1, 0, 0, 0, 1, 0, 0, 0, 1});

  // A box is written as its centre, half its sizes, nine doubles of an identity matrix and half
  // its diagonal. Corners (0, 0, 0) and (2, 4, 4) give centre (1, 2, 2), halves 1, 2, 2 and the
  // root of 1 + 4 + 4, which is 3. A box without corners gets 0.01 in place of these numbers.
  const std::pair<ShaPtr<RM_complex_record>, std::string> rows[] = {
      {place, Doubles({2, 3, 4}) + Ints({1, 5})},
      {attribute, Text(4, "A") + Text(4, "B") + Ints({3})},
      {MakeShared<BBOXVL>(BBOXVL::Corner(0, 0, 0), BBOXVL::Corner(2, 4, 4)),
       Doubles({1, 2, 2, 1, 2, 2}) + identity + Doubles({3})},
      {MakeShared<BBOXVL>(BBOXVL::Corner(-1, 2, 3), BBOXVL::Corner(5, 10, 3)),
       Doubles({2, 6, 3, 3, 4, 0}) + identity + Doubles({5})},
      {MakeShared<BBOXVL>(),
       Doubles({0.01, 0.01, 0.01, 0.01, 0.01, 0.01}) + identity + Doubles({0.01})},
      {MakeShared<ANASOC>(), Ints({-1, 6, 0, 1, 0})},
      {MakeShared<PBFMDP>(3), Doubles({3, 0.0508, 0}) + Ints({0})},
      {MakeShared<PBNOT3>(), Doubles({3.175, 0.0508, 0.5236, 1.016}) + Ints({4, 1, 2, 2, 1, 3})},
  };
  for (const auto& [record, fields] : rows) ExpectFields(*record, fields, fields);
}

TEST_F(BaseFields, MassProperties) {
  MASSPR properties;
  const std::string start = "00*152 " + Doubles({-1, -1}), set = Text(3, "MODEL");
  ExpectFields<RM_complex_record>(properties, start + "00 " + set + "00*28",
                                  start + "00*1200 " + set + "00 00*280 02 00*3 00*27");
}

}  // namespace
}  // namespace Dtk_Ugw::UGS

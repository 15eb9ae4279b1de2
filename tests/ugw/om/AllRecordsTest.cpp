// What holds for every record class.
#include <gtest/gtest.h>

#include "sources/util/BaseTypes/Clock.h"
#include "tests/ugw/om/RecordBlock.h"
#include "ugw/om/base/SmallBases.h"

namespace Dtk_Ugw::UGS {
namespace {

// Takes the catalogue's classes that can be made, in formats 45 and 60, through a write, a read
// into a second object and another write, then reads damaged bytes, and lastly compares the sizes
// of new records with fixed numbers. The block supplies the sub-objects that a read asks for.
// Nothing here knows what a field means, so these tests speak for layout and robustness, while the
// tests of the single families compare the fields.
TEST(AllRecords, ReadWhatTheyWrite) {
  // Some records write the time. It stands still here so that the copy, written later, gives the
  // same bytes.
  Clock::Fix(1'000'000'000);
  RecordBlock block;
  for (const ClassEntry& entry : AllClasses()) {
    if (!entry.make) continue;
    for (int format : {45, 60}) {
      SCOPED_TRACE(std::string(entry.name) + " in format " + std::to_string(format));
      const auto object = entry.make(), copy = entry.make();
      EXPECT_EQ(object->GetClassName(), entry.name);

      const auto bytes = Written(*object, format, block);
      RFlux f(bytes, format, &block);
      EXPECT_NO_THROW(f(*copy));
      EXPECT_EQ(f.Left(), 0u);
      // The copy began with the same defaults as the object, so a field that is read but not
      // stored doesn't show here.
      EXPECT_EQ(WrittenHex(*copy, format, block), Hex(bytes));
    }
  }
  Clock::Fix({});
}

// Whatever a damaged record holds, it is refused or can be written again. The sanitizers see more.
TEST(AllRecords, SurviveDamage) {
  constexpr size_t kPlaces = 400;  // what lies behind them are long runs of plain numbers
  RecordBlock block;
  for (const ClassEntry& entry : AllClasses()) {
    if (!entry.make) continue;
    for (int format : {45, 60}) {
      // False means a refusal by FluxError. Another exception leaves the lambda and fails the
      // test.
      const auto isRead = [&](std::span<const std::byte> bytes) {
        const auto object = entry.make();
        try {
          RFlux(bytes, format, &block)(*object);
        } catch (const FluxError&) {
          return false;
        }
        EXPECT_NO_THROW(Written(*object, format, block)) << entry.name;
        return true;
      };
      auto bytes = Written(*entry.make(), format, block);
      for (size_t place = 0; place < std::min(bytes.size(), kPlaces); ++place) {
        // Place 0 is an empty input. A shortened record lacks at least its last byte, so it has to
        // be refused.
        EXPECT_FALSE(isRead(std::span(bytes).first(place))) << entry.name << " cut at " << place;
        // Flips the top bit: 00 becomes 80, FF becomes 7F. The result of the read is ignored,
        // because a plain number with a flipped bit is still a valid one.
        bytes[place] ^= std::byte{0x80};
        isRead(bytes);
        // A second flip restores the byte, so the next cut and the next damage start from an
        // intact record.
        bytes[place] ^= std::byte{0x80};
      }
    }
  }
}

// Each size is a sum over all bases, so a wrong base, width or condition shows.
TEST(AllRecords, SizesOfNewOnes) {
  struct Row {
    std::string_view name;
    size_t format45, format60;
  };
  constexpr Row kRows[] = {
      {"UGS::MATRIX", 66, 66},
      {"UGS::WireFrame::Line", 78, 86},
      {"UGS::ARC", 82, 90},
      {"UGS::ELLIPSE", 30, 38},
      {"UGS::BCURVE", 35, 45},
      {"UGS::DAXIS", 57, 65},
      {"UGS::Display::Camera", 105, 125},
      {"UGS::DISPLAY_root", 100, 225},
      {"UGS::DPLANE", 36, 48},
      {"UGS::XFORM", 107, 115},
      {"UGS::POINT", 50, 60},
      {"UGS::SCALAR", 43, 51},
      {"UGS::CSYSTEM", 34, 43},
      {"UGS::GROUP", 28, 45},
      {"UGS::Solid::Body", 46, 49},
      {"UGS::Solid::Face", 42, 48},
      {"UGS::Solid::Edge", 40, 42},
      {"UGS::MASSPR", 208, 1691},
      {"UGS::ES_base_reference_set", 27, 35},
      {"UGS::FEATURE_RECORD", 138, 162},
      {"UGS::CM_part", 71, 77},
      {"UGS::BREF", 42, 53},
      {"UGS::FACE_REFERENCE", 48, 40},
      {"UGS::EDGE_REFERENCE", 56, 48},
      {"UGS::OCC_part", 94, 102},
      {"UGS::OCC_part_occurrence", 202, 205},
      {"UGS::OCC_instance", 190, 188},
      {"UGS::Facet::JT::Body", 37, 47},
      {"UGS::MNT_navigation_data", 87, 87},
  };
  RecordBlock block;
  for (const auto& [name, format45, format60] : kRows) {
    const auto object = FindClass(name)->make();
    EXPECT_EQ(Written(*object, 45, block).size(), format45) << name;
    EXPECT_EQ(Written(*object, 60, block).size(), format60) << name;
  }
  EXPECT_EQ(Written(*FindClass("UGS::Assy::ReferenceSet")->make(), 60, block).size(), 47u);
}

// Nothing is read back, so a plain TestBlock will do. The displayable entity takes 6 bytes more
// than the entity in format 45 and 8 more in format 60.
TEST(AllRecords, SizesOfBases) {
  TestBlock block;
  RM_entity entity;
  RM_displayable_entity displayable;
  SO geometry;
  EXPECT_EQ(Written(entity, 45, block).size(), 18u);
  EXPECT_EQ(Written(entity, 60, block).size(), 18u);
  EXPECT_EQ(Written(displayable, 45, block).size(), 24u);
  EXPECT_EQ(Written(displayable, 60, block).size(), 26u);
  EXPECT_EQ(Written(geometry, 45, block).size(), 24u);
  EXPECT_EQ(Written(geometry, 60, block).size(), 32u);
}

}  // namespace
}  // namespace Dtk_Ugw::UGS

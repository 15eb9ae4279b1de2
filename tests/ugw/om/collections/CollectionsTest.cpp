// Sets and maps as they lie in a file.
#include <gmock/gmock.h>

#include "tests/ugw/om/RecordFields.h"
#include "ugw/om/assembly/Configurations.h"
#include "ugw/om/collections/Maps.h"
#include "ugw/om/collections/Sets.h"

namespace Dtk_Ugw::UGS {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Collections = RecordFields;
using Objects = std::vector<ShaPtr<OM::StorableObject>>;

// Checks how sets and maps lay out their objects in slots, how the tables grow and which bytes
// they become. Fill places the objects and sets the counters, after which a test looks at the
// tables, at the numbers Referenced reports and at the bytes in both formats. A table is written
// as a byte 01, its length and its entries, and a free slot for a link is written as FF*4.
TEST_F(Collections, HashSets) {
  const auto a = Add(), b = Add(), c = Add();
  OM::HashSet one(b), two;
  two.Fill({b, c});
  const std::string inSlot1 = "01 10 00*3 FF*4 01 00*3 FF*56 01 00*3 10 00*3";
  const std::string inSlots0And1 = "01 10 00*3 01 00*3 02 00*3 FF*56 02 00*3 10 00*3";
  ExpectFields(one, inSlot1, inSlot1);
  ExpectFields(two, inSlots0And1, inSlots0And1);
  EXPECT_EQ(two.count, 2);
  EXPECT_THAT(Referenced(two), IsEmpty());
}

// The assembly's own reference comes first and goes behind that of the first part.
TEST_F(Collections, SetsOfPartReferences) {
  Add();
  const auto assembly = Add(), part = Add(), otherPart = Add();
  OM::OldHashSet set;
  set.Fill({assembly, part, otherPart});
  EXPECT_EQ(set.count, 3);
  // The assembly is object 1 and the first part is 2, so 2, 1, 3 shows the swap. The three hashes
  // below are equal, so the hash doesn't tell the references apart, and they lie in slots next to
  // each other.
  EXPECT_THAT(Referenced(set), ElementsAre(2, 1, 3));
  EXPECT_EQ(set.functions[3].bytes, "OCC_part_reference_obj_hash");
  EXPECT_THAT(std::vector(set.hashes.begin(), set.hashes.begin() + 4),
              ElementsAre(1691485082, 1691485082, 1691485082, 0));

  set.functions = {};
  set.functions[0].bytes = "a";
  set.functions[3].bytes = "bc";
  set.hashes = {5};
  // Shortens the tables to one entry to keep the expected bytes brief. The counters are fields of
  // their own and still hold 3 and 16 from Fill, which is why the bytes end in 03 and 10.
  set.slots.resize(1);
  const std::string fields =
      "01 00 61 00*4 02 00 62 63 01 01 00*3 05 00*3 01 01 00*3 02 00*3 03 00*3 10 00*3";
  ExpectFields(set, fields, fields);
}

// One slot at least stays free.
TEST_F(Collections, TablesGrowWithTheirObjects) {
  for (const auto& [count, slots] : {std::pair(0, 16u), {15, 16u}, {16, 32u}, {33, 64u}}) {
    // The vector holds one and the same object count times. The map still counts each entry, so
    // repeated objects are not merged. With 33 entries at least 34 slots are needed, and doubling
    // from 16 leads past 32 to 64.
    const Objects objects(static_cast<size_t>(count), MakeShared<OM::TaggedObject>());
    OM::OldHashSet set;
    OM_tag_int_map map;
    set.Fill(objects);
    map.Fill(objects);
    EXPECT_EQ(set.slots.size(), slots);
    EXPECT_EQ(set.hashes.size(), slots);
    EXPECT_EQ(set.slotCount, slots);
    EXPECT_EQ(map.keys.size(), slots);
    EXPECT_EQ(map.values.size(), slots);
    EXPECT_EQ(map.slotCount, slots);
    EXPECT_EQ(map.count, count);
  }
}

TEST_F(Collections, MapsOfObjects) {
  const Objects keys{Add(), Add(), Add()};
  const auto first = Add<CONFG_component_data>(), second = Add<CONFG_component_data>();
  OM_tag_int_map numbers;
  OM_tag_object_map components;
  numbers.Fill(keys);
  // The components come first and their keys second. They are objects 3 and 4, and their keys 2
  // and 1 stand in the index part in the same order.
  components.Fill({first, second}, {keys[2], keys[1]});
  EXPECT_THAT(Referenced(numbers), ElementsAre(0, 1, 2));
  EXPECT_THAT(Referenced(components), ElementsAre(3, 4));

  const std::string values = "01 10 00*3 00*4 01 00*3 02 00*55";
  ExpectFields(numbers, values, values);
  const std::string links = "01 10 00*3 03 00*3 04 00*3 FF*56";
  ExpectFields(components, links, links);

  const std::string index = "02 00*3 10 00*3 02 00*3 01 10 00*3 02 00*3 01 00*3 FF*56";
  // The map's own bytes stand at the end: one byte 01, four of length and 16 links of four bytes
  // each. Cutting off these 69 bytes leaves the index in front, which is five bytes longer in
  // format 60.
  const size_t ownSize = 5 + 64;
  const auto IndexPart = [&](int format) {
    const auto bytes = Written(components, format, block);
    return Hex(std::span(bytes).first(bytes.size() - ownSize));
  };
  EXPECT_EQ(IndexPart(45), Bytes(index));
  EXPECT_EQ(IndexPart(60), Bytes(index + " 00*5"));
}

TEST_F(Collections, MapsOfTexts) {
  OM_string_object_map map;
  Add();
  map.keys = {"a"};
  map.marks = {7};
  map.values = {Add()};
  const std::string fields = "01 01 00*3 03 02 00*3 61 00 01 01 00*3 07 00*3 01 01 00*3 01 00*3";
  ExpectFields(map, fields, fields);
}

}  // namespace
}  // namespace Dtk_Ugw::UGS

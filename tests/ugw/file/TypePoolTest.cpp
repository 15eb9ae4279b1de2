#include "ugw/file/TypePool.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "tests/ugw/serial/TestBlock.h"
#include "ugw/file/BuiltinClasses.h"
#include "ugw/serial/Constants.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw::UGS {
namespace {

using testing::ElementsAre;

std::vector<std::byte> Written(TypePool& pool, int format) {
  WFlux f(format);
  pool.Write(f);
  return f.TakeBytes();
}

TEST(TypePool, CompletesTheBasesOfItsClasses) {
  for (int format : {45, 60}) {
    TypePool written;
    written.GetClassIndex("UGS::OM::RootObject");
    written.GetClassIndex("UGS::RM_part");
    written.GetAttributeIndex("first_record_area");  // owned by RM_entity, which has no object
    const auto bytes = Written(written, format);

    TypePool read;
    RFlux f(bytes, format);
    read.Read(f, static_cast<size_t>(written.ClassCount()), true);
    EXPECT_EQ(f.Left(), 0u);
    EXPECT_THAT(read.GetClassAncestry(0),
                ElementsAre("UGS::OM::RootObject", "UGS::OM::TaggedObject",
                            "UGS::OM::StorableObject", "UGS::OM::MethodicObject"));
    EXPECT_THAT(read.GetClassAncestry(1),
                ElementsAre("UGS::RM_part", "UGS::OM::VersionedObject", "UGS::OM::TaggedObject",
                            "UGS::OM::StorableObject", "UGS::OM::MethodicObject"));
    EXPECT_EQ(read.GetClassName(6), "UGS::RM_entity");
    EXPECT_EQ(read.GetAttributeName(0), "first_record_area");
  }
}

TEST(TypePool, Bytes) {
  TypePool pool;
  pool.GetClassIndex("UGS::OM::RootObject");
  pool.GetClassIndex("UGS::RM_part");
  const auto old = Written(pool, 45);
  EXPECT_EQ(Hex(std::span(old).first(31)),
            "02 00 05 00 03 00 04 00 FF FF 02 00 "  // bases
            "06 0D 00 55 47 53 3A 3A 4F 4D 3A 3A 4D 65 74 61 01 00 00");
  const auto current = Written(pool, 60);
  EXPECT_EQ(Hex(std::span(current).first(4 + 19 + 13 + 37)),
            "02 00 00 00 "                                                  // areas
            "0D 00 55 47 53 3A 3A 4F 4D 3A 3A 4D 65 74 61 01 00 00 00 "     // UGS::OM::Meta
            "07 00 55 47 53 3A 3A 52 4D 2F 00 00 00 "                       // UGS::RM
            "00 00 13 00 55 47 53 3A 3A 4F 4D 3A 3A 52 6F 6F 74 4F 62 6A "  // UGS::OM::RootObject
            "65 63 74 37 00 00 00 02 00 B0 4B A5 FE 91 1B F6 79");
}

TEST(TypePool, RefusesWhatTheFormatDoesNotHave) {
  TypePool pool;
  pool.GetClassIndex("UGS::Assy::ReferenceSet");
  EXPECT_NO_THROW(Written(pool, 60));
  EXPECT_THROW(Written(pool, 45), FluxError);
}

TEST(TypePool, DamagedTables) {
  TypePool pool;
  EXPECT_EQ(pool.GetClassIndex("NULL"), -1);
  EXPECT_EQ(pool.GetClassName(-1), "NULL");
  pool.GetClassIndex("UGS::OM::RootObject");
  EXPECT_THROW(pool.GetClassName(1), FluxError);
  EXPECT_THROW(pool.GetAttributeName(0), FluxError);

  auto bytes = Written(pool, 45);
  constexpr size_t kCount = 4;
  for (int base : {0, 4, 0xFE}) {  // the class itself, and none that there is
    bytes[0] = static_cast<std::byte>(base);
    RFlux f(bytes, 45);
    pool.Read(f, kCount, false);
    EXPECT_THROW(pool.GetClassAncestry(0), FluxError) << base;
  }
  for (size_t size = 0; size < bytes.size(); ++size) {
    RFlux f = RFlux(bytes, 45).Slice(size);
    EXPECT_THROW(pool.Read(f, kCount, false), FluxError) << size;
  }
}

// Every record of a class has its bases searched and may keep its name.
TEST(TypePool, RefusesEndlessNamesAndBases) {
  const struct {
    int16_t classes;
    size_t nameSize;
    bool isSound;
  } cases[] = {{30, 100, true}, {1000, 10, false}, {2, 30'000, false}};
  for (const auto& [classes, nameSize, isSound] : cases) {
    WFlux table(45);
    for (int16_t i = 1; i <= classes; ++i) table(constant<int16_t>(i < classes ? i : -1));
    for (int i = 0; i < classes; ++i) {
      table(constants<int8_t>(0, 7));
      table(PrefixedString<int16_t>{std::to_string(i) + std::string(nameSize, 'a')});
      table(constant<int32_t>(0));
    }
    const auto read = [&, count = static_cast<size_t>(classes)] {
      TypePool pool;
      RFlux f(table.Written(), 45);
      pool.Read(f, count, false);
      EXPECT_EQ(pool.GetClassAncestry(0).size(), count);
    };
    if (isSound) {
      EXPECT_NO_THROW(read());
    } else {
      EXPECT_THROW(read(), FluxError) << classes;
    }
  }
}

// The list beside the checkout has what NX's own parts say: all but the computed half of a key is
// carried over from it.
TEST(BuiltinClasses, AgreeWithThoseOfNx) {
  std::ifstream list("../shared/formats/nx-classes.tsv");
  if (!list) GTEST_SKIP() << "no list of NX's classes";
  int compared = 0;
  for (std::string line; std::getline(list, line);) {
    std::istringstream fields(line);
    int format = 0, number = 0, areaNumber = 0;
    std::string kind, name, signature, area, base;
    fields >> format >> kind >> name >> number >> signature >> area >> areaNumber >> base;
    const BuiltinClass* ours =
        format == 45 || format == 60 ? FindBuiltinClass(name, format) : nullptr;
    if (!ours) continue;
    SCOPED_TRACE(line);
    EXPECT_EQ(ours->number, number);
    EXPECT_EQ(ours->baseName, base == "_" ? "" : base);
    EXPECT_EQ(ours->areaName, area);
    EXPECT_EQ(ours->areaNumber, areaNumber);
    EXPECT_EQ(ours->key, __builtin_bswap64(std::stoull(signature, nullptr, 16)));
    ++compared;
  }
  EXPECT_GT(compared, 600);
}

TEST(BuiltinClasses, AreWalkedRowByRow) {
  using namespace Dtk_Ugw::UGS;
  EXPECT_EQ(BuiltinClassName(0), "UGS::OM::RootObject");
  EXPECT_EQ(BuiltinClassNumber(0), 55);
  EXPECT_EQ(BuiltinClassKey(0), 0u);
  EXPECT_EQ(BuiltinMetaName(0), "UGS::OM::Meta");
  EXPECT_EQ(BuiltinBaseName(1), "UGS::OM::VersionedObject");
  EXPECT_EQ(BuiltinMetaNumber(1), 30);
  std::string kindsOfFirstRecordArea;
  for (int32_t row = 0; BuiltinClassFormat(row) != 0; ++row)
    if (BuiltinClassName(row) == "first_record_area")
      kindsOfFirstRecordArea += BuiltinClassKind(row);
  EXPECT_EQ(kindsOfFirstRecordArea, "AA");
}

}  // namespace
}  // namespace Dtk_Ugw::UGS

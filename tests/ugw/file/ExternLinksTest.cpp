/*
 * Checks how a Tail1 finds the block that its file name and key stand for, and how it and the
 * Tail2 that refers to it are written and read. The fixture holds a file called plate with three
 * blocks, which serve as targets and owners of the links.
 */
#include "ugw/file/ExternLinks.h"

#include <gtest/gtest.h>

#include "tests/ugw/serial/TestBlock.h"
#include "ugw/file/BlocClasses.h"
#include "ugw/file/File.h"

namespace Dtk_Ugw {
namespace {

class ExternLinks : public testing::Test {
 protected:
  StandardBloc& AddBlock(uint32_t ugid, BlocType type) {
    m_file.AddBloc(NewStandardBloc(m_file, ugid, type));
    // The block has moved into the file, so it is looked up again by type. This needs a type that
    // no earlier block has.
    return *m_file.GetBloc<StandardBloc>(type);
  }

  // Must stay ahead of the references: members are initialised in the order of declaration, and
  // AddBlock already uses the file.
  File m_file{"plate", "/parts/plate.prt", {}};
  StandardBloc& m_records = AddBlock(1, BlocType::kRM);
  StandardBloc& m_features = AddBlock(3, BlocType::kCM);
  StandardBloc& m_mesh = AddBlock(12, BlocType::kFB);
};

TEST_F(ExternLinks, FilesNameABlock) {
  // The key F needs the number of its block behind it, as in F12 for block 12; R and C do without.
  // A known key still finds nothing if the file name isn't that of the own file.
  const struct {
    std::string_view fileName, key;
    const StandardBloc* target;
  } cases[] = {
      {"plate.prt", "R", &m_records}, {"plate.prt", "C", &m_features}, {"plate.prt", "E", nullptr},
      {"plate.prt", "F12", &m_mesh},  {"plate.prt", "F", nullptr},     {"plate.prt", "X", nullptr},
      {"other.prt", "R", nullptr},    {"my plate.prt", "R", nullptr},
  };
  for (const auto& [fileName, key, target] : cases) {
    const Tail1 file(m_features, fileName, "RM", key);
    EXPECT_EQ(file.GetTargetBlock(), target) << fileName << " " << key;
    EXPECT_EQ(file.GetCode(), "RM");
    EXPECT_EQ(file.GetFileName(), fileName);
    EXPECT_EQ(file.GetBlocKey(), key);
  }
}

TEST_F(ExternLinks, Bytes) {
  TestBlock block;
  // The first length is 0E, which is 14: three characters of 2RM, nine of plate.prt, a blank and
  // the key. The folder has 7.
  const auto file = MakeShared<Tail1>(m_features, "plate.prt", "RM", "R");
  EXPECT_EQ(WrittenHex(*file, 45, block),
            "0E 00 00 00 32 52 4D 70 6C 61 74 65 2E 70 72 74 20 52 "  // 2RMplate.prt R
            "07 00 00 00 2F 70 61 72 74 73 2F 00 00 00 00");          // /parts/, no dates
  File nowhere("plate", "", {});
  const auto owner = NewStandardBloc(nowhere, 3, BlocType::kCM);
  EXPECT_EQ(Tail1(*owner, "plate.prt", "RM", "R").GetPath(), "C:\\test");

  // An object of another part: only its tag is known.
  const auto object = MakeShared<UGS::UnresolvedForeign>();
  object->tag = 0x2A;
  object->versionMin = 1;
  // The index of the Tail1 is what the link writes for it, as 03 00 00 00, followed by the tag 2A.
  // Format 60 appends five bytes to those of format 45.
  file->index = 3;
  UGS::Tail2 link(file, object);
  EXPECT_EQ(WrittenHex(link, 45, block), "05 03 00 00 00 2A 00 00 00 01 00 00 00");
  EXPECT_EQ(WrittenHex(link, 60, block), "05 03 00 00 00 2A 00 00 00 01 00 00 00 02 00 00 00 4E");
}

TEST_F(ExternLinks, TextsThatCannotBeSplit) {
  // None of these has everything from code to key, and then no part may be kept: even where the
  // code could be read, it stays empty.
  for (std::string_view text : {"", "2RM", "2RMplate.prt", "2RMplate.prt ", "2R plate"}) {
    WFlux written(45);
    written(PrefixedString<int32_t>{std::string(text)}, PrefixedString<int32_t>{});
    written.Count(0, 1);
    Tail1 file(m_features);
    RFlux f(written.Written(), 45);
    f(file);
    EXPECT_EQ(file.GetCode(), "") << text;
    EXPECT_EQ(file.GetFileName(), "") << text;
    EXPECT_EQ(file.GetBlocKey(), "") << text;
    EXPECT_EQ(file.GetTargetBlock(), nullptr) << text;
  }
}

}  // namespace
}  // namespace Dtk_Ugw

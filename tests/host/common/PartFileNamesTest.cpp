#include "host/common/PartFileNames.h"

#include <gtest/gtest.h>

#include "framework/MemoryModel.h"

namespace ZEK {
namespace {

std::string Repeat(const std::string& text, int count) {
  std::string result;
  for (int i = 0; i < count; ++i) result += text;
  return result;
}

TEST(PartFileNames, GivesEachComponentAFileOfItsOwn) {
  const struct {
    std::string component, file;
  } cases[] = {
      {"gear.1", "gear_1"},
      {"gear_1", "gear_1_2"},
      {"Pièce", "Piece"},
      {"piece", "piece_2"},
      {"AUX", "AUX_"},
      {"歯車 😀", "歯車 😀"},
      {"C:\\models\\bracket.prt", "bracket"},
      {"", "Model"},
      {"", "Model_2"},
      {Repeat("日", 300), Repeat("日", 80)},
      {"a" + Repeat("日", 300), "a" + Repeat("日", 79)},
      {"\\\\server\\share\\lever.prt", "lever"},
      {"/models/shaft.prt", "shaft"},
      {"C:\\", "Model_3"},
      {"sub/part", "sub_part"},
      {"bracket.prt", "bracket_prt"},
      {"tab\there", "tab_here"},
      {std::string("\0nul", 4), "_nul"},
      {"Com7", "Com7_"},
      {"COM10", "COM10"},
      {"Gearbox", "Gearbox_2"},  // the root has the name
  };
  MemoryModel model;
  PartFileNames names("D:\\work\\gearbox.prt");
  for (const auto& [component, file] : cases) {
    const auto& part = model.Add<MemoryPart>(UTF8String(component));
    EXPECT_EQ(names.PathFor(part).Value(), "D:/work/" + file + ".prt") << component;
  }
  EXPECT_EQ(names.PathFor(model.Add<MemoryAssembly>()), "D:/work/Assembly.prt");
  auto& root = model.Add<MemoryPart>(u"any name");
  model.SetRoot(root);
  EXPECT_EQ(names.PathFor(root), "D:/work/gearbox.prt");
}

TEST(PartFileNames, KeepsToTheFolderOfTheOutputFile) {
  const struct {
    const char *output, *root, *colours;
  } cases[] = {
      {"a*b?.prt", "a_b_.prt", "colors.cdf"},
      {"/x", "/x.prt", "/colors.cdf"},
      {"out\\v1.2.prt", "out/v1.2.prt", "out/colors.cdf"},
  };
  for (const auto& [output, root, colours] : cases) {
    const PartFileNames names(output);
    EXPECT_EQ(names.RootPath(), root);
    EXPECT_EQ(names.Locate("colors.cdf"), colours);
    EXPECT_EQ(names.Locate("E:\\nx\\colors.cdf"), "E:/nx/colors.cdf");
  }
}

}  // namespace
}  // namespace ZEK

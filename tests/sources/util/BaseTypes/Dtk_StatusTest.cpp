#include "sources/util/BaseTypes/Dtk_Status.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "sources/util/BaseTypes/text/Dtk_string.h"

namespace {

TEST(Dtk_Status, HasANameForEachCode) {
  const std::pair<int, const char*> names[] = {
      {0, "dtkNoError"},
      {-1009, "dtkErrorAttributeNotFound"},
      {205, "dtkTopologyBodyIsOpen"},
      {2051, "dtkCatiaV5_3dReadWarningRelaseUnderR7"},
      {5, "5 : Unknown Error..."},
      {-1016, "-1016 : Unknown Error..."},
  };
  for (const auto& [code, name] : names) EXPECT_EQ(dtk_StatusName(code).ToUtf8(), name);
}

TEST(Dtk_Status, WritesTheNameOrReportsWhyNot) {
  std::string folder = testing::TempDir() + "XXXXXX";
  ASSERT_NE(mkdtemp(folder.data()), nullptr);
  const std::string path = folder + "/status.txt";
  EXPECT_EQ(dtk_WriteStatusName(-28, path), 0);
  std::string content;
  std::getline(std::ifstream(path), content, '\0');
  EXPECT_EQ(content, "dtkErrorFileNotExist");
  std::filesystem::remove_all(folder);

  EXPECT_NE(dtk_WriteStatusName(-28, path), 0);  // the folder is gone
  EXPECT_NE(dtk_WriteStatusName(-28, "/dev/full"), 0);
}

}  // namespace

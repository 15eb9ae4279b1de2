/*
 * Checks that status codes turn into names, with the number itself in the text for a code that has
 * none, and that writing such a name to a file returns 0 or -2.
 */
#include "sources/util/BaseTypes/Dtk_Status.h"

#include <gtest/gtest.h>

#include <fstream>

#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "tests/TemporaryFolder.h"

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
  const TemporaryFolder folder;
  EXPECT_EQ(dtk_WriteStatusName(-28, folder / "status"), 0);
  std::string content;
  // With a null character as delimiter the whole file is read, so an added line break would show.
  std::getline(std::ifstream(folder / "status"), content, '\0');
  EXPECT_EQ(content, "dtkErrorFileNotExist");

  EXPECT_EQ(dtk_WriteStatusName(-28, folder / "none/status"), -2);
  // This device can be opened but refuses the data, unlike the missing folder above.
  EXPECT_EQ(dtk_WriteStatusName(-28, "/dev/full"), -2);
}

}  // namespace

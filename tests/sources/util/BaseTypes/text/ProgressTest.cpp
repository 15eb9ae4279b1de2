/*
 * Checks that installing the defaults keeps a callback that is already set, and that the default
 * query reads a registered variable.
 */
#include "sources/util/BaseTypes/text/Progress.h"

#include <gtest/gtest.h>

namespace {

TEST(Progress, DefaultsFillOnlyTheGaps) {
  static int32_t reported = 0;
  dtk_GetProgress().update = [](int32_t, int32_t percent) { reported = percent; };
  dtk_InstallDefaultProgress();
  dtk_GetProgress().update(1, 40);
  EXPECT_EQ(reported, 40);
  EXPECT_EQ(dtk_GetProgress().query(), 0);

  int32_t first = 5, second = 6;
  dtk_RegisterProgressVariable(&first);
  // The first variable stays registered, so this one is neither zeroed nor read.
  dtk_RegisterProgressVariable(&second);
  EXPECT_EQ(first, 0);
  EXPECT_EQ(second, 6);
  first = 70;
  EXPECT_EQ(dtk_GetProgress().query(), 70);
  dtk_RegisterProgressVariable(nullptr);
  EXPECT_EQ(dtk_GetProgress().query(), 0);
  // The callbacks are shared by the whole process.
  dtk_GetProgress() = {};
}

}  // namespace

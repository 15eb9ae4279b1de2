/*
 * Checks a stack whose state outlives the calls, hence the clearing first. Pops take the oldest
 * value of the newest frame, go on to the frame below, and give 0 when nothing is left.
 */
#include "sources/util/BaseTypes/IntegerStack.h"

#include <gtest/gtest.h>

namespace {

TEST(IntegerStack, FramesGiveBackTheirValuesInOrder) {
  dtk_StackClear();
  EXPECT_EQ(dtk_StackPop(), 0);
  EXPECT_EQ(dtk_StackPush(10), 0u);
  EXPECT_EQ(dtk_StackPush(11), 1u);
  EXPECT_EQ(dtk_StackPushMark(), 3u);
  EXPECT_EQ(dtk_StackPeek(), 0);
  for (const int value : {20, 21, 22}) dtk_StackPush(value);
  EXPECT_EQ(dtk_StackTop(), 22);
  EXPECT_EQ(dtk_StackPeek(), 20);
  for (const int value : {20, 21, 22, 10, 11, 0}) EXPECT_EQ(dtk_StackPop(), value);
}

}  // namespace

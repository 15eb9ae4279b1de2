/*
 * Checks the table that gives colours their ids, first by itself and then through the free
 * functions that work on the table of the session. An id is found by colour and a colour by id,
 * and both directions have to agree after an id is set anew.
 */
#include "sources/util/BaseTypes/values/Dtk_ColorTable.h"

#include <gtest/gtest.h>

#include <ctime>

#include "sources/util/BaseTypes/session/Dtk_API.h"

namespace {

constexpr Dtk_RGB kRed{255, 0, 0, 255}, kClearRed{255, 0, 0, 0}, kBlue{0, 0, 255, 255};

TEST(Dtk_ColorTable, FindsManyColoursQuickly) {
  constexpr int kColours = 100'000;
  // The digits of i to the base 256 become red, green and blue, so no two colours are alike.
  const auto colour = [](int i) { return Dtk_RGB{i % 256, i / 256 % 256, i / 65'536, 255}; };
  Dtk_ColorTable table;
  const std::clock_t start = std::clock();
  for (int i = 0; i < kColours; ++i) ASSERT_EQ(table.FindOrAdd(colour(i)), i + 1);
  for (int i = 0; i < kColours; ++i) {
    ASSERT_EQ(table.FindOrAdd(colour(i)), i + 1);
    ASSERT_EQ(*table.GetColor(i + 1), colour(i));
  }
  // This is processor time for 200,000 calls of FindOrAdd; comparing with each stored colour in
  // turn would need billions of steps.
  EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC);
}

TEST(Dtk_ColorTable, GivesFreeIdsAfterTheLastNewOne) {
  Dtk_ColorTable table;
  EXPECT_EQ(table.FindOrAdd(kRed), 1);
  // Opacity counts: the same red with another alpha is a new colour.
  EXPECT_EQ(table.FindOrAdd(kClearRed), 2);
  EXPECT_EQ(table.FindOrAdd(kRed), 1);
  table.Set(7, kBlue);
  EXPECT_EQ(table.FindOrAdd({1, 1, 1}), 8);
  table.Set(3, {2, 2, 2});
  // The search starts behind the id that was set last, here 3, and not behind the highest, 8.
  EXPECT_EQ(table.FindOrAdd({3, 3, 3}), 4);
  table.Set(INT32_MAX, {4, 4, 4});
  // Nothing follows INT32_MAX, so the search starts over; 1 to 4 are taken.
  EXPECT_EQ(table.FindOrAdd({5, 5, 5}), 5);
  table.Clear();
  EXPECT_EQ(table.FindOrAdd(kBlue), 1);
}

TEST(Dtk_ColorTable, KeepsTheOldColourOfAnIdThatGetsANewOne) {
  Dtk_ColorTable table;
  const int id = table.FindOrAdd(kRed);
  EXPECT_EQ(table.SetExtraValue(id, 42), 0);
  EXPECT_EQ(*table.GetExtraValue(id), 42);
  table.Set(id, kBlue);
  EXPECT_EQ(*table.GetColor(id), kBlue);
  EXPECT_EQ(table.FindId(kBlue), id);
  // The former colour still leads to the id, while the extra value is reset.
  EXPECT_EQ(table.FindId(kRed), id);
  EXPECT_EQ(*table.GetExtraValue(id), kNoColorId);
}

TEST(Dtk_ColorTable, AnswersForWhatItDoesNotHold) {
  Dtk_ColorTable table;
  EXPECT_EQ(table.FindId(kRed), kNoColorId);
  EXPECT_EQ(table.GetColor(1).status, dtkErrorCannotCompute);
  EXPECT_EQ(table.GetExtraValue(1).status, dtkErrorCannotCompute);
  // The value is usable even though the status reports an error.
  EXPECT_EQ(*table.GetExtraValue(1), kNoColorId);
  EXPECT_EQ(table.SetExtraValue(1, 0), dtkErrorCannotCompute);
  EXPECT_EQ(table.GetEntry(0).status, dtkErrorOutOfRange);
}

TEST(SessionColours, NeedASession) {
  // The session is shared by the process, so one left running by another test would spoil the
  // checks below.
  ASSERT_FALSE(Dtk_API::IsStarted());
  EXPECT_EQ(dtk_GetColorTable(), nullptr);
  EXPECT_EQ(dtk_GetColorIndexInTable(kRed), -1);
  EXPECT_EQ(dtk_FindColorId(kRed), 0);
  EXPECT_EQ(dtk_GetColorById(1).status, 1);
  EXPECT_EQ(dtk_GetColorExtra(1), kNoColorId);

  ASSERT_EQ(Dtk_API::StartAPI(testing::TempDir()), 0);
  // A default colour is refused and gets no id.
  EXPECT_EQ(dtk_GetColorIndexInTable({}), -1);
  EXPECT_EQ(dtk_FindColorId(kRed), kNoColorId);
  const int id = dtk_GetColorIndexInTable(kRed);
  EXPECT_EQ(dtk_FindColorId(kRed), id);
  EXPECT_EQ(*dtk_GetColorById(id), kRed);
  dtk_SetColorInTable(id, {-1, 0, 0, -1});
  // After an id is set to this colour with negative parts, looking it up fails.
  EXPECT_EQ(dtk_GetColorById(id).status, 1);
  Dtk_API::StopAPI(false);
}

}  // namespace

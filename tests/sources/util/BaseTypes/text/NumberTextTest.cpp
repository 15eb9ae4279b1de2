/*
 * Checks that numbers turn into text and back independently of the decimal mark of the locale.
 */
#include "sources/util/BaseTypes/text/NumberText.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <limits>
#include <random>

#include "tests/sources/util/BaseTypes/text/LocaleTest.h"

namespace {

class NumberText : public LocaleTest {};
IN_EVERY_LOCALE(NumberText);

TEST_P(NumberText, RealTextReadsBackAsTheSameNumber) {
  std::mt19937_64 random(1);
  for (int i = 0; i < 100'000; ++i) {
    // Random bits reach all magnitudes, very small numbers included. Infinities and NaN are
    // skipped, as NaN does not even equal itself.
    const double value = std::bit_cast<double>(random());
    if (!std::isfinite(value)) continue;
    ASSERT_EQ(dtk_ParseReal(dtk_RealText(value)), value);
  }
  EXPECT_EQ(dtk_RealText(0.1), "0.1");
}

TEST_P(NumberText, FixedTextIsThatOfPrintf) {
  EXPECT_EQ(dtk_FixedText(-2.5), "-2.500000");
  // 0.125 lies exactly halfway, and the tie goes to the even digit, as with 2.5 below.
  EXPECT_EQ(dtk_FixedText(0.125, 2), "0.12");
  EXPECT_EQ(dtk_FixedText(2.5, 0), "2");
  const double largest = std::numeric_limits<double>::max();
  // Sign, 309 digits, point and 400 decimals make 711 characters.
  EXPECT_EQ(dtk_FixedText(-largest, 400).size(), 1 + 309 + 1 + 400u);
}

TEST_P(NumberText, ParseRealTakesPointAndComma) {
  const struct {
    const char* text;
    std::optional<double> value;
  } cases[] = {
      {"2.5", 2.5},     {"2,5", 2.5}, {"\t 2,5 3,5", 2.5}, {"+.5", 0.5}, {"1e-3mm", 0.001},
      {"-1.E+2", -100}, {"", {}},     {" ", {}},           {"mm", {}},   {"+-1", {}},
      {"nano", {}},     {"inf", {}},  {"1e999", {}},
  };
  for (const auto& c : cases) EXPECT_EQ(dtk_ParseReal(c.text), c.value) << c.text;
}

}  // namespace

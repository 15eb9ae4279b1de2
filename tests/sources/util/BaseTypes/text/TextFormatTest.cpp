/*
 * Compares dtk_FormatText with snprintf where both know the conversion, and with fixed texts for
 * its own conversions %k and %r and for formats that do not match their arguments. The comparisons
 * run in the locale "C", since snprintf follows the locale; the tests with fixed numbers also run
 * with a decimal comma and expect a point there.
 */
#include "sources/util/BaseTypes/text/TextFormat.h"

#include <gtest/gtest.h>

#include <limits>

#include "tests/sources/util/BaseTypes/text/LocaleTest.h"

namespace {

class TextFormat : public LocaleTest {};
IN_EVERY_LOCALE(TextFormat);

// The same format and value for the C library, which is right in the locale "C".
#define EXPECT_AS_PRINTF(format, value)                      \
  do {                                                       \
    char expected[400];                                      \
    std::snprintf(expected, sizeof expected, format, value); \
    EXPECT_EQ(dtk_FormatText(format, value), expected);      \
  } while (false)

TEST(TextFormat, FollowsPrintf) {
  // The longest text here is 1e300 with %f: 301 digits, a point and 6 decimals, which fits the 400
  // bytes of the macro.
  for (const double value : {0.0, -0.0, 2.5, -1234.56789, 1e-7, 1e300, 0.00012345,
                             std::numeric_limits<double>::infinity()}) {
    EXPECT_AS_PRINTF("%f", value);
    EXPECT_AS_PRINTF("%g|", value);
    EXPECT_AS_PRINTF("%.8e", value);
    EXPECT_AS_PRINTF("%+12.3f|", value);
    EXPECT_AS_PRINTF("%-14.2E|", value);
    EXPECT_AS_PRINTF("%012.4lf", value);
    EXPECT_AS_PRINTF("% .0f", value);
    EXPECT_AS_PRINTF("%.3G", value);
  }
  for (const int value : {0, 7, -42, std::numeric_limits<int>::min()}) {
    EXPECT_AS_PRINTF("<%d>", value);
    EXPECT_AS_PRINTF("%5i|", value);
    EXPECT_AS_PRINTF("%-5d|", value);
    EXPECT_AS_PRINTF("%05d", value);
    EXPECT_AS_PRINTF("%+.3d", value);
    // Negative values are read as unsigned of the same width: -42 becomes 4294967254.
    EXPECT_AS_PRINTF("%u", value);
    EXPECT_AS_PRINTF("%08X", value);
    EXPECT_AS_PRINTF("%x", value);
    EXPECT_AS_PRINTF("%o", value);
  }
  EXPECT_AS_PRINTF("%llu", std::numeric_limits<unsigned long long>::max());
  EXPECT_AS_PRINTF("%zu bytes", sizeof(double));
  // An enumerator has a type of its own and must still be printed as its number.
  enum { kMillion = 1'000'000 };
  EXPECT_AS_PRINTF("%d", kMillion);
  EXPECT_AS_PRINTF("100%% %c", 'x');
  EXPECT_AS_PRINTF("%10s|", "text");
  EXPECT_AS_PRINTF("%-10.2s|", "text");
  EXPECT_AS_PRINTF("%p", static_cast<const void*>("text"));
}

TEST_P(TextFormat, WritesPoints) {
  EXPECT_EQ(dtk_FormatText("%g %.2f %e", 2.5, 2.5, 2.5), "2.5 2.50 2.500000e+00");
}

TEST(TextFormat, ShortDecimals) {
  const struct {
    double value;
    const char *k, *r;
  } cases[] = {
      {2.5, "2.5", "2.5000000000"},
      {3, "3.0", "3.0000000000"},
      {-1e-11, "0.0", "-0.0000000000"},
      {1e12, "1.000000e+12", "1000000000000.0000000000"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(dtk_FormatText("%k", c.value), c.k);
    EXPECT_EQ(dtk_FormatText("%r", c.value), c.r);
  }
}

TEST(TextFormat, WrongFormatsAreHarmless) {
  // A conversion without an argument writes nothing.
  EXPECT_EQ(dtk_FormatText("%d and %s"), " and ");
  // The argument decides what is written, not the letter, so %s prints 3 and %d prints "text". The
  // single % at the end is dropped.
  EXPECT_EQ(dtk_FormatText("%s %d %g %", 3, "text", 4), "3 text 4 ");
}

TEST_P(TextFormat, ScansAndPrintsWithAPoint) {
  double number = 0;
  int count = 0;
  EXPECT_EQ(dtk_sscanf("2.5 x 4", "%lf x %d", &number, &count), 2);
  char text[16] = {};
  std::FILE* const stream = fmemopen(text, sizeof text, "w");
  // 2.5 * 4 + 0.5 is 10.5. The result counts bytes, and Ø takes two of them in UTF-8.
  EXPECT_EQ(dtk_fwprintf(stream, u"Ø%g", number * count + 0.5), 6);
  // The stream is buffered, so text is complete only after closing.
  std::fclose(stream);
  EXPECT_STREQ(text, "Ø10.5");
}

}  // namespace

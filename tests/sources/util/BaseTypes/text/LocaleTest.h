// Runs a test in the locale "C" and in one that writes decimal commas and 8-bit letters in Latin-1.
#pragma once

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>
#include <string>

#include "tests/TemporaryFolder.h"

class LocaleTest : public testing::TestWithParam<const char*> {
 public:
  static constexpr const char* kComma = "Comma";

 protected:
  void SetUp() override {
    if (GetParam() == std::string("C")) return;
    static const TemporaryFolder folder;
    static const bool isMade = MakeCommaLocale(folder);
    setenv("LOCPATH", folder.Path().c_str(), 1);
    const bool isSet = isMade && std::setlocale(LC_ALL, kComma);
    unsetenv("LOCPATH");  // with it, the C library's newlocale leaks
    ASSERT_TRUE(isSet) << "needs the package locales";
    ASSERT_STREQ(std::localeconv()->decimal_point, ",");
  }
  void TearDown() override { std::setlocale(LC_ALL, "C"); }

 private:
  static bool MakeCommaLocale(const TemporaryFolder& folder) {
    const std::string command =
        "localedef -i de_DE -f ISO-8859-1 '" + folder / kComma + "' >/dev/null 2>&1";
    return std::system(command.c_str()) == 0;
  }
};

#define IN_EVERY_LOCALE(name)                                                       \
  INSTANTIATE_TEST_SUITE_P(Locales, name, testing::Values("C", LocaleTest::kComma), \
                           [](const auto& locale) { return std::string(locale.param); })

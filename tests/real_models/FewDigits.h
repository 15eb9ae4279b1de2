// Models as systems write them that print few digits: nothing fits exactly any more.
#pragma once

#include <filesystem>

// A copy of a STEP file, in that folder and named "rounded-…", with its real numbers rounded to six
// significant digits.
std::filesystem::path RoundedCopy(const std::filesystem::path& step,
                                  const std::filesystem::path& folder);

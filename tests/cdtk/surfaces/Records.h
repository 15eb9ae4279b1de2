// What a surface or curve writes into a dump file.
#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <string>

#include "cdtk/base/CDtk3d_Abs.h"
#include "cdtk/base/CDtkTools_BrepFile.h"
#include "tests/TemporaryFolder.h"

// The fields of a class itself begin at this byte.
inline constexpr size_t kBaseRecord = 124;

// The file is closed before it is read back, so that nothing is left in a buffer.
inline std::string RecordOf(const CDtk3d_Abs& geometry) {
  const TemporaryFolder folder;
  CDtkTools_BrepFile file(folder / "dump");
  geometry.Write(file, 1);
  EXPECT_EQ(file.Close(), 0);
  std::ifstream stream(folder / "dump", std::ios::binary);
  return {std::istreambuf_iterator<char>(stream), {}};
}

template <class T>
T NumberAt(const std::string& record, size_t position) {
  // Copied as bytes, because the position need not be aligned for T.
  T number;
  std::memcpy(&number, &record.at(position), sizeof number);
  return number;
}

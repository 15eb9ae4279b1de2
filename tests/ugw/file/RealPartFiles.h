// The part files that NX saved: those of the folder that NX_PART_FOLDER names, else those beside
// the checkout.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>
#include <vector>

// Those whose names start like this; none where the folder is absent.
inline std::vector<std::filesystem::path> RealPartFiles(std::string_view start = "") {
  std::vector<std::filesystem::path> files;
  std::error_code absent;
  const char* const named = std::getenv("NX_PART_FOLDER");
  const std::filesystem::path folder = named ? named : "../shared/formats/parts";
  for (const auto& entry : std::filesystem::directory_iterator(folder, absent)) {
    const std::string name = entry.path().filename().string();
    if (name.starts_with(start) && name.ends_with(".prt")) files.push_back(entry.path());
  }
  std::ranges::sort(files);
  return files;
}

inline std::vector<std::byte> FileBytes(const std::filesystem::path& path) {
  std::vector<std::byte> bytes(std::filesystem::file_size(path));
  std::ifstream(path, std::ios::binary)
      .read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  return bytes;
}

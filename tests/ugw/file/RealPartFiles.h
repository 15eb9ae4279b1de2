// The part files that NX saved, where they lie beside the checkout.
#pragma once

#include <algorithm>
#include <cstddef>
#include <filesystem>
#include <fstream>
#include <string_view>
#include <vector>

// Those whose names start like this; none where the folder is absent.
inline std::vector<std::filesystem::path> RealPartFiles(std::string_view start = "") {
  std::vector<std::filesystem::path> files;
  std::error_code absent;
  for (const auto& entry : std::filesystem::directory_iterator("../shared/formats/parts", absent))
    if (entry.path().filename().string().starts_with(start)) files.push_back(entry.path());
  std::ranges::sort(files);
  return files;
}

inline std::vector<std::byte> FileBytes(const std::filesystem::path& path) {
  std::vector<std::byte> bytes(std::filesystem::file_size(path));
  std::ifstream(path, std::ios::binary)
      .read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  return bytes;
}

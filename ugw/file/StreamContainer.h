// The container that a part file of format 60 is: named streams behind a directory.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "sources/util/BaseTypes/files/ByteRuns.h"

namespace Dtk_Ugw {

struct ContainerStream {
  std::string_view name;  // "/Root/UG_PART/UG_PART"; that of a folder ends with "/"
  Dtk_ByteRuns bytes;
};

// The header of the part has a place of its own; its length is even. The first stream is where
// readers find the part. Writes in one pass, the bytes from where they lie. False when a write
// fails.
bool WriteStreamContainer(std::FILE* file, std::span<const std::byte> header,
                          std::span<const ContainerStream> streams);

struct StreamContainer {
  std::vector<std::byte> header;
  std::map<std::string, std::vector<std::byte>, std::less<>> streams;
};

// Empty when the directory or the header is damaged.
std::optional<StreamContainer> ReadStreamContainer(std::FILE* file);

}  // namespace Dtk_Ugw

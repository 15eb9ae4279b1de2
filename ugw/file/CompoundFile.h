// The compound document that a part file of format 45 is: a small file system in one file, after
// the published format [MS-CFB]. Part files use one storage below the root, and streams in it.
#pragma once

#include <cstddef>
#include <cstdio>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Dtk_Ugw {

struct CompoundStream {
  std::u16string_view name;  // at most 31 characters, like that of the storage; ASCII
  std::span<const std::byte> bytes;
};

// Writes the document in one pass (version 4, sectors of 4,096 bytes); the bytes go to the file
// from where they lie. False when a write fails or the document would reach 2 GiB.
bool WriteCompoundFile(std::FILE* file, std::u16string_view storage,
                       std::span<const CompoundStream> streams);

using CompoundContent = std::map<std::u16string, std::vector<std::byte>, std::less<>>;

// The streams of a storage below the root, by name, from a document of version 3 or 4. Empty when
// the document is damaged or has no such storage. Takes no more memory than a few times the file's
// size.
std::optional<CompoundContent> ReadCompoundFile(std::span<const std::byte> file,
                                                std::u16string_view storage);

}  // namespace Dtk_Ugw

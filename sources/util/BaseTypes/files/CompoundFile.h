// The compound document, a small file system in one file after the published format [MS-CFB].
// Several CAD formats keep their streams in one. Here they lie in one storage below the root.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "sources/util/BaseTypes/files/ByteRuns.h"

struct Dtk_CompoundStream {
  std::u16string_view name;  // at most 31 characters, like that of the storage; ASCII
  Dtk_ByteRuns bytes;
};

// Writes the document in one pass (version 4, sectors of 4,096 bytes); the bytes go to the file
// from where they lie. False when a write fails or the document would reach 2 GiB.
bool dtk_WriteCompoundFile(std::FILE* file, std::u16string_view storage,
                           std::span<const Dtk_CompoundStream> streams);

using Dtk_CompoundContent = std::map<std::u16string, std::vector<std::byte>, std::less<>>;

// The streams of a storage below the root, by name, from a document of version 3 or 4. Empty when
// the document is damaged or has no such storage. Takes no more memory than a few times the file's
// size.
std::optional<Dtk_CompoundContent> dtk_ReadCompoundFile(std::FILE* file,
                                                        std::u16string_view storage);

// Whether a storage or stream has this name. False for files of other kinds. Reads the directory
// only, however large the document is.
bool dtk_CompoundFileHolds(std::FILE* file, std::u16string_view name);

// Bytes on their way to and from open files.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <span>
#include <vector>

// Bytes that follow one another in a file and lie in several places until then. So large ones are
// written without a copy.
using Dtk_ByteRuns = std::vector<std::span<const std::byte>>;

uint64_t dtk_CountBytes(const Dtk_ByteRuns& runs);
bool dtk_WriteBytes(std::FILE* file, const Dtk_ByteRuns& runs);

// The bytes at a place of the file, fewer where it ends. The count may come from outside.
std::vector<std::byte> dtk_ReadBytes(std::FILE* file, uint64_t place, uint64_t count);

// Surfaces as the bytes of their reference in a stream.
#pragma once

#include <cstdio>
#include <cstdlib>
#include <string>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/GeometryReference.h"
#include "sources/util/surfaces/Dtk_Surface.h"

// Empty when writing fails.
inline std::string BytesOf(Dtk_SurfacePtr surface) {
  char* buffer = nullptr;
  size_t size = 0;
  std::FILE* stream = open_memstream(&buffer, &size);
  Dtk_SerialFile file(stream, Dtk_SerialFile::kWrite);
  Dtk_SerializeSurfaceRef(file, surface);
  std::fclose(stream);
  const std::string bytes(buffer, file.HasFailed() ? 0 : size);
  std::free(buffer);
  return bytes;
}

// Null when reading fails.
inline Dtk_SurfacePtr SurfaceFrom(std::string bytes) {
  std::FILE* stream = fmemopen(bytes.data(), bytes.size(), "rb");
  Dtk_SerialFile file(stream, Dtk_SerialFile::kRead);
  Dtk_SurfacePtr surface;
  Dtk_SerializeSurfaceRef(file, surface);
  std::fclose(stream);
  return file.HasFailed() ? nullptr : surface;
}

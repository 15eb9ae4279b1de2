// Free functions over paths and open files. Paths are UTF-8 outside; "/" separates, "\" is
// accepted. What one path answers about itself is a member of Dtk_string.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

struct Dtk_CloseFile {
  void operator()(std::FILE* stream) const { std::fclose(stream); }
};
// A file that closes itself, for reading: nobody hears of it when closing fails.
using Dtk_OpenFile = std::unique_ptr<std::FILE, Dtk_CloseFile>;

// The path as the system's own functions take it: with "/" only.
std::string dtk_SystemPath(const Dtk_string& path);

// "c:/parts/pin.prt" is "c:", "/parts/", "pin" and ".prt".
struct Dtk_PathParts {
  Dtk_string drive, directory, name, extension;
};

// 0; -1 without a source; -2 when the copy can't be made whole, and then there is none.
int dtk_CopyFile(const Dtk_string& destination, const Dtk_string& source);

bool dtk_PathExists(const Dtk_string& path);  // a file or a folder
bool dtk_CanReadFile(const Dtk_string& path);
bool dtk_CanWriteFile(const Dtk_string& path);  // leaves everything as it was
void dtk_SanitizeFileName(Dtk_string& name);    // "_" for blanks and for * ? " < > | /

Dtk_Result<int64_t> dtk_GetStreamSize(std::FILE* stream);  // the position stays
// Copies what is left of both sources, either of which may be null, and flushes. 0 or -2.
int dtk_AppendStreams(std::FILE* destination, std::FILE* first, std::FILE* second);
// Lines of text are copied as any other bytes.
inline int dtk_AppendStreamLines(std::FILE* destination, std::FILE* first, std::FILE* second) {
  return dtk_AppendStreams(destination, first, second);
}

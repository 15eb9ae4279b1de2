// Which format an input file has, and what the formats are called.
#pragma once

#include "sources/util/BaseTypes/text/Dtk_string.h"

inline constexpr int kUnknownFileType = 94;
inline constexpr int kUnknownFormat = 50;

struct Dtk_FileType {
  enum Kind { kNone = 0, kReadByModule = 1, kDrawing = 2, kOther = 3 };

  int code = kUnknownFileType;
  Kind kind = kNone;
  int detail = kUnknownFileType;  // the code, or a finer one: part, assembly or drawing
};

// By the extension, and by the first bytes where an extension has several owners.
Dtk_FileType Dtk_GetFileType(const Dtk_string& file);

// The format is the index of the reader that serves a file: see Dtk_API::GetFormatIndex.
int Dtk_GetFileTypeOfFormat(int format);   // kUnknownFileType for an unknown one
Dtk_string Dtk_GetFormatName(int format);  // "UnknownFormat" for an unknown one

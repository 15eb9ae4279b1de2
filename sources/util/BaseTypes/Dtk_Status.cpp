/*
 * Turns status codes into their names, as text or as the content of a file.
 */
#include "sources/util/BaseTypes/Dtk_Status.h"

#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

Dtk_string dtk_StatusName(int code) {
  switch (code) {
// Each entry of the list becomes a case that returns its own name, so a new code needs no change
// here.
#define DTK_STATUS(name, value) \
  case name:                    \
    return #name;
#include "sources/util/BaseTypes/StatusCodes.def"
#undef DTK_STATUS
    default:
      return std::to_string(code) + " : Unknown Error...";
  }
}

int dtk_WriteStatusName(int code, const Dtk_string& path) {
  auto file = Dtk_OutputFile::Create(path);
  if (!file) return dtkErrorOpenFiles;
  std::fputs(dtk_StatusName(code).ToUtf8().c_str(), file->Stream());
  // The text counts as written only once Commit succeeds.
  return file->Commit() == dtkNoError ? dtkNoError : dtkErrorOpenFiles;
}

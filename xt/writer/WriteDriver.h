// The end of an output: its nodes become bytes, and these go where they are wanted.
#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"
#include "xt/model/DtkParasolidWriteContext.h"
#include "xt/writer/Dtk_InternalXmtWriter.h"

struct XtOpenOutput {
  DtkParasolidWriteContext context;
  // At the top of the data. When nobody names any, all bodies and assemblies without an instance.
  std::vector<DtkXtNode*> parts;

  Dtk_string path;
  bool isText = false;
  std::vector<std::byte>* buffer = nullptr;  // this or the file
  std::optional<Dtk_OutputFile> file;
};

// With the report in the log. Answers as Dtk_InternalXmtWriter::EndWrite.
int WriteFile(XtOpenOutput& output, XtEndMode mode);

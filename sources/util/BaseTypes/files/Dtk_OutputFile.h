// Every file that the system writes, but for the growing log, is written through this.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <optional>

#include "sources/util/BaseTypes/text/Dtk_string.h"

// The file is written beside its target and takes its name when it is whole: whatever fails before
// leaves what was there, and nothing else in the folder. A link is followed to its target; the new
// file has the rights of the old one. Devices and pipes are written directly. Nobody waits for the
// disk: when the bytes arrive there is up to the file system.
class Dtk_OutputFile {
 public:
  // Empty when nothing can be written there. The target is not touched.
  static std::optional<Dtk_OutputFile> Create(const Dtk_string& path);

  Dtk_OutputFile(Dtk_OutputFile&&) noexcept;
  Dtk_OutputFile& operator=(Dtk_OutputFile&&) noexcept;
  ~Dtk_OutputFile();  // removes the file when nobody committed it

  // For writing, by one thread at a time. Commit relies on its error mark: never rewind() it.
  std::FILE* Stream();

  // 0 when all writes, the flush and the rename succeeded; else a code, and the old file stands.
  int Commit();

  // For tests: from now on the writes of every new file fail behind this many bytes.
  static void FailWritesAfter(std::optional<uint64_t> bytes);

 private:
  struct State;
  explicit Dtk_OutputFile(std::unique_ptr<State> state);

  std::unique_ptr<State> m_state;
};

// The text file to which the session's messages are printed as they come.
#pragma once

#include <cstdio>

#include "sources/util/BaseTypes/text/Dtk_string.h"

// It grows as it goes: what was printed is there, whatever happens next.
class LogFile {
 public:
  LogFile() = default;
  ~LogFile() { Close(); }
  LogFile(const LogFile&) = delete;
  LogFile& operator=(const LogFile&) = delete;

  // "stdout" and "stderr" are the standard streams, which stay open when the log goes. 0 or
  // dtkErrorOpenFiles; then there is no log file.
  int Open(const Dtk_string& name);

  // One line. 0 or dtkErrorOpenFiles; a null text prints nothing.
  int Print(const Dtk_string& line);

  const Dtk_string& Name() const { return m_name; }  // null without a file

 private:
  void Close();

  Dtk_string m_name;
  std::FILE* m_stream = nullptr;
};

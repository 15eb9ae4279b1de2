// What the log gets to know of an output: lines in its file, and entries in its lists.
#pragma once

#include <span>
#include <string>
#include <utility>

#include "xt/model/DtkParasolidWriteContext.h"

// Without a running Dtk_API there is no report. A quiet one has no lines.
class XtWriteReport {
 public:
  XtWriteReport(Dtk_string path, bool isQuiet) : m_path(std::move(path)), m_isQuiet(isQuiet) {}

  // Once the records are written. Both tell the problems too.
  void Contents(const DtkParasolidWriteContext& context) const;
  void NothingWritten(const DtkParasolidWriteContext& context) const;

  void Problems(std::span<const XtReportRecord> records) const;  // errors, then warnings
  void Failure(const std::string& what) const;                   // of the output as a whole

 private:
  enum class Entry { kError, kWarning, kInformation };

  void Print(const Dtk_string& line) const;
  void PrintHeading() const;
  void PrintSeparator() const;
  void Enter(Entry kind, const Dtk_string& text) const;
  void PrintAndEnter(Entry kind, const Dtk_string& text) const;
  void ProblemsOfKind(std::span<const XtReportRecord> records, Entry kind) const;

  Dtk_string m_path;
  bool m_isQuiet;
};

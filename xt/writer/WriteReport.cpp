#include "xt/writer/WriteReport.h"

#include <algorithm>
#include <vector>

#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/text/TextFormat.h"
#include "xt/model/DtkXtOutput.h"

namespace {

using Counts = std::vector<std::pair<std::string, int>>;

Counts CountsOf(const DtkXtOutput& output) {
  Counts counts;
  for (int type = 1; type <= DtkXtOutput::GetMaxNodeType(); ++type) {
    const int count = output.GetTypeCount(type);
    if (count == 0) continue;
    const char* const spacing = type < 10 ? "  " : type <= 100 ? " " : "";
    counts.emplace_back(
        dtk_FormatText("%d%s : %s", type, spacing, DtkXtOutput::GetNodeTypeName(type)), count);
  }
  if (const int others = output.GetTypeCount(0)) counts.emplace_back("Others", others);
  return counts;
}

std::string CountLine(int64_t count, const std::string& what) {
  return dtk_FormatText("\t%6d\t\t%s", count, what);
}

}  // namespace

void XtWriteReport::Print(const Dtk_string& line) const {
  if (Dtk_API::IsStarted() && !m_isQuiet) Dtk_API::GetAPI()->PrintToLogFile(line);
}

void XtWriteReport::PrintSeparator() const { Print('\t' + std::string(42, '_')); }

void XtWriteReport::PrintHeading() const {
  Print("");
  Print("    Writing PARASOLID file : " + m_path);
  PrintSeparator();
}

void XtWriteReport::Enter(Entry kind, const Dtk_string& text) const {
  if (!Dtk_API::IsStarted()) return;
  const auto add = kind == Entry::kError     ? &Dtk_Log::AddError
                   : kind == Entry::kWarning ? &Dtk_Log::AddWarning
                                             : &Dtk_Log::AddInfo;
  (Dtk_API::GetAPI()->GetLog().*add)(text, "Writing", Dtk_Log::kNoComponent);
}

void XtWriteReport::PrintAndEnter(Entry kind, const Dtk_string& text) const {
  Print(text);
  Enter(kind, text);
}

void XtWriteReport::Contents(const DtkParasolidWriteContext& context) const {
  constexpr double kMillimetresInMetre = 1000;
  if (!Dtk_API::IsStarted()) return;
  PrintHeading();
  for (const char* title : {"\tENTITY LIST", "\tCount\t\t\t Entity Type"}) {
    Print(title);
    PrintSeparator();
  }
  const Counts counts = CountsOf(*context.output);
  Dtk_tab<std::pair<std::string_view, int>> inventory;
  int64_t total = 0;
  for (const auto& [type, count] : counts) {
    Print(CountLine(count, type));
    inventory.PushBack({type, count});
    total += count;
  }
  PrintSeparator();
  Print(CountLine(total, "TOTAL "));
  PrintSeparator();
  Dtk_API::GetAPI()->GetLog().AddFileInventory(m_path, inventory);

  const Dtk_dir& shift = context.options.translation;
  for (const std::string& line :
       {dtk_FormatText("\tSCALE = %f", kMillimetresInMetre / context.options.scale),
        dtk_FormatText("\tTRANSLATION : %f,\t%f,\t%f", shift.x, shift.y, shift.z)}) {
    PrintAndEnter(Entry::kInformation, line);
    PrintSeparator();
  }
  Problems(context.reports);
}

void XtWriteReport::NothingWritten(const DtkParasolidWriteContext& context) const {
  PrintHeading();
  Print("\t ERROR :  NO ENTITY WRITTEN");
  PrintSeparator();
  Problems(context.reports);
  Enter(Entry::kError, "No entity written for PARASOLID file: " + m_path);
}

void XtWriteReport::ProblemsOfKind(std::span<const XtReportRecord> records, Entry kind) const {
  const bool areErrors = kind == Entry::kError;
  const auto count = std::ranges::count(records, areErrors, &XtReportRecord::IsError);
  if (count == 0) return;
  Print(CountLine(count, areErrors ? "ERROR " : "WARNING "));
  PrintSeparator();
  for (const XtReportRecord& record : records) {
    if (record.IsError() != areErrors) continue;
    PrintAndEnter(kind, dtk_FormatText("\t%s\tF/E/V ID :\t%6d", GetReportMessage(record.code),
                                       record.entityId));
  }
  PrintSeparator();
}

void XtWriteReport::Problems(std::span<const XtReportRecord> records) const {
  ProblemsOfKind(records, Entry::kError);
  ProblemsOfKind(records, Entry::kWarning);
}

void XtWriteReport::Failure(const std::string& what) const {
  PrintAndEnter(Entry::kError, Dtk_string(what) + " for PARASOLID file: " + m_path);
}

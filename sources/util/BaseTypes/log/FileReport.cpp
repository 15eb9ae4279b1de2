/*
 * Keeps the log's facts about files and sums them by output file when asked, so aliases and
 * inventories may be added in either order. Beside that it names units, holds the path of the
 * input file and drives the listing file. The listing is one for the whole process:
 * dtk_OpenLstFile makes it, dtk_WriteLstLine adds lines, and dtk_CloseLstFile commits it and lets
 * it go.
 */
#include "sources/util/BaseTypes/log/FileReport.h"

#include <optional>

#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"
#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/text/NumberText.h"

namespace {

std::optional<Dtk_OutputFile> g_listing;

int WantedListing() { return Dtk_API::GetConfiguration().WRITE_LST_FILE; }

// Sums the aliased files first; try_emplace then adds a file's own inventory only where no sum
// stands. With a and b aliased to c, holding 3 and 2 lines, c gets 5, even if c has an inventory
// itself.
Dtk_Log::Inventories SumByOutput(const Dtk_Log::Inventories& written,
                                 const Dtk_map<Dtk_string, Dtk_string>& aliases) {
  Dtk_Log::Inventories sums;
  for (const auto& [path, inventory] : written) {
    const auto alias = aliases.find(path);
    if (alias != aliases.end()) sums[alias->second].Add(inventory);
  }
  for (const auto& [path, inventory] : written) {
    if (!aliases.contains(path)) sums.try_emplace(path, inventory);
  }
  return sums;
}

}  // namespace

void Dtk_Log::AddOutputFile(const Dtk_string& path) {
  if (!path.IsEmpty()) m_data.m_OutputFiles.PushBack(path);
}

void Dtk_Log::AddFileAlias(const Dtk_string& written, const Dtk_string& output) {
  if (!written.IsEmpty() && !output.IsEmpty()) m_data.m_FileAliases[written] = output;
}

void Dtk_Log::AddFileInventory(const Dtk_string& path,
                               const Dtk_tab<std::pair<std::string_view, int>>& counts) {
  // Not reset by Clear or a new log, so nameless files don't replace each other in the map.
  static uint64_t unknownFiles = 0;  // of the whole process
  Dtk_LogInventory inventory;
  for (const auto& [type, count] : counts) {
    if (count != 0) inventory.Add(count, type);
  }
  const Dtk_string name =
      path.IsEmpty() ? Dtk_string("Unknown file " + std::to_string(++unknownFiles)) : path;
  m_data.m_FileInventories[name] = std::move(inventory);
}

Dtk_Log::Inventories Dtk_Log::GetOutputFileInventories() const {
  return SumByOutput(m_data.m_FileInventories, m_data.m_FileAliases);
}

Dtk_Log::Inventories Dtk_Log::GetOutputFileSyntheticInventories() const {
  return SumByOutput(m_data.m_FileSyntheticInventories, m_data.m_FileAliases);
}

Dtk_string dtk_UnitName(double millimetres) {
  struct Unit {
    double length;
    const char* name;
  };
  constexpr Unit kUnits[] = {
      {1, "Millimeters"}, {10, "Centimeters"}, {100, "Decimeters"},
      {1000, "Meters"},   {0.001, "Microns"},  {25.4, "Inches"},
      {304.8, "Feet"},    {1e6, "Kilometers"}, {0.0254, "Micro Inches"},
  };
  for (const Unit& unit : kUnits) {
    // Compares exactly: 25.4 gives "Inches", 25.41 is printed as a number.
    if (unit.length == millimetres) return unit.name;
  }
  return dtk_FixedText(millimetres);
}

Dtk_string& dtk_InputFilePath() {
  static Dtk_string path;
  return path;
}

int dtk_OpenLstFile(const Dtk_string& path) {
  if (WantedListing() == 0) return dtkNoError;
  g_listing = Dtk_OutputFile::Create(path);
  return g_listing ? dtkNoError : dtkErrorOpenFiles;
}

void dtk_WriteLstLine(const Dtk_string& line, bool isDetail) {
  if (!g_listing || (isDetail && WantedListing() != 2)) return;
  std::fputs((line.ToUtf8() + "\n").c_str(), g_listing->Stream());
}

int dtk_CloseLstFile() {
  // Without a listing the answer is dtkNoError.
  const int status = g_listing ? g_listing->Commit() : dtkNoError;
  g_listing.reset();
  return status;
}

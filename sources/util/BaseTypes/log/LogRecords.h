// The records of the log.
#pragma once

#include <cstdint>
#include <ctime>
#include <map>

#include "sources/util/BaseTypes/Dtk_map.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

struct Dtk_LogMessage {
  Dtk_string m_Type;  // the area that reports
  Dtk_string m_Text;
};

// Entities counted by type; the types in the order of their first count.
struct Dtk_LogInventory {
  Dtk_map<Dtk_string, int32_t> m_Counts;
  Dtk_tab<Dtk_string> m_Types;
  int64_t m_Total = 0;

  void Add(int32_t count, const Dtk_string& type);
};

struct Dtk_LogData {
  Dtk_string m_InputFormat, m_OutputFormat;
  Dtk_string m_OutputFileName;
  Dtk_tab<Dtk_LogMessage> m_Errors, m_Warnings, m_Infos;
  Dtk_tab<Dtk_string> m_OutputFiles;
  Dtk_map<Dtk_string, Dtk_string> m_FileAliases;
  Dtk_map<Dtk_string, Dtk_LogInventory> m_FileInventories;
};

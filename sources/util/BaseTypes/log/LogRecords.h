// The records of the log.
#pragma once

#include <cstdint>
#include <ctime>
#include <utility>

#include "sources/util/BaseTypes/Dtk_map.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

struct Dtk_LogMessage {
  Dtk_string m_Type;  // the area that reports
  Dtk_string m_Text;
};

// Which messages belong to one component: positions in the log's three lists.
struct Dtk_LogMessageIndex {
  Dtk_tab<size_t> m_Errors, m_Warnings, m_Infos;
};

// Entities counted by type; the types in the order of their first count.
struct Dtk_LogInventory {
  Dtk_map<Dtk_string, int32_t> m_Counts;
  Dtk_tab<Dtk_string> m_Types;
  int64_t m_Total = 0;

  void Add(int32_t count, const Dtk_string& type);
  void Add(const Dtk_LogInventory& other);
};

// A line of the bill of materials.
struct Dtk_LogComponent {
  bool m_Skip = false;  // left out of the bill
  bool m_IsAssembly = false;
  bool m_IsInternal = false;      // stored inside another component's file
  Dtk_string m_Name{}, m_Path{};  // the path may be empty
  Dtk_string m_Version{};
  int32_t m_Quantity = 0;  // further instances behind the first
  int64_t m_FileSize = 0;  // bytes
  double m_UnitValue = 0;  // millimetres

  const Dtk_string& PathOrName() const { return m_Path.IsEmpty() ? m_Name : m_Path; }
  const Dtk_string& NameOrPath() const { return m_Name.IsEmpty() ? m_Path : m_Name; }
};

// A validation property as it was read or written.
struct Dtk_LogProperty {
  Dtk_string m_Id{}, m_Type{}, m_Name{}, m_Value{};
  Dtk_string m_Computed{}, m_Gap{}, m_Status{};  // only of properties that were read
};
using Dtk_LogValidation = Dtk_tab<Dtk_LogProperty>;

struct Dtk_LogConfigSection {
  Dtk_string m_Name;
  Dtk_tab<std::pair<Dtk_string, Dtk_string>> m_Parameters;  // with their values
};

// What belongs to one conversion. An empty text and a number of 0 mean that the fact isn't known.
struct Dtk_LogConversion {
  Dtk_string m_InputFileName, m_FileVersion, m_OutputFileName;
  double m_UnitScale = 0;

  // By the id of the component.
  Dtk_map<int, Dtk_LogComponent> m_Components;
  Dtk_map<int, int> m_ComponentStatus;
  Dtk_map<int, Dtk_LogInventory> m_ComponentInventories, m_ComponentSyntheticInventories;
  Dtk_map<int, Dtk_LogValidation> m_ReadValidation;

  // By the path of the file.
  Dtk_tab<Dtk_string> m_OutputFiles;
  Dtk_map<Dtk_string, Dtk_string> m_FileAliases;
  Dtk_map<Dtk_string, Dtk_LogInventory> m_FileInventories, m_FileSyntheticInventories;
  Dtk_map<Dtk_string, Dtk_LogValidation> m_WriteValidation;

  Dtk_tab<Dtk_LogMessage> m_Errors, m_Warnings, m_Infos;
  Dtk_map<int, Dtk_LogMessageIndex> m_MessagesByKey;
};

struct Dtk_LogData : Dtk_LogConversion {
  // Where the report goes: a file, "stdout" or "stderr".
  Dtk_string m_FilePath;
  // The folder stands directly before the name. The sheet is copied into the report, or else named.
  Dtk_string m_StyleSheetFolder, m_StyleSheetName = "dtk_template.xsl";
  bool m_UseStyleSheetFile = true;

  Dtk_string m_ProductMode, m_InputFormat, m_OutputFormat;
  int32_t m_HealingFlag = -1;  // -1: not known

  std::time_t m_StartTime = 0, m_EndTime = 0;
  Dtk_string m_StartText, m_EndText;                // "12:34:56"
  double m_CpuTime = 0, m_WallTime = 0;             // seconds
  uint64_t m_PeakWorkingSet = 0, m_WorkingSet = 0;  // bytes

  Dtk_string m_ConfigFile;
  Dtk_tab<Dtk_LogConfigSection> m_ConfigSections;
};

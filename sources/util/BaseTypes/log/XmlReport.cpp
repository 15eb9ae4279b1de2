/*
 * Builds the whole report as one string in memory and prints it to a file or a standard stream.
 * dtk_WriteXmlReport chooses the short or full form, takes the texts around it from MakeFrame and
 * lets XmlReport append section after section to m_text. Element puts tags around content without
 * escaping it, so free text has to pass through Escaped or Verbatim first. Sections are nested by
 * callbacks, which closes the tags in the right order. File sizes are asked for while the report
 * is built, so it describes the files as they are then.
 */
#include "sources/util/BaseTypes/log/XmlReport.h"

#include <cstdio>
#include <fstream>
#include <iterator>
#include <optional>
#include <set>
#include <string_view>

#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"
#include "sources/util/BaseTypes/files/FilePaths.h"
#include "sources/util/BaseTypes/log/Dtk_InternalLog.h"
#include "sources/util/BaseTypes/log/FileReport.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/text/TextFormat.h"

namespace {

// Goes on behind the inserted text, so that the "&" of a new "&amp;" isn't found again. `from`
// must not be empty, or the loop would never run out of matches.
void ReplaceAll(std::string& text, std::string_view from, std::string_view to) {
  for (size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size()) {
    text.replace(at, from.size(), to);
  }
}

// XML has no way to write most control characters, not even escaped.
std::string XmlCharacters(const Dtk_string& text) {
  std::u16string units(text.Units());
  for (char16_t& unit : units) {
    // XML 1.0 allows only these three characters below the space, and neither 0xFFFE nor 0xFFFF.
    // Each one found becomes U+FFFD, so the number of units stays the same.
    const bool isControl = unit < ' ' && unit != '\t' && unit != '\n' && unit != '\r';
    if (isControl || unit >= 0xFFFE) unit = 0xFFFD;
  }
  return Dtk_string(units).ToUtf8();
}

std::string Escaped(const Dtk_string& text) {
  std::string result = XmlCharacters(text);
  // Has to come first: after the others it would turn the new "&lt;" into "&amp;lt;".
  ReplaceAll(result, "&", "&amp;");
  ReplaceAll(result, "<", "&lt;");
  ReplaceAll(result, "]]>", "]]&gt;");
  return result;
}

// For the value of an attribute, which a quote would end, in an instruction, which "?>" would end.
std::string Quoted(const Dtk_string& text) {
  std::string result = Escaped(text);
  ReplaceAll(result, "\"", "&quot;");
  ReplaceAll(result, "?>", "?&gt;");
  return '"' + result + '"';
}

// For texts that may hold anything: paths, names, messages.
std::string Verbatim(const Dtk_string& text) {
  std::string result = XmlCharacters(text);
  // Splits the end mark over two sections: "a]]>b" becomes "a]]" and ">b", which a parser joins
  // again. Entities wouldn't help, since they aren't resolved in CDATA.
  ReplaceAll(result, "]]>", "]]]]><![CDATA[>");
  return "<![CDATA[" + result + "]]>";
}

std::string Element(std::string_view name, std::string_view content) {
  return dtk_FormatText("<%s>%s</%s>", name, content, name);
}
std::string Element(std::string_view name, int64_t number) {
  return Element(name, std::to_string(number));
}

// Null for a missing key. The pointer leads into the map, so it holds only as long as the entry
// does.
template <class Map>
const typename Map::mapped_type* Find(const Map& map, const typename Map::key_type& key) {
  const auto found = map.find(key);
  return found == map.end() ? nullptr : &found->second;
}

std::string PropertyStart(const Dtk_LogProperty& property) {
  return Element("id", Escaped(property.m_Id)) + Element("type", Escaped(property.m_Type)) +
         Element("name", Verbatim(property.m_Name));
}
std::string ReadProperty(const Dtk_LogProperty& property) {
  return PropertyStart(property) + Element("read", Escaped(property.m_Value)) +
         Element("computed", Escaped(property.m_Computed)) +
         Element("gap", Escaped(property.m_Gap)) + Element("status", Escaped(property.m_Status));
}
std::string WrittenProperty(const Dtk_LogProperty& property) {
  return PropertyStart(property) + Element("write", Escaped(property.m_Value));
}

// The document, section by section. A section without content is left out.
class XmlReport {
 public:
  // Keeps references only, so log and internals must outlive the object. Internals may be null;
  // with them, components_info shrinks to the components that have something to tell.
  XmlReport(const Dtk_Log& log, const Dtk_InternalLogData* internals)
      : m_log(log), m_data(log.Data()), m_internals(internals) {}

  std::string Text(bool isShort);

 private:
  void Line(std::string_view text) { (m_text += text) += '\n'; }
  template <class Write>
  void Section(std::string_view name, const Write& write) {
    // The opening tag is out before `write` runs, so a caller has to find out beforehand whether
    // there is content. The callback runs before Section returns and may therefore capture locals
    // by reference.
    Line(dtk_FormatText("<%s>", name));
    write();
    Line(dtk_FormatText("</%s>", name));
  }

  void Facts();
  void BillOfMaterials();
  std::string BillLine(int id, const Dtk_LogComponent& component) const;
  void ComponentsInfo();
  void ComponentInfo(int id, const Dtk_LogComponent& component);
  bool HasInfo(int id) const;
  const Dtk_tab<Dtk_LogMetaData>* FindMetaData(int id) const;
  void MetaData(const Dtk_tab<Dtk_LogMetaData>* texts);
  void SyntheticInventory(const Dtk_LogInventory* inventory);
  void Inventory(const Dtk_LogInventory* inventory);
  void EntityCounts(const Dtk_LogInventory& inventory);
  void EntityCount(const Dtk_string& type, int64_t count);
  void Validation(const Dtk_LogValidation* properties, std::string (&text)(const Dtk_LogProperty&));
  void OutputFiles();
  void WrittenInventories();
  void Messages(int component);
  void MissingFiles();
  void Configuration();
  void Conversion();

  const Dtk_Log& m_log;
  const Dtk_LogData& m_data;
  const Dtk_InternalLogData* const m_internals;
  std::string m_text;
};

// The short form is the Conversion section alone, without the "Log" element around it, and is
// empty when neither an end time nor durations nor memory are known. The text is moved out, so an
// object serves for one call.
std::string XmlReport::Text(bool isShort) {
  if (isShort) {
    Conversion();
    return std::move(m_text);
  }
  Section("Log", [this] {
    Line(Element("DtkApiVersion", dtk_GetLibraryVersion()));
    if (m_internals) Line(Element("DtkDllVersion", m_internals->m_DllVersion));
    Facts();
    // Internals can switch off these four sections together; messages, missing files and
    // configuration are written all the same.
    if (!m_internals || !m_internals->m_NoComponentSections) {
      BillOfMaterials();
      ComponentsInfo();
      OutputFiles();
      WrittenInventories();
    }
    Messages(Dtk_Log::kNoComponent);
    MissingFiles();
    Configuration();
    Conversion();
  });
  return std::move(m_text);
}

void XmlReport::Facts() {
  const auto fact = [this](std::string_view name, const Dtk_string& text) {
    if (!text.IsEmpty()) Line(Element(name, Escaped(text)));
  };
  const auto path = [this](std::string_view name, const Dtk_string& text) {
    if (!text.IsEmpty()) Line(Element(name, Verbatim(text)));
  };
  fact("ProductMode", m_data.m_ProductMode);
  fact("InputFormat", m_data.m_InputFormat);
  fact("OutputFormat", m_data.m_OutputFormat);
  if (m_data.m_HealingFlag != -1) Line(Element("HealingFlag", m_data.m_HealingFlag));
  fact("ConfigFile", m_data.m_ConfigFile);
  path("FileName", m_data.m_InputFileName);
  fact("FileVersion", m_data.m_FileVersion);
  path("OutPutFileName", m_data.m_OutputFileName);
  const int64_t outputSize = m_data.m_OutputFileName.GetFileSize();
  if (outputSize > 0) Line(Element("OutPutFileSize", outputSize));
  if (m_data.m_UnitScale > 0) Line(Element("UnitScale", dtk_FormatText("%f", m_data.m_UnitScale)));
}

void XmlReport::BillOfMaterials() {
  if (m_data.m_Components.empty()) return;
  Section("bill_of_materials", [this] {
    for (const auto& [id, component] : m_data.m_Components) {
      if (!component.m_Skip) Line(BillLine(id, component));
    }
  });
}

// The root stands for itself; the others come with the number of their instances.
std::string XmlReport::BillLine(int id, const Dtk_LogComponent& component) const {
  // No status means that the component is missing. Such a component is never taken for the root,
  // even with a quantity of 0: it is listed with its quantity as "Missing Component".
  const int* const status = Find(m_data.m_ComponentStatus, id);
  const bool isRoot = status && component.m_Quantity == 0;
  // Only the root falls back on its path when it has no name; the others show an empty one.
  const Dtk_string& name = isRoot ? component.NameOrPath() : component.m_Name;

  const std::string path = Element("path", Verbatim(component.PathOrName()));
  const std::string type = Element("type", component.m_IsAssembly ? "Assembly" : "Part");
  const std::string quantity = isRoot ? "" : Element("quantity", component.m_Quantity);
  const std::string nameAndStatus =
      Element("name", Verbatim(name)) +
      Element("status", status ? dtk_StatusName(*status).ToUtf8() : "Missing Component");
  const std::string size = Element("size", component.m_FileSize);
  const std::string unit = Element("unit", dtk_UnitName(component.m_UnitValue).ToUtf8());
  const std::string version = Element("version", Escaped(component.m_Version));

  // The short line for a component inside another's file leaves out path, size and version. A
  // missing one has no status and gets the full line.
  if (status && !isRoot && component.m_IsInternal) {
    return Element("component_internal", type + quantity + nameAndStatus + unit);
  }
  return Element(isRoot ? "component_root" : "component",
                 path + type + quantity + nameAndStatus + size + unit + version);
}

void XmlReport::ComponentsInfo() {
  if (m_data.m_Components.empty()) return;
  Section("components_info", [this] {
    for (const auto& [id, component] : m_data.m_Components) {
      if (!m_internals || HasInfo(id)) ComponentInfo(id, component);
    }
  });
}

// An entry is enough, whatever it holds: a component with an inventory of total 0 still gets its
// path and name.
bool XmlReport::HasInfo(int id) const {
  return m_data.m_ComponentSyntheticInventories.contains(id) ||
         m_data.m_ComponentInventories.contains(id) || m_data.m_ReadValidation.contains(id) ||
         m_data.m_MessagesByKey.contains(id) || FindMetaData(id);
}

void XmlReport::ComponentInfo(int id, const Dtk_LogComponent& component) {
  // Here a quantity of 0 is enough for the root, without the status that BillLine asks for.
  const bool isInternalRoot = m_internals && component.m_Quantity == 0;
  Section("component", [&] {
    Line(Element("path", Verbatim(component.PathOrName())));
    Line(Element("name", Verbatim(isInternalRoot ? component.NameOrPath() : component.m_Name)));
    // For id 0 nothing but path, name and messages is written, even if other facts are stored
    // under it.
    if (id != 0) {
      SyntheticInventory(Find(m_data.m_ComponentSyntheticInventories, id));
      Inventory(Find(m_data.m_ComponentInventories, id));
      MetaData(FindMetaData(id));
      Validation(Find(m_data.m_ReadValidation, id), ReadProperty);
    }
    Messages(id);
  });
}

// Null without internals, when the setting is off, or when the component has no texts. HasInfo
// asks here too, so the setting also decides whether a component with nothing but metadata is
// listed.
const Dtk_tab<Dtk_LogMetaData>* XmlReport::FindMetaData(int id) const {
  const bool isWanted = m_internals && Dtk_API::GetConfiguration().WRITE_METADATA_IN_LOG_FILE != 0;
  return isWanted ? Find(m_internals->m_TextsByKey, id) : nullptr;
}

void XmlReport::MetaData(const Dtk_tab<Dtk_LogMetaData>* texts) {
  if (!texts || texts->IsEmpty()) return;
  Section("meta", [&] {
    Line(Element("count", static_cast<int64_t>(texts->Count())));
    for (const Dtk_LogMetaData& text : *texts) {
      Line(Element("property", Element("title", Escaped(text.m_Title)) +
                                   Element("value", Verbatim(text.m_Value)) +
                                   Element("type", Escaped(text.m_Type))));
    }
  });
}

void XmlReport::SyntheticInventory(const Dtk_LogInventory* inventory) {
  if (!inventory || inventory->m_Total == 0) return;
  Section("synthetic_inventory", [&] { EntityCounts(*inventory); });
}

void XmlReport::Inventory(const Dtk_LogInventory* inventory) {
  if (!inventory || inventory->m_Total == 0) return;
  Section("inventory", [&] {
    EntityCounts(*inventory);
    EntityCount("TOTAL", inventory->m_Total);
  });
}

// Keeps the order of m_Types, not that of the map. Each type there needs an entry in m_Counts,
// since at() throws for a missing one.
void XmlReport::EntityCounts(const Dtk_LogInventory& inventory) {
  for (const Dtk_string& type : inventory.m_Types) EntityCount(type, inventory.m_Counts.at(type));
}

void XmlReport::EntityCount(const Dtk_string& type, int64_t count) {
  Line(Element("entity", Element("count", count) + Element("type", Escaped(type))));
}

void XmlReport::Validation(const Dtk_LogValidation* properties,
                           std::string (&text)(const Dtk_LogProperty&)) {
  if (!properties || properties->IsEmpty()) return;
  Section("validation_properties", [&] {
    for (const Dtk_LogProperty& property : *properties) Line(Element("property", text(property)));
  });
}

void XmlReport::OutputFiles() {
  if (m_data.m_OutputFiles.IsEmpty()) return;
  Section("output_files_written", [this] {
    for (const Dtk_string& path : m_data.m_OutputFiles) {
      Line(Element("file", Element("path", Verbatim(path)) + Element("size", path.GetFileSize())));
    }
  });
}

void XmlReport::WrittenInventories() {
  if (m_data.m_FileInventories.empty()) return;
  const Dtk_Log::Inventories inventories = m_log.GetOutputFileInventories();
  const Dtk_Log::Inventories syntheticInventories = m_log.GetOutputFileSyntheticInventories();
  // Several written files can lead to one output. With a and b aliased to c, a brings the block
  // for c with the sums of both, and b is skipped because c is already in the set.
  std::set<Dtk_string> written;
  Section("inventory_writer", [&] {
    for (const auto& [key, inventory] : m_data.m_FileInventories) {
      const Dtk_string* const output = Find(m_data.m_FileAliases, key);
      const Dtk_string& path = output ? *output : key;
      if (!written.insert(path).second) continue;
      Section("output_file", [&] {
        Line(Element("path", Verbatim(path)));
        SyntheticInventory(Find(syntheticInventories, path));
        Inventory(Find(inventories, path));
        Validation(Find(m_data.m_WriteValidation, path), WrittenProperty);
      });
    }
  });
}

// Serves the whole document with kNoComponent and a single component with its id; the log picks
// the messages.
void XmlReport::Messages(int component) {
  const auto list = [this](std::string_view name, std::string_view element,
                           const Dtk_tab<Dtk_LogMessage>& messages) {
    if (messages.IsEmpty()) return;
    Section(name, [&] {
      for (const Dtk_LogMessage& message : messages) {
        Line(Element(element, Element("message", Verbatim(message.m_Text)) +
                                  Element("type", Verbatim(message.m_Type))));
      }
    });
  };
  list("errors", "error", m_log.GetErrors(component));
  list("warnings", "warning", m_log.GetWarnings(component));
  list("information", "info", m_log.GetInformation(component));
}

void XmlReport::MissingFiles() {
  const Dtk_tab<int> missing = m_log.GetMissingComponentIds();
  if (missing.IsEmpty()) return;
  Section("missingFiles", [&] {
    for (const int id : missing) {
      // at() throws for an id without a record, so the log may only name missing components that
      // are in m_Components.
      const Dtk_string& path = m_data.m_Components.at(id).m_Path;
      Line(Element("missingFile", Element("name", Verbatim(path))));
    }
  });
}

void XmlReport::Configuration() {
  if (m_data.m_ConfigSections.IsEmpty()) return;
  Section("configuration", [this] {
    if (!m_data.m_ConfigFile.IsEmpty()) Line(Element("path", Verbatim(m_data.m_ConfigFile)));
    for (const Dtk_LogConfigSection& section : m_data.m_ConfigSections) {
      Section("section", [&] {
        Line(Element("name", Verbatim(section.m_Name)));
        for (const auto& [parameter, value] : section.m_Parameters) {
          Line(Element("config", Element("parameter", Escaped(parameter)) +
                                     Element("value", Escaped(value))));
        }
      });
    }
  });
}

// Fractions are cut off. 3725.9 seconds give 1 hour, 62 % 60 = 2 minutes, 5 seconds and "(3725
// sec)"; 59.9 give "59 sec", where the total would say the same.
std::string DurationText(double inSeconds) {
  const Dtk_Duration time(inSeconds);
  if (time.hours >= 1) {
    return dtk_FormatText("%2dh %2dmn %2dsec (%d sec)", time.hours, time.minutes, time.seconds,
                          time.total);
  }
  if (time.minutes >= 1) {
    return dtk_FormatText("%2dmn %2dsec (%d sec)", time.minutes, time.seconds, time.total);
  }
  return dtk_FormatText("%d sec", time.seconds);
}

void XmlReport::Conversion() {
  const bool hasMemory = m_data.m_PeakWorkingSet != 0 || m_data.m_WorkingSet != 0;
  const bool hasTimes = m_data.m_CpuTime != 0 || m_data.m_WallTime != 0;
  if (m_data.m_EndTime == 0 && !hasTimes && !hasMemory) return;

  const auto number = [this](std::string_view name, double value) {
    if (value != 0) Line(Element(name, dtk_FormatText("%g", value)));
  };
  const auto kibibytes = [this](std::string_view name, uint64_t bytes) {
    // Shifting by 10 divides by 1024 and rounds down: 1,536 bytes give 1, and 1,000 bytes are
    // still written, as 0.
    if (bytes != 0) Line(Element(name, static_cast<int64_t>(bytes >> 10)));
  };
  Section("Conversion", [&] {
    if (m_data.m_EndTime != 0) {
      Line(Element("Start", dtk_FormatText("%10s", Escaped(m_data.m_StartText))));
      Line(Element("End", dtk_FormatText("%10s", Escaped(m_data.m_EndText))));
      Line(Element("Duration", DurationText(std::difftime(m_data.m_EndTime, m_data.m_StartTime))));
    }
    number("CPU_time", m_data.m_CpuTime);
    number("Wall_time", m_data.m_WallTime);
    kibibytes("PeakWorkingSetSize", m_data.m_PeakWorkingSet);
    kibibytes("WorkingSetSize", m_data.m_WorkingSet);
  });
}

// The texts around the report: a declaration that names the style sheet, or the sheet itself, which
// opens the element that the end closes.
struct Frame {
  std::string start, end;
};

// The short form and an empty sheet path give the bare declaration. A sheet that is only named is
// linked by an instruction. One that is to be copied comes first in full and has to bring its own
// declaration, as nothing is put before it.
Frame MakeFrame(const Dtk_LogData& data, bool isShort) {
  const std::string declaration = "<?xml version=\"1.0\"?>\n";
  if (isShort) return {declaration, ""};
  const Dtk_string sheet = data.m_StyleSheetFolder + data.m_StyleSheetName;
  if (!data.m_UseStyleSheetFile) {
    if (sheet.IsEmpty()) return {declaration, ""};
    return {declaration + "<?xml-stylesheet type=\"text/xsl\" href=" + Quoted(sheet) + "?>\n", ""};
  }
  // Without the file the report starts directly with the "Log" element, and no "doc" is closed.
  if (!sheet.FileExists()) return {};
  std::ifstream file(dtk_SystemPath(sheet), std::ios::binary);
  return {{std::istreambuf_iterator<char>(file), {}}, "</doc>\n"};
}

bool Print(std::FILE* stream, const std::string& text) {
  // Writing may only fill a buffer, so errors such as a full disk can show as late as the flush.
  return std::fwrite(text.data(), 1, text.size(), stream) == text.size() &&
         std::fflush(stream) == 0;
}

}  // namespace

int dtk_WriteXmlReport(const Dtk_Log& log, const Dtk_InternalLogData* internals) {
  const Dtk_LogData& data = log.Data();
  const bool isShort = Dtk_API::GetConfiguration().WRITE_MEMORY_IN_LOG_FILE == 2;
  const Frame frame = MakeFrame(data, isShort);
  const std::string text = frame.start + XmlReport(log, internals).Text(isShort) + frame.end;

  // The two names stand for streams that are already open: nothing is created or committed for
  // them.
  for (const auto& [name, stream] : {std::pair("stdout", stdout), std::pair("stderr", stderr)}) {
    if (data.m_FilePath == name) return Print(stream, text) ? dtkNoError : dtkErrorOpenFiles;
  }
  auto file = Dtk_OutputFile::Create(data.m_FilePath);
  // Each step runs only if the one before went well, so Commit is not reached after a failed
  // print. Whatever fails, the answer is the same dtkErrorOpenFiles.
  const bool isWritten = file && Print(file->Stream(), text) && file->Commit() == dtkNoError;
  return isWritten ? dtkNoError : dtkErrorOpenFiles;
}

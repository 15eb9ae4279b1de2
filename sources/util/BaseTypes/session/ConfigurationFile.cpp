#include "sources/util/BaseTypes/session/ConfigurationFile.h"

#include <charconv>
#include <fstream>
#include <set>
#include <string>
#include <string_view>

#include "sources/util/BaseTypes/files/FilePaths.h"
#include "sources/util/BaseTypes/text/NumberText.h"

namespace {

struct Entry {
  std::string key, value;
};

// What a line says: the text before its first "#". Empty when it says nothing.
std::string_view SignificantPart(std::string_view line) {
  constexpr size_t kShortestLine = 3;
  const std::string_view text = line.substr(0, line.find_first_of("#\r"));
  return text.starts_with(';') || text.size() < kShortestLine ? std::string_view() : text;
}

Entry ParseEntry(std::string_view line) {
  const size_t sign = line.find('=');
  if (sign == line.npos) return {std::string(line), ""};
  std::string_view value = line.substr(sign + 1);
  if (value.starts_with('"')) {
    value.remove_prefix(1);
    value = value.substr(0, value.find('"'));
  } else {
    value = value.substr(0, value.find_first_of(" ;"));
  }
  if (value.empty()) return {};
  return {std::string(line.substr(0, sign)), std::string(value)};
}

void Assign(int& setting, std::string_view text) {
  int number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error == std::errc() && end == text.data() + text.size()) setting = number;
}
void Assign(double& setting, std::string_view text) {
  setting = dtk_ParseReal(text).value_or(setting);
}
void Assign(Dtk_string& setting, std::string_view text) { setting = Dtk_string::FromUTF8(text); }

void ApplyEntry(const std::string& section, const Entry& entry, Dtk_Configuration& configuration) {
  if (section == "DEV") return configuration.developerSettings.PushBack({entry.key, entry.value});
  if (entry.value.empty()) return;
  if (section == "FILE CONF" && entry.key == "FONT_SEARCH_FOLDER") {
    return configuration.fontFolders.PushBack(Dtk_string::FromUTF8(entry.value));
  }
  const auto isNamed = [&](std::string_view itsSection, std::string_view itsKey) {
    return entry.key == itsKey && (itsSection.empty() || itsSection == section);
  };
#define DTK_SETTING(section, key, member, type, initial) \
  if (isNamed(section, key)) Assign(configuration.member, entry.value);
#include "sources/util/BaseTypes/session/Settings.def"
#undef DTK_SETTING
}

}  // namespace

int ApplyConfigurationFile(const Dtk_string& path, Dtk_Configuration& configuration) {
  if (!path.FileExists()) return dtkErrorOpenConfigFile;
  std::ifstream file(dtk_SystemPath(path));
  std::set<std::string> sections;
  std::string section;  // empty where nothing counts
  for (std::string line; std::getline(file, line);) {
    const std::string_view text = SignificantPart(line);
    if (text.starts_with('[')) {
      section = text.substr(1, text.find(']') - 1);
      if (section == "MODIFICATION D'ATTRIBUT") section = "MODIFICATION ATTRIBUT";
      if (!sections.insert(section).second) section.clear();
      if (section == "DEV") configuration.developerSettings.Clear();
    } else if (!text.empty() && !section.empty()) {
      ApplyEntry(section, ParseEntry(text), configuration);
    }
  }
  return dtkNoError;
}

int Dtk_ConfigFileActivatesExceptions(const Dtk_string& path) {
  Dtk_Configuration configuration;
  ApplyConfigurationFile(path, configuration);
  return configuration.ACTIVATE_EXCEPTION;
}

Dtk_RGB dtk_ParseRGB(const Dtk_string& text) {
  const Dtk_tab<Dtk_string> pieces = text.Split(",");
  if (pieces.Count() < 4 || pieces[0] != "RGB") return {};
  const auto component = [&pieces](size_t i) { return pieces[i].ToDtkInt32().value; };
  const Dtk_RGB color{component(1), component(2), component(3)};
  const auto isValid = [](int value) { return value >= 0 && value < 256; };
  const bool isColor = isValid(color.red) && isValid(color.green) && isValid(color.blue);
  return isColor ? color : Dtk_RGB();
}

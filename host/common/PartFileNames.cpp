#include "host/common/PartFileNames.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <string_view>

#include "sources/util/BaseTypes/text/PlainText.h"
#include "ugw/writer/WriterInterface.h"

namespace ZEK {
namespace {

constexpr size_t kMaxNameLength = 240;  // in bytes; leaves room for a number and ".prt"

// std::filesystem knows only the paths of the system that it runs on, and models come from others.
bool IsAbsolutePath(std::string_view name) {
  const auto isSeparator = [&](size_t i) {
    return i < name.size() && (name[i] == '/' || name[i] == '\\');
  };
  const bool hasDrive = name.size() > 2 && std::isalpha(static_cast<unsigned char>(name[0])) &&
                        name[1] == ':' && isSeparator(2);
  const bool isShare = name.starts_with("\\\\") && name.find('\\', 3) != name.npos;
  return hasDrive || isShare || name.starts_with('/');
}

// Windows gives these names to devices, whatever extension follows.
bool IsDeviceName(const UTF8String& name) {
  const std::string upper = name.ToUpper().Value();
  if (upper == "CON" || upper == "PRN" || upper == "AUX" || upper == "NUL") return true;
  return upper.size() == 4 && (upper.starts_with("COM") || upper.starts_with("LPT")) &&
         upper[3] >= '1' && upper[3] <= '9';
}

bool EndsInFileName(const UTF8String& path) {
  const auto last = std::filesystem::path(StringUtil::NativePath(path).Value()).filename();
  return !last.empty() && last != "." && last != "..";
}

UTF8String GivenName(const IComponent& component) {
  const UTF8String name = component.Name();
  const UTF8String given =
      IsAbsolutePath(name.Value()) ? StringUtil::ExtractFileNameNoExtension(name) : name;
  if (!given.IsEmpty()) return given;
  return dynamic_cast<const IAssembly*>(&component) ? "Assembly" : "Model";
}

UTF8String CleanName(const UTF8String& given) {
  std::string name = given.Value();
  std::ranges::replace_if(
      name, [](unsigned char c) { return c < ' '; }, '_');
  name = DtkUgw_SanitizePartName(name).ToUtf8();
  if (IsDeviceName(name)) name += '_';
  return dtk_CutUtf8(name, kMaxNameLength);
}

}  // namespace

PartFileNames::PartFileNames(const UTF8String& outputPath)
    : folder_(StringUtil::ExtractBranchPath(outputPath)) {
  const UTF8String name = StringUtil::ReplaceUnsupportCharacters(
      StringUtil::ExtractFileNameNoExtension(outputPath), '_', "\\/:*?\"<>|");
  rootPath_ = EndsInFileName(outputPath) ? PathOf(name) : outputPath;
}

UTF8String PartFileNames::PathFor(const IComponent& component) {
  if (component.IsRoot()) return rootPath_;
  return PathOf(CleanName(GivenName(component)));
}

UTF8String PartFileNames::Locate(const UTF8String& file) const {
  const UTF8String path = StringUtil::NativePath(file);
  return StringUtil::ExtractBranchPath(path).IsEmpty() ? InFolder(path.Value()) : path;
}

UTF8String PartFileNames::PathOf(const UTF8String& name) {
  return InFolder(uniqueNames_.MakeUniqueName(name).Value() + ".prt");
}

UTF8String PartFileNames::InFolder(const std::string& fileName) const {
  return (std::filesystem::path(folder_.Value()) / fileName).string();
}

}  // namespace ZEK

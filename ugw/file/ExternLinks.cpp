/*
 * Describes an associated file by a single text and follows links through it to objects in blocks
 * of the same part file. Tail1 joins code, file name and block key into that text and splits it
 * again at each question. Tail2 stores the index of its Tail1 and the tag of its object. After
 * reading it has only an index and an UnresolvedForeign; assocFile must be set before
 * ResolveForeign can exchange that for the real object.
 */
#include "ugw/file/ExternLinks.h"

#include <charconv>

#include "ugw/file/File.h"
#include "ugw/file/StandardBloc.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw {

Tail1::Tail1(const StandardBloc& owner, std::string_view fileName, std::string_view code,
             std::string_view blockKey)
    : m_owner(owner) {
  // Code "RM", file name "a.prt" and block key "F12" give "2RMa.prt F12".
  m_referenceText.bytes.append("2").append(code).append(fileName).append(" ").append(blockKey);
  const Dtk_string& path = owner.GetFile().GetOutputPath();
  m_path.bytes = (path.GetDrive() + path.GetDirectory()).ToUtf8();
  if (m_path.bytes.empty()) m_path.bytes = "C:\\test";
}

// The blank in front of the block key may not be the text's last character.
Tail1::Parts Tail1::Split() const {
  // The "2" and a code of two characters; a code of another length would shift the file name. In
  // "2RMa.prt F12" the blank is at 8, so the name is the 5 characters from 3 on. The parts are
  // views into the text and end with its next change.
  constexpr size_t kPrefix = 3;
  const std::string_view text = m_referenceText.Text();
  // Room for the prefix, a blank and a key of one character. It also keeps the subtraction in the
  // next line from wrapping.
  if (text.size() < kPrefix + 2) return {};
  // The search runs from the end, so a file name may contain blanks itself.
  const size_t blank = text.rfind(' ', text.size() - 2);
  if (blank == text.npos || blank < kPrefix) return {};
  return {text.substr(0, kPrefix), text.substr(kPrefix, blank - kPrefix), text.substr(blank + 1)};
}

std::string_view Tail1::GetCode() const {
  const std::string_view prefix = Split().prefix;
  // The comparison serves as the offset: 1 skips the leading "2", 0 keeps a prefix without it
  // whole.
  return prefix.substr(prefix.starts_with('2'));
}

std::string_view Tail1::GetFileName() const { return Split().fileName; }

std::string_view Tail1::GetBlocKey() const { return Split().blockKey; }

void Tail1::RenameFile(std::string_view oldName, std::string_view newName) {
  const Parts parts = Split();
  if (parts.fileName.empty() || parts.fileName != oldName) return;
  m_referenceText.bytes.replace(parts.prefix.size(), oldName.size(), newName);
}

StandardBloc* Tail1::GetTargetBlock() const {
  const auto [prefix, fileName, key] = Split();
  // A different file name means another part file, whose blocks can't be reached from here.
  if (key.empty() || fileName != m_owner.GetFileName()) return nullptr;
  const File& file = m_owner.GetFile();
  switch (key.front()) {
    case 'R':
      return file.GetBloc<StandardBloc>(BlocType::kRM);
    case 'C':
      return file.GetBloc<StandardBloc>(BlocType::kCM);
    case 'E':
      return file.GetBloc<StandardBloc>(BlocType::kESS);
    case 'O':
      return file.GetBloc<StandardBloc>(BlocType::kOCC);
    case 'F': {
      uint32_t ugid = 0;
      // Without digits behind the F, ugid stays 0 and block 0 is looked up.
      std::from_chars(key.data() + 1, key.data() + key.size(), ugid);
      return dynamic_cast<StandardBloc*>(file.GetBlocByUGID(ugid));
    }
    default:
      return nullptr;
  }
}

void Tail1::Serialize(Flux& f) {
  f(m_referenceText, m_path);
  m_dates.resize(f.Count(m_dates.size(), sizeof(int32_t) * 2));
  f(m_dates);
}

namespace UGS {

void Tail2::ResolveForeign() {
  // If the block or the tag isn't found, the UnresolvedForeign stays, and with it the stored tag
  // and versions.
  if (!assocFile || !DynamicCast<UnresolvedForeign>(object)) return;
  const StandardBloc* block = assocFile->GetTargetBlock();
  if (auto found = block ? block->FindObjectByTag(object->GetTag()) : nullptr) object = found;
}

// An object of this part file may have left it.
int32_t Tail2::StoredTag(StandardBloc* targetBlock) {
  if (!object) return -1;
  // Without a target block there is nothing to check against, so the tag is kept as it is.
  if (!targetBlock || targetBlock->IndexOf(*object) != -1) return object->GetTag();
  // A real object that its block no longer has is written as -1, like no object. An
  // UnresolvedForeign is not proof of that, so it is looked up and its tag is written either way.
  if (!DynamicCast<UnresolvedForeign>(object)) return -1;
  ResolveForeign();
  return object->GetTag();
}

void Tail2::Serialize(Flux& f) {
  if (!f.IsReleasing()) Serialize(f, assocFile ? assocFile->GetTargetBlock() : nullptr);
}

void Tail2::Serialize(Flux& f, StandardBloc* targetBlock) {
  int32_t file = assocFile ? assocFile->index : -1;
  // This has to come before the versions are taken, since it may replace the object.
  int32_t tag = StoredTag(targetBlock);
  const Versions versions = object ? object->GetVersions() : Versions();
  int32_t versionMin = versions.min, versionMax = versions.max;
  f(constant<int8_t>(5), file, tag, versionMin);
  if (f.format() >= 49) f(versionMax, constant<int8_t>(78));
  if (!f.IsReading()) return;

  assocFileIndex = file;
  auto foreign = MakeShared<UnresolvedForeign>();
  foreign->tag = tag;
  foreign->versionMin = static_cast<int16_t>(versionMin);
  foreign->versionMax = static_cast<int16_t>(versionMax);
  object = std::move(foreign);
}

}  // namespace UGS
}  // namespace Dtk_Ugw

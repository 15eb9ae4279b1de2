#include "sources/util/BaseTypes/files/FilePaths.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"

namespace {

bool IsFolder(std::FILE* stream) {
  struct stat status;
  return fstat(fileno(stream), &status) == 0 && S_ISDIR(status.st_mode);
}

bool CopyStream(std::FILE* destination, std::FILE* source) {
  char block[1 << 16];
  while (const size_t count = std::fread(block, 1, sizeof block, source)) {
    if (std::fwrite(block, 1, count, destination) != count) return false;
  }
  return std::ferror(source) == 0;
}

bool IsAsciiLetter(char16_t unit) {
  return (unit >= 'a' && unit <= 'z') || (unit >= 'A' && unit <= 'Z');
}

}  // namespace

std::string dtk_SystemPath(const Dtk_string& path) {
  Dtk_string normalized = path;
  normalized.NormalizeSeparators();
  return normalized.ToUtf8();
}

Dtk_PathParts Dtk_string::SplitPath() const {
  const Dtk_string& path = *this;
  Dtk_string normalized = path;
  normalized.NormalizeSeparators();
  std::u16string_view rest = normalized.Units();
  const auto take = [&rest](size_t count) {
    const std::u16string_view part = rest.substr(0, count);
    rest.remove_prefix(part.size());
    return Dtk_string(part);
  };
  const bool hasDrive =
      rest.size() > 2 && IsAsciiLetter(rest[0]) && rest[1] == ':' && rest[2] == '/';
  Dtk_PathParts parts;
  parts.drive = take(hasDrive ? 2 : 0);
  parts.directory = take(rest.rfind('/') + 1);  // none: npos + 1 is 0
  parts.name = take(rest.rfind('.'));
  parts.extension = rest;
  return parts;
}

int dtk_CopyFile(const Dtk_string& destination, const Dtk_string& source) {
  const Dtk_OpenFile input(source.GetFileSize() > 0 ? source.FOpen("rb") : nullptr);
  if (!input) return -1;
  auto output = Dtk_OutputFile::Create(destination);
  if (!output || !CopyStream(output->Stream(), input.get()) || output->Commit() != 0) return -2;
  return 0;
}

bool dtk_PathExists(const Dtk_string& path) {
  struct stat status;
  return stat(dtk_SystemPath(path).c_str(), &status) == 0;
}

bool dtk_CanReadFile(const Dtk_string& path) { return path.FileExists(); }

bool dtk_CanWriteFile(const Dtk_string& path) { return Dtk_OutputFile::Create(path).has_value(); }

void dtk_SanitizeFileName(Dtk_string& name) {
  for (const char16_t unit : std::u16string_view(u"*?\"<>| /")) name.replace(unit, '_');
}

Dtk_Result<int64_t> dtk_GetStreamSize(std::FILE* stream) {
  const off_t position = stream ? ftello(stream) : -1;
  if (position < 0 || fseeko(stream, 0, SEEK_END) != 0) return {-1};
  const off_t size = ftello(stream);
  if (fseeko(stream, position, SEEK_SET) != 0 || size < 0) return {-1};
  return {dtkNoError, size};
}

int dtk_AppendStreams(std::FILE* destination, std::FILE* first, std::FILE* second) {
  if (!destination) return -2;
  for (std::FILE* source : {first, second}) {
    if (source && !CopyStream(destination, source)) return -2;
  }
  return std::fflush(destination) == 0 ? 0 : -2;
}

std::FILE* Dtk_string::FOpen(const char* mode) const {
  if (IsEmpty() || !mode || !*mode) return nullptr;
  const int errorBefore = errno;
  Dtk_OpenFile stream(std::fopen(dtk_SystemPath(*this).c_str(), mode));
  if (stream && IsFolder(stream.get())) stream.reset();  // fopen reads folders too
  errno = errorBefore;
  return stream.release();
}

void Dtk_string::NormalizeSeparators() { replace('\\', '/'); }

Dtk_string Dtk_string::GetDrive() const { return SplitPath().drive; }
Dtk_string Dtk_string::GetDirectory() const { return SplitPath().directory; }
Dtk_string Dtk_string::GetFileName() const { return SplitPath().name; }
Dtk_string Dtk_string::GetExtension() const { return SplitPath().extension; }

Dtk_string Dtk_string::GetFullPath() const {
  Dtk_string normalized = *this;
  normalized.NormalizeSeparators();
  return normalized.left(normalized.find_last('/'));
}

Dtk_string Dtk_string::GetFileNameExt() const {
  if (IsEmpty()) return {};
  return Units().substr(Units().find_last_of(u"/\\") + 1);
}

bool Dtk_string::test_extension(const Dtk_string& extension) const {
  return GetExtension().icmp(extension) != 0;
}

bool Dtk_string::FileExists() const { return Dtk_OpenFile(FOpen("rb")) != nullptr; }

int64_t Dtk_string::GetFileSize() const {
  return dtk_GetStreamSize(Dtk_OpenFile(FOpen("rb")).get()).value;
}

int Dtk_string::MakeDir() const { return mkdir(dtk_SystemPath(*this).c_str(), 0777); }
int Dtk_string::RemoveDir() const { return rmdir(dtk_SystemPath(*this).c_str()); }
int Dtk_string::RemoveFile() const { return unlink(dtk_SystemPath(*this).c_str()); }

#include "framework/IOUtil.h"

#include <cstdlib>
#include <filesystem>
#include <string>
#include <system_error>

#include "framework/Exceptions.h"

namespace ZEK {

UTF8String IOUtil::ZEKTempFolderPath() {
  std::error_code error;
  std::string path = (std::filesystem::temp_directory_path(error) / "zek-XXXXXX").string();
  if (error || !mkdtemp(path.data())) {
    FileException exception;
    exception.SetErrorCode(FileException::ErrorCode::kCannotWrite);
    exception.SetFileName(path);
    throw exception;
  }
  return path;
}

bool IOUtil::RemoveAll(const UTF8String& path) {
  std::error_code error;
  std::filesystem::remove_all(path.Value(), error);
  return !error;
}

}  // namespace ZEK

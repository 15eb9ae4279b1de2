// Folders for temporary files.
#pragma once

#include "framework/Export.h"
#include "framework/Strings.h"

namespace ZEK::IOUtil {

// A new folder at each call, which only its owner may enter. The caller removes it. Throws a
// FileException when it can't be made.
ZEK_API UTF8String ZEKTempFolderPath();

// Removes a folder and all that is in it; links are removed, not followed. False when something is
// left.
ZEK_API bool RemoveAll(const UTF8String& path);

}  // namespace ZEK::IOUtil

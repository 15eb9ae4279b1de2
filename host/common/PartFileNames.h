// Where the part files of one translation go, and what they are called.
#pragma once

#include <string>

#include "framework/Components.h"
#include "framework/Strings.h"

namespace ZEK {

// Names are told apart without regard to case, are good under Windows too, and pass through the
// writer as they are.
class PartFileNames {
 public:
  explicit PartFileNames(const UTF8String& outputPath);

  // Ends in ".prt". An output path without file name stays as it is, and so can't be written.
  const UTF8String& RootPath() const { return rootPath_; }
  // The root's path, or a new one at each call.
  UTF8String PathFor(const IComponent& component);
  // A file that the host names: a bare file name lies in the folder of the part files.
  UTF8String Locate(const UTF8String& file) const;

 private:
  UTF8String PathOf(const UTF8String& name);  // makes the name unique
  UTF8String InFolder(const std::string& fileName) const;

  UTF8String folder_;
  UniqueName uniqueNames_;
  UTF8String rootPath_;
};

}  // namespace ZEK

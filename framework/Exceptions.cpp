/*
 * Keeps the text of a file exception in step with its code and file name, whichever is set first,
 * and holds the one switch that decides for the whole process whether failed checks are printed.
 */
#include "framework/Exceptions.h"

#include <atomic>
#include <cstdio>

namespace ZEK {
namespace {

std::atomic<bool> assertIsEnabled = false;

}

void FileException::SetErrorCode(ErrorCode code) {
  code_ = code;
  UpdateMessage();
}

void FileException::SetFileName(const UTF8String& fileName) {
  fileName_ = fileName;
  UpdateMessage();
}

void FileException::UpdateMessage() {
  // kCannotWrite with a.prt gives "Cannot write a.prt", any other code "File error: a.prt".
  message_ = code_ == ErrorCode::kCannotWrite ? "Cannot write " : "File error: ";
  message_ += fileName_.Value();
}

bool AssertOption::IsAssertEnabled() { return assertIsEnabled; }

void AssertOption::SetAssertEnabled(bool enabled) { assertIsEnabled = enabled; }

void AssertOption::ReportFailure(const UTF8String& what) {
  if (IsAssertEnabled()) std::fprintf(stderr, "%s\n", what.Value().c_str());
}

}  // namespace ZEK

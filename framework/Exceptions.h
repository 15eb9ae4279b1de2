// What stops a translation, and the switch for what doesn't.
#pragma once

#include <exception>
#include <string>

#include "framework/Export.h"
#include "framework/Strings.h"

namespace ZEK {

class ZEK_API Exception : public std::exception {
 public:
  enum class Reporter { kUnknown = 0, kConsumer = 3 };

  void SetReporter(Reporter reporter) { reporter_ = reporter; }
  Reporter GetReporter() const { return reporter_; }
  const char* what() const noexcept override { return message_.c_str(); }  // UTF-8

 protected:
  explicit Exception(std::string message) : message_(std::move(message)) {}

  std::string message_;

 private:
  Reporter reporter_ = Reporter::kUnknown;
};

class ZEK_API GeneralException : public Exception {
 public:
  explicit GeneralException(const UTF8String& message) : Exception(message.Value()) {}
};

class ZEK_API FileException : public Exception {
 public:
  enum class ErrorCode { kUnknown = 0, kCannotWrite = 6 };

  FileException() : Exception("File error") {}

  void SetErrorCode(ErrorCode code);
  void SetFileName(const UTF8String& fileName);
  ErrorCode GetErrorCode() const { return code_; }
  const UTF8String& FileName() const { return fileName_; }

 private:
  void UpdateMessage();

  ErrorCode code_ = ErrorCode::kUnknown;
  UTF8String fileName_;
};

// A failed check never changes what happens next. It is written to standard error as one line while
// the switch is on; at first it is off.
class ZEK_API AssertOption {
 public:
  static bool IsAssertEnabled();
  static void SetAssertEnabled(bool enabled);
  static void ReportFailure(const UTF8String& what);
};

}  // namespace ZEK

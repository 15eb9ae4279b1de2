// Status codes: 0 is success, negative codes are failures, positive ones findings. Functions return
// them as int.
#pragma once

#include <utility>

class Dtk_string;

enum Dtk_StatusCode : int {
#define DTK_STATUS(name, code) name = code,
#include "sources/util/BaseTypes/StatusCodes.def"
#undef DTK_STATUS
};

// A status code as a value.
class Dtk_Status {
 public:
  static constexpr int kFailed = -1;  // a value that can't be converted

  Dtk_Status() = default;
  Dtk_Status(int code) : m_code(code) {}

  int Code() const { return m_code; }
  int SetCode(int code) { return m_code = code; }
  bool IsError() const { return m_code != dtkNoError; }
  bool IsOk() const { return m_code != kFailed; }  // also true for other failures
  void SetFailed() { m_code = kFailed; }
  void Clear() { m_code = dtkNoError; }
  bool operator==(const Dtk_Status&) const = default;

 private:
  int m_code = dtkNoError;
};

// The code that means success: 0, unless a type of codes says otherwise.
template <class Code>
inline constexpr Code kSuccessOf{};

// What an operation gives that can fail: `return {dtkNoError, value};` or `return {code};`.
template <class T, class Code = int>
struct [[nodiscard]] Dtk_Result {
  Code status = kSuccessOf<Code>;
  T value{};

  explicit operator bool() const { return status == kSuccessOf<Code>; }
  const T& operator*() const { return value; }
  const T* operator->() const { return &value; }
};

Dtk_string dtk_StatusName(int code);  // "dtkNoError"; "5 : Unknown Error..." without a name
int dtk_WriteStatusName(int code, const Dtk_string& path);  // 0 or dtkErrorOpenFiles

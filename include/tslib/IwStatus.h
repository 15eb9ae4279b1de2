// How the geometry kernel tells an outcome. Every operation answers a status; some failures are
// also reported to a handler that the embedding program may install. Reporting never fails and
// changes nothing. The kernel runs on one thread at a time: nothing here is locked.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "include/tslib/IwReportSites.h"
#include "sources/util/BaseTypes/Dtk_Status.h"

enum class IwStatus : std::int32_t {
  kSuccess = 1000,
  kError = 1001,  // out of the domain, or not offered by the class
  kNoMemory = 1002,
  kErrorWithMessage = 1003,
  kAssertion = 1005,
  kNoObject = 1006,
  kDegenerate = 1007,
  kWarning = 1023,  // the result can be used
  kMessage = 1024,
};

template <>
inline constexpr IwStatus kSuccessOf<IwStatus> = IwStatus::kSuccess;

template <class T>
using IwResult = Dtk_Result<T, IwStatus>;

constexpr bool IwFailed(IwStatus status) { return status != IwStatus::kSuccess; }

// The callbacks. Null takes one out.
using IwStatusHandler = void (*)(std::int32_t code, const char* file, std::int32_t line,
                                 const char* message);
using IwInterruptHandler = std::int32_t (*)(std::uintptr_t, std::uintptr_t, std::uintptr_t);
using IwUserHook = void (*)(void* arguments);
using IwDumpReceiver = void (*)(std::string_view text);
void IwSetStatusHandler(IwStatusHandler handler);
void IwSetInterruptHandler(IwInterruptHandler handler);
void IwSetUserHook(IwUserHook hook);
void IwSetDumpReceiver(IwDumpReceiver receiver);

void IwCallStatusHandler(std::int32_t code, IwSite site, const char* message);
void IwCallUserHook(void* arguments);

// Answers the status, so that `return IwReportStatus(IwStatus::kError);` does both.
IwStatus IwReportStatus(IwStatus status, IwSite site = {}, const char* message = nullptr);
void IwPrintStatus(IwStatus status, IwSite site, const char* message);
// For the NURBS routines, which have codes of their own.
void IwSignalStatus(std::int32_t code, IwSite site, const char* message = nullptr);

// Throws std::bad_alloc when the interrupt handler answers other than 0.
void IwCheckInterrupt(std::uintptr_t call, std::uintptr_t round, std::uintptr_t argument);

// A place that asks for an interrupt at every 10,000th call.
class IwInterruptPoll {
 public:
  void Count(std::uintptr_t call, const void* argument) {
    if (++m_calls % kInterval != 0) return;
    IwCheckInterrupt(call, m_calls / kInterval, reinterpret_cast<std::uintptr_t>(argument));
  }
  // The call is described by its own number.
  void Count(const void* argument) { Count(m_calls + 1u, argument); }

 private:
  static constexpr std::uint32_t kInterval = 10000;
  std::uint32_t m_calls = 0;
};

// Dumps go to the receiver piece by piece, with their line breaks.
void IwDumpLine(std::string_view text);
// The same for a text in printf's form. Numbers are written without the process's locale.
[[gnu::format(printf, 1, 2)]] void IwDumpFormatted(const char* format, ...);
// What dumps show of an address, with "%x".
inline unsigned IwLow32(const void* address) {
  return static_cast<unsigned>(reinterpret_cast<std::uintptr_t>(address));
}
void IwPrintDouble(double value);
void IwPrintLong(std::int32_t value);
void IwPrintTiming(const char* name, std::int32_t startMilliseconds, std::int32_t endMilliseconds);

std::uint32_t IwGetVersionNumber();

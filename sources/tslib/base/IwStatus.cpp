/*
 * Passes statuses, interrupts and dump text from the kernel to handlers that the host program
 * sets. The handlers are plain globals, shared by all contexts, and a null one switches its
 * channel off. Statuses go through IwCallStatusHandler and text ends in IwDumpLine, so each has
 * one place of delivery.
 */
#include "include/tslib/IwStatus.h"

#include <locale.h>

#include <array>
#include <cstdarg>
#include <cstdio>
#include <new>

namespace {

constexpr std::uint32_t kBuildNumber = 242;
constexpr size_t kLongestDumpLine = 2000;
constexpr double kMillisecondsPerSecond = 1000;

IwStatusHandler statusHandler = nullptr;
IwInterruptHandler interruptHandler = nullptr;
IwUserHook userHook = nullptr;
IwDumpReceiver dumpReceiver = nullptr;

}  // namespace

void IwSetStatusHandler(IwStatusHandler handler) { statusHandler = handler; }
void IwSetInterruptHandler(IwInterruptHandler handler) { interruptHandler = handler; }
void IwSetUserHook(IwUserHook hook) { userHook = hook; }
void IwSetDumpReceiver(IwDumpReceiver receiver) { dumpReceiver = receiver; }

void IwCallStatusHandler(std::int32_t code, IwSite site, const char* message) {
  if (statusHandler) statusHandler(code, site.file, site.line, message);
}

void IwCallUserHook(void* arguments) {
  if (userHook) userHook(arguments);
}

IwStatus IwReportStatus(IwStatus status, IwSite site, const char* message) {
  IwCallStatusHandler(static_cast<std::int32_t>(status), site, message);
  return status;
}

void IwPrintStatus(IwStatus status, IwSite site, const char* message) {
  IwReportStatus(status, site, message);
}

void IwSignalStatus(std::int32_t code, IwSite site, const char* message) {
  IwCallStatusHandler(code, site, message);
}

void IwCheckInterrupt(std::uintptr_t call, std::uintptr_t round, std::uintptr_t argument) {
  // A non-zero answer stops the work through the same exception as exhausted memory, so code that
  // catches one catches both.
  if (interruptHandler && interruptHandler(call, round, argument) != 0) throw std::bad_alloc();
}

void IwDumpLine(std::string_view text) {
  if (dumpReceiver) dumpReceiver(text);
}

void IwDumpFormatted(const char* format, ...) {
  if (!dumpReceiver) return;
  // The host's locale could write 1,5 for 1.5. uselocale switches the calling thread alone, and
  // the earlier locale is back before the receiver runs.
  static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
  std::array<char, kLongestDumpLine> line{};
  va_list arguments;
  va_start(arguments, format);
  const locale_t before = uselocale(plain);
  // Longer text is cut to 1999 characters and the closing zero.
  std::vsnprintf(line.data(), line.size(), format, arguments);
  uselocale(before);
  va_end(arguments);
  IwDumpLine(line.data());
}

void IwPrintDouble(double value) { IwDumpFormatted("%16.16f", value); }
void IwPrintLong(std::int32_t value) { IwDumpFormatted(" %d\n", value); }

void IwPrintTiming(const char* name, std::int32_t startMilliseconds, std::int32_t endMilliseconds) {
  // One side becomes a double first, as the 32-bit difference could overflow. From 250 to 1500
  // gives 1250, printed as 1.250000.
  const double milliseconds = static_cast<double>(endMilliseconds) - startMilliseconds;
  IwDumpFormatted("%s - %f\n", name, milliseconds / kMillisecondsPerSecond);
}

std::uint32_t IwGetVersionNumber() { return kBuildNumber; }

#include "sources/util/BaseTypes/text/Messages.h"

#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"

namespace {

constexpr int kOutputChannel = 0;
constexpr int kErrorChannel = 1;

void Print(const Dtk_string& message, int channel) {
  if (channel == kOutputChannel || channel == kErrorChannel) dtk_TraceMessage(message);
}

int CurrentComponent(Dtk_API& session) { return session.CurrentComponent(); }

}  // namespace

void dtk_ReportMessage(const Dtk_string& message, const Dtk_string& origin) {
  Dtk_API* const session = Dtk_API::GetAPI();
  if (session) session->GetLog().AddError(message, origin, CurrentComponent(*session));
  dtk_TraceMessage(message);
}

void dtk_ReportWarning(const Dtk_string& message, const Dtk_string& origin, int channel) {
  Dtk_API* const session = Dtk_API::GetAPI();
  if (session) session->GetLog().AddWarning(message, origin, CurrentComponent(*session));
  Print(message, channel);
}

void dtk_ReportInfo(const Dtk_string& message, const Dtk_string& origin, int channel) {
  Dtk_API* const session = Dtk_API::GetAPI();
  if (!session) return;
  const int component =
      channel == kOutputChannel ? CurrentComponent(*session) : Dtk_Log::kNoComponent;
  session->GetLog().AddInfo(message, origin, component);
  Print(message, channel);
}

void dtk_TraceMessage(const Dtk_string& message) {
  if (Dtk_API* const session = Dtk_API::GetAPI()) session->PrintToLogFile(message);
}

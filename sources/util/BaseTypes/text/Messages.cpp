#include "sources/util/BaseTypes/text/Messages.h"

#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/session/ReadingDispatch.h"

namespace {

using AddMessage = void (Dtk_Log::*)(const Dtk_string& text, const Dtk_string& type, int component);

void Report(AddMessage add, const Dtk_string& message, const Dtk_string& origin, int channel) {
  Dtk_API* const session = Dtk_API::GetAPI();
  if (!session) return;
  (session->GetLog().*add)(message, origin, session->GetReadingDispatch().CurrentComponent());
  if (channel == 0 || channel == 1) session->PrintToLogFile(message);
}

}  // namespace

void dtk_ReportMessage(const Dtk_string& message, const Dtk_string& origin) {
  Report(&Dtk_Log::AddError, message, origin, 0);
}

void dtk_ReportWarning(const Dtk_string& message, const Dtk_string& origin, int channel) {
  Report(&Dtk_Log::AddWarning, message, origin, channel);
}

void dtk_ReportInfo(const Dtk_string& message, const Dtk_string& origin, int channel) {
  Report(&Dtk_Log::AddInfo, message, origin, channel);
}

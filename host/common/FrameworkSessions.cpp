#include "host/common/FrameworkSessions.h"

#include "framework/Exceptions.h"
#include "framework/JtLibrary.h"
#include "framework/ParasolidBridge.h"

namespace ZEK {

FrameworkSessions::FrameworkSessions() {
  if (!ParasolidBridgeSession::Start()) ThrowCannotStart("Fail starting the parasolid session.");
  JTUtilSession::InitToolkit();
}

FrameworkSessions::~FrameworkSessions() {
  JTUtilSession::FiniToolkit();
  ParasolidBridgeSession::Stop();
}

void ThrowCannotStart(const char* message) {
  AssertOption::ReportFailure(message);
  throw GeneralException(message);
}

}  // namespace ZEK

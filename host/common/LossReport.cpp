#include "host/common/LossReport.h"

#include "framework/Exceptions.h"
#include "sources/util/BaseTypes/text/Messages.h"
#include "ugw/writer/WriterInterface.h"

namespace ZEK {

void LossReport::ReportLoss(const UTF8String& name, const UTF8String& reason) {
  hasLosses_ = true;
  const std::string message = (name.IsEmpty() ? "(unnamed)" : name.Value()) + ": " + reason.Value();
  AssertOption::ReportFailure(message);
  dtk_ReportMessage(message, "NXConsumer");
}

void LossReport::ReportLoss(const IEntity& entity, const UTF8String& reason) {
  ReportLoss(entity.Name().IsEmpty() ? entity.Id() : UTF8String(entity.Name()), reason);
}

void LossReport::CheckWritten(int status, const UTF8String& name, const UTF8String& fileName) {
  if (status == dtkNoError) return;
  const std::string code = dtk_StatusName(status).ToUtf8(), reason = DtkUgw_Refusal().ToUtf8();
  ReportLoss(name, "not written to " + fileName.Value() +
                       ".prt: " + (reason.empty() ? code : reason + " (" + code + ")"));
}

}  // namespace ZEK

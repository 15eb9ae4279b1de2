// What can't be saved: it goes into the log and to the failed checks, and lets the save count as
// incomplete. The rest is saved all the same.
#pragma once

#include "framework/IEntity.h"

namespace ZEK {

class LossReport {
 public:
  void ReportLoss(const UTF8String& name, const UTF8String& reason);
  void ReportLoss(const IEntity& entity, const UTF8String& reason);
  // Takes the writer's last answer, about something in the part of this file name: what it refused
  // is a loss.
  void CheckWritten(int status, const UTF8String& name, const UTF8String& fileName);
  bool HasLosses() const { return hasLosses_; }

 private:
  bool hasLosses_ = false;
};

// Reasons that both back ends give.
inline constexpr const char* kComponentOutOfPlace =
    "holds a component other than by an instance directly in an assembly";

}  // namespace ZEK

// The sessions of the framework's libraries that a back end needs while it takes a model.
#pragma once

namespace ZEK {

// Starts the Parasolid bridge, then the JT library, and stops them backwards. Throws a
// GeneralException when the bridge doesn't start.
class FrameworkSessions {
 public:
  FrameworkSessions();
  ~FrameworkSessions();
  FrameworkSessions(const FrameworkSessions&) = delete;
  FrameworkSessions& operator=(const FrameworkSessions&) = delete;
};

// Tells the failed checks, and throws a GeneralException.
[[noreturn]] void ThrowCannotStart(const char* message);

}  // namespace ZEK

#include "host/common/ZovuvizApiGuard.h"

#include "framework/Exceptions.h"
#include "framework/IOUtil.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"

namespace ZEK {
namespace {

class TemporaryFolder {
 public:
  TemporaryFolder() = default;
  ~TemporaryFolder() { IOUtil::RemoveAll(path_); }
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  const UTF8String& Path() const { return path_; }

 private:
  const UTF8String path_ = IOUtil::ZEKTempFolderPath();
};

class Session {
 public:
  Session() {
    if (Dtk_API::StartAPI(folder_.Path().Value()) != dtkNoError) {
      constexpr const char* kMessage = "Cannot Start Zovuviz API";
      AssertOption::ReportFailure(kMessage);
      throw kMessage;
    }
    Dtk_API::GetAPI()->EditConfiguration().DRAW = 1;
  }
  ~Session() { Dtk_API::StopAPI(true); }
  Session(const Session&) = delete;
  Session& operator=(const Session&) = delete;

 private:
  const TemporaryFolder folder_;  // the session's files go before it does
};

std::weak_ptr<const void> running;

}  // namespace

NXDTKZovuvizApiScope::NXDTKZovuvizApiScope() : session_(running.lock()) {
  if (session_) return;
  session_ = std::make_shared<const Session>();
  running = session_;
}

}  // namespace ZEK

/*
 * Shares one API session among several users by counting them: the first start opens it, the last
 * stop closes it. A scope also brings a folder of its own, which is kept only if that scope opened
 * the session.
 */
#include "host/common/ZovuvizApiGuard.h"

#include <memory>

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

unsigned users = 0;
std::unique_ptr<TemporaryFolder> folderOfScope;  // when a scope was the first user

}  // namespace

void NXDTKStartZovuvizApi(const UTF8String& workFolder) {
  if (users == 0) {
    if (Dtk_API::StartAPI(workFolder.Value()) != dtkNoError) {
      constexpr const char* kMessage = "Cannot Start Zovuviz API";
      AssertOption::ReportFailure(kMessage);
      throw kMessage;
    }
    Dtk_API::GetAPI()->EditConfiguration().DRAW = 1;
  }
  ++users;
}

void NXDTKStopZovuvizApi() {
  // The test for zero comes first, since an unsigned count would wrap round.
  if (users == 0 || --users > 0) return;
  // The session ends before its folder is deleted, because it works in there.
  Dtk_API::StopAPI(true);
  folderOfScope.reset();
}

NXDTKZovuvizApiScope::NXDTKZovuvizApiScope() {
  auto folder = std::make_unique<TemporaryFolder>();
  NXDTKStartZovuvizApi(folder->Path());
  // A count of 1 means that this call opened the session, so the folder must outlive the scope.
  // Otherwise it is deleted on return, unused.
  if (users == 1) folderOfScope = std::move(folder);
}

}  // namespace ZEK

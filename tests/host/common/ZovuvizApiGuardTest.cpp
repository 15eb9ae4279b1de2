#include "host/common/ZovuvizApiGuard.h"

#include <gtest/gtest.h>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "tests/TemporaryFolder.h"

namespace ZEK {
namespace {

TEST(ZovuvizApiGuard, TheLastUserStopsTheSession) {
  const TemporaryFolder folder;
  NXDTKStopZovuvizApi();
  EXPECT_THROW(NXDTKStartZovuvizApi(folder / "absent"), const char*);
  NXDTKStartZovuvizApi(folder.Path().string());
  { const NXDTKZovuvizApiScope second; }
  ASSERT_TRUE(Dtk_API::IsStarted());
  EXPECT_EQ(Dtk_API::GetAPI()->GetTemporaryDirectory().ToUtf8(), folder / "");
  NXDTKStopZovuvizApi();
  EXPECT_FALSE(Dtk_API::IsStarted());
  EXPECT_TRUE(std::filesystem::exists(folder.Path()));
}

}  // namespace
}  // namespace ZEK

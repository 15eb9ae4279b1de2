/*
 * Sends messages through the free report functions and checks that they reach both the log data of
 * the running session and its log file.
 */
#include "sources/util/BaseTypes/text/Messages.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "tests/TemporaryFolder.h"

namespace {

TEST(Messages, GoIntoTheLogOfTheSession) {
  // No session runs yet, so the call has to return without a log to write to.
  dtk_ReportMessage("nobody listens", "test");
  const TemporaryFolder folder;
  ASSERT_EQ(Dtk_API::StartAPI(folder.Path().string()), 0);
  ASSERT_EQ(Dtk_API::GetAPI()->SetLogFile(folder / "log"), 0);
  dtk_TraceMessage("trace");
  dtk_ReportMessage("error", "Knot Removal");
  dtk_ReportWarning("warning", "Memory");
  dtk_ReportInfo("info", "Writing", 2);
  const Dtk_LogData& log = Dtk_API::GetAPI()->GetLog().Data();
  ASSERT_EQ(log.m_Errors.Count(), 1u);
  EXPECT_EQ(log.m_Errors[0].m_Type, "Knot Removal");
  EXPECT_EQ(log.m_Errors[0].m_Text, "error");
  ASSERT_EQ(log.m_Warnings.Count(), 1u);
  EXPECT_EQ(log.m_Warnings[0].m_Text, "warning");
  // Only the last info is checked, so earlier ones do no harm.
  EXPECT_EQ(log.m_Infos[log.m_Infos.Count() - 1].m_Text, "info");
  Dtk_API::StopAPI(false);
  std::ifstream file(folder / "log");
  // The file has trace, error and warning in call order, but not the info.
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}),
            "<DtkApiVersion>242<\\DtkApiVersion>\ntrace\nerror\nwarning\n");
}

}  // namespace
